// What has to hold for every operation, on every kind of bitmap. Worth most under the sanitizers.
#include "libzov/core/parallel.h"
#include "tests/drivers/zt/operations.h"
#include "tests/libzov/ops/pictures.h"
#include "tests/support/testing.h"

#include <QRegularExpression>

#include <climits>

namespace {

struct Kind {
    const char *name;
    int type, bits, levels;
};

const Kind kinds[] = {
    { "binary", ZOV_BINARY, 1, 0 },
    { "grey", ZOV_GREY, 8, 0 },
    { "16 greys", ZOV_GREY, 8, 16 },
    { "deep grey", ZOV_GREY, 16, 0 },
    { "colour map", ZOV_COLORS, 8, 40 },
    { "RGB", ZOV_RGB, 8, 0 },
    { "deep BGR", ZOV_BGR, 16, 0 },
    { "RGBA", ZOV_RGBA, 8, 0 },
    { "ARGB", ZOV_ARGB, 8, 0 },
    { "deep ABGR", ZOV_ABGR, 16, 0 },
    { "CMYK", ZOV_CMYK, 8, 0 },
};

const ZOV_RECT inside = { 3, 2, 9, 6 }, across = { -4, 5, INT_MAX, 900 }, outside = { 500, -9, 20, 4 };

} // namespace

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
    Picture source, target;
    zovCloneBitmap(&original, &source);
    const Samples before = source.state();
    const int status = operation.call(&source, &target, region, numbers);
    if (status != ZOV_OK && status != ZOV_BAD_ARGUMENT && status != ZOV_TYPE_NOT_SUPPORTED)
        return QString("status %1").arg(status);
    if (source.state() != before)
        return "the source changed although there was a target";
    if (bool(target.data) != (status == ZOV_OK))
        return "the target doesn't match the status";
    if (operation.call(&source, nullptr, region, numbers) != status)
        return "another status in place";
    if (status)
        return source.state() == before ? QString() : "a failure changed the source";
    if (qstrcmp(target.comment, original.comment) || target.xDpi != original.xDpi)
        return "the properties were lost";
    return isRandom(operation) || source.state() == target.state() ? QString() : "another result in place";
}

class EveryOperationTest : public QObject {
    Q_OBJECT

    static void addOperations()
    {
        QTest::addColumn<bool>("unused");
        for (const Operation &operation : allOperations())
            QTest::newRow(operation.name) << false;
    }
    static const Operation &current() { return *findOperation(QTest::currentDataTag()); }

private slots:
    void takesEveryKindAndRegion_data() { addOperations(); }
    void takesEveryKindAndRegion()
    {
        QCOMPARE(int(current().example.size()), QString(current().arguments).split(' ', Qt::SkipEmptyParts).size());
        for (const Kind &kind : kinds) {
            for (QSize size : { QSize(1, 1), QSize(1, 7), QSize(9, 1), QSize(19, 13), QSize(67, 65) }) {
                Picture picture(kind.type, size.width(), size.height(), kind.bits, kind.levels);
                picture.comment = strdup("kept");
                picture.xDpi = picture.yDpi = 300;
                picture.origin = size.width() == 67 ? ZOV_ORIGIN_BOTTOM : 0;
                for (const ZOV_RECT *region : { static_cast<const ZOV_RECT *>(nullptr), &inside, &across, &outside }) {
                    const QString fault = tryOut(current(), current().example, picture, region);
                    QVERIFY2(fault.isEmpty(),
                        qPrintable(
                            QString("%1 %2 x %3: %4").arg(kind.name).arg(size.width()).arg(size.height()).arg(fault)));
                    if (size.width() == 67)
                        break;
                }
            }
        }
    }

    // Scripts can hold any number.
    void takesOddNumbers_data() { addOperations(); }
    void takesOddNumbers()
    {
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
        // The first moves bytes by their position, and the second is the means of this test.
        if (isRandom(current()) || QStringList{ "zovBand", "zovChangeColorDepth" }.contains(current().name))
            return;
        Picture rgba(ZOV_RGBA, 67, 65), abgr;
        zovChangeColorDepth(&rgba, &abgr, ZOV_TO_ABGR);
        QCOMPARE(current().run(&abgr, current().example), current().run(&rgba, current().example));
        QCOMPARE(QSize(abgr.width, abgr.height), QSize(rgba.width, rgba.height));
        for (int i = 0; i < rgba.width * rgba.height; ++i)
            QCOMPARE(abgr.colorAt(i % rgba.width, i / rgba.width), rgba.colorAt(i % rgba.width, i / rgba.width));
    }

    // One operation for each way of sharing the work, on a picture that is large enough to be shared.
    void threadsChangeNothing()
    {
        Picture source(ZOV_RGB, 1001, 803);
        for (const char *name : { "zovRotate", "zovFlipHorizontal", "zovEqualize", "zovSharpen", "zovStackBlur",
                 "zovMosaic", "zovZealousCrop" }) {
            const Operation *operation = findOperation(name);
            Picture shared, alone;
            const int status = operation->call(&source, &shared, nullptr, operation->example);
            zovSetParallel(false);
            const int statusAlone = operation->call(&source, &alone, nullptr, operation->example);
            zovSetParallel(true);
            QVERIFY2(!status && !statusAlone && shared.height == alone.height && shared.width == alone.width, name);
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
        const bool hasRegion = !current().call(&source, &ofWhole, nullptr, current().example)
            && current().call(&source, &ofOutside, &outside, current().example);
        if (!hasRegion || current().name == QString("zovBlendBitmap"))
            return;
        QCOMPARE(current().call(&source, &result, &inside, current().example), 0);
        for (int i = 0; i < source.width * source.height; ++i) {
            const QPoint at(i % source.width, i / source.width);
            if (!QRect(inside.x, inside.y, inside.width, inside.height).contains(at))
                QCOMPARE(result.colorAt(at.x(), at.y()), source.colorAt(at.x(), at.y()));
        }
    }
};

TEST_CLASS(EveryOperationTest)
#include "everyoperation_test.moc"
