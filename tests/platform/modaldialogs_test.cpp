#include "platform/linux/desktop/x11.h"
#include "platform/modaldialogs.h"
#include "tests/support/testing.h"

#include <QDialog>

class ModalDialogsTest : public QObject {
    Q_OBJECT

    static bool isAttached(const QDialog &dialog)
    {
        const QByteArray states = platform::windowProperty(xcb_window_t(dialog.winId()), "_NET_WM_STATE");
        const xcb_atom_t modal = platform::atomOf("_NET_WM_STATE_MODAL");
        return states.contains(QByteArray(reinterpret_cast<const char *>(&modal), sizeof modal));
    }

private slots:
    void photoStaysBrightOnGnome()
    {
        QWidget window;
        window.show();
        QDialog dialog(&window);
        dialog.open();
        QVERIFY(QTest::qWaitForWindowActive(&dialog, testing::patienceMs));
        QVERIFY(isAttached(dialog));
        dialog.hide();

        qputenv("XDG_CURRENT_DESKTOP", "ubuntu:GNOME");
        platform::freeModalDialogs();
        qunsetenv("XDG_CURRENT_DESKTOP");
        // Each time it is shown.
        for (int round = 0; round < 2; ++round) {
            dialog.open();
            QVERIFY(QTest::qWaitForWindowActive(&dialog, testing::patienceMs));
            QTRY_VERIFY(!isAttached(dialog));
            QVERIFY(dialog.isModal());
            dialog.hide();
        }
    }
};

TEST_CLASS(ModalDialogsTest)
#include "modaldialogs_test.moc"
