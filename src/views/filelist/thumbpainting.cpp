#include "views/filelist/thumbpainting.h"

#include "core/icons.h"
#include "core/thumbappearance.h"
#include "items/model/itemdata.h"

#include <QFileIconProvider>
#include <QWindow>

namespace {
enum FramePiece { TopLeft, Top, TopRight, Right, BottomRight, Bottom, BottomLeft, Left, FramePieceCount };
enum ExtraCell { TaggedCell, UntaggedCell, FirstRatingCell, KeywordsCell = 8, FirstLabelCell };

struct Pictures {
    QPixmap shadowFramePixmaps[FramePieceCount];
    QPixmap infoStrip, extraStrip, ratingStrip;
    QIcon star;
    int stripScale = 1;
};

struct InfoMarker {
    uint bit;
    int cell;
    bool (*applies)(const ItemData &);
};

struct StripCell {
    uint bit;
    int cell;
};
} // namespace

using Look = ThumbAppearance;

static const int infoMarkerSize = 12;
static Pictures *pictures;
static QFileIconProvider *iconProvider;

// In the order in which they are drawn, from right to left.
static const InfoMarker infoMarkers[] = {
    { Look::EmbeddedThumbnailIcon, 7, [](const ItemData &item) { return item.hasReducedThumbnail(); } },
    { Look::ShortcutIcon, 3, [](const ItemData &item) { return item.info()->isSymLink(); } },
    { Look::ExifIcon, 0, [](const ItemData &item) { return item.hasExif(); } },
    { Look::IptcIcon, 1, [](const ItemData &item) { return item.hasIptc(); } },
    { Look::XmpIcon, 2, [](const ItemData &item) { return item.hasXmp(); } },
    { Look::GpsIcon, 8, [](const ItemData &item) { return item.hasGps(); } },
    { Look::ColorProfileIcon, 9, [](const ItemData &item) { return item.hasIccProfile(); } },
    { Look::AutoRotationIcon, 4, [](const ItemData &item) { return item.isAutoRotated(); } },
    { Look::EmbeddedThumbnailIcon, 7, [](const ItemData &item) { return item.showsEmbeddedThumbnail(); } },
    { Look::FaceTagIcon, 10, [](const ItemData &item) { return item.hasFaceRegions(); } },
    { Look::SidecarIcon, 11, [](const ItemData &item) { return item.hasMergedSidecar(); } },
    { Look::CompanionIcon, 12, [](const ItemData &item) { return item.hasCompanions(); } },
};

void initThumbFramePixmaps()
{
    delete std::exchange(pictures, new Pictures);
    const char *const pieces[]
        = { "top-left", "top", "top-right", "right", "bottom-right", "bottom", "bottom-left", "left" };
    for (int i = 0; i < FramePieceCount; ++i)
        pictures->shadowFramePixmaps[i].load(QStringLiteral(":/lumora/Resources/%1.png").arg(pieces[i]));

    const QWindowList windows = QGuiApplication::topLevelWindows();
    const qreal ratio = windows.isEmpty() ? qApp->devicePixelRatio() : windows.first()->devicePixelRatio();
    pictures->stripScale = ratio > 1 ? 2 : 1;
    const QString suffix = ratio > 1 ? "@2x.png" : ".png";
    pictures->infoStrip.load("ICONS:info" + suffix);
    pictures->extraStrip.load("ICONS:extra" + suffix);
    pictures->ratingStrip.load("ICONS:rating" + suffix);
    pictures->star = namedIcon("rating0.png");
}

void ensureThumbFramePixmaps()
{
    if (!pictures)
        initThumbFramePixmaps();
}

QFileIconProvider *sharedIconProvider()
{
    if (!iconProvider)
        iconProvider = new QFileIconProvider;
    return iconProvider;
}

static const Pictures &loaded()
{
    ensureThumbFramePixmaps();
    return *pictures;
}

static int labelLineHeight(ThumbAppearance &appearance)
{
    if (appearance.labelLineHeight <= 0)
        appearance.labelLineHeight = QFontMetrics(appearance.labelFont).height() + 2;
    return appearance.labelLineHeight;
}

// Neighbours share the last line of their border.
static int frameExtent(const ThumbAppearance &appearance)
{
    const int padding = appearance.useShadow ? qMax(appearance.thumbPadding, 4) : appearance.thumbPadding;
    return 2 * (appearance.thumbBorderSize + appearance.borderSize + padding) - (appearance.borderSize != 0);
}

QSize thumbCellSize(bool labels, bool nameOnly, ThumbAppearance &appearance, int width, int height)
{
    const int lines = labels ? appearance.thumbLabels.size() : nameOnly;
    const int frame = frameExtent(appearance);
    return { width + frame, height + frame + lines * (labelLineHeight(appearance) + appearance.useLabelSpacing) };
}

QSize thumbCellSize(bool labels, bool nameOnly, ThumbAppearance &appearance)
{
    return thumbCellSize(labels, nameOnly, appearance, appearance.displayWidth, appearance.displayHeight);
}

QRect thumbImageRect(const QRect &cell, const ThumbAppearance &appearance)
{
    const int inset = appearance.thumbPadding + appearance.borderSize + appearance.thumbBorderSize;
    return { cell.x() + inset, cell.y() + inset, appearance.displayWidth, appearance.displayHeight };
}

void drawShadowEdgeH(QPainter *painter, int x1, int x2, int y, const QPixmap &pixmap)
{
    painter->drawTiledPixmap(x1, y, x2 - x1 + 1, pixmap.height(), pixmap);
}

void drawShadowEdgeV(QPainter *painter, int x, int y1, int y2, const QPixmap &pixmap)
{
    painter->drawTiledPixmap(x, y1, pixmap.width(), y2 - y1 + 1, pixmap);
}

void drawThumbShadow(QPainter *painter, int x, int y, int w, int h)
{
    const QPixmap *piece = loaded().shadowFramePixmaps;
    painter->drawPixmap(x - 3, y - 2, piece[TopLeft]);
    drawShadowEdgeH(painter, x + 2, x + w - 3, y - 2, piece[Top]);
    painter->drawPixmap(x + w - 2, y - 2, piece[TopRight]);
    drawShadowEdgeV(painter, x + w, y + 4, y + h - 3, piece[Right]);
    painter->drawPixmap(x + w - 3, y + h - 2, piece[BottomRight]);
    drawShadowEdgeH(painter, x + 3, x + w - 4, y + h, piece[Bottom]);
    painter->drawPixmap(x - 3, y + h - 2, piece[BottomLeft]);
    drawShadowEdgeV(painter, x - 3, y + 4, y + h - 3, piece[Left]);
}

QImage withoutFolderBackdrop(const QImage &thumbnail)
{
    constexpr int tabRows = 6, tolerance = 48;
    QImage picture = thumbnail.convertToFormat(QImage::Format_ARGB32_Premultiplied);
    const QRgb backdrop = picture.pixel(picture.width() - 1, 0);
    const auto isBackdrop = [backdrop](QRgb pixel) {
        return qAbs(qRed(pixel) - qRed(backdrop)) < tolerance && qAbs(qGreen(pixel) - qGreen(backdrop)) < tolerance
            && qAbs(qBlue(pixel) - qBlue(backdrop)) < tolerance;
    };
    for (int y = 0; y < qMin(tabRows, picture.height()); ++y) {
        auto *row = reinterpret_cast<QRgb *>(picture.scanLine(y));
        std::replace_if(row, row + picture.width(), isBackdrop, 0);
    }
    return picture;
}

void drawThumbPicture(QPainter *painter, const QRect &rect, const ItemData *item)
{
    painter->setRenderHint(QPainter::SmoothPixmapTransform);
    painter->drawImage(rect, item->isDir() ? withoutFolderBackdrop(*item->thumbnail()) : *item->thumbnail());
    if (item->info()->isHidden())
        painter->fillRect(rect, QColor(255, 255, 255, 128));
}

void drawItemIcon(QPainter *painter, const QRect &area, const ItemData *item, bool selected)
{
    item->icon(sharedIconProvider(), area.width(), area.height())
        .paint(painter, area, Qt::AlignCenter, selected ? QIcon::Selected : QIcon::Normal, QIcon::Off);
}

// On a scaled screen a pen would lie half outside of the pixels that it is meant for.
void drawOutline(QPainter *painter, const QRect &r, int width, const QColor &color)
{
    painter->fillRect(r.left(), r.top(), r.width(), width, color);
    painter->fillRect(r.left(), r.bottom() + 1 - width, r.width(), width, color);
    painter->fillRect(r.left(), r.top(), width, r.height(), color);
    painter->fillRect(r.right() + 1 - width, r.top(), width, r.height(), color);
}

void drawSelectionFrame(QPainter *painter, const QRect &rect)
{
    drawOutline(painter, rect, 2, QColor(49, 106, 197));
    drawOutline(painter, rect.adjusted(2, 2, -2, -2), 1, Qt::white);
}

static QRect sourceCell(int cell, int size)
{
    const int side = size * loaded().stripScale;
    return { cell * side, 0, side, side };
}

static void drawCell(QPainter *painter, int x, int y, const QPixmap &strip, int cell, int size = markerSize)
{
    painter->drawPixmap(QRect(x, y, size, size), strip, sourceCell(cell, size));
}

static QVarLengthArray<StripCell, 4> stripCells(const ItemData *item, int flags, bool hovered)
{
    QVarLengthArray<StripCell, 4> cells;
    const bool offered = hovered && !item->isParentEntry();
    if ((flags & Look::TagIcon) && !item->isDir() && (hovered || item->isTagged()))
        cells.append({ Look::TagIcon, item->isTagged() ? TaggedCell : UntaggedCell });
    if ((flags & Look::RatingIcon) && (offered || item->hasRating()))
        cells.append({ Look::RatingIcon, FirstRatingCell + item->rating() });
    if ((flags & Look::ColorLabelIcon) && (offered || item->hasColorLabel()))
        cells.append({ Look::ColorLabelIcon, FirstLabelCell + item->colorLabel() });
    if ((flags & Look::CategoryIcon) && item->hasCatalogCategories())
        cells.append({ Look::CategoryIcon, KeywordsCell });
    return cells;
}

void drawItemStrip(QPainter *painter, int x, int y, const ItemData *item, int flags, bool hovered)
{
    for (const StripCell &marker : stripCells(item, flags, hovered)) {
        drawCell(painter, x, y, loaded().extraStrip, marker.cell);
        x += markerStep;
    }
}

int itemStripMarkerAt(const QPoint &pos, const QPoint &origin, const ItemData *item, int flags, bool hovered)
{
    QRect rect(origin, ratingIconSize());
    for (const StripCell &marker : stripCells(item, flags, hovered)) {
        if (rect.contains(pos))
            return marker.bit;
        rect.translate(markerStep, 0);
    }
    return 0;
}

void drawOverlayIcons(QPainter *painter, int x, int y, const ItemData *item, int flags)
{
    for (const InfoMarker &marker : infoMarkers) {
        if (!(flags & marker.bit) || !marker.applies(*item))
            continue;
        drawCell(painter, x - 13, y - 11, loaded().infoStrip, marker.cell, infoMarkerSize);
        x -= markerStep;
    }
}

void drawTagBox(QPainter *painter, int x, int y, const ItemData *item)
{
    drawItemStrip(painter, x, y, item, Look::TagIcon, true);
}

void drawRatingOrLabelIcon(QPainter *painter, const QRect &rect, const ItemData *item, int which)
{
    const int flag = which == 0 ? Look::RatingIcon : Look::ColorLabelIcon;
    drawItemStrip(painter, rect.center().x() - 6, rect.center().y() - 5, item, flag, false);
}

void drawRatingRow(QPainter *painter, const QRect &rect, const ItemData *item)
{
    for (int star = 0; star < item->rating(); ++star)
        drawCell(painter, rect.x() + star * markerSize, rect.center().y() - 5, loaded().ratingStrip, 0);
}

void drawRatingAndLabel(QPainter *painter, const QRect &rect, int rating, int label)
{
    static const QRgb labelColors[]
        = { 0xCF5C5C, 0xF7C505, 0x86BB00, 0x0085E6, 0x9664F0, 0xE57B0D, 0x7F7F7F, 0x0A0A0A, 0xFAFAFA };
    if (label >= 1 && label <= int(std::size(labelColors)))
        painter->fillRect(rect, QColor(labelColors[label - 1]));
    if (rating <= 0)
        return;

    painter->save();
    painter->setRenderHint(QPainter::Antialiasing);
    painter->setPen(QColor(228, 228, 228));
    painter->setBrush(QColor(228, 228, 228));
    const int side = qMin(rect.height(), 20);
    QRect square(rect.x() + (rect.width() - 5 * side) / 2, rect.y() + (rect.height() - side) / 2, side, side);
    for (int position = 1; position <= 5; ++position, square.translate(side, 0)) {
        if (position <= rating)
            loaded().star.paint(painter, square);
        else
            painter->drawEllipse(square.center() + QPoint(0, 1), 1, 1);
    }
    painter->restore();
}

QSize ratingIconSize()
{
    return { markerSize, markerSize };
}

static QPixmap copyOfCell(const QPixmap &strip, int cell, int size)
{
    QPixmap copy = strip.copy(sourceCell(cell, size));
    copy.setDevicePixelRatio(loaded().stripScale);
    return copy;
}

QIcon ratingIcon(int rating)
{
    return copyOfCell(loaded().extraStrip, FirstRatingCell + rating, markerSize);
}

QIcon colourLabelIcon(int label)
{
    return copyOfCell(loaded().extraStrip, FirstLabelCell + label, markerSize);
}

QPixmap labelIconPixmap(int bit)
{
    const auto marker = std::find_if(
        std::begin(infoMarkers), std::end(infoMarkers), [bit](const InfoMarker &one) { return one.bit == uint(bit); });
    return copyOfCell(loaded().infoStrip, marker == std::end(infoMarkers) ? 0 : marker->cell, infoMarkerSize);
}
