#include "platform/linux/desktop/bus.h"

QDBusMessage platform::callService(const QDBusConnection &bus, const QString &service, const QString &object,
    const QString &interface, const QString &method, const QVariantList &arguments)
{
    constexpr int timeoutMs = 2000;
    QDBusMessage call = QDBusMessage::createMethodCall(service, object, interface, method);
    call.setArguments(arguments);
    return bus.call(call, QDBus::Block, timeoutMs);
}
