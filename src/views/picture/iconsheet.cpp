/*
 * Paints the pictures of an icon file in one row on a white sheet. readEntries loads and sorts
 * them, makeIconSheet adds up the cell widths and finds the tallest picture, and paintCell then
 * draws each cell. The sum and the painting loop must use the same cell width and margin, or the
 * last cells would run off the sheet.
 */
#include "views/picture/iconsheet.h"

#include "image/zovfrontend.h"

namespace {

struct IconSheetEntry {
    // At least 48 pixels, to leave room for the caption below a tiny picture.
    int cellWidth() const { return qMax(image.width(), 48); }

    Bitmap image;
    int bitsPerPixel = 0;
};

} // namespace

static const int cellMargin = 2;

// The deepest and widest first.
static QVector<IconSheetEntry> readEntries(const QString &file, int formatIndex)
{
    QVector<IconSheetEntry> entries;
    LoadParams params("dummy", formatIndex, 0);
    // The number of pictures is known only from the info of a loaded one, so the loop starts with
    // a count of 1.
    for (int index = 0, count = 1; index < count; ++index) {
        params.zovParams.imageIndex = index;
        ZovScopedBitmap image;
        ZovFileInfo info;
        if (ZOV::load(file, &image, params, &info))
            continue;
        // 8 bits in 4 components make 32, which the caption shows as RGB/A; 0 means unknown.
        entries.append({ Bitmap(&image), info.isValid() ? info.info.bitsPerComponent * info.info.components : 0 });
        count = info.info.imageCount;
    }
    std::stable_sort(entries.begin(), entries.end(), [](const IconSheetEntry &a, const IconSheetEntry &b) {
        // Depth counts before width: a 32 bit picture of 16 pixels precedes an 8 bit one of 256.
        return std::pair(a.bitsPerPixel, a.image.width()) > std::pair(b.bitsPerPixel, b.image.width());
    });
    return entries;
}

static void paintCell(QPainter &painter, const IconSheetEntry &entry, int x, int captionTop, int lineHeight)
{
    const int width = entry.cellWidth();
    const QSize size = entry.image.size();
    // Centred in its cell and standing 4 pixels above the caption, so pictures of different
    // heights share a base line.
    painter.drawImage(x + (width - size.width()) / 2, captionTop - 4 - size.height(), entry.image.toImage());
    painter.drawLine(x, captionTop - 2, x + width, captionTop - 2);

    const int alignment = Qt::AlignHCenter | Qt::AlignTop;
    const QString depth = entry.bitsPerPixel < 32 ? QString::number(entry.bitsPerPixel)
                                                  : QCoreApplication::translate("MyView", "RGB/A");
    painter.drawText(
        x, captionTop, width, lineHeight, alignment, QString("%1x%2").arg(size.width()).arg(size.height()));
    painter.drawText(x, captionTop + lineHeight, width, lineHeight, alignment, depth);
}

Bitmap makeIconSheet(const QString &file, const ZovFileInfo &info, ZovFileInfo &sheetInfo)
{
    const QVector<IconSheetEntry> entries = readEntries(file, info.formatIndex());
    int width = 0, tallest = 0;
    for (const IconSheetEntry &entry : entries) {
        width += entry.cellWidth() + 2 * cellMargin;
        tallest = qMax(tallest, entry.image.height());
    }
    const int lineHeight = QFontMetrics(QFont()).height();
    // Without entries the width is 0, which makes the sheet null. The 8 extra pixels leave 4 above
    // the tallest picture and 4 below it.
    QImage sheet(width, tallest + 2 * lineHeight + 8, QImage::Format_RGB32);
    if (sheet.isNull())
        return {};
    sheet.fill(Qt::white);

    QPainter painter(&sheet);
    int x = cellMargin;
    for (const IconSheetEntry &entry : entries) {
        paintCell(painter, entry, x, sheet.height() - 2 * lineHeight, lineHeight);
        x += entry.cellWidth() + 2 * cellMargin;
    }
    painter.end();

    // The size is that of the sheet, but format and file size stay those of the icon file.
    sheetInfo.setPlainImage(sheet.width(), sheet.height(), info.formatIndex());
    sheetInfo.info.fileSize = info.info.fileSize;
    return Bitmap::fromImage(sheet);
}
