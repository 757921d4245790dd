// What has to hold for every operation, on every kind of bitmap. Worth most under the sanitizers.
#include "libzov/core/parallel.h"
#include "libzov/ops/zovops.h"
#include "tests/drivers/zt/operations.h"
#include "tests/libzov/ops/pictures.h"
#include "tests/support/testing.h"

#include <QRegularExpression>

#include <climits>

namespace {

// Arguments for one Picture. A transparentIndex of -1 means that no level or colour is clear;
// otherwise it has to be below levels.
struct Kind {
    const char *name;
    int type, bits, levels;
    int transparentIndex = -1;
};

const Kind kinds[] = {
    { "binary", ZOV_BINARY, 1, 0 },
    { "grey", ZOV_GREY, 8, 0 },
    { "16 greys", ZOV_GREY, 8, 16 },
    { "deep grey", ZOV_GREY, 16, 0 },
    { "grey with a clear level", ZOV_GREY, 8, 16, 3 },
    { "colour map", ZOV_COLORS, 8, 40 },
    { "colour map with a clear colour", ZOV_COLORS, 8, 6, 2 },
    { "RGB", ZOV_RGB, 8, 0 },
    { "deep BGR", ZOV_BGR, 16, 0 },
    { "RGBA", ZOV_RGBA, 8, 0 },
    { "ARGB", ZOV_ARGB, 8, 0 },
    { "deep ABGR", ZOV_ABGR, 16, 0 },
    { "CMYK", ZOV_CMYK, 8, 0 },
};

// The first lies within the two larger pictures but misses those of one row or column. The second
// begins left of the picture and reaches far beyond it; -4 + INT_MAX still fits into an int, while
// code that adds to the width alone would overflow. The third touches no picture used here.
const ZOV_RECT inside = { 3, 2, 9, 6 }, across = { -4, 5, INT_MAX, 900 }, outside = { 500, -9, 20, 4 };

} // namespace

// For these operations two calls may give different pixels, so tests that compare two results
// leave them out. A new operation that draws random numbers has to be added here.
static bool isRandom(const Operation &operation)
{
    static const QRegularExpression names(
        "^zov(AddNoise.*|Shear|Slice|Spread|Tile|Pointillize|Crystallize|PhotoSpread|NightVision)$");
    return names.match(operation.name).hasMatch();
}

// Answers what went wrong, if anything.
static QString tryOut(
    const Operation &operation, const Numbers &numbers, const Picture &original, const ZOV_RECT *region)
{
    // Calls the operation twice on the same clone, first with a target and then in place. The
    // first call must leave the source as it was, or the second would start from something else.
    Picture source, target;
    zovCloneBitmap(&original, &source);
    const Samples before = source.state();
    const int status = operation.call(&source, &target, region, numbers);
    // Refusing the numbers or the region is a proper answer; any other error is a fault.
    if (status != ZOV_OK && status != ZOV_BAD_ARGUMENT)
        return QString("status %1").arg(status);
    if (source.state() != before)
        return "the source changed although there was a target";
    // A target has to hold a picture exactly when the call succeeded.
    if (bool(target.data) != (status == ZOV_OK))
        return "the target doesn't match the status";
    if (operation.call(&source, nullptr, region, numbers) != status)
        return "another status in place";
    // After a failure there is no target to compare, so the check ends here with the source, which
    // has to be untouched.
    if (status)
        return source.state() == before ? QString() : "a failure changed the source";
    // qstrcmp also takes null, so pictures without a comment pass when the target has none either.
    if (qstrcmp(target.comment, original.comment) || target.xDpi != original.xDpi)
        return "the properties were lost";
    return isRandom(operation) || source.state() == target.state() ? QString() : "another result in place";
}

// Where two RGBA pictures show something else, on black unless alpha counts too.
static QString findDifference(const Picture &one, const Picture &other, bool withAlpha)
{
    if (one.width != other.width || one.height != other.height)
        return QString("%1 x %2 instead of %3 x %4").arg(one.width).arg(one.height).arg(other.width).arg(other.height);
    // Colours are compared multiplied by their alpha, so the tolerance is 4 * 255 = 1020 there.
    // 200 at alpha 128 and 203 at alpha 127 give 25600 and 25781 and count as the same. Two clear
    // pixels agree whatever their colours are.
    constexpr int rounding = 4;
    for (int i = 0; i < one.width * one.height; ++i) {
        const uint8_t *a = zovRow(&one, i / one.width) + i % one.width * 4,
                      *b = zovRow(&other, i / one.width) + i % one.width * 4;
        bool same = !withAlpha || std::abs(a[3] - b[3]) <= rounding;
        for (int k = 0; k < 3; ++k)
            same &= std::abs(a[k] * a[3] - b[k] * b[3]) <= rounding * 255;
        if (!same)
            return QString("%1 %2 %3 %4 instead of %5 %6 %7 %8 at %9")
                .arg(a[0])
                .arg(a[1])
                .arg(a[2])
                .arg(a[3])
                .arg(b[0])
                .arg(b[1])
                .arg(b[2])
                .arg(b[3])
                .arg(i);
    }
    return QString();
}

class EveryOperationTest : public QObject {
    Q_OBJECT

    static void addOperations()
    {
        // Qt Test wants a column before it takes rows. Only the name of the row matters: current()
        // looks the operation up by it.
        QTest::addColumn<bool>("unused");
        for (const Operation &operation : allOperations())
            QTest::newRow(operation.name) << false;
    }
    static const Operation &current() { return *findOperation(QTest::currentDataTag()); }

private slots:
    void takesEveryKindAndRegion_data() { addOperations(); }
    void takesEveryKindAndRegion()
    {
        // The arguments are names separated by spaces, and the example needs one number for each,
        // or the calls below would pass too few or too many.
        QCOMPARE(int(current().example.size()), QString(current().arguments).split(' ', Qt::SkipEmptyParts).size());
        for (const Kind &kind : kinds) {
            // Pictures of one row or column are smaller than the reach of many filters. Odd widths
            // leave rows that end within a byte or need padding: 67 binary pixels fill 8 bytes and
            // 3 bits.
            for (QSize size : { QSize(1, 1), QSize(1, 7), QSize(9, 1), QSize(19, 13), QSize(67, 65) }) {
                Picture picture(kind.type, size.width(), size.height(), kind.bits, kind.levels);
                picture.transparentIndex = int16_t(kind.transparentIndex);
                picture.comment = strdup("kept");
                picture.xDpi = picture.yDpi = 300;
                picture.origin = size.width() == 67 ? ZOV_ORIGIN_BOTTOM : 0;
                for (const ZOV_RECT *region : { static_cast<const ZOV_RECT *>(nullptr), &inside, &across, &outside }) {
                    const QString fault = tryOut(current(), current().example, picture, region);
                    QVERIFY2(fault.isEmpty(),
                        qPrintable(
                            QString("%1 %2 x %3: %4").arg(kind.name).arg(size.width()).arg(size.height()).arg(fault)));
                    // The largest picture is tried without a region only, as null is the first in
                    // the list. It is also the one stored from the bottom up.
                    if (size.width() == 67)
                        break;
                }
            }
        }
    }

    // A scan, a logo or a screenshot gets what a photo gets, and keeps what is transparent.
    void givesEveryKindTheSameResult_data() { addOperations(); }
    void givesEveryKindTheSameResult()
    {
        // Converting to another depth depends on the kind by its nature, and random results can't
        // be compared.
        if (isRandom(current()) || current().name == QString("zovChangeColorDepth"))
            return;
        // Faults are gathered over all kinds, so that one run shows whether an operation fails for
        // one kind or for many.
        QStringList wrong;
        for (const Kind &kind : kinds) {
            Picture picture(kind.type, 67, 65, kind.bits, kind.levels), rgba;
            picture.transparentIndex = int16_t(kind.transparentIndex);
            zovChangeColorDepth(&picture, &rgba, ZOV_TO_RGBA);
            const int status = current().run(&picture, current().example);
            if (status != current().run(&rgba, current().example)) {
                wrong << QString("%1: status %2").arg(kind.name).arg(status);
                continue;
            }
            // Inks are mixed as inks. True colour without alpha is turned by whole degrees, and not smoothly. Black and
            // white stay so.
            if (picture.type == ZOV_CMYK
                || (current().name == QString("zovDeskew") && (kind.type & (ZOV_ANY_3_BYTES | ZOV_BINARY)))
                || (current().name == QString("zovDeskewExtremes") && kind.type == ZOV_BINARY))
                continue;
            // For kinds that can't be transparent only the look on black counts: where the RGBA
            // copy gets clear corners, the other may have black ones.
            const bool withAlpha = (kind.type & ZOV_ANY_ALPHA) || kind.transparentIndex >= 0;
            // Both are converted after the operation, since it may have left either of them in
            // another format.
            zovChangeColorDepth(&picture, nullptr, ZOV_TO_RGBA);
            zovChangeColorDepth(&rgba, nullptr, ZOV_TO_RGBA);
            if (const QString difference = findDifference(picture, rgba, withAlpha); !difference.isEmpty())
                wrong << QString("%1: %2").arg(kind.name, difference);
        }
        QCOMPARE(wrong.join("; "), QString());
    }

    // Scripts can hold any number.
    void takesOddNumbers_data() { addOperations(); }
    void takesOddNumbers()
    {
        // Replaces one number at a time and keeps the others from the example, so a fault points
        // to a single argument. Operations without arguments pass with nothing to try.
        for (size_t i = 0; i < current().example.size(); ++i) {
            for (double odd : { -300, -1, 0, 1, 2, 3, 4, 100, 300 }) {
                Numbers numbers = current().example;
                numbers[i] = odd;
                const QString fault = tryOut(current(), numbers, Picture(ZOV_BGRA, 11, 8), nullptr);
                QVERIFY2(fault.isEmpty(), qPrintable(QString("number %1 as %2: %3").arg(i).arg(odd).arg(fault)));
            }
        }
    }

    void doesNotDependOnChannelOrder_data() { addOperations(); }
    void doesNotDependOnChannelOrder()
    {
        if (isRandom(current()) || current().name == QString("zovChangeColorDepth"))
            return;
        Picture rgba(ZOV_RGBA, 67, 65), abgr;
        zovChangeColorDepth(&rgba, &abgr, ZOV_TO_ABGR);
        QCOMPARE(current().run(&abgr, current().example), current().run(&rgba, current().example));
        QCOMPARE(QSize(abgr.width, abgr.height), QSize(rgba.width, rgba.height));
        // No tolerance here: both pictures hold the same 8-bit channels, only in another order, so
        // the results have to be equal.
        for (int i = 0; i < rgba.width * rgba.height; ++i)
            QCOMPARE(abgr.colorAt(i % rgba.width, i / rgba.width), rgba.colorAt(i % rgba.width, i / rgba.width));
    }

    // One operation for each way of sharing the work, on a picture that is large enough to be shared.
    void threadsChangeNothing()
    {
        // Neither side is a round number, so the rows don't divide evenly among threads.
        Picture source(ZOV_RGB, 1001, 803);
        for (const char *name : { "zovRotate", "zovFlipHorizontal", "zovEqualize", "zovSharpen", "zovStackBlur",
                 "zovMosaic", "zovZealousCrop" }) {
            const Operation *operation = findOperation(name);
            Picture shared, alone;
            const int status = operation->call(&source, &shared, nullptr, operation->example);
            zovSetParallel(false);
            const int statusAlone = operation->call(&source, &alone, nullptr, operation->example);
            // Switched on again before the checks, because a failing QVERIFY returns at once and
            // would leave later tests without threads.
            zovSetParallel(true);
            QVERIFY2(!status && !statusAlone && shared.height == alone.height && shared.width == alone.width, name);
            // Compares whole rows, with whatever padding bytesPerLine includes.
            QVERIFY2(!memcmp(shared.data, alone.data, size_t(alone.bytesPerLine) * alone.height), name);
        }
    }

    void canBeStopped_data() { addOperations(); }
    void canBeStopped()
    {
        Picture source(ZOV_RGB, 67, 65), target;
        const std::atomic<bool> stop = true;
        zovSetStopFlag(&stop);
        const int status = current().call(&source, &target, nullptr, current().example);
        // Has to come before the check, as the flag is a local variable and the library must not
        // keep its address after a failure.
        zovSetStopFlag(nullptr);
        // Some have ended before they look. Those that take long do look.
        const QStringList slow
            = { "zovOilPainting", "zovMedianBox", "zovStackBlur", "zovCrystallize", "zovGaussianBlur" };
        QVERIFY(status == ZOV_ABORTED || !slow.contains(current().name));
    }

    void staysInsideItsRegion_data() { addOperations(); }
    void staysInsideItsRegion()
    {
        Picture source(ZOV_RGB, 67, 65), ofWhole, ofOutside, result;
        // An operation counts as having a region if it succeeds on the whole picture but refuses a
        // region outside it. One that ignores the region would succeed both times and is skipped.
        const bool hasRegion = !current().call(&source, &ofWhole, nullptr, current().example)
            && current().call(&source, &ofOutside, &outside, current().example);
        if (!hasRegion || current().name == QString("zovBlendBitmap"))
            return;
        QCOMPARE(current().call(&source, &result, &inside, current().example), 0);
        for (int i = 0; i < source.width * source.height; ++i) {
            const QPoint at(i % source.width, i / source.width);
            // Inside are columns 3 to 11 and rows 2 to 7, so 54 of the 4355 pixels may change and
            // the other 4301 have to stay exactly as they were.
            if (!QRect(inside.x, inside.y, inside.width, inside.height).contains(at))
                QCOMPARE(result.colorAt(at.x(), at.y()), source.colorAt(at.x(), at.y()));
        }
    }
};

TEST_CLASS(EveryOperationTest)
#include "everyoperation_test.moc"
