// What a WaylandWindow is painted on, with as many pixels as the screen has in its place.
#pragma once

#include <qpa/qplatformbackingstore.h>

#include <list>
#include <memory>

namespace QtWaylandClient {
class QWaylandDisplay;
class QWaylandShmBuffer;
} // namespace QtWaylandClient

namespace platform {

class WaylandWindow;

class WaylandBackingStore : public QPlatformBackingStore {
public:
    WaylandBackingStore(QWindow *window, QtWaylandClient::QWaylandDisplay *display);
    ~WaylandBackingStore() override;

    void resize(const QSize &size, const QRegion &staticContents) override;
    void beginPaint(const QRegion &region) override;
    QPaintDevice *paintDevice() override { return &content; }
    void endPaint() override;
    void flush(QWindow *window, const QRegion &region, const QPoint &offset) override;
    QImage toImage() const override { return content; }

private:
    using Buffer = QtWaylandClient::QWaylandShmBuffer;

    WaylandWindow *handle() const;
    Buffer *freeBuffer(const QSize &pixels);
    QSize pixelSize() const;
    void takeBuffer();
    void drawFrame();

    QtWaylandClient::QWaylandDisplay *const display;
    std::list<std::unique_ptr<Buffer>> buffers; // the compositor may still read some of them
    Buffer *current = nullptr;
    QRect inner;    // the pixels within the frame
    QImage content; // these pixels in the current buffer
    QSize contentSize;
    QRegion unflushed;
    bool isPainting = false;
};

} // namespace platform
