#include "tests/support/testing.h"
#include "widgets/touchscreen.h"

#include <QListView>
#include <QStringListModel>
#include <QTabletEvent>
#include <QTreeView>

namespace {

template <class View>
class DraggedList : public View {
public:
    bool dragged = false;

private:
    void startDrag(Qt::DropActions) override { dragged = true; }
};

} // namespace

class TouchscreenTest : public QObject {
    Q_OBJECT

    QStringListModel model;
    QTouchDevice *const screen = QTest::createTouchDevice();

    void tap(QWidget *viewport, const QPoint &place)
    {
        QTest::touchEvent(viewport, screen).press(0, place, viewport);
        QTest::touchEvent(viewport, screen).release(0, place, viewport);
    }

    // The toolkit makes these mouse events of what no widget takes.
    static void dragByPen(QWidget *viewport, const QPoint &place)
    {
        QTabletEvent touch(QEvent::TabletPress, place, viewport->mapToGlobal(place), QTabletEvent::Stylus,
            QTabletEvent::Pen, 1, 0, 0, 0, 0, 0, {}, 1, Qt::LeftButton, Qt::LeftButton);
        QCoreApplication::sendEvent(viewport, &touch);
        for (int way : { 0, 30, 60 }) {
            const QPoint now = place + QPoint(way, 0);
            QMouseEvent mouse(way ? QEvent::MouseMove : QEvent::MouseButtonPress, now, now, viewport->mapToGlobal(now),
                way ? Qt::NoButton : Qt::LeftButton, Qt::LeftButton, {}, Qt::MouseEventSynthesizedByQt);
            QCoreApplication::sendEvent(viewport, &mouse);
        }
    }

    template <class View>
    void tryList()
    {
        DraggedList<View> list;
        list.setModel(&model);
        list.setDragEnabled(true);
        list.setEditTriggers(QAbstractItemView::NoEditTriggers);
        list.resize(300, 600);
        list.show();
        QVERIFY(QTest::qWaitForWindowExposed(&list));
        QWidget *viewport = list.viewport();
        QSignalSpy clicked(&list, &View::clicked), doubleClicked(&list, &View::doubleClicked);

        const int row = list.indexAt({ 50, 500 }).row();
        QTest::touchEvent(viewport, screen).press(0, { 50, 500 }, viewport);
        for (int y : { 400, 300, 200 })
            QTest::touchEvent(viewport, screen).move(0, { 50, y }, viewport);
        QTRY_VERIFY(qAbs(list.indexAt({ 50, 200 }).row() - row) <= 1);
        QTest::touchEvent(viewport, screen).release(0, { 50, 200 }, viewport);
        tap(viewport, { 50, 300 }); // which stops it, if it still moves
        QTest::touchEvent(viewport, screen).press(0, { 250, 300 }, viewport);
        QTest::touchEvent(viewport, screen).move(0, { 150, 300 }, viewport);
        QTest::touchEvent(viewport, screen).release(0, { 50, 300 }, viewport);
        QVERIFY(clicked.isEmpty() && !list.dragged && !list.selectionModel()->hasSelection());

        tap(viewport, { 50, 100 });
        QCOMPARE(clicked.size(), 1);
        QCOMPARE(list.selectionModel()->selectedIndexes(), { list.indexAt({ 50, 100 }) });
        tap(viewport, { 50, 100 });
        QCOMPARE(doubleClicked.size(), 1);

        dragByPen(viewport, { 50, 100 });
        QVERIFY(list.dragged);
    }

private slots:
    void initTestCase()
    {
        scrollListsByFinger();
        QStringList names;
        for (int i = 0; i < 1000; ++i)
            names.append(QString::number(i));
        model.setStringList(names);
    }

    void lists() { tryList<QListView>(); }
    void trees() { tryList<QTreeView>(); }
};

TEST_CLASS(TouchscreenTest)
#include "touchscreen_test.moc"
