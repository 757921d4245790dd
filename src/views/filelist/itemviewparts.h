// What the list view and the tree view of files do alike: keys, renaming in place and drops. GUI thread.
#pragma once

#include <QAbstractItemView>

class ItemModel;
class ItemSelection;

// Keeps the second click of a double click from starting to rename.
class EditGuard {
public:
    // To be asked for every request to edit.
    bool allows(const QModelIndex &index, QAbstractItemView::EditTrigger trigger, const QEvent *event);

private:
    QPersistentModelIndex lastIndex;
};

bool isEnterKey(const QKeyEvent *event);
// In a folder that was just opened the first file is current, but not selected: the first arrow key takes it, and Home.
bool selectCurrentFirst(QAbstractItemView *view, const QKeyEvent *event);
// With Shift, Qt selects from where the user pressed last. When the program has chosen another file since, as after a
// visit to the viewer, the range begins there. To be called before Qt handles the key or click.
void beginRangeAtSelected(QAbstractItemView *view, const QInputEvent *event);
bool isExtraButton(Qt::MouseButtons buttons);
// The event when it is a press or a release, else null.
const QMouseEvent *asClick(const QEvent *event);

// For a name editor that has just opened: selects the name without its extension and checks what is typed.
void prepareNameEditor(QWidget *editor, const QModelIndex &index);

// With their companions, when the user wants that. Returns after the drop.
void dragSelectedFiles(QAbstractItemView *view, Qt::DropActions supportedActions);
// The folder that a drop on this row goes into, or an empty text.
QString dropFolderOf(const QModelIndex &index);
// False for lists that something else makes: an archive, and what the catalog finds. An album takes files.
bool takesDroppedFiles(const ItemModel *model);
// Whether there is a place for an order that the user makes by dragging.
bool keepsOwnOrder(const ItemModel *model);
// For files of this list that end on no row: a slip, unless Ctrl is held.
bool wantsCopiesBeside(const QDropEvent *event, const ItemModel *model);
// Copies or moves into the folder, else into the model's own. A list or an album takes the files up.
void dropFiles(QWidget *view, ItemModel *model, const ItemSelection &files, const QString &folder, bool move);
// All of them lie on the volume of the folder.
bool areOnVolumeOf(const QList<QUrl> &urls, const QString &folder);
// The view has moved what was to be moved. A source that heard of a move would delete its files once more.
void finishDrop(QDropEvent *event);
