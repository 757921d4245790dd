// A window of Qt's Wayland platform that is drawn in the screen's own pixels at any scale, and comes to the front when
// it is told to.
#pragma once

#include <QDeadlineTimer>
#include <QPointer>

#include <QtWaylandClient/private/qwaylandshmwindow_p.h>

struct gtk_surface1;
struct wp_viewport;
struct zwp_idle_inhibitor_v1;

namespace platform {

class WaylandDesktop;

class WaylandWindow : public QtWaylandClient::QWaylandShmWindow {
public:
    WaylandWindow(QWindow *window, const WaylandDesktop &desktop);
    ~WaylandWindow() override;

    void setGeometry(const QRect &geometry) override;
    void setVisible(bool visible) override;
    void setWindowState(Qt::WindowStates states) override;
    void requestActivateWindow() override;
    qreal devicePixelRatio() const override { return pixelRatio; }
    void ensureSize() override;

    // A property of the QWindow: the user works in it.
    static constexpr char isUsed[] = "isUsed";

    inline static QPointer<QWindow> lastActive; // no menu and no list

    // Only while the window is seen.
    static void keepScreenOn(bool on);
    // A screen that is switched on again gets its windows back before it tells how many pixels it has.
    static void onScreenPixelsChanged();

    // The desktop has given the window another size, which its widgets hear of in a moment.
    bool isAboutToPaintAnotherSize(const QSize &contentSize) const;
    // The buffer covers an area of this size, the frame included, with any number of pixels.
    void show(QtWaylandClient::QWaylandBuffer *buffer, const QSize &size, const QRegion &changedPixels);
    QImage frameImage();

private:
    void onSurfaceCreated();
    void onSurfaceDestroyed();
    void onScreenChanged();
    void onActiveWindowChanged(const QWindow *active);
    void findScreen();
    void updatePixelRatio();
    void updateInhibitor();
    gtk_surface1 *surfaceForGnome();
    void putOverParent();
    void activate(const QByteArray &token);

    const WaylandDesktop &desktop;
    qreal pixelRatio;
    bool wasMinimized = false; // by the program, or by the button in its frame
    QDeadlineTimer minimizing;
    wp_viewport *viewport = nullptr;
    gtk_surface1 *gnomeSurface = nullptr; // see surfaceForGnome()
    zwp_idle_inhibitor_v1 *inhibitor = nullptr;
};

} // namespace platform
