/*
 * Finds the colour profile of a screen and tells whether the display belongs to another computer.
 * The colour service is asked over D-Bus: a screen name leads to a device object, the device to
 * its profiles, and the first of these to a file name. When that gives nothing on X11, the
 * profile's bytes are read from a property of the root window and stored in the cache, so that
 * callers get a path either way. An empty string means that no profile was found.
 */
#include "platform/screen.h"

#include "platform/linux/desktop/x11.h"
#include "platform/wholefile.h"

#include <QCryptographicHash>
#include <QDBusArgument>
#include <QDBusConnection>
#include <QDBusMessage>
#include <QDBusVariant>
#include <QDir>
#include <QGuiApplication>
#include <QScreen>
#include <QStandardPaths>
#include <QX11Info>

static const QString colorService = "org.freedesktop.ColorManager";

// The first value of the answer; invalid when there is none.
static QVariant callColorService(
    const QString &path, const QString &interface, const QString &method, const QVariantList &arguments)
{
    QDBusMessage call = QDBusMessage::createMethodCall(colorService, path, interface, method);
    call.setArguments(arguments);
    call.setAutoStartService(false); // only a running desktop has told it about the screens
    // This blocks the calling thread for up to two seconds. An error or a timeout isn't a
    // ReplyMessage, and an answer without arguments has no value 0, so both end as an invalid
    // QVariant.
    const QDBusMessage reply = QDBusConnection::systemBus().call(call, QDBus::Block, 2000);
    return reply.type() == QDBusMessage::ReplyMessage ? reply.arguments().value(0) : QVariant();
}

static QVariant colorProperty(const QDBusObjectPath &object, const QString &kind, const QString &name)
{
    const QVariant answer = callColorService(
        object.path(), "org.freedesktop.DBus.Properties", "Get", { colorService + '.' + kind, name });
    // Get wraps the value in a variant of its own, which is taken off here. An invalid answer
    // comes through as an invalid QVariant.
    return answer.value<QDBusVariant>().variant();
}

static QVariant askColorManager(const QString &method, const QVariantList &arguments)
{
    return callColorService("/org/freedesktop/ColorManager", colorService, method, arguments);
}

// Empty when it is not known.
static QDBusObjectPath deviceOf(const QString &screenName)
{
    QVariant device = askColorManager("FindDeviceByProperty", { "XRANDR_name", screenName });
    if (!device.isValid())
        device = askColorManager("FindDeviceById", { screenName }); // KDE's Wayland desktop names them so
    if (device.isValid())
        return device.value<QDBusObjectPath>();
    // Xwayland gives the screens names of its own. A single one can't be mistaken.
    const auto displays = qdbus_cast<QList<QDBusObjectPath>>(askColorManager("GetDevicesByKind", { "display" }));
    return displays.size() == 1 && QGuiApplication::screens().size() == 1 ? displays.first() : QDBusObjectPath();
}

static QString profileFromColorService(const QString &screenName)
{
    const QDBusObjectPath device = deviceOf(screenName);
    if (device.path().isEmpty())
        return QString();
    const auto profiles = qdbus_cast<QList<QDBusObjectPath>>(colorProperty(device, "Device", "Profiles"));
    return profiles.isEmpty() ? QString() : colorProperty(profiles.first(), "Profile", "Filename").toString();
}

static QString cachedProfileFile(const QByteArray &profile)
{
    const QString folder = QStandardPaths::writableLocation(QStandardPaths::CacheLocation);
    // The name is made from the contents: the same profile finds its file again, and a changed one
    // gets another name, so a file that exists is never rewritten.
    const QString path
        = folder + "/display-" + QCryptographicHash::hash(profile, QCryptographicHash::Sha1).toHex() + ".icc";
    if (QFile::exists(path))
        return path;
    return QDir().mkpath(folder) && platform::writeWholeFile(path, platform::WriteAs::ownFile(), profile) ? path
                                                                                                          : QString();
}

QString platform::displayProfile(QScreen *screen)
{
    if (!screen)
        return QString();
    const QString file = profileFromColorService(screen->name());
    if (!file.isEmpty())
        return file;
    const QByteArray profile = QX11Info::isPlatformX11()
        ? windowProperty(xcb_window_t(QX11Info::appRootWindow()), "_ICC_PROFILE")
        : QByteArray();
    return profile.isEmpty() ? QString() : cachedProfileFile(profile);
}

// "box:10.0" gives "box" and so true, while ":0" gives an empty name and so false. Without X11 the
// answer is false.
bool platform::paintsOverNetwork()
{
    // Displays of this computer are ":0" and "unix:0".
    const QByteArray display = qgetenv("DISPLAY"), computer = display.left(display.lastIndexOf(':'));
    return QX11Info::isPlatformX11() && !computer.isEmpty() && computer != "unix";
}
