/*
 * Keeps the shared-memory buffers that a window is painted on, each large enough for the content
 * and the frame around it. beginPaint() has takeBuffer() choose a buffer that the compositor isn't
 * reading, and content becomes a view of the pixels within its frame. flush() turns the changed
 * region into buffer pixels, draws the frame if it is dirty and hands the current buffer to the
 * window. A flush during painting waits in unflushed until endPaint().
 */
#include "platform/linux/wayland/backingstore.h"

#include "platform/linux/wayland/window.h"

#include <QGuiApplication>
#include <QPainter>
#include <QPalette>

#include <qpa/qplatformscreen.h>

#include <QtWaylandClient/private/qwaylandabstractdecoration_p.h>
#include <QtWaylandClient/private/qwaylanddisplay_p.h>
#include <QtWaylandClient/private/qwaylandshmbackingstore_p.h>

#include <cstring>

using platform::WaylandBackingStore;
using QtWaylandClient::QWaylandShmBuffer;

WaylandBackingStore::WaylandBackingStore(QWindow *window, QtWaylandClient::QWaylandDisplay *display)
    : QPlatformBackingStore(window)
    , display(display)
{
}

WaylandBackingStore::~WaylandBackingStore() = default;

platform::WaylandWindow *WaylandBackingStore::handle() const
{
    return static_cast<WaylandWindow *>(window()->handle());
}

void WaylandBackingStore::resize(const QSize &size, const QRegion &)
{
    contentSize = size;
}

// Null while the compositor reads them all.
QWaylandShmBuffer *WaylandBackingStore::freeBuffer(const QSize &pixels)
{
    constexpr size_t most = 5;
    for (auto buffer = buffers.begin(); buffer != buffers.end();) {
        if (!(*buffer)->busy() && (*buffer)->size() == pixels) {
            // Splicing moves the list node, not the buffer, so current and other pointers stay
            // valid.
            buffers.splice(buffers.begin(), buffers, buffer);
            return buffers.front().get();
        }
        // Idle buffers of another size go, except the current one: takeBuffer() still copies from
        // it, and content still points into it.
        const bool isNeeded = (*buffer)->busy() || buffer->get() == current;
        buffer = isNeeded ? std::next(buffer) : buffers.erase(buffer);
    }
    if (buffers.size() == most)
        return nullptr;
    const QImage::Format format = QPlatformScreen::platformScreenForWindow(window())->format();
    buffers.push_front(std::make_unique<QWaylandShmBuffer>(display, pixels, format));
    return buffers.front().get();
}

// With the frame.
QSize WaylandBackingStore::pixelSize() const
{
    // Content of 800 x 600 with margins of 4, 36, 4 and 4 makes 808 x 640, at 1.25 thus 1010 x 800
    // pixels.
    return (QSizeF(contentSize.grownBy(handle()->frameMargins())) * handle()->devicePixelRatio()).toSize();
}

void WaylandBackingStore::takeBuffer()
{
    const qreal ratio = handle()->devicePixelRatio();
    const QMargins frame = handle()->frameMargins();
    const QSize pixels = pixelSize();
    QWaylandShmBuffer *buffer = freeBuffer(pixels);
    // All five buffers are taken, so this blocks until events from the compositor have set one
    // free.
    while (!buffer) {
        display->blockingReadEvents();
        buffer = freeBuffer(pixels);
    }
    QImage &image = *buffer->image();
    // This copy shares the old buffer's pixels, which remain in place because freeBuffer() keeps
    // the current buffer.
    const QImage former = content;
    const bool isSameSize = current && current->size() == pixels;
    // Only what has changed is painted.
    if (isSameSize && current != buffer)
        std::memcpy(image.bits(), current->image()->constBits(), size_t(image.sizeInBytes()));
    if (!isSameSize) {
        // At a scale such as 150 %, widgets leave lines between them that none paints.
        image.fill(window()->requestedFormat().hasAlpha() ? QColor(Qt::transparent)
                                                          : QGuiApplication::palette().color(QPalette::Window));
        if (handle()->decoration())
            handle()->decoration()->update();
    }
    current = buffer;

    const QMargins framePixels(qRound(frame.left() * ratio), qRound(frame.top() * ratio), qRound(frame.right() * ratio),
        qRound(frame.bottom() * ratio));
    // In the buffer of 1010 x 800 at 1.25, the margins are 5, 45, 5 and 5 pixels, which leaves
    // 1000 x 750.
    inner = image.rect().marginsRemoved(framePixels);
    // No pixels are copied: painting on content writes straight into the buffer. The line length
    // is that of the whole buffer, as each row of content skips the frame.
    content = QImage(image.scanLine(inner.top()) + inner.left() * image.depth() / 8, inner.width(), inner.height(),
        image.bytesPerLine(), image.format());
    content.setDevicePixelRatio(ratio);
    // When a window leaves full screen, the frame may come after the content, which isn't painted again.
    if (!isSameSize && former.size() == content.size())
        QPainter(&content).drawImage(0, 0, former);
}

void WaylandBackingStore::beginPaint(const QRegion &region)
{
    isPainting = true;
    handle()->createDecoration();
    takeBuffer();
    handle()->setCanResize(false);

    if (!window()->requestedFormat().hasAlpha())
        return;
    // The buffer holds the last picture, and translucent painting would add to it. Only in Source
    // mode does a transparent fill replace pixels.
    QPainter painter(&content);
    painter.setCompositionMode(QPainter::CompositionMode_Source);
    for (const QRect &area : region)
        painter.fillRect(area, Qt::transparent);
}

void WaylandBackingStore::endPaint()
{
    // Cleared before the flush, which would otherwise just put the region back into unflushed.
    isPainting = false;
    if (!unflushed.isEmpty())
        flush(window(), std::exchange(unflushed, {}), {});
    handle()->setCanResize(true);
}

void WaylandBackingStore::flush(QWindow *, const QRegion &region, const QPoint &)
{
    if (isPainting) {
        unflushed |= region;
        return;
    }
    if (handle()->isAboutToPaintAnotherSize(contentSize))
        return;
    // The frame may have come or gone since, and the content isn't painted again.
    if (current->size() != pixelSize())
        takeBuffer();
    const QRect all(QPoint(), current->size());
    const QMargins frame = handle()->frameMargins();
    const qreal ratio = handle()->devicePixelRatio();
    QRegion changed;
    for (const QRect &area : region) {
        // Rounded outwards, so that pixels covered in part count too: at 1.25, x from 5 to 8
        // becomes 6.25 to 10, thus 6 to 10.
        const QRectF place(
            QPointF(area.topLeft() + QPoint(frame.left(), frame.top())) * ratio, QSizeF(area.size()) * ratio);
        changed += place.toAlignedRect() & all;
    }
    if (handle()->decoration() && handle()->decoration()->isDirty()) {
        drawFrame();
        changed = all;
    }
    handle()->show(current, contentSize.grownBy(frame), changed);
}

void WaylandBackingStore::drawFrame()
{
    QPainter painter(current->image());
    painter.setRenderHint(QPainter::SmoothPixmapTransform);
    painter.setCompositionMode(QPainter::CompositionMode_Source);
    // The frame's image spans the whole buffer, and without this clip it would overwrite the
    // content.
    painter.setClipRegion(QRegion(current->image()->rect()) - inner);
    painter.drawImage(current->image()->rect(), handle()->frameImage());
}
