/*
 * Checks the window frame computed for an image, with the window centred at (2900, 600) before the
 * change.
 */
#include "app/windowfitter.h"
#include "tests/support/testing.h"

class WindowFitterTest : public QObject {
    Q_OBJECT

private slots:
    void frameFollowsTheImage()
    {
        const WindowMeasures window = { QRect(2500, 300, 800, 600), QRect(2000, 20, 1600, 1000), QSize(0, 100),
            QSize(10, 30), QSize(300, 200), 16 };
        // An image of 590x270 needs 590+10 by 270+100+30, so 600x400 around the same centre.
        // 3000x500 can't shrink: the width stops at 1600 and the height gains 16, 500+130+16 =
        // 646.
        const struct {
            QSize image;
            bool scalable;
            QRect frame;
        } cases[] = {
            { { 590, 270 }, false, { 2600, 400, 600, 400 } },
            { { 10, 10 }, false, { 2745, 485, 310, 230 } },
            { { 4000, 3000 }, true, { 2315, 20, 1170, 1000 } },
            { { 3180, 1000 }, true, { 2000, 285, 1600, 630 } },
            { { 3180, 10 }, true, { 2000, 484, 1600, 231 } },
            { { 3000, 500 }, false, { 2000, 277, 1600, 646 } },
            { { 500, 3000 }, false, { 2637, 20, 526, 1000 } },
            { { 2000000, 2000000 }, true, { 2460, 20, 880, 1000 } },
        };
        for (const auto &c : cases)
            QCOMPARE(fittedFrame(c.image, c.scalable, window), c.frame);
    }
};

TEST_CLASS(WindowFitterTest)
#include "windowfitter_test.moc"
