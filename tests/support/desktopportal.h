// Does for programs what they can't do by themselves on a Wayland desktop.
#pragma once

#include <QtDBus/QDBusArgument>
#include <QtDBus/QDBusConnection>
#include <QtDBus/QDBusMessage>
#include <QtDBus/QDBusObjectPath>
#include <QtDBus/QDBusVariant>
#include <QtDBus/QDBusVirtualObject>

#include <functional>

namespace testing {

// A request is answered twice: the reply carries only a request path, and the results follow in a
// Response signal from that path. No user is waited for, as the answer function makes the results
// at once.
class DesktopPortal : public QDBusVirtualObject {
public:
    // Makes the results of a request.
    using Answer = std::function<QVariantMap(const QString &method, const QVariantMap &options)>;

    explicit DesktopPortal(const Answer &answer)
        : answer(answer)
    {
        // SubPath brings in calls on the request paths below, too. The object stands before the
        // name is taken, so whoever sees the service appear finds it.
        bus.registerVirtualObject(object, this, QDBusConnection::SubPath);
        bus.registerService("org.freedesktop.portal.Desktop");
    }
    ~DesktopPortal() override { QDBusConnection::disconnectFromBus(bus.name()); }

    QString introspect(const QString &) const override { return {}; }

    bool handleMessage(const QDBusMessage &call, const QDBusConnection &) override
    {
        if (call.member() == "Get")
            return bus.send(call.createReply(QVariant::fromValue(QDBusVariant(2u)))); // its version
        // Portal methods carry their options last.
        const QVariantMap options = qdbus_cast<QVariantMap>(call.arguments().last());
        // A caller can work this path out by itself and listen before it asks, so it must match:
        // ":1.42" with the token "t7" gives "/request/1_42/t7" below the object.
        const QString path
            = object + "/request/" + call.service().mid(1).replace('.', '_') + '/' + options["handle_token"].toString();
        QDBusMessage response = QDBusMessage::createSignal(path, "org.freedesktop.portal.Request", "Response");
        response << 0u << answer(call.member(), options);
        // The reply goes first, so the caller knows the path before the signal comes from it. The
        // 0 in that signal means success.
        return bus.send(call.createReply(QVariant::fromValue(QDBusObjectPath(path)))) && bus.send(response);
    }

    void tell(const QString &interface, const QString &signal, const QVariantList &arguments) const
    {
        QDBusMessage message = QDBusMessage::createSignal(object, interface, signal);
        message.setArguments(arguments);
        bus.send(message);
    }

private:
    const QString object = "/org/freedesktop/portal/desktop";
    const Answer answer;
    // A connection of its own, as Qt calls objects of the same connection in another way.
    QDBusConnection bus = QDBusConnection::connectToBus(QDBusConnection::SessionBus, "portal");
};

} // namespace testing
