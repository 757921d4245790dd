/*
 * Fills a menu from an item model at the moment it opens. rebuild() makes the top level; a submenu
 * stays empty until its own opening calls fill() for its row. Each row's action carries a
 * persistent index, which onTriggered() and onHovered() read back to emit the row or its hover
 * text.
 */
#include "widgets/modelmenu.h"

#include "core/displaytext.h"

// A model may change while its menu is open, so the entries hold persistent indexes.
static QModelIndex indexOf(const QAction *action)
{
    return action->data().toPersistentModelIndex();
}

ModelMenu::ModelMenu(QWidget *parent)
    : QMenu(parent)
{
    connect(this, &QMenu::aboutToShow, this, &ModelMenu::rebuild);
    // Qt repeats both signals of a submenu on the menus above it.
    connect(this, &QMenu::triggered, this, &ModelMenu::onTriggered);
    connect(this, &QMenu::hovered, this, &ModelMenu::onHovered);
}

void ModelMenu::rebuild()
{
    clear();
    // clear() leaves the submenus alive, since they own their actions. The list is emptied before
    // they are deleted.
    qDeleteAll(std::exchange(submenus, {}));
    if (prePopulated())
        addSeparator();
    if (itemModel)
        fill(this, root);
    postPopulated();
}

void ModelMenu::fill(QMenu *target, const QModelIndex &parent)
{
    if (showParentItem && parent.isValid() && parent != root) {
        QAction *entry = addEntry(target, parent);
        QFont bold = entry->font();
        bold.setBold(true);
        entry->setFont(bold);
    }
    const int rows = itemModel->rowCount(parent);
    for (int row = 0; row < rows; ++row) {
        const QModelIndex index = itemModel->index(row, 0, parent);
        if (itemModel->hasChildren(index) && hasSubmenu(index))
            addSubmenu(target, index);
        else
            addEntry(target, index);
    }
}

void ModelMenu::addSubmenu(QMenu *target, const QModelIndex &index)
{
    QMenu *submenu
        = target->addMenu(index.data(Qt::DecorationRole).value<QIcon>(), withoutAccessKey(index.data().toString()));
    submenu->menuAction()->setData(QPersistentModelIndex(index));
    // Deeper menus are children of their submenu and die with it; in the list they would be
    // deleted twice.
    if (target == this)
        submenus.append(submenu);
    connect(submenu, &QMenu::aboutToShow, this, [this, submenu] {
        const QModelIndex parent = indexOf(submenu->menuAction());
        // A second opening must not add the rows again. An invalid index means that the row has
        // gone, and filling from it would list the model's top level instead.
        if (submenu->isEmpty() && parent.isValid())
            fill(submenu, parent);
    });
}

QAction *ModelMenu::addEntry(QMenu *target, const QModelIndex &index)
{
    const int maxWidth = 30 * fontMetrics().horizontalAdvance('m');
    const QString text = fontMetrics().elidedText(index.data().toString(), Qt::ElideMiddle, maxWidth);
    QAction *action = target->addAction(index.data(Qt::DecorationRole).value<QIcon>(), withoutAccessKey(text));
    action->setData(QPersistentModelIndex(index));
    return action;
}

void ModelMenu::onTriggered(QAction *action)
{
    // Invalid for an entry that holds no index and for a row removed meanwhile.
    if (const QModelIndex index = indexOf(action); index.isValid())
        emit activated(index);
}

void ModelMenu::onHovered(QAction *action)
{
    if (const QString text = indexOf(action).data(hoverRole).toString(); !text.isEmpty())
        emit hovered(text);
}

#include "moc_modelmenu.cpp"
