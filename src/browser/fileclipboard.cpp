#include "browser/fileclipboard.h"

#include "image/zovfrontend.h"
#include "items/model/itemdata.h"
#include "widgets/diskanswer.h"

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
    const auto load = [path] {
        ZovScopedBitmap record;
        ZovFileInfo info;
        if (ZOV::load(path, &record, LoadParams::forViewer(path), &info))
            return QImage();
        ZOV::applyExifOrientation(&record, &info);
        return ZOV::toImage(&record);
    };
    const QImage image = askDisk(load).value_or(QImage());
    if (!image.isNull())
        QApplication::clipboard()->setImage(image);
}
