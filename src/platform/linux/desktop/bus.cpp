/*
 * Calls D-Bus methods and waits for the answer, and on top of that asks a service to hold
 * something back. What the service replies to "Inhibit" is kept inside the returned function,
 * which hands it back to the same service when the caller is done.
 */
#include "platform/linux/desktop/bus.h"

#include <QGuiApplication>
#include <QTimer>

QDBusMessage platform::callService(const QDBusConnection &bus, const QString &service, const QString &object,
    const QString &interface, const QString &method, const QVariantList &arguments)
{
    constexpr int timeoutMs = 2000;
    QDBusMessage call = QDBusMessage::createMethodCall(service, object, interface, method);
    call.setArguments(arguments);
    return bus.call(call, QDBus::Block, timeoutMs);
}

// GNOME takes the end of any of them for leave to go on with a logout that the user is still asked about.
static void endAfterLogoutQuestions(const std::function<void()> &end)
{
    constexpr int pollMs = 500;
    // Looks again every 500 ms while the session is being saved. Without an application object
    // there is no timer to wait on, so the end comes at once.
    if (qGuiApp && qGuiApp->isSavingSession())
        QTimer::singleShot(pollMs, qGuiApp, [end] { endAfterLogoutQuestions(end); });
    else
        end();
}

std::function<void()> platform::inhibit(const QString &service, const QString &object, const QString &interface,
    const QString &end, const QVariantList &arguments)
{
    const QDBusConnection bus = QDBusConnection::sessionBus();
    const QDBusMessage reply = callService(bus, service, object, interface, "Inhibit", arguments);
    if (!isAnswer(reply))
        return {};
    return [=, cookie = reply.arguments()] {
        endAfterLogoutQuestions([=] { callService(bus, service, object, interface, end, cookie); });
    };
}
