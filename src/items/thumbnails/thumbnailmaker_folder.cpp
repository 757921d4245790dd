#include "items/thumbnails/thumbnailmaker.h"

#include "disk/sidefiles/sidefile.h"
#include "image/zovfrontend.h"
#include "libzov/ops/zovops.h"
#include "platform/trace.h"

// Columns first to last of a row, both included.
static void fillSpan(ZOV_BITMAP *canvas, int y, int first, int last, const QColor &color)
{
    const QRgb value = color.rgb();
    for (int x = first; x <= last && y < canvas->height; ++x) {
        uchar *pixel = zovRow(canvas, y) + 3 * x;
        pixel[0] = qRed(value);
        pixel[1] = qGreen(value);
        pixel[2] = qBlue(value);
    }
}

static void drawTab(ZOV_BITMAP *canvas, const FolderIconColors &colors)
{
    const int right = canvas->width - 1;
    const int tabEnd = canvas->width * 30 / 100;
    for (int y = 0; y < 6; ++y)
        fillSpan(canvas, y, 0, right, colors.background);
    fillSpan(canvas, 0, 5, tabEnd - 6, colors.outline);
    for (int y = 1; y < 6; ++y) {
        const int left = 5 - y;
        const int edge = y < 4 ? qMax(left + 1, tabEnd - 6 + y) : right;
        fillSpan(canvas, y, left, y == 3 ? right : edge, colors.outline);
        fillSpan(canvas, y, left + 1, edge - 1, colors.tab);
    }
    fillSpan(canvas, 6, 0, right, colors.outline);
}

void drawFolderIcon(ZOV_BITMAP *canvas, const FolderIconColors &colors)
{
    drawTab(canvas, colors);
    const int right = canvas->width - 1;
    const int height = canvas->height;
    const QColor &top = colors.bodyTop, &bottom = colors.bodyBottom;
    for (int y = 7; y < height - 1; ++y) {
        const auto blend = [&](int from, int to) { return from - (from - to) * y / height; };
        fillSpan(canvas, y, 0, right, colors.bodyEdge);
        fillSpan(canvas, y, 1, right - 1,
            QColor(
                blend(top.red(), bottom.red()), blend(top.green(), bottom.green()), blend(top.blue(), bottom.blue())));
    }
    if (height > 7)
        fillSpan(canvas, height - 1, 0, right, colors.outline);
}

// Where pictures go: below the tab and inside the outline.
static QRect pictureArea(const ZOV_BITMAP *canvas)
{
    return QRect(2, 9, canvas->width - 4, canvas->height - 11);
}

static void placeCentered(const ZOV_BITMAP *picture, const QRect &cell, ZOV_BITMAP *canvas, bool useAlpha)
{
    zovBlendBitmap(picture, nullptr, canvas, cell.x() + (cell.width() - picture->width) / 2,
        cell.y() + (cell.height() - picture->height) / 2, 255, useAlpha);
}

bool ThumbnailMaker::loadSample(const QString &path, const QSize &cell, ZOV_BITMAP *out) const
{
    const QSize size = cell - QSize(4, 4);
    ThumbLoadParams sample = params;
    sample.loadParams.zovParams.scaleMethod = ZOV_SCALE_HIGH_QUALITY;
    sample.correctAspect = false;
    ZovFileInfo info;
    if (!ZOV::LoadThumbnail(path, out, size.width(), size.height(), sample, info))
        return false;
    turnThumbnailUpright(out, info, size);
    if (out->width > size.width() || out->height > size.height())
        zovResizeFit(out, nullptr, size.width(), size.height(), ZOV_FIT_KEEP_RATIO, ZOV_RESIZE_TRIANGLE);
    if (out->type == ZOV_COLORS)
        zovChangeColorDepth(out, nullptr, ZOV_TO_RGB);
    return true;
}

bool ThumbnailMaker::loadFolderPicture(const QString &path, ZOV_BITMAP *canvas) const
{
    ZovScopedBitmap picture;
    if (!loadSample(path, pictureArea(canvas).size(), &picture))
        return false;
    placeCentered(&picture, pictureArea(canvas), canvas, false);
    return true;
}

void ThumbnailMaker::placeSamples(const QString &folder, const QStringList &names, ZOV_BITMAP *canvas) const
{
    const int perSide = settings.fourFolderPictures ? 2 : 1;
    const QRect area = pictureArea(canvas);
    const QSize cell(area.width() / perSide, area.height() / perSide);
    int placed = 0;
    for (const QString &name : names) {
        if (cancelled || placed == perSide * perSide)
            return;
        platform::trace(" CHECK : <%s>\n", qUtf8Printable(name));
        ZovScopedBitmap picture;
        if (isBackup(name) || !loadSample(folder + name, cell, &picture))
            continue;
        ZOV::enhanceThumbnail(&picture, params);
        const QPoint offset(placed % 2 * cell.width(), placed / 2 * cell.height());
        placeCentered(&picture, QRect(area.topLeft() + offset, cell), canvas, true);
        ++placed;
    }
}

static QSize canvasSize(const QSize &box)
{
    const int smallest = 32;
    const int width = box.height() < box.width() * 30 / 100 ? box.height() : box.width();
    return width < smallest || box.height() < smallest ? QSize(smallest, smallest) : QSize(width, box.height());
}

static QString folderPictureName(const QStringList &names)
{
    const QString wanted = "folder.jpg";
    if (names.contains(wanted))
        return wanted;
    const auto found = std::find_if(
        names.begin(), names.end(), [&](const QString &name) { return !name.compare(wanted, Qt::CaseInsensitive); });
    return found == names.end() ? QString() : *found;
}

bool ThumbnailMaker::makeFolderThumbnail(const QString &path, ZOV_BITMAP *out) const
{
    const QSize size = canvasSize(box);
    if (!zovAllocateBitmap(out, ZOV_RGB, 4, size.width(), size.height()))
        return false;
    drawFolderIcon(out, settings.folderColors);
    if (path == "..")
        return true;

    const QString folder = path + '/';
    const QStringList names
        = path.isEmpty() ? QStringList() : QDir(path).entryList(QDir::Files, QDir::Name | QDir::IgnoreCase);
    const QString picture = folderPictureName(names);
    if (!picture.isEmpty() && loadFolderPicture(folder + picture, out))
        return true;
    placeSamples(folder, names, out);
    if (cancelled) {
        zovFreeBitmap(out);
        return false;
    }
    if (size != box)
        zovResizeFit(
            out, nullptr, box.width(), box.height(), ZOV_FIT_KEEP_RATIO | ZOV_FIT_ENLARGE, ZOV_RESIZE_TRIANGLE);
    return true;
}
