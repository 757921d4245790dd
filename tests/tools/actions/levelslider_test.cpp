/*
 * Drags the handles of a level slider with synthetic mouse events and compares the low, high and
 * gamma values that result. The tests share one slider, sized once at the start to 266 pixels,
 * which is the track of 256 and 5 on either side; so each case sets all three values before it
 * acts.
 */
#include "tests/support/testing.h"
#include "tools/actions/levelslider.h"

class LevelSliderTest : public QObject {
    Q_OBJECT

    LevelSlider slider;

    // The track is 256 pixels wide, and the handles' centres stand 5 pixels to the right of their level.
    void drag(int fromLevel, int toX)
    {
        QTest::mousePress(&slider, Qt::LeftButton, {}, { fromLevel + 5, slider.height() - 4 });
        QMouseEvent move(QEvent::MouseMove, QPointF(toX, 5), Qt::NoButton, Qt::LeftButton, Qt::NoModifier);
        QApplication::sendEvent(&slider, &move);
        QTest::mouseRelease(&slider, Qt::LeftButton);
    }

    // Low comes first and may for a moment lie above the old high, as 254 does over 150; the tests
    // rely on the slider taking that.
    void setLevels(int low, int high, double gamma)
    {
        slider.setLowLevel(low);
        slider.setHighLevel(high);
        slider.setGamma(gamma);
    }

private slots:
    void initTestCase() { slider.resize(266, 22); }

    void placesTheMiddle()
    {
        QCOMPARE(LevelSlider().middleLevel(), 127);
        // The expected middles are the centre less log10(gamma) times half the span, cut to a
        // whole number: 60 - 0.301 * 50 gives 44.
        const struct {
            int low, high;
            double gamma;
            int middle;
        } cases[] = { { 100, 200, 1, 150 }, { 10, 110, 1, 60 }, { 10, 110, 2, 44 }, { 0, 200, 10, 0 },
            { 0, 200, 0.1, 200 }, { 0, 200, 0, 300 } };
        const QSignalSpy changed(&slider, &LevelSlider::gammaChanged);
        for (const auto &c : cases) {
            setLevels(c.low, c.high, c.gamma);
            QCOMPARE(slider.middleLevel(), c.middle);
        }
        QVERIFY(changed.isEmpty());
    }

    void dragsTheHandles()
    {
        // Dragging the middle handle to 120 between 50 and 150 gives 10 to the power of -20 / 50,
        // about 0.4.
        const struct {
            int low, high, from, to, newLow, newHigh;
            double gamma;
        } cases[] = {
            { 50, 150, 50, 200, 149, 150, 1 }, // not past the other one
            { 50, 150, 150, 10, 50, 51, 1 },   //
            { 50, 150, 50, -30, 0, 150, 1 },   //
            { 50, 150, 150, 900, 50, 255, 1 }, //
            { 50, 150, 100, 50, 50, 150, 10 }, // the middle one
            { 50, 150, 100, 150, 50, 150, 0.1 }, { 50, 150, 100, 120, 50, 150, 0.4 },
            { 254, 255, 254, 20, 20, 255, 1 }, // they lie on each other
            { 50, 150, 200, 20, 50, 150, 1 },  // beside them
        };
        for (const auto &c : cases) {
            setLevels(c.low, c.high, 1);
            drag(c.from, c.to);
            QCOMPARE(slider.lowLevel(), c.newLow);
            QCOMPARE(slider.highLevel(), c.newHigh);
            QCOMPARE(slider.gamma(), c.gamma);
        }
        setLevels(50, 150, 1);
        // Without the middle handle the same drag finds nothing to move.
        slider.setMiddleVisible(false);
        drag(100, 50);
        QCOMPARE(slider.gamma(), 1.0);
    }
};

TEST_CLASS(LevelSliderTest)
#include "levelslider_test.moc"
