#include "platform/linux/desktop/portalkeys.h"

#include "platform/linux/desktop/portal.h"

#include <QAbstractEventDispatcher>
#include <QCoreApplication>
#include <QDBusArgument>
#include <QDBusConnection>
#include <QDBusMessage>
#include <QDBusMetaType>
#include <QDBusObjectPath>
#include <QDBusPendingCall>

const char platform::portalKeyEvent[] = "vistoria_portal_key";
static const QString service = "org.freedesktop.portal.Desktop", shortcuts = "org.freedesktop.portal.GlobalShortcuts";

struct PortalShortcut {
    QString id;
    QVariantMap properties;
};
Q_DECLARE_METATYPE(PortalShortcut)

static QDBusArgument &operator<<(QDBusArgument &argument, const PortalShortcut &shortcut)
{
    argument.beginStructure();
    argument << shortcut.id << shortcut.properties;
    argument.endStructure();
    return argument;
}

static const QDBusArgument &operator>>(const QDBusArgument &argument, PortalShortcut &shortcut)
{
    argument.beginStructure();
    argument >> shortcut.id >> shortcut.properties;
    argument.endStructure();
    return argument;
}

platform::PortalKey::PortalKey(const QString &combination, const std::function<void()> &refused)
{
    qDBusRegisterMetaType<PortalShortcut>();
    qDBusRegisterMetaType<QList<PortalShortcut>>();
    const QVariantMap options{ { "session_handle_token", PortalRequest::newToken() } };
    new PortalRequest(this, shortcuts, "CreateSession", { options }, [=](const QVariantMap *results) {
        session = results ? results->value("session_handle").toString() : QString();
        session.isEmpty() ? refused() : bind(combination, refused);
    });
}

void platform::PortalKey::bind(const QString &combination, const std::function<void()> &refused)
{
    QDBusConnection::sessionBus().connect(service, "/org/freedesktop/portal/desktop", shortcuts, "Activated", this,
        SLOT(onActivated(QDBusObjectPath, QString, qulonglong, QVariantMap)));
    const PortalShortcut key = { "capture",
        { { "description", QCoreApplication::translate("Capture", "Capture the screen") },
            { "preferred_trigger", combination } } };
    new PortalRequest(this, shortcuts, "BindShortcuts",
        { QVariant::fromValue(QDBusObjectPath(session)), QVariant::fromValue(QList<PortalShortcut>{ key }), QString(),
            QVariantMap() },
        [refused](const QVariantMap *results) {
            if (!results)
                refused();
        });
}

platform::PortalKey::~PortalKey()
{
    if (!session.isEmpty())
        QDBusConnection::sessionBus().asyncCall(
            QDBusMessage::createMethodCall(service, session, "org.freedesktop.portal.Session", "Close"));
}

void platform::PortalKey::onActivated(const QDBusObjectPath &pressed, const QString &, qulonglong, const QVariantMap &)
{
    long result = 0;
    if (pressed.path() == session)
        QAbstractEventDispatcher::instance()->filterNativeEvent(portalKeyEvent, this, &result);
}

#include "moc_portalkeys.cpp"
