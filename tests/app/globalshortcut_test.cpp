#include "app/capture/qxtglobalshortcut.h"
#include "tests/support/desktopportal.h"
#include "tests/support/testing.h"

#include <QProcess>
#include <QRegularExpression>

class GlobalShortcutTest : public QObject {
    Q_OBJECT

private slots:
    // Runs after a failed test too, so the variable never reaches the next one.
    void cleanup() { qunsetenv("WAYLAND_DISPLAY"); }

    void isSeenWithoutAWindowAndWithNumLock()
    {
        QxtGlobalShortcut shortcut(QKeySequence("Ctrl+Shift+F9"));
        QSignalSpy activated(&shortcut, &QxtGlobalShortcut::activated);
        // The first stroke lacks Shift and must not count. The same combination then comes once
        // before and once after Num Lock, which makes two.
        QCOMPARE(QProcess::execute("xdotool", { "key", "ctrl+F9", "ctrl+shift+F9", "Num_Lock", "ctrl+shift+F9" }), 0);
        QTRY_COMPARE(activated.size(), 2);
    }

    void comesFromTheDesktopWhereItHandsOutTheKeys()
    {
        qputenv("WAYLAND_DISPLAY", "wayland-0");
        const QString sessions = "/org/freedesktop/portal/desktop/session/";
        testing::DesktopPortal portal([sessions](const QString &, const QVariantMap &options) {
            return QVariantMap{ { "session_handle", sessions + options["session_handle_token"].toString() } };
        });
        // The program waits for some answers.
        QThread desktop;
        portal.moveToThread(&desktop);
        desktop.start();
        const QxtGlobalShortcut shortcut(QKeySequence("Ctrl++"));
        QSignalSpy activated(&shortcut, &QxtGlobalShortcut::activated);
        // The portal above builds the session's path from the token it is sent, so this one must
        // end in the token for Ctrl++.
        const QVariant session = QVariant::fromValue(QDBusObjectPath(sessions + "vistoria_CTRL_plus"));
        const auto press = [&] {
            portal.tell("org.freedesktop.portal.GlobalShortcuts", "Activated", { session, "", 0ull, QVariantMap() });
            return !activated.isEmpty();
        };
        // Pressed again on each try, because a signal sent before the session is ready is lost.
        QTRY_VERIFY(press());
        // A QThread must have ended before it is destroyed.
        desktop.quit();
        desktop.wait();
    }

    // The application object takes its own down with it, after its connection to the display.
    void theKeyIsFreeWhenTheProgramQuits()
    {
        const QxtGlobalShortcut held(QKeySequence("Ctrl+Alt+Q"));
        QVERIFY(held.isRegistered());
        QTimer::singleShot(0, qApp, &QCoreApplication::quit);
        QApplication::exec();
        // `held` still exists here, so only the quitting can have freed its keys.
        QVERIFY(QxtGlobalShortcut(QKeySequence("Ctrl+Alt+Q")).isRegistered());
    }

    void takenAndEmptyCombinationsAreRefused()
    {
        QxtGlobalShortcut first(QKeySequence("Ctrl+Alt+P")), second(QKeySequence("Ctrl+Alt+O"));
        // Each of these warnings has to come, or the test fails.
        for (const char *warning : { "to register", "to unregister", "to register" })
            QTest::ignoreMessage(QtWarningMsg, QRegularExpression(warning));
        QVERIFY(!second.setShortcut(first.shortcut()));
        QVERIFY(!second.setShortcut({}));
        // The refused attempts have left `second` without a combination, so Ctrl+Alt+O is free
        // again. Taking it gives up Ctrl+Alt+P, which `second` can then have.
        QVERIFY(first.setShortcut(QKeySequence("Ctrl+Alt+O")));
        QVERIFY(second.setShortcut(QKeySequence("Ctrl+Alt+P")));
    }
};

TEST_CLASS(GlobalShortcutTest)
#include "globalshortcut_test.moc"
