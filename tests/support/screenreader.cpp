/*
 * Makes Qt switch its accessibility on without a real screen reader: a small service answers Qt's
 * question for the readers' bus with the address of the session bus, and the test waits until Qt
 * has taken it up.
 */
#include "tests/support/screenreader.h"

#include "tests/support/testing.h"

#include <QAccessible>
#include <QDBusConnection>
#include <QDBusMessage>
#include <QDBusVirtualObject>

// Qt asks it only for the address of the readers' own bus.
class ReaderService : public QDBusVirtualObject {
    QString introspect(const QString &) const override { return {}; }
    bool handleMessage(const QDBusMessage &question, const QDBusConnection &bus) override
    {
        return bus.send(question.createReply(qEnvironmentVariable("DBUS_SESSION_BUS_ADDRESS")));
    }
};

void testing::startScreenReader()
{
    // Static, since the bus still calls it after this function has returned.
    static ReaderService service;
    qputenv("QT_LINUX_ACCESSIBILITY_ALWAYS_ON", "1");
    QDBusConnection bus = QDBusConnection::sessionBus();
    QVERIFY(bus.registerVirtualObject("/org/a11y/bus", &service) && bus.registerService("org.a11y.Bus"));
    QTRY_VERIFY(QAccessible::isActive());
}
