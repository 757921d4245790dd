// The picture and what is drawn over it.
#include "views/picture/mybitmapview.h"

#include "platform/trace.h"
#include "views/picture/gridpainter.h"
#include "views/picture/mymovie.h"

#include <QPainterPath>

// An invalid colour is allowed, and paint() then fills with black. Setters for what lies around or
// over the picture call update(), while those that change how its pixels look call
// discardRendering().
void MyBitmapView::setBackgroundColor(const QColor &color)
{
    background = color;
    update();
}

void MyBitmapView::setUseChecker(bool on)
{
    checkerShown = on;
    update();
}

void MyBitmapView::setCheckerboard(const QColor &light, const QColor &dark, int size)
{
    // The size is kept within 1 to 1024, so 0 becomes 1. The tile is made once here and serves as
    // a brush in paint().
    checkerTile = ::checkerTile(light, dark, qBound(1, size, 1024));
    update();
}

void MyBitmapView::setBorderLine(bool on, const QColor &color)
{
    borderShown = on;
    borderColor = color;
    update();
}

void MyBitmapView::setGamma(double gamma)
{
    // Renderer and thread both draw the picture, so they need the same gamma, or its look would
    // change when the thread's image arrives.
    renderer.setGamma(gamma);
    resizeThread.setGamma(gamma);
    discardRendering();
}

void MyBitmapView::setChannelMode(int mode)
{
    // The thread is not told, because canResample() keeps it out for modes other than Normal.
    renderer.setChannelMode(mode);
    discardRendering();
    emit channelChanged();
}

void MyBitmapView::setUseTransparentIndex(bool on)
{
    renderer.setUseTransparentIndex(on);
    discardRendering();
    emit channelChanged();
}

void MyBitmapView::setZoomFilters(int zoomOut, int zoomIn)
{
    zoomOutFilter = zoomOut;
    zoomInFilter = zoomIn;
    // A filter of -1 means no smoothing in that direction: with 3 and -1 only SmoothZoomOut is
    // set.
    interaction &= ~(SmoothZoomOut | SmoothZoomIn);
    interaction |= (zoomOut != -1 ? SmoothZoomOut : 0) | (zoomIn != -1 ? SmoothZoomIn : 0);
    discardRendering();
}

void MyBitmapView::toggleUseSmooth()
{
    // With both flags on, they are remembered and the exclusive or clears them; the next call
    // finds none set, and the same step brings both back.
    const int smooth = interaction & (SmoothZoomOut | SmoothZoomIn);
    if (smooth)
        savedSmoothFlags = smooth;
    interaction ^= savedSmoothFlags;
    discardRendering();
}

void MyBitmapView::setDisplaySharpen(int amount)
{
    displaySharpen = amount;
    discardRendering();
}

void MyBitmapView::setShowGrid(bool on)
{
    gridShown = on;
    update();
}

void MyBitmapView::setGridSettings(const GridSettings &settings)
{
    grid = settings;
    grid.horizontalDivisions = qMax(grid.horizontalDivisions, 1);
    grid.verticalDivisions = qMax(grid.verticalDivisions, 1);
    update();
}

void MyBitmapView::setRegions(const QList<FaceRegion> &regions)
{
    faceRegions = regions;
    update();
}

void MyBitmapView::setOverlayObject(BitmapObject *object)
{
    // An object is placed here only when there was none before; one that replaces another keeps
    // the place it has.
    if (object && !overlayObject)
        object->placeInImage(shown.width(), shown.height());
    overlayObject = object;
    update();
}

void MyBitmapView::setGuideLines(int lines)
{
    guides = lines;
    update();
}

QSize MyBitmapView::deviceSize() const
{
    // Rounds after multiplying, so a width of 100.4 at a ratio of 1.5 gives 151 and not 150. The
    // result is at least 1 x 1, because sourceOf() divides by it.
    return (exactDisplayed * devicePixelRatioF()).toSize().expandedTo(QSize(1, 1));
}

bool MyBitmapView::isTransparent() const
{
    return shown.hasAlpha() || shown.transparentIndex() >= 0 || (shown.paletteData() && shown.paletteData()->hasAlpha);
}

bool MyBitmapView::isSmooth() const
{
    if (movie || stretchesResolution())
        return false;
    // The width alone decides the direction, and equal widths count as zooming in.
    return interaction & (deviceSize().width() < imageSize().width() ? SmoothZoomOut : SmoothZoomIn);
}

// The resize thread knows neither channel modes nor transparent palette entries.
bool MyBitmapView::canResample() const
{
    // Transparency is accepted only as an alpha channel, and a film is left to the renderer.
    return hasImage() && !movie && !tiled && previewFactor == 1 && channelMode() == BitmapRenderer::Normal
        && (shown.hasAlpha() || !isTransparent());
}

void MyBitmapView::discardRendering()
{
    cache.clear();
    requestPreparedImage();
    update();
}

void MyBitmapView::requestPreparedImage()
{
    // The old image goes and the number moves on even when nothing new is asked for, so a late
    // result for the former state is refused.
    preparedImage = QImage();
    ++resizeRequestId;
    if (!canResample())
        return;
    const QSize target = deviceSize();
    // Sharpening comes first and works at the picture's own size. Otherwise a reduced size is
    // prepared, with at most 4 times the picture's pixels: 1000 x 1000 at 50 by 1000 percent would
    // be 500 x 10000, 5 million against 4, and is refused. The 64-bit product keeps large sizes
    // from overflowing.
    if (displaySharpen > 0) {
        resizeThread.set(shown, colorTransform, displaySharpen, resizeRequestId);
    } else if ((interaction & SmoothZoomOut) && zoomOutFilter != -1 && (horizontalZoom < 100 || verticalZoom < 100)
        && qint64(target.width()) * target.height() <= 4LL * shown.width() * shown.height()) {
        resizeThread.set(shown, colorTransform, target.width(), target.height(), zoomOutFilter, resizeRequestId,
            stretchesResolution());
    }
}

void MyBitmapView::onThreadImageResized(const QImage &image, int id)
{
    if (image.isNull())
        return;
    platform::trace("@@ onThreadImageResized %d\n", id);
    // The state has changed since this image was ordered, so it no longer fits.
    if (id != resizeRequestId)
        return;
    platform::trace("@@ onThreadImageResized ok %d %d\n", image.width(), image.height());
    preparedImage = image;
    cache.clear();
    update();
}

void MyBitmapView::paintEvent(QPaintEvent *event)
{
    QPainter painter(this);
    paint(painter, event);
}

void MyBitmapView::paint(QPainter &painter, QPaintEvent *event)
{
    event->accept();
    // Being painted means being in sight, so a film that onFrameChanged() has paused goes on.
    if (movie)
        movie->resume();
    painter.fillRect(event->rect(), background.isValid() ? background : Qt::black);
    if (!hasImage())
        return;
    if (checkerShown && isTransparent()) {
        // Lets the pattern move with the picture when it is scrolled.
        painter.setBrushOrigin(-scroll);
        painter.fillRect(imageRect() & event->rect(), QBrush(checkerTile));
    }
    paintImage(painter, event->rect());

    if (borderShown) {
        painter.setPen(borderColor);
        // The line runs just outside the picture: one from 10 to 109 gets its lines at 9 and 110.
        // The widget is widened by a pixel before the cut, so an edge out of sight does not show
        // as a line at the widget's border.
        painter.drawRect((imageRect() & rect().adjusted(-1, -1, 1, 1)).adjusted(-1, -1, 0, 0));
    }
    // During a drag the unfinished area is drawn. As long as anchor and moving point are equal,
    // the existing selection stays in sight.
    if (dragMode == Selecting && selection.anchor != selection.moving)
        paintSelection(painter, selection.spanned());
    else if (selection.rect.isValid())
        paintSelection(painter, selection.rect);
    if (gridShown)
        paintGrid(painter, grid, imageRect(), rect(), imageScale() * 100);
    paintRegions(painter);
    if (overlayObject)
        paintOverlayObject(painter);
}

// Tiling goes first. Then paintEnlarged() either draws and answers true, or refuses and leaves the
// work to the prepared image or, while there is none, to the renderer.
void MyBitmapView::paintImage(QPainter &painter, const QRect &exposed)
{
    if (isTiling()) {
        paintTiles(painter);
    } else if (paintEnlarged(painter)) {
        return;
    } else if (preparedImage.isNull()) {
        paintRendered(painter, exposed);
    } else {
        platform::trace("DRAW resized Bitmap  %d %d\n", preparedImage.width(), preparedImage.height());
        paintPrepared(painter);
    }
}

// The part of the scaled image that lies in the widget, in device pixels.
QRect MyBitmapView::visibleDeviceRect() const
{
    const qreal ratio = devicePixelRatioF();
    // The extra pixel makes up for fractions lost in rounding. The result is empty when the
    // picture lies out of sight.
    return QRect((QPointF(scroll) * ratio).toPoint(), (QSizeF(size()) * ratio).toSize() + QSize(1, 1))
        & QRect(QPoint(), deviceSize());
}

// One image pixel to one device pixel; the position counts from the scaled image's corner.
void MyBitmapView::drawInDevicePixels(QPainter &painter, const QPoint &position, const QImage &image) const
{
    const qreal ratio = devicePixelRatioF();
    // At a ratio of 2 and a scroll of 10, position 100 becomes 80 device pixels and is drawn at
    // 40, where an image 200 wide covers 100.
    const QPoint onDevice = position - (QPointF(scroll) * ratio).toPoint();
    painter.drawImage(QRectF(QPointF(onDevice) / ratio, QSizeF(image.size()) / ratio), image);
}

// The image pixels behind a part of the scaled image.
static QRectF sourceOf(const QRect &part, const QSize &scaled, const QSize &source)
{
    // For a picture of 400 shown at 200, the part from 100 with a width of 50 comes from 200 with
    // a width of 100. With the two sizes exchanged it maps the other way, as paintEnlarged() does.
    return QTransform::fromScale(qreal(source.width()) / scaled.width(), qreal(source.height()) / scaled.height())
        .mapRect(QRectF(part));
}

void MyBitmapView::paintPrepared(QPainter &painter)
{
    const QSize device = deviceSize();
    // Sharpened at its own size. A painter that reduces it would leave out pixels.
    if (preparedImage.width() > device.width() && preparedImage.height() > device.height() && isSmooth()) {
        // The reduced copy is kept until the size or the prepared image changes; the cache key
        // tells a new image of the same size from the old one.
        if (reducedImage.size() != device || reducedKey != preparedImage.cacheKey())
            reducedImage = preparedImage.scaled(device, Qt::IgnoreAspectRatio, Qt::SmoothTransformation);
        reducedKey = preparedImage.cacheKey();
        drawInDevicePixels(painter, QPoint(), reducedImage);
        return;
    }
    if (preparedImage.size() == device) {
        drawInDevicePixels(painter, QPoint(), preparedImage);
        return;
    }
    // The sizes differ, for example right after zooming, so the painter scales just the visible
    // part.
    const QRect visible = imageRect() & rect();
    painter.drawImage(visible, preparedImage, sourceOf(visible.translated(scroll), displayed, preparedImage.size()));
}

bool MyBitmapView::paintEnlarged(QPainter &painter)
{
    // The filter has to be above 0 and at least one direction enlarged; a false answer draws
    // nothing and lets paintImage() go on.
    if (zoomInFilter <= 0 || (horizontalZoom <= 100 && verticalZoom <= 100) || !isSmooth() || !canResample())
        return false;
    // With a margin, so that the filter sees the pixels just out of sight.
    const QRect source
        = sourceOf(visibleDeviceRect(), deviceSize(), shown.size()).toAlignedRect().adjusted(-3, -3, 3, 3)
        & shown.rect();
    // The widened source is mapped back, so the image begins out of sight on a whole source pixel.
    // At four times the size, a visible part from 200 with a width of 100 needs source 50 to 74,
    // widened to 47 to 77, and is drawn from 188 with a width of 124.
    const QRect target = sourceOf(source, shown.size(), deviceSize()).toRect();
    // The image comes back from this call and not through onThreadImageResized(), so it needs no
    // request number.
    const QImage image = resizeThread.finish(shown, colorTransform, source, target.size(), zoomInFilter, false);
    if (image.isNull())
        return false;
    drawInDevicePixels(painter, target.topLeft(), image);
    return true;
}

void MyBitmapView::paintRendered(QPainter &painter, const QRect &exposed)
{
    const QRect visible = visibleDeviceRect();
    if (visible.isEmpty() || !exposed.intersects(imageRect()))
        return;
    const auto render = isSmooth() ? &BitmapRenderer::renderSmooth : &BitmapRenderer::renderScaled;
    // The cache asks for the parts it needs and may hold another region than the visible one, so
    // its own corner decides where the image is drawn.
    cache.cover(
        visible, [&](const QRect &part) { return (renderer.*render)(shown, colorTransform, part, deviceSize()); });
    drawInDevicePixels(painter, cache.region().topLeft(), cache.image());
}

void MyBitmapView::paintTiles(QPainter &painter)
{
    // Tiles are drawn at the picture's own size. Of a picture larger than the widget only the part
    // that fits is rendered, since the first tile already reaches the edge.
    const QRect tile = shown.rect() & rect();
    cache.cover(tile, [this](const QRect &part) { return renderer.render(shown, colorTransform, part); });
    painter.setBrushOrigin(0, 0);
    painter.fillRect(rect(), QBrush(cache.image().convertToFormat(QImage::Format_ARGB32_Premultiplied)));
}

static void paintGuides(QPainter &painter, const QPoint &first, const QPoint &last, int guides)
{
    // Over a width of 1000, Thirds gives an inset of 333 and lines at 333 and 667; the other
    // guides take a share of about 0.382, which gives 381 and 619.
    const QPoint extent = last - first;
    const double share = 1.618 / 4.236;
    const QPoint inset = guides == MyBitmapView::Thirds ? QPoint(extent.x() / 3, extent.y() / 3)
                                                        : QPoint(int(extent.x() * share), int(extent.y() * share));
    painter.setPen(QPen(Qt::white, 0));
    for (int x : { first.x() + inset.x(), last.x() - inset.x() })
        painter.drawLine(x, first.y(), x, last.y());
    for (int y : { first.y() + inset.y(), last.y() - inset.y() })
        painter.drawLine(first.x(), y, last.x(), y);
}

static void paintHandles(QPainter &painter, const QPoint &first, const QPoint &last)
{
    const int columns[] = { first.x(), (first.x() + last.x()) / 2, last.x() };
    const int rows[] = { first.y(), (first.y() + last.y()) / 2, last.y() };
    painter.setPen(Qt::black);
    painter.setBrush(Qt::white);
    // Counts through a grid of three by three, where 5 is column 2 in row 1, the middle of the
    // right side. 4 is the centre and gets no handle.
    for (int i = 0; i < 9; ++i) {
        if (i != 4)
            painter.drawRect(columns[i % 3] - 3, rows[i / 3] - 3, 6, 6);
    }
}

void MyBitmapView::paintSelection(QPainter &painter, const QRect &area)
{
    const QPoint first = mapFromImage(area.topLeft());
    // The last pixel still belongs to the area, so its far edge is mapped: pixels 10 to 19 end at
    // 20.
    const QPoint last = mapFromImage(area.bottomRight() + QPoint(1, 1));
    const QRectF frame{ QPointF(first), QPointF(last) };
    QTransform turn;
    if (selection.isRotated()) {
        // A selection that is being moved takes its centre along; one that is being resized does not.
        const bool moved = dragMode == Selecting && hitZone == InsideSelection;
        const QPoint center = mapFromImage((moved ? area : selection.rect).center());
        turn.translate(center.x(), center.y()).rotate(selection.angle).translate(-center.x(), -center.y());
    }

    painter.save();
    if (interaction & ShadeOutsideSelection) {
        // The default odd-even filling leaves the selection as a hole in the shade. Its outline is
        // turned by hand, because the painter is not turned yet and the widget's rectangle must
        // stay straight.
        QPainterPath outside;
        outside.addRect(rect());
        outside.addPolygon(turn.map(QPolygonF(frame)));
        painter.fillPath(outside, QColor(0, 0, 0, 128));
    }
    painter.setTransform(turn, true);
    painter.setBrush(Qt::NoBrush);
    // White dashes over a solid black line stay visible on light and dark pictures.
    painter.setPen(QPen(Qt::black, 1));
    painter.drawRect(frame);
    painter.setPen(QPen(Qt::white, 1, Qt::DashLine));
    painter.drawRect(frame);
    if (guides != NoGuides)
        paintGuides(painter, first, last, guides);
    paintHandles(painter, first, last);
    painter.restore();
}

static void paintRegionName(QPainter &painter, const QRect &frame, const QString &name)
{
    QRect box = painter.fontMetrics().boundingRect(QRect(), Qt::AlignCenter, name);
    // The name goes 10 pixels above the frame, or inside it when the frame begins within 20 pixels
    // of the top and leaves no room.
    if (frame.top() <= 20)
        box.moveTop(frame.top() + 10);
    else
        box.moveBottom(frame.top() - 10);
    box.adjust(-4, -4, 4, 4);
    box.moveCenter(QPoint(frame.center().x(), box.center().y()));
    painter.setPen(QColor(198, 198, 198));
    painter.setBrush(QColor(50, 50, 50));
    painter.drawRect(box);
    painter.setPen(QColor(200, 200, 200));
    painter.drawText(box, Qt::AlignCenter, name);
}

void MyBitmapView::paintRegions(QPainter &painter)
{
    if (faceRegions.isEmpty())
        return;
    painter.save();
    for (const FaceRegion &region : qAsConst(faceRegions)) {
        // The numbers are the file's claim.
        const QRectF part = region.rect & QRectF(0, 0, 1, 1);
        // The rectangle is tested before and after the cut, because QRectF straightens negative
        // sizes when it intersects.
        if (!region.rect.isValid() || !part.isValid())
            continue;
        // Relative numbers become widget pixels: 0.25 of a displayed width of 800 with a scroll of
        // 50 lies at 150.
        const QRect frame(int(displayed.width() * part.x()) - scroll.x(),
            int(displayed.height() * part.y()) - scroll.y(), int(displayed.width() * part.width()),
            int(displayed.height() * part.height()));
        painter.setPen(Qt::yellow);
        painter.setBrush(Qt::NoBrush);
        painter.drawRect(frame);
        if (region.name.isEmpty())
            continue;
        QFont nameFont = font();
        // In a frame lower than 20 pixels the name shrinks with the zoom, to 5.5 points at 50
        // percent. The lower limit is 1, because a point size must be above 0.
        nameFont.setPointSizeF(frame.height() >= 20 ? 11 : qMax(1.0, horizontalZoom * 11 / 100.0));
        painter.setFont(nameFont);
        paintRegionName(painter, frame, region.name);
    }
    painter.restore();
}

// Left, right, top, bottom.
std::array<QRect, 4> MyBitmapView::objectHandles() const
{
    // There must be an overlay object. The handles are 9 x 9 widget pixels around the mapped
    // point, so they keep their size at every zoom.
    const QRect area = overlayObject->rect();
    const QPoint center = area.center();
    const auto handleAt
        = [this](int x, int y) { return QRect(mapFromImage(QPoint(x, y)) - QPoint(4, 4), QSize(9, 9)); };
    return { handleAt(area.left(), center.y()), handleAt(area.right(), center.y()), handleAt(center.x(), area.top()),
        handleAt(center.x(), area.bottom()) };
}

void MyBitmapView::paintOverlayObject(QPainter &painter)
{
    painter.save();
    // The clip is set in widget coordinates, before the painter is moved and scaled. The scroll
    // counts in widget pixels too and so comes before the scale; after it the object paints in
    // image pixels.
    painter.setClipRect(imageRect() & rect());
    painter.translate(-scroll);
    painter.scale(imageScale().x(), imageScale().y());
    overlayObject->paint(&painter);
    painter.restore();
    // The painter is restored by now, so the handles are neither scaled nor cut off at the
    // picture's edge.
    if (!overlayObject->isResizable())
        return;
    painter.setPen(Qt::white);
    painter.setBrush(Qt::black);
    for (const QRect &handle : objectHandles())
        painter.drawRect(handle);
}
