#include "platform/linux/wayland/gnomesettings.h"

#include <QDBusConnection>
#include <QDBusPendingReply>
#include <QFile>
#include <QFont>
#include <QGuiApplication>
#include <QProcess>
#include <QStandardPaths>

// "Large Text"
static void enlargeText()
{
    const QByteArray key = "text-scaling-factor";
    // The question takes a fifth of the program's start, and most users have never set it.
    QFile ownSettings(QStandardPaths::writableLocation(QStandardPaths::GenericConfigLocation) + "/dconf/user");
    if (!ownSettings.open(QIODevice::ReadOnly) || !ownSettings.readAll().contains(key))
        return;
    QProcess settings;
    settings.start("gsettings", { "get", "org.gnome.desktop.interface", key });
    constexpr int patienceMs = 1000;
    settings.waitForFinished(patienceMs);
    const double factor = settings.readAllStandardOutput().trimmed().toDouble();
    QFont font = QGuiApplication::font();
    if (factor <= 0 || factor == 1 || font.pointSizeF() <= 0)
        return;
    font.setPointSizeF(font.pointSizeF() * factor);
    QGuiApplication::setFont(font);
}

// Qt takes the pointer's size and look from the environment, where other desktops put them, when the pointer first
// comes into a window. By then the answers are there, and nobody waits.
static void usePointer()
{
    for (const auto &[key, variable] :
        { std::pair("cursor-size", "XCURSOR_SIZE"), std::pair("cursor-theme", "XCURSOR_THEME") }) {
        if (!qEnvironmentVariableIsEmpty(variable))
            continue;
        QDBusMessage call = QDBusMessage::createMethodCall("org.freedesktop.portal.Desktop",
            "/org/freedesktop/portal/desktop", "org.freedesktop.portal.Settings", "Read");
        call << "org.gnome.desktop.interface" << key;
        auto *answer = new QDBusPendingCallWatcher(QDBusConnection::sessionBus().asyncCall(call), qGuiApp);
        QObject::connect(answer, &QDBusPendingCallWatcher::finished, answer, [answer, name = variable] {
            answer->deleteLater();
            const QDBusPendingReply<QDBusVariant> reply = *answer;
            const QVariant value = reply.value().variant().value<QDBusVariant>().variant(); // it comes wrapped twice
            if (value.isValid())
                qputenv(name, value.toByteArray());
        });
    }
}

void platform::takeGnomeSettings()
{
    enlargeText();
    usePointer();
}
