#include "browser/fileclipboard.h"

#include "image/zovfrontend.h"
#include "items/model/itemdata.h"

#include <QClipboard>

static QString textOf(const ItemData *item, ItemText kind)
{
    switch (kind) {
    case ItemText::FullPath:
        return item->filePath();
    case ItemText::Folder:
        return item->folderPath();
    case ItemText::FileName:
        break;
    }
    return item->fileName();
}

void copyItemTextsToClipboard(const QList<ItemData *> &items, ItemText kind)
{
    QStringList lines;
    for (const ItemData *item : items)
        lines.append(textOf(item, kind));
    if (!lines.isEmpty())
        QApplication::clipboard()->setText(lines.join('\n'));
}

void copyImageToClipboard(const QString &path)
{
    ZovScopedBitmap record;
    ZovFileInfo info;
    if (ZOV::load(path, &record, LoadParams::forViewer(path), &info))
        return;
    ZOV::applyExifOrientation(&record, &info);
    const QImage image = ZOV::toImage(&record);
    if (!image.isNull())
        QApplication::clipboard()->setImage(image);
}
