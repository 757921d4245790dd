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

using Shortcuts = QList<PortalShortcut>;

platform::PortalKey::PortalKey(const QString &combination, const std::function<void()> &refused)
{
    qDBusRegisterMetaType<PortalShortcut>();
    qDBusRegisterMetaType<Shortcuts>();
    QDBusConnection::sessionBus().connect(service, "/org/freedesktop/portal/desktop", shortcuts, "Activated", this,
        SLOT(onActivated(QDBusObjectPath, QString, qulonglong, QVariantMap)));
    // The desktop remembers which key the user has given to a name. Another wish is another name.
    const QString name = "vistoria_" + QString(combination).replace('+', '_');
    const QVariant key = QVariant::fromValue(Shortcuts{ { name,
        { { "description", QCoreApplication::translate("Capture", "Capture the screen") },
            { "preferred_trigger", combination } } } });
    // The first desktops with this portal take the key here, without a question.
    new PortalRequest(this, shortcuts, "CreateSession",
        { QVariantMap{ { "session_handle_token", name }, { "shortcuts", key } } }, [=](const QVariantMap *results) {
            if (!results)
                return refused();
            session = results->value("session_handle").toString();
            const auto bound = qdbus_cast<Shortcuts>(results->value("shortcuts"));
            if (bound.isEmpty() || bound.first().properties["trigger_description"].toString().isEmpty())
                bind(key, refused);
        });
}

void platform::PortalKey::bind(const QVariant &key, const std::function<void()> &refused)
{
    new PortalRequest(this, shortcuts, "BindShortcuts",
        { QVariant::fromValue(QDBusObjectPath(session)), key, QString(), QVariantMap() },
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
