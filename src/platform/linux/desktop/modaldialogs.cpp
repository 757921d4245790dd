// GNOME darkens the window below one that calls itself modal, and moves both together. Qt itself keeps the input from
// the others. On Wayland, WaylandWindow::putOverParent() does the same.
#include "platform/modaldialogs.h"

#include "platform/linux/desktop/x11.h"

#include <QDialog>
#include <QEvent>
#include <QGuiApplication>
#include <QTimer>
#include <QX11Info>

static void makeFree(xcb_window_t dialog)
{
    constexpr uint32_t remove = 0;
    platform::askWindowManager(dialog, "_NET_WM_STATE", { remove, platform::atomOf("_NET_WM_STATE_MODAL") });
}

namespace {

class ModalDialogWatcher : public QObject {
public:
    using QObject::QObject;

    bool eventFilter(QObject *shown, QEvent *event) override
    {
        const auto *dialog = event->type() == QEvent::Show ? qobject_cast<QDialog *>(shown) : nullptr;
        // The window manager doesn't know it yet.
        if (dialog && dialog->isModal())
            QTimer::singleShot(0, dialog, [dialog] { makeFree(xcb_window_t(dialog->winId())); });
        return false;
    }
};

} // namespace

void platform::freeModalDialogs()
{
    if (QX11Info::isPlatformX11() && qEnvironmentVariable("XDG_CURRENT_DESKTOP").contains("GNOME"))
        qApp->installEventFilter(new ModalDialogWatcher(qApp));
}
