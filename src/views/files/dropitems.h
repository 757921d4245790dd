// Carries out a drop or a paste of files, folders and web addresses on a folder. GUI thread.
#pragma once

#include <QString>

class ItemSelection;
class QWidget;

// Not Qt's numbers: there, 1 copies.
enum DropOperation { DropCopies = 0, DropMoves = 1 };

// A hasty click may drag a folder by a few pixels, and nobody would find it again. False when it shall stay.
bool mayMoveFolders(QWidget *parent, const ItemSelection &selection, const QString &target);
// A file that is copied into its own folder gets a copy name.
void dropItemsIntoFolder(QWidget *parent, const ItemSelection &selection, const QString &folder, DropOperation action);
