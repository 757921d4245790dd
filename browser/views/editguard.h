// Keeps the second click of a double click from starting to rename. A member of an item view.
#pragma once

#include <QAbstractItemView>

class EditGuard {
public:
    // To be asked for every request to edit.
    bool allows(const QModelIndex &index, QAbstractItemView::EditTrigger trigger, const QEvent *event);

private:
    QPersistentModelIndex lastIndex;
};
