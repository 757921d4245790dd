#include "platform/screen.h"
#include "tests/support/testing.h"

#include <QScreen>
#include <QtConcurrent>
#include <QtDBus/QDBusConnection>
#include <QtDBus/QDBusMessage>
#include <QtDBus/QDBusObjectPath>
#include <QtDBus/QDBusVariant>
#include <QtDBus/QDBusVirtualObject>

namespace {

// The desktop's colour service: its displays have a profile each.
class ColorManager : public QDBusVirtualObject {
public:
    QString introspect(const QString &) const override { return {}; }

    bool handleMessage(const QDBusMessage &call, const QDBusConnection &bus) override
    {
        const QString method = call.member(), last = call.arguments().last().toString();
        const bool finds = method == (namedById ? "FindDeviceById" : "FindDeviceByProperty");
        if (method.startsWith("FindDevice") && !(finds && displays.contains(last)))
            return bus.send(call.createErrorReply("org.freedesktop.ColorManager.NotFound", "no such device"));
        const QVariant answer = finds      ? QVariant::fromValue(QDBusObjectPath(objectOf(last)))
            : method == "GetDevicesByKind" ? QVariant::fromValue(allDisplays())
            : last == "Profiles"
            ? QVariant::fromValue(QDBusVariant(QVariant::fromValue(QList{ QDBusObjectPath(call.path() + "/profile") })))
            : QVariant::fromValue(QDBusVariant(call.path() + ".icc"));
        return bus.send(call.createReply(answer));
    }

    // Connectors have names such as "eDP-1", objects only letters and digits.
    static QString objectOf(QString display) { return '/' + display.remove('-'); }

    QStringList displays;
    bool namedById = false;

private:
    QList<QDBusObjectPath> allDisplays() const
    {
        QList<QDBusObjectPath> paths;
        for (const QString &name : displays)
            paths.append(QDBusObjectPath(objectOf(name)));
        return paths;
    }
};

} // namespace

class DisplayProfileTest : public QObject {
    Q_OBJECT

private slots:
    void isFoundByTheScreensName_data()
    {
        QTest::addColumn<QStringList>("displays");
        QTest::addColumn<bool>("namedById");
        QTest::addColumn<QString>("profile");
        const QString own = QGuiApplication::primaryScreen()->name();
        QTest::newRow("its name") << QStringList{ "other", own } << false
                                  << ColorManager::objectOf(own) + "/profile.icc";
        QTest::newRow("its id") << QStringList{ "other", own } << true << ColorManager::objectOf(own) + "/profile.icc";
        QTest::newRow("Xwayland names it anew") << QStringList{ "panel" } << false << "/panel/profile.icc";
        QTest::newRow("one of two") << QStringList{ "panel", "other" } << false << "";
        QTest::newRow("none") << QStringList() << false << "";
    }

    void isFoundByTheScreensName()
    {
        QFETCH(QStringList, displays);
        QFETCH(bool, namedById);
        QFETCH(QString, profile);
        qputenv("DBUS_SYSTEM_BUS_ADDRESS", qgetenv("DBUS_SESSION_BUS_ADDRESS"));
        QDBusConnection bus = QDBusConnection::sessionBus();
        ColorManager service;
        service.displays = displays;
        service.namedById = namedById;
        QVERIFY(bus.registerVirtualObject("/", &service, QDBusConnection::SubPath));
        QVERIFY(bus.registerService("org.freedesktop.ColorManager"));
        const auto found = QtConcurrent::run(platform::displayProfile, QGuiApplication::primaryScreen());
        QTRY_VERIFY(found.isFinished());
        QCOMPARE(found.result(), profile);
        bus.unregisterObject("/");
    }
};

TEST_CLASS(DisplayProfileTest)
#include "displayprofile_test.moc"
