// Names and pictures of listed files on the clipboard. The files themselves go there through
// platform::setClipboardFiles. An empty list leaves the clipboard alone. GUI thread.
#pragma once

#include "image/picturesource.h"

#include <QStringList>

class ItemData;

enum class ItemText { FullPath, Folder, FileName };

void copyItemTextsToClipboard(const QList<ItemData *> &items, ItemText kind);
// At full size.
void copyImageToClipboard(const PictureSource &picture);
