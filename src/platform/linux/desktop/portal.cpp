#include "platform/linux/desktop/portal.h"

#include "platform/linux/desktop/bus.h"

#include <QDBusError>
#include <QDBusPendingCallWatcher>

static const QString service = "org.freedesktop.portal.Desktop", object = "/org/freedesktop/portal/desktop",
                     properties = "org.freedesktop.DBus.Properties";

static bool maySucceed(const QDBusMessage &reply)
{
    return platform::isAnswer(reply) || QDBusError(reply).type() == QDBusError::NoReply;
}

bool platform::mayHavePortal(const QString &interface)
{
    return maySucceed(
        callService(QDBusConnection::sessionBus(), service, object, properties, "Get", { interface, "version" }));
}

static QDBusPendingCall callPortal(const QString &interface, const QString &method, const QVariantList &arguments)
{
    QDBusMessage call = QDBusMessage::createMethodCall(service, object, interface, method);
    call.setArguments(arguments);
    const QDBusConnection bus = QDBusConnection::sessionBus();
    // What is called without a bus never ends.
    return bus.isConnected() ? bus.asyncCall(call) : QDBusPendingCall::fromError(bus.lastError());
}

void platform::askForPortal(QObject *receiver, const QString &interface, const std::function<void(bool mayHave)> &take)
{
    const auto *answer = new QDBusPendingCallWatcher(callPortal(properties, "Get", { interface, "version" }), receiver);
    QObject::connect(answer, &QDBusPendingCallWatcher::finished, receiver, [take](QDBusPendingCallWatcher *call) {
        call->deleteLater();
        take(maySucceed(call->reply()));
    });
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
    const auto *answer = new QDBusPendingCallWatcher(callPortal(interface, method, arguments << options), this);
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
