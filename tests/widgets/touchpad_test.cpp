#include "tests/support/testing.h"
#include "widgets/touchpad.h"

#include <QComboBox>
#include <QListView>
#include <QScrollBar>
#include <QStackedWidget>
#include <QStringListModel>
#include <QStyledItemDelegate>
#include <QTabBar>
#include <QTreeView>
#include <QWheelEvent>

#include <QtTest/qtestspontaneevent.h>

namespace {

// Events of a device, as the toolkit tells them.
struct Part {
    int count;
    QPoint angle, pixels = {};
    Qt::ScrollPhase phase = Qt::NoScrollPhase;
    Qt::MouseEventSource source = Qt::MouseEventNotSynthesized;
};

struct Turn {
    const char *device;
    int pauseMs;
    QVector<Part> parts;
    int photos, zoomSteps, pixels, rows, tabs, choices;
};

constexpr Part begin = { 2, {}, {}, Qt::ScrollBegin }, end = { 2, {}, {}, Qt::ScrollEnd };

Part slide(int count, const QPoint &angle, const QPoint &pixels, Qt::ScrollPhase phase = Qt::ScrollUpdate)
{
    return { count, angle, pixels, phase, Qt::MouseEventSynthesizedBySystem };
}

// A swipe is a centimetre, a long one four.
const Turn turns[] = {
    { "wheel", 50, { { 3, { 0, -120 } } }, 3, 3, 180, 9, 3, 3 },
    { "fast wheel on X11", 8, { { 3, { 0, -120 }, { 0, -120 } } }, 3, 3, 180, 9, 3, 3 },
    { "eighths of a notch", 20, { { 16, { 0, -15 }, { 0, -15 } } }, 2, 2, 120, 6, 2, 2 },
    { "slow eighths", 300, { { 16, { 0, -15 }, { 0, -15 } } }, 2, 2, 120, 6, 2, 2 },
    { "fifteenths, some as one", 8, { { 10, { 0, -8 } }, { 3, { 0, -56 } }, { 7, { 0, -16 } } }, 3, 3, 180, 9, 3, 3 },
    { "fine wheel on Wayland", 30, { { 16, { 0, -45 } } }, 6, 6, 360, 18, 6, 6 },
    { "touchpad on X11", 12, { { 15, { 0, -62 } } }, 1, 7, 465, 27, 1, 7 },
    { "touchpad on Xwayland", 12, { { 15, { 0, -93 } } }, 1, 7, 697, 40, 1, 7 },
    { "fast on X11", 12, { { 3, { 0, -183 } }, { 3, { 0, -120 } }, { 3, { 0, -183 } } }, 1, 9, 729, 42, 1, 9 },
    { "slow on X11", 12, { { 50, { 0, -31 } } }, 1, 12, 775, 45, 1, 12 },
    { "sideways on X11", 12, { { 15, { -93, 12 } } }, 0, 0, 0, 0, 0, 0 },
    { "touchpad on Wayland", 12, { begin, slide(15, { 0, -94 }, { 0, -8 }), end }, 1, 3, 120, 7, 1, 3 },
    { "long on Wayland", 12, { begin, slide(60, { 0, -94 }, { 0, -8 }), end }, 1, 15, 480, 28, 1, 15 },
    { "sideways on Wayland", 12, { begin, slide(15, { -94, 24 }, { -8, 2 }), end }, 0, 0, 0, 0, 0, 0 },
    { "stick between the keys on Wayland", 20, { slide(15, { 0, -120 }, { 0, -10 }, Qt::NoScrollPhase) }, 1, 5, 150, 8,
        1, 5 },
};

// Each photo may be in another view than the one before.
class Photos : public QStackedWidget {
public:
    explicit Photos(QWidget *parent)
        : QStackedWidget(parent)
    {
        addWidget(new QWidget);
        addWidget(new QWidget);
    }
    int count = 0;

private:
    void wheelEvent(QWheelEvent *event) override
    {
        event->accept();
        if (const int step = photoStep(event)) {
            count -= step;
            setCurrentIndex(!currentIndex());
        }
    }
};

class Picture : public QWidget {
public:
    using QWidget::QWidget;
    bool isCtrlDown = true;
    int steps = 0, photos = 0;

private:
    void wheelEvent(QWheelEvent *event) override
    {
        event->accept();
        if (isCtrlDown)
            steps -= zoomStep(event);
        else
            photos -= photoStep(event);
    }
};

// As high with any font
class Row : public QStyledItemDelegate {
public:
    using QStyledItemDelegate::QStyledItemDelegate;

private:
    QSize sizeHint(const QStyleOptionViewItem &, const QModelIndex &) const override { return { 50, 17 }; }
};

} // namespace

class TouchpadTest : public QObject {
    Q_OBJECT

    ulong now = 1000;

    // By way of the window, so that the toolkit decides who gets it.
    void play(const QWidget *over, int pauseMs, const QVector<Part> &parts)
    {
        QWidget *window = over->window();
        const QPoint place = over->mapTo(window, over->rect().center());
        for (const Part &part : parts) {
            for (int i = 0; i < part.count; ++i) {
                QWheelEvent event(
                    place, window->mapToGlobal(place), part.pixels, part.angle, {}, {}, part.phase, false, part.source);
                event.setTimestamp(now += pauseMs);
                QSpontaneKeyEvent::setSpontaneous(&event);
                qApp->notify(window->windowHandle(), &event);
            }
        }
    }

private slots:
    void initTestCase() { followTouchpads(); }

    void devices()
    {
        QStringList names;
        for (int i = 0; i < 1000; ++i)
            names.append(QString::number(i));
        QStringListModel model(names);

        QWidget window;
        QHBoxLayout row(&window);
        Photos photos(&window);
        Picture picture(&window);
        QListView list(&window);
        QTreeView tree(&window);
        QTabBar tabs(&window);
        QComboBox choices(&window);
        for (QWidget *widget : QList<QWidget *>{ &photos, &picture, &list, &tree, &tabs, &choices }) {
            widget->setMinimumSize(100, 20);
            row.addWidget(widget);
        }
        list.setModel(&model);
        list.setVerticalScrollMode(QListView::ScrollPerPixel);
        tree.setModel(&model);
        tree.setItemDelegate(new Row(&tree));
        choices.setModel(&model);
        for (int i = 0; i < 20; ++i)
            tabs.addTab(names[i]);
        window.resize(1500, 900);
        window.show();
        QVERIFY(QTest::qWaitForWindowExposed(&window));
        list.verticalScrollBar()->setSingleStep(20);

        for (const Turn &turn : turns) {
            photos.count = picture.steps = 0;
            list.verticalScrollBar()->setValue(0);
            tree.verticalScrollBar()->setValue(0);
            tabs.setCurrentIndex(0);
            choices.setCurrentIndex(0);
            for (const QWidget *widget : QList<const QWidget *>{ &photos, &picture, &list, &tree, &tabs, &choices }) {
                now += 1000;
                play(widget, turn.pauseMs, turn.parts);
            }
            const auto show = [&](std::initializer_list<int> values) {
                QStringList texts = { turn.device };
                for (int value : values)
                    texts.append(QString::number(value));
                return texts.join(' ');
            };
            QCOMPARE(show({ photos.count, picture.steps, list.verticalScrollBar()->value(),
                         tree.verticalScrollBar()->value(), tabs.currentIndex(), choices.currentIndex() }),
                show({ turn.photos, turn.zoomSteps, turn.pixels, turn.rows, turn.tabs, turn.choices }));
        }
    }

    // Who zooms with Ctrl may let it go before the fingers stop.
    void zoomBeforePhotos()
    {
        Picture picture;
        picture.resize(200, 200);
        picture.show();
        QVERIFY(QTest::qWaitForWindowExposed(&picture));

        const struct {
            QVector<Part> zoom, after;
            int photos;
        } cases[] = {
            { { { 2, { 0, -120 } } }, { { 1, { 0, -120 } } }, 1 },
            { { { 8, { 0, -15 } } }, { { 8, { 0, -15 } } }, 1 },
            { { { 15, { 0, -62 } } }, { { 50, { 0, -31 } } }, 0 },
            { { begin, slide(15, { 0, -94 }, { 0, -8 }) }, { slide(15, { 0, -94 }, { 0, -8 }), end }, 0 },
        };
        for (const auto &c : cases) {
            picture.steps = picture.photos = 0;
            now += 1000;
            picture.isCtrlDown = true;
            play(&picture, 12, c.zoom);
            picture.isCtrlDown = false;
            play(&picture, 12, c.after);
            QVERIFY(picture.steps > 0);
            QCOMPARE(picture.photos, c.photos);
        }
    }
};

TEST_CLASS(TouchpadTest)
#include "touchpad_test.moc"
