// The title bar and edges of a window where the desktop draws none, as GNOME does on Wayland.
#pragma once

#include <QElapsedTimer>

#include <QtWaylandClient/private/qwaylandabstractdecoration_p.h>

namespace platform {

class WaylandFrame : public QtWaylandClient::QWaylandAbstractDecoration {
public:
    QMargins margins() const override;
    bool handleMouse(QtWaylandClient::QWaylandInputDevice *device, const QPointF &local, const QPointF &global,
        Qt::MouseButtons buttons, Qt::KeyboardModifiers modifiers) override;
    bool handleTouch(QtWaylandClient::QWaylandInputDevice *device, const QPointF &local, const QPointF &global,
        Qt::TouchPointState state, Qt::KeyboardModifiers modifiers) override;

protected:
    void paint(QPaintDevice *device) override;

private:
    enum Button { NoButton, Minimize, Maximize, Close };

    bool isMaximized() const;
    // From the right; null when the window has no such button.
    QRect placeOf(Button button) const;
    Button buttonAt(const QPoint &place) const;
    Qt::Edges edgesAt(const QPoint &place) const;
    void press(Button button);
    void setHovered(Button button);

    Button hovered = NoButton, pressed = NoButton;
    QElapsedTimer lastClick;
};

} // namespace platform
