// Calls to the desktop's services. None may be there, so every caller has another way.
#pragma once

#include <QDBusConnection>
#include <QDBusMessage>

#include <functional>

namespace platform {

// The reply, or an error message after two seconds at the latest.
QDBusMessage callService(const QDBusConnection &bus, const QString &service, const QString &object,
    const QString &interface, const QString &method, const QVariantList &arguments);

inline bool isAnswer(const QDBusMessage &reply)
{
    return reply.type() == QDBusMessage::ReplyMessage;
}

// Asks a service of the session to hold something back. Answers what ends that; empty when the service doesn't answer.
std::function<void()> inhibit(const QString &service, const QString &object, const QString &interface,
    const QString &end, const QVariantList &arguments);

} // namespace platform
