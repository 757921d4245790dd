#include "platform/dragging.h"
#include "tests/support/testing.h"

#include <QDrag>
#include <QMimeData>
#include <QTimer>
#include <QWidget>

#include <xcb/xcb.h>

class DraggingTest : public QObject {
    Q_OBJECT

    // As the source of another drag does when the pointer comes to this window.
    static void enterWithOthersDrag(const QWidget &window)
    {
        xcb_connection_t *other = xcb_connect(nullptr, nullptr);
        constexpr char name[] = "XdndEnter";
        xcb_intern_atom_reply_t *atom
            = xcb_intern_atom_reply(other, xcb_intern_atom(other, false, sizeof name - 1, name), nullptr);
        xcb_client_message_event_t message = {};
        message.response_type = XCB_CLIENT_MESSAGE;
        message.format = 32;
        message.window = xcb_window_t(window.winId());
        message.type = atom->atom;
        message.data.data32[0] = xcb_generate_id(other);
        message.data.data32[1] = 5 << 24; // the protocol's version
        xcb_send_event(other, false, message.window, 0, reinterpret_cast<const char *>(&message));
        xcb_flush(other);
        xcb_disconnect(other);
        free(atom);
    }

private slots:
    // Or its files would be dropped in place of the other's.
    void aDragIsOverWhenAnotherComes()
    {
        platform::watchForLostDrags();
        QWidget window;
        window.show();
        QVERIFY(QTest::qWaitForWindowExposed(&window, testing::patienceMs));
        bool hung = false;
        // Again and again, as the first may come before the drag has begun.
        QTimer others;
        connect(&others, &QTimer::timeout, &window, [&] { enterWithOthersDrag(window); });
        others.start(100);
        QTimer::singleShot(testing::patienceMs, &window, [&] {
            hung = true;
            QDrag::cancel();
        });
        auto *drag = new QDrag(&window);
        drag->setMimeData(new QMimeData);
        QCOMPARE(drag->exec(Qt::MoveAction), Qt::IgnoreAction);
        QVERIFY(!hung);
    }
};

TEST_CLASS(DraggingTest)
#include "dragging_test.moc"
