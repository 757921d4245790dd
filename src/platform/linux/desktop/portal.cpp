#include "platform/linux/desktop/portal.h"

#include "platform/linux/desktop/bus.h"

#include <QDBusPendingCallWatcher>
#include <QDBusVariant>

static const QString service = "org.freedesktop.portal.Desktop", object = "/org/freedesktop/portal/desktop";

uint platform::portalVersion(const QString &interface)
{
    const QDBusMessage reply = callService(QDBusConnection::sessionBus(), service, object,
        "org.freedesktop.DBus.Properties", "Get", { interface, "version" });
    return isAnswer(reply) ? reply.arguments().value(0).value<QDBusVariant>().variant().toUInt() : 0;
}

QString platform::PortalRequest::newToken()
{
    static int count = 0;
    return "vistoria" + QString::number(++count);
}

platform::PortalRequest::PortalRequest(
    QObject *parent, const QString &interface, const QString &method, QVariantList arguments, const Take &take)
    : QObject(parent)
    , take(take)
{
    // The answer may come before that of the call, so its path is agreed on before.
    QDBusConnection bus = QDBusConnection::sessionBus();
    const QString token = newToken(), sender = bus.baseService().mid(1).replace('.', '_');
    bus.connect(service, object + "/request/" + sender + '/' + token, "org.freedesktop.portal.Request", "Response",
        this, SLOT(onResponse(uint, QVariantMap)));

    QVariantMap options = arguments.takeLast().toMap();
    options.insert("handle_token", token);
    QDBusMessage call = QDBusMessage::createMethodCall(service, object, interface, method);
    call.setArguments(arguments << options);
    // What is called without a bus never ends.
    const auto *answer = new QDBusPendingCallWatcher(
        bus.isConnected() ? bus.asyncCall(call) : QDBusPendingCall::fromError(bus.lastError()), this);
    connect(answer, &QDBusPendingCallWatcher::finished, this, [this](const QDBusPendingCallWatcher *call) {
        if (call->isError())
            onResponse(~0u, {});
    });
}

void platform::PortalRequest::onResponse(uint response, const QVariantMap &results)
{
    if (std::exchange(answered, true))
        return;
    deleteLater();
    take(response == 0 ? &results : nullptr);
}

#include "moc_portal.cpp"
