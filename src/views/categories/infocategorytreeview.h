// The tree of the category panel, with the menu that creates, moves and deletes categories, and its model.
// GUI thread.
#pragma once

#include "items/categories/categorymodel.h"

#include <QTreeView>

class InfoCategoryProxyModel : public CategoryModel {
    Q_OBJECT

public:
    InfoCategoryProxyModel(QObject *parent, const QFont &font, bool locked);

    Qt::ItemFlags flags(const QModelIndex &index) const override;
    QVariant data(const QModelIndex &index, int role = Qt::DisplayRole) const override;
    const QHash<int, int> &states() const { return checkStates; }

    bool hasFiles = true;

private:
    const bool locked;
};

class InfoCategoryTreeView : public QTreeView {
    Q_OBJECT

public:
    explicit InfoCategoryTreeView(QWidget *parent = nullptr);

signals:
    void assignmentsChanged(); // in the catalog, so that the check marks are out of date

public slots:
    void deleteCurrent();

protected:
    void mouseReleaseEvent(QMouseEvent *event) override;
    void contextMenuEvent(QContextMenuEvent *event) override;

private:
    CategoryModel *categories() const;
    void fillMenu(QMenu *menu, const QPersistentModelIndex &clicked, const QList<QPersistentModelIndex> &chosen);
    void askAndDelete(const QPersistentModelIndex &index);
};
