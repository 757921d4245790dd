/*
 * Shows a label near a point and watches the whole application for the event that ends it.
 * showText() creates the tip or reuses the current one, notes the owner and its rectangle, then
 * sizes, places and shows it. eventFilter() calls dismiss() on a click, wheel turn, focus change
 * or a pointer outside the rectangle. The tip is either a window or a child of the owner's window,
 * and its placing, mouse handling and background depend on which.
 */
#include "widgets/mytooltip.h"

#include "platform/session.h"
#include "platform/trace.h"

#include <QScreen>
#include <QStyleOption>
#include <QStylePainter>
#include <QToolTip>

static QPointer<MyTooltip> currentTip;

// A window of its own couldn't follow the pointer where the desktop decides on its place.
static bool staysInWindow(const QWidget *owner)
{
    return owner && !platform::canPlaceWindows();
}

MyTooltip::MyTooltip(QWidget *parent)
    : QLabel(staysInWindow(parent) ? parent->window() : parent, staysInWindow(parent) ? Qt::Widget : Qt::ToolTip)
{
    // As a child the label would catch the mouse meant for the widgets under it, and it would have
    // no background fill unless asked.
    setAttribute(Qt::WA_TransparentForMouseEvents, !isWindow());
    setAutoFillBackground(!isWindow());
    setObjectName("mytooltip_label");
    setForegroundRole(QPalette::ToolTipText);
    setBackgroundRole(QPalette::ToolTipBase);
    setPalette(QToolTip::palette());
    setMargin(1 + style()->pixelMetric(QStyle::PM_ToolTipLabelFrameWidth, nullptr, this));
    setAlignment(Qt::AlignLeft);
    setIndent(1);
    setWindowOpacity(style()->styleHint(QStyle::SH_ToolTipLabel_Opacity, nullptr, this) / 255.0);
    setMouseTracking(true);
    qApp->installEventFilter(this);
}

MyTooltip::~MyTooltip()
{
    platform::trace("MyTooltip :: destroy \n");
}

void MyTooltip::showText(const QPoint &pos, const QString &text, QWidget *widget, const QRect &rect)
{
    if (text.isEmpty()) {
        if (currentTip)
            currentTip->dismiss();
        return;
    }
    if (!currentTip)
        currentTip = new MyTooltip(widget);
    MyTooltip *tip = currentTip;
    if (tip->area.isNull() || widget) {
        tip->owner = widget;
        tip->area = rect;
    } else {
        qWarning("QToolTip::setTipRect: Cannot pass null widget if rect is set");
    }
    // Placing needs the final width and height, so the text goes first.
    tip->setTipText(text);
    tip->placeNear(pos);
    tip->show();
}

void MyTooltip::setTipText(const QString &text)
{
    setText(text);
    const bool tightDescent = fontMetrics().descent() == 2 && fontMetrics().ascent() >= 11;
    resize(sizeHint() + QSize(1, tightDescent ? 1 : 0));
}

void MyTooltip::placeNear(const QPoint &pos)
{
    const QScreen *screen = QGuiApplication::screenAt(pos);
    if (!screen)
        return;
    // A window moves in global coordinates, a child in those of its parent, hence the origin
    // subtracted at the end.
    const QPoint origin = isWindow() ? QPoint() : parentWidget()->mapToGlobal(QPoint());
    const QRect room = isWindow() ? screen->availableGeometry() : QRect(origin, parentWidget()->size());
    const int maxX = room.x() + room.width() - width();
    const int maxY = room.y() + room.height() - height();
    QPoint corner = pos + QPoint(2, 21);
    // Too far right, the tip flips to the other side of pos. With pos.x() 1000, width 100 and maxX
    // 924, 1002 becomes 898, so the tip ends 2 pixels before pos.
    if (corner.x() > maxX)
        corner.rx() -= width() + 4;
    if (corner.y() > maxY)
        corner.ry() -= height() + 24;
    corner = QPoint(std::max(std::min(corner.x(), maxX), room.x()), std::min(std::max(corner.y(), room.y()), maxY));
    move(corner - origin);
}

void MyTooltip::dismiss()
{
    platform::trace("MyTooltip :: hide \n");
    currentTip = nullptr; // a text shown before the deletion needs a tip of its own
    // Deletion waits for the event loop. Still filtering until then, this tip could be dismissed
    // again and clear currentTip when that already names a new one.
    qApp->removeEventFilter(this);
    close();
    deleteLater();
}

bool MyTooltip::eventFilter(QObject *watched, QEvent *event)
{
    switch (event->type()) {
    case QEvent::MouseButtonPress:
    case QEvent::MouseButtonRelease:
    case QEvent::MouseButtonDblClick:
    case QEvent::FocusIn:
    case QEvent::FocusOut:
    case QEvent::WindowActivate:
    case QEvent::WindowDeactivate:
    case QEvent::Wheel:
    case QEvent::Leave:
        dismiss();
        break;
    case QEvent::MouseMove:
        if (!area.isNull() && (watched == owner || watched == this)) {
            const QPoint pointer = static_cast<QMouseEvent *>(event)->globalPos();
            // Without an owner the rectangle counts as global.
            if (!area.contains(owner ? owner->mapFromGlobal(pointer) : pointer))
                dismiss();
        }
        break;
    default:
        break;
    }
    return false;
}

void MyTooltip::paintEvent(QPaintEvent *event)
{
    QStyleOptionFrame option;
    option.initFrom(this);
    QStylePainter(this).drawPrimitive(QStyle::PE_PanelTipLabel, option);
    QLabel::paintEvent(event);
}

void MyTooltip::resizeEvent(QResizeEvent *event)
{
    QStyleOption option;
    option.initFrom(this);
    QStyleHintReturnMask mask;
    if (style()->styleHint(QStyle::SH_ToolTip_Mask, &option, this, &mask))
        setMask(mask.region);
    QLabel::resizeEvent(event);
}

#include "moc_mytooltip.cpp"
