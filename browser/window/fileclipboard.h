// Names and pictures of listed files on the clipboard. The files themselves go there through
// platform::setClipboardFiles. An empty list leaves the clipboard alone. GUI thread.
#pragma once

#include <QList>

class ItemData;

enum class ItemText { FullPath, Folder, FileName };

void copyItemTextsToClipboard(const QList<ItemData *> &items, ItemText kind);
// The first item's picture, at full size.
void copyImageToClipboard(const QList<ItemData *> &items);
