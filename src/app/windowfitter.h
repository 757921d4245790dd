// Fits the main window to a viewer's image, and gives the browser its size back. A child of the main window.
#pragma once

#include <QObject>
#include <QRect>

class PageTabs;

struct WindowMeasures {
    QRect frame;
    QRect available; // of the screen
    QSize chrome;    // what the client area holds beside the image
    QSize border;    // what the frame adds to the client area
    QSize minimum;   // of the client area
    int scrollBarExtent = 0;
};

// The frame around an image of this size. A scalable image shrinks to the screen; another gets scroll bars.
QRect fittedFrame(const QSize &image, bool scalable, const WindowMeasures &window);

class WindowFitter : public QObject {
    Q_OBJECT

public:
    WindowFitter(QWidget *window, PageTabs *tabs);

    void onResizeRequested(const QSize &size, const QSize &zoomedSize, bool zoomed, bool fitDesktop);

    QRect previousGeometry; // before the first fitting; null when there was none

private:
    void onCurrentPageChanged();

    QWidget *const window;
    PageTabs *const tabs;
    QByteArray browserState;
};
