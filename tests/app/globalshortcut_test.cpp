#include "app/capture/qxtglobalshortcut.h"
#include "tests/support/testing.h"

#include <QProcess>
#include <QRegularExpression>

class GlobalShortcutTest : public QObject {
    Q_OBJECT

private slots:
    void isSeenWithoutAWindowAndWithNumLock()
    {
        QxtGlobalShortcut shortcut(QKeySequence("Ctrl+Shift+F9"));
        QSignalSpy activated(&shortcut, &QxtGlobalShortcut::activated);
        QCOMPARE(QProcess::execute("xdotool", { "key", "ctrl+F9", "ctrl+shift+F9", "Num_Lock", "ctrl+shift+F9" }), 0);
        QTRY_COMPARE(activated.size(), 2);
    }

    // The application object takes its own down with it, after its connection to the display.
    void theKeyIsFreeWhenTheProgramQuits()
    {
        const QxtGlobalShortcut held(QKeySequence("Ctrl+Alt+Q"));
        QVERIFY(held.isRegistered());
        QTimer::singleShot(0, qApp, &QCoreApplication::quit);
        QApplication::exec();
        QVERIFY(QxtGlobalShortcut(QKeySequence("Ctrl+Alt+Q")).isRegistered());
    }

    void takenAndEmptyCombinationsAreRefused()
    {
        QxtGlobalShortcut first(QKeySequence("Ctrl+Alt+P")), second(QKeySequence("Ctrl+Alt+O"));
        for (const char *warning : { "to register", "to unregister", "to register" })
            QTest::ignoreMessage(QtWarningMsg, QRegularExpression(warning));
        QVERIFY(!second.setShortcut(first.shortcut()));
        QVERIFY(!second.setShortcut({}));
        QVERIFY(first.setShortcut(QKeySequence("Ctrl+Alt+O")));
        QVERIFY(second.setShortcut(QKeySequence("Ctrl+Alt+P")));
    }
};

TEST_CLASS(GlobalShortcutTest)
#include "globalshortcut_test.moc"
