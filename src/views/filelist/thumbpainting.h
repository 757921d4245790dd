// What the thumbnail cells, the details view, the rating widgets and the settings share: the shadow,
// the markers cut from three strips of icons, and the rating line. Logical pixels; GUI thread.
#pragma once

#include <QIcon>
#include <QRect>

class ItemData;
class QFileIconProvider;
class QPainter;
struct ThumbAppearance;

constexpr int markerSize = 13;
constexpr int markerStep = 14; // from one cell of the marker strip to the next

// The drawing functions load the pictures themselves.
void initThumbFramePixmaps();
void ensureThumbFramePixmaps();
QFileIconProvider *sharedIconProvider();

// Geometry of a cell
QSize thumbCellSize(bool labels, bool nameOnly, ThumbAppearance &appearance);
QSize thumbCellSize(bool labels, bool nameOnly, ThumbAppearance &appearance, int width, int height);
QRect thumbImageRect(const QRect &cell, const ThumbAppearance &appearance);

void drawThumbShadow(QPainter *painter, int x, int y, int w, int h);
void drawShadowEdgeH(QPainter *painter, int x1, int x2, int y, const QPixmap &pixmap);
void drawShadowEdgeV(QPainter *painter, int x, int y1, int y2, const QPixmap &pixmap);
// Beside its tab, a folder's stored thumbnail has the background of the theme that it was made in.
QImage withoutFolderBackdrop(const QImage &thumbnail);
// The item's thumbnail, which must exist, veiled when the file is hidden.
void drawThumbPicture(QPainter *painter, const QRect &rect, const ItemData *item);
// For an item without a thumbnail.
void drawItemIcon(QPainter *painter, const QRect &area, const ItemData *item, bool selected);
void drawOutline(QPainter *painter, const QRect &outer, int width, const QColor &color);
// Three lines, from rect inwards.
void drawSelectionFrame(QPainter *painter, const QRect &rect);

// flags are ThumbAppearance::Overlay bits.
void drawItemStrip(QPainter *painter, int x, int y, const ItemData *item, int flags, bool hovered);
// The Overlay bit of the strip's cell under pos, or 0. origin is the strip's top left corner.
int itemStripMarkerAt(const QPoint &pos, const QPoint &origin, const ItemData *item, int flags, bool hovered);
// From the corner (x, y) leftwards.
void drawOverlayIcons(QPainter *painter, int x, int y, const ItemData *item, int flags);
void drawTagBox(QPainter *painter, int x, int y, const ItemData *item);
// which: 0 the rating, 1 the colour label.
void drawRatingOrLabelIcon(QPainter *painter, const QRect &rect, const ItemData *item, int which);
void drawRatingRow(QPainter *painter, const QRect &rect, const ItemData *item);
void drawRatingAndLabel(QPainter *painter, const QRect &rect, int rating, int label);

QSize ratingIconSize();
QIcon ratingIcon(int rating);
QIcon colourLabelIcon(int label);
// The marker of one ThumbAppearance::Overlay bit.
QPixmap labelIconPixmap(int bit);
