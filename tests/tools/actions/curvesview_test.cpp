/*
 * Drives a curve editor with synthetic mouse events and checks the points it then holds, written
 * as text, and the lookup tables made from them. A test names places in curve units from 0 to 1,
 * which are turned into pixels of a view that init makes anew, 200 pixels square, before every
 * test. That size and the factor in the conversion have to change together.
 */
#include "tests/support/testing.h"
#include "tools/actions/curvesview.h"

// In a view of 200 x 200 pixels.
static QPoint pixel(double x, double y)
{
    // Curve values grow upwards and pixels downwards, so y is turned round: 0.5, 0.75 becomes
    // pixel 100, 50.
    return QPoint(qRound(x * 200), qRound((1 - y) * 200));
}

static QString pointsOf(const CurvesView &view, int index)
{
    QStringList points;
    for (const CurvePoint &point : view.curve(index))
        points << QString("%1,%2").arg(point.x).arg(point.y);
    return points.join(' ');
}

class CurvesViewTest : public QObject {
    Q_OBJECT

    std::unique_ptr<CurvesView> view;

    void drag(const QPoint &from, const QPoint &to)
    {
        QTest::mousePress(view.get(), Qt::LeftButton, {}, from);
        QMouseEvent move(QEvent::MouseMove, to, Qt::NoButton, Qt::LeftButton, {});
        QCoreApplication::sendEvent(view.get(), &move);
        QTest::mouseRelease(view.get(), Qt::LeftButton, {}, to);
    }

private slots:
    void init()
    {
        view = std::make_unique<CurvesView>();
        view->resize(200, 200);
    }

    void pointsAreAddedMovedAndRemoved()
    {
        QSignalSpy updates(view.get(), &CurvesView::updated);
        drag(pixel(0.5, 0.5), pixel(0.5, 0.75));
        QCOMPARE(pointsOf(*view, 0), QString("0,0 0.5,0.75 1,1"));
        QVERIFY(!updates.isEmpty());
        drag(pixel(0.5, 0.75), pixel(0.25, 0.5));
        QCOMPARE(pointsOf(*view, 0), QString("0,0 0.25,0.5 1,1"));
        // A point that passes its neighbour changes places with it; beyond the last one there is no room.
        drag(pixel(0.6, 0.6), pixel(0.1, 0.2));
        QCOMPARE(pointsOf(*view, 0), QString("0,0 0.1,0.2 0.25,0.5 1,1"));
        for (int i = 0; i < 2; ++i)
            QTest::mouseClick(view.get(), Qt::RightButton, {}, i ? pixel(0.25, 0.5) : pixel(0.1, 0.2));
        // The last two stay.
        for (const QPoint &end : { pixel(0, 0), pixel(1, 1) })
            QTest::mouseClick(view.get(), Qt::RightButton, {}, end);
        QCOMPARE(pointsOf(*view, 0), QString("0,0 1,1"));
    }

    void colorsHaveCurvesOfTheirOwn()
    {
        view->setChannels(true, true, true, true);
        QCOMPARE(view->curveCount(), 3);
        QTest::mouseClick(view.get(), Qt::LeftButton, {}, pixel(0.5, 0.25));
        // Only the third switch stays on, so the drag moves the middle point of curve 1 alone.
        view->setChannels(true, false, true, false);
        drag(pixel(0.5, 0.25), pixel(0.5, 0.5));
        for (int channel = 0; channel < 3; ++channel)
            QCOMPARE(pointsOf(*view, channel), QString(channel == 1 ? "0,0 0.5,0.5 1,1" : "0,0 0.5,0.25 1,1"));

        uchar tables[3 * 256];
        view->lookupTables(tables);
        // Each curve fills 256 entries. Curve 0 passes through 0.5, 0.25, so entry 128 is near 64,
        // while curve 1 is straight again and keeps 128.
        QVERIFY(tables[128] < 70 && tables[256 + 128] == 128);
        view->setChannels(false, false, false, false);
        view->lookupTables(tables);
        for (int i = 0; i < 3 * 256; ++i)
            QCOMPARE(int(tables[i]), i % 256);
        QVERIFY(!view->grab().toImage().isNull());
    }

    // Natural splines overshoot, and the ends need not be black and white.
    void tables()
    {
        // Outputs are scaled by 255 and cut, so 0.5 at the end gives 127. Text that makes no
        // usable curve, such as a single point or points in falling order, must give the straight
        // line.
        const struct {
            const char *curve;
            int input, output;
        } cases[] = { { "0,0.2,1,1,", 0, 51 }, { "0,0,1,0.5,", 255, 127 }, { "0,0,0.5,0,1,1,", 100, 0 },
            { "0.5,0.5,", 77, 77 }, { "", 77, 77 }, { "1,1,0,0,", 77, 77 }, { "0,0,0.5,0.5,0.5,0.9,1,1,", 128, 128 } };
        for (const auto &[curve, input, output] : cases) {
            uchar tables[3 * 256];
            curvesToLookupTables(tables, { curveFromText(curve) });
            // Reads the second table though one curve was given: it has to serve the other
            // channels too.
            QCOMPARE(int(tables[256 + input]), output);
        }
    }
};

TEST_CLASS(CurvesViewTest)
#include "curvesview_test.moc"
