#include "tools/actions/positions.h"

#include "libzov/ops/zovops.h"

#include <QCoreApplication>
#include <QStringList>

static const struct {
    const char *name;
    const char *argument;
} positions[] = {
    { QT_TRANSLATE_NOOP("DlgConvertTextClass", "Top-Left"), "top-left" },
    { QT_TRANSLATE_NOOP("DlgConvertTextClass", "Top-Center"), "top-center" },
    { QT_TRANSLATE_NOOP("DlgConvertTextClass", "Top-Right"), "top-right" },
    { QT_TRANSLATE_NOOP("DlgConvertTextClass", "Center-Left"), "center-left" },
    { QT_TRANSLATE_NOOP("DlgConvertTextClass", "Center"), "center" },
    { QT_TRANSLATE_NOOP("DlgConvertTextClass", "Center-Right"), "center-right" },
    { QT_TRANSLATE_NOOP("DlgConvertTextClass", "Bottom-Left"), "bottom-left" },
    { QT_TRANSLATE_NOOP("DlgConvertTextClass", "Bottom-Center"), "bottom-center" },
    { QT_TRANSLATE_NOOP("DlgConvertTextClass", "Bottom-Right"), "bottom-right" },
};

QStringList positionNames()
{
    QStringList names;
    for (const auto &position : positions)
        names << QCoreApplication::translate("DlgConvertTextClass", position.name);
    return names;
}

const char *positionArgument(int position)
{
    return positions[position >= 0 && position < int(std::size(positions)) ? position : 0].argument;
}

QPoint anchoredAt(int position, const QSize &image, const QSize &own)
{
    if (position < 0 || position >= int(std::size(positions)))
        return QPoint();
    const auto place = [](int third, int side, int ownSide) {
        return third == 0 ? 0 : third == 1 ? side / 2 - ownSide / 2 : side - ownSide;
    };
    return QPoint(place(position % 3, image.width(), own.width()), place(position / 3, image.height(), own.height()));
}

enum Corner { TopLeft, TopRight, BottomLeft, BottomRight };

QStringList cornerNames()
{
    return {
        QCoreApplication::translate("Convert", "Top-Left"),
        QCoreApplication::translate("Convert", "Top-Right"),
        QCoreApplication::translate("Convert", "Bottom-Left"),
        QCoreApplication::translate("Convert", "Bottom-Right"),
    };
}

void cornerColor(const ZOV_BITMAP *image, int corner, uchar *rgba)
{
    const int x = corner == TopRight || corner == BottomRight ? image->width - 1 : 0;
    const int y = corner == BottomLeft || corner == BottomRight ? image->height - 1 : 0;
    zovGetPixelRgba(image, x, y, rgba);
}
