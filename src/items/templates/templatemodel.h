// The named templates that every template editor offers. Row 0 is "Default", which is never stored. GUI thread.
#pragma once

#include "core/mysingleton.h"

#include <QAbstractListModel>

struct TemplateEntry {
    QString name;
    QString text;
};

// The display and edit roles hold the name, Qt::UserRole the text.
class TemplateModel : public QAbstractListModel {
    Q_OBJECT

public:
    explicit TemplateModel(QObject *parent = nullptr);

    int rowCount(const QModelIndex &parent = {}) const override;
    QVariant data(const QModelIndex &index, int role = Qt::DisplayRole) const override;
    bool setData(const QModelIndex &index, const QVariant &value, int role = Qt::EditRole) override;
    bool insertRows(int row, int count, const QModelIndex &parent = {}) override;
    // Saves as well.
    bool removeRows(int row, int count, const QModelIndex &parent = {}) override;
    void save() const;

private:
    QVector<TemplateEntry> entries;
};

class TemplateManager : public QObject, public MySingleton<TemplateManager> {
public:
    TemplateModel *const model = new TemplateModel(this);
};
