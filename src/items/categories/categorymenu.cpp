/*
 * Gets its model when the menu is about to be filled, shows the categories below the root, and
 * reports the chosen tag by a signal.
 */
#include "items/categories/categorymenu.h"

#include "items/categories/categorymodel.h"

CategoryMenu::CategoryMenu(QWidget *parent)
    : ModelMenu(parent)
{
    setShowParentItem(true);
    connect(this, &ModelMenu::activated, this, &CategoryMenu::onActivated);
}

bool CategoryMenu::prePopulated()
{
    if (!model())
        setModel(new CategoryModel(this));
    setRootIndex(model()->index(0, 0));
    addActions(extraActions);
    return true;
}

void CategoryMenu::onActivated(const QModelIndex &index)
{
    const int tagId = index.data(CategoryModel::TagIdRole).toInt();
    if (tagId > 0)
        emit set(tagId, true);
    if (model()) {
        // Deleted later, because the index passed in still belongs to this model.
        model()->deleteLater();
        setModel(nullptr);
    }
}

#include "moc_categorymenu.cpp"
