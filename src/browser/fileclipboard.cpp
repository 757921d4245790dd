#include "browser/fileclipboard.h"

#include "image/pictureload.h"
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

void copyImageToClipboard(const PictureSource &picture)
{
    const QImage image = askForPicture(picture).toImage();
    if (!image.isNull())
        QApplication::clipboard()->setImage(image);
}
