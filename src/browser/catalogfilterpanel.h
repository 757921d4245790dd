// What the "Catalog Filter" dock holds: the tree of criteria under a button that says how they match.
#pragma once

#include <QWidget>

class CategoryView;
class ItemModel;
class QMenu;

class CatalogFilterPanel : public QWidget {
public:
    explicit CatalogFilterPanel(ItemModel *files, QWidget *parent = nullptr);

    CategoryView *view() const { return tree; }

private:
    QMenu *createMatchMenu();

    CategoryView *tree;
};
