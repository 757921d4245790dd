// The faces of one picture as an editable list, and the names that are offered for them. GUI thread.
#pragma once

#include "tools/search/faces/facedetection.h"

#include <QAbstractListModel>
#include <QStyledItemDelegate>

class TagEntryModel : public QAbstractListModel {
    Q_OBJECT

public:
    using QAbstractListModel::QAbstractListModel;

    void setEntries(const QVector<TagEntry> &newEntries);
    const QVector<TagEntry> &entries() const { return list; }
    QList<FaceRegion> regions() const;
    void markAsStored();

    int rowCount(const QModelIndex &parent = {}) const override;
    QVariant data(const QModelIndex &index, int role) const override;
    bool setData(const QModelIndex &index, const QVariant &value, int role) override;
    Qt::ItemFlags flags(const QModelIndex &index) const override;

private:
    QVector<TagEntry> list;
};

// Completes from the names typed before and the persons of the catalog.
class TagEntryDelegate : public QStyledItemDelegate {
    Q_OBJECT

public:
    using QStyledItemDelegate::QStyledItemDelegate;
    ~TagEntryDelegate() override;

    void loadHistory(const QString &path);
    const QStringList &history() const { return names; }

    void setEditorData(QWidget *editor, const QModelIndex &index) const override;
    void setModelData(QWidget *editor, QAbstractItemModel *model, const QModelIndex &index) const override;

private:
    QString historyPath;
    mutable QStringList names;
    mutable bool changed = false;
};
