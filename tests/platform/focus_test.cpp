#include "platform/focus.h"
#include "tests/support/desktop.h"
#include "tests/support/testing.h"

#include <QDialog>
#include <QShortcut>
#include <QTimer>

class FocusTest : public QObject {
    Q_OBJECT

private slots:
    // The race is with the window manager, so the dialog closes at each of the moments that may matter.
    void shortcutsWorkAfterADialogThatCameAndWent()
    {
        platform::watchKeyboardFocus();
        QWidget window;
        QShortcut shortcut(Qt::Key_F10, &window);
        const QSignalSpy activated(&shortcut, &QShortcut::activated);
        window.show();
        QVERIFY(QTest::qWaitForWindowActive(&window, testing::patienceMs));

        for (int round = 0; round < 40; ++round) {
            auto *dialog = new QDialog(&window);
            QTimer::singleShot(round % 10, dialog, &QDialog::accept);
            dialog->exec();
            delete dialog;
            QTRY_COMPARE(QApplication::activeWindow(), &window);
        }
        QVERIFY(testing::repeatUntil([] { testing::press("F10"); }, [&] { return !activated.isEmpty(); }));
    }
};

TEST_CLASS(FocusTest)
#include "focus_test.moc"
