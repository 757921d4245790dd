#include "platform/dragging.h"
#include "tests/support/testing.h"

#include <QDrag>
#include <QDragEnterEvent>
#include <QMimeData>
#include <QProcess>
#include <QTimer>
#include <QWidget>

#include <xcb/xcb.h>

namespace {

class DragSource : public QWidget {
public:
    Qt::DropAction result = Qt::IgnoreAction;
    bool ended = false;

protected:
    void mousePressEvent(QMouseEvent *) override
    {
        auto *drag = new QDrag(this);
        drag->setMimeData(new QMimeData);
        drag->mimeData()->setText("photo");
        result = drag->exec(Qt::CopyAction);
        ended = true;
    }
};

class DropTarget : public QWidget {
protected:
    void dragEnterEvent(QDragEnterEvent *event) override { event->acceptProposedAction(); }
    void dropEvent(QDropEvent *event) override { event->acceptProposedAction(); }
};

} // namespace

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
    void aSwiftDropArrives()
    {
        platform::watchForLostDrags();
        DragSource source;
        DropTarget target;
        target.setAcceptDrops(true);
        int left = 0;
        for (QWidget *window : { static_cast<QWidget *>(&source), static_cast<QWidget *>(&target) }) {
            window->setWindowFlag(Qt::X11BypassWindowManagerHint);
            window->setGeometry(left, 0, 200, 200);
            left += 200;
            window->show();
            QVERIFY(QTest::qWaitForWindowExposed(window, testing::patienceMs));
        }
        QProcess mouse;
        mouse.start("xdotool",
            QString("mousemove 100 100 mousedown 1 sleep 0.5 mousemove 110 110 sleep 0.5 mousemove 300 100 mouseup 1")
                .split(' '));
        QTRY_VERIFY_WITH_TIMEOUT(source.ended, testing::patienceMs);
        QCOMPARE(source.result, Qt::CopyAction);
        QTRY_COMPARE(mouse.state(), QProcess::NotRunning);
    }

    // Or its files would be dropped in place of the other's.
    void aDragIsOverWhenAnotherComes()
    {
        qputenv("WAYLAND_DISPLAY", "wayland-0");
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
