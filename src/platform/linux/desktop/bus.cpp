#include "platform/linux/desktop/bus.h"

QDBusMessage platform::callService(const QDBusConnection &bus, const QString &service, const QString &object,
    const QString &interface, const QString &method, const QVariantList &arguments)
{
    constexpr int timeoutMs = 2000;
    QDBusMessage call = QDBusMessage::createMethodCall(service, object, interface, method);
    call.setArguments(arguments);
    return bus.call(call, QDBus::Block, timeoutMs);
}

std::function<void()> platform::inhibit(const QString &service, const QString &object, const QString &interface,
    const QString &end, const QVariantList &arguments)
{
    const QDBusConnection bus = QDBusConnection::sessionBus();
    const QDBusMessage reply = callService(bus, service, object, interface, "Inhibit", arguments);
    if (!isAnswer(reply))
        return {};
    return [=, cookie = reply.arguments()] { callService(bus, service, object, interface, end, cookie); };
}
