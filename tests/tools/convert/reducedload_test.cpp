/*
 * Checks that loading a picture at reduced size, or drawing it at its final size, leads to the
 * same output as a normal load. For JPEG files requestReducedLoad() is asked before loading: it
 * either adjusts the LoadParams and returns the step to apply in place of the first one, or
 * returns nothing, and then the original step applies. Drawings go the other way round: they are
 * loaded first, and drawInFinalSize() then renews the picture and returns the remaining step. The
 * steps come from the registry, which initTestCase() sets up after starting the library.
 */
#include "tests/image/testimages.h"

#include "core/filetypemanager.h"
#include "image/zovfrontend.h"
#include "tools/actions/actionregistry.h"
#include "tools/convert/engine/reducedload.h"

#include <QSettings>

using namespace testing;

class ReducedLoadTest : public QObject {
    Q_OBJECT

    std::unique_ptr<ActionRegistry> registry;
    QTemporaryDir folder;

    // Both loads go through here, so that they differ only in what requestReducedLoad() has put
    // into params. Returns 0 on success.
    static int load(const QString &path, LoadParams &params, ZOV_BITMAP *bitmap)
    {
        params.applyOrientation = true;
        params.zovParams.flags |= ZOV_LOAD_METADATA;
        return ZOV::load(path, bitmap, params, nullptr);
    }

private slots:
    void initTestCase()
    {
        startImageLibrary();
        registry = std::make_unique<ActionRegistry>();
        // The file doesn't exist, so the categories are read from empty settings and not from
        // those of the user.
        QSettings none(folder.filePath("none.ini"), QSettings::IniFormat);
        FileTypeManager::instance()->readCategories(none);
    }

    // The result must have the size, and nearly the pixels, that the whole picture gives.
    void sameResult_data()
    {
        QTest::addColumn<QString>("params");
        QTest::addColumn<QSize>("size");
        QTest::addColumn<int>("orientation");
        QTest::addColumn<int>("divisor"); // of the load

        const QSize odd(1001, 667);
        const auto row = [](const char *params, const QSize &size, int orientation, int divisor) {
            QTest::addRow("%s, %d x %d, %d", params, size.width(), size.height(), orientation)
                << params << size << orientation << divisor;
        };
        // At half size 501 of the 1001 pixels are left for a target of 200. A quarter would leave
        // 251, hardly more than the target.
        row("mode=0 width=200 height=200 ratio=1", odd, 1, 2);
        row("mode=0 width=200 height=200 ratio=1", odd, 6, 2);
        row("mode=0 width=80 height=80 ratio=1", odd, 8, 8);
        row("mode=0 width=200 height=100 ratio=1 orientation=1", odd, 6, 4);
        // The side that shrinks least decides: the width falls to 20, but the height only from 667
        // to 600.
        row("mode=0 width=20 height=600", odd, 1, 1);
        row("mode=0 width=700 height=700 ratio=1", odd, 1, 1);
        row("mode=1 width=150", odd, 1, 4);
        // unit=1 means percent, so the target is 333 pixels wide and half size, 501, is enough.
        row("mode=2 width=33.3 unit=1", odd, 1, 2);
        row("mode=4 width=100 height=100 ratio=1", odd, 1, 4);
        // These last three would shrink as much as the first row, but one changed option each
        // makes the whole picture necessary.
        row("mode=0 width=200 height=200 ratio=1 resample=0", odd, 1, 1);
        row("mode=0 width=200 height=200 ratio=1 gamma_correct=1", odd, 1, 1);
        row("mode=0 width=200 height=200 ratio=1 enlarge=2", odd, 1, 1);
    }
    void sameResult()
    {
        QFETCH(QString, params);
        QFETCH(QSize, size);
        QFETCH(int, orientation);
        QFETCH(int, divisor);
        ProcessEntry step{ registry->findByScriptName("Resize"), {} };
        QVERIFY(step.process);
        // A default that a row can replace with its own resample value in the loop below.
        step.params.add("resample", 7);
        for (const QString &param : params.split(' '))
            step.params[param.section('=', 0, 0)] = param.section('=', 1);

        const QString path = folder.filePath("a.jpg");
        QVERIFY(writeJpeg(path, quadrants(size.width(), size.height()), orientation));
        ZovFileInfo file;
        QVERIFY(ZOV::loadInfo(path, file, true));

        LoadParams whole, reduced;
        const std::optional<ProcessEntry> exact = requestReducedLoad({ step }, file, &reduced);
        QCOMPARE(exact.has_value(), divisor > 1);
        ZovScopedBitmap expected, result;
        QCOMPARE(load(path, whole, &expected), 0);
        QCOMPARE(load(path, reduced, &result), 0);
        // Reduced sizes are rounded up: 1001 by 2 gives 501, and a picture turned by orientation 6
        // is 667 wide and gives 334. This has to be compared before the steps below change both
        // sizes.
        QCOMPARE(result.width, (expected.width + divisor - 1) / divisor);

        QVERIFY(step.process->apply(path, &expected, step.params, {}));
        // Without a reduced load the original step is used, so the rows with divisor 1 compare two
        // equal ways.
        const ProcessEntry &used = exact.value_or(step);
        QVERIFY(used.process->apply(path, &result, used.params, {}));
        QCOMPARE(QSize(result.width, result.height), QSize(expected.width, expected.height));
        const QImage a = ZOV::toImage(&expected), b = ZOV::toImage(&result);
        // Points well inside the four quadrants, away from the edges between them, where the two
        // ways of scaling may differ.
        for (const QPoint &eighths : { QPoint(1, 1), QPoint(7, 1), QPoint(1, 7), QPoint(7, 7) }) {
            const QPoint point(a.width() * eighths.x() / 8, a.height() * eighths.y() / 8);
            QVERIFY(isNear(a.pixel(point), b.pixel(point), 4));
        }
    }

    void drawingsStaySharp_data()
    {
        QTest::addColumn<QString>("name");
        QTest::addColumn<QByteArray>("drawing");
        QTest::newRow("svg") << "half.svg"
                             << QByteArray(
                                    "<svg xmlns='http://www.w3.org/2000/svg' width='10' height='6'>"
                                    "<rect width='10' height='6' fill='white'/><rect width='5' height='6'/></svg>");
        QTest::newRow("eps") << "half.eps"
                             << QByteArray("%!PS-Adobe-3.0 EPSF-3.0\n%%BoundingBox: 0 0 10 6\n%%EndComments\n"
                                           "0 0 5 6 rectfill\nshowpage\n%%EOF\n");
    }

    void drawingsStaySharp()
    {
        QFETCH(QString, name);
        QFETCH(QByteArray, drawing);
        const QString path = folder.filePath(name);
        QVERIFY(writeFile(path, drawing));
        ProcessEntry step{ registry->findByScriptName("Resize"), {} };
        const std::pair<const char *, QVariant> values[]
            = { { "mode", 2 }, { "unit", 1 }, { "width", 5000 }, { "resample", 7 } };
        for (const auto &[name, value] : values)
            step.params.add(name, value);
        LoadParams params;
        ZovScopedBitmap picture;
        QCOMPARE(ZOV::load(path, &picture, params, nullptr), int(ZOV_OK));
        // The picture has been loaded at its own 10 x 6 by now. 5000 percent makes it 500 x 300.
        const std::optional<ProcessEntry> rest = drawInFinalSize(path, 0, { step }, &picture);
        QVERIFY(rest && rest->process->apply(path, &picture, rest->params, {}));
        const QImage drawn = ZOV::toImage(&picture);
        QCOMPARE(drawn.size(), QSize(500, 300));
        // The edge between black and white lies at 250. If the small picture had been enlarged,
        // each of its pixels would cover 50 and the edge would be blurred far beyond these two
        // points.
        QVERIFY(drawn.pixelColor(246, 150).red() < 20 && drawn.pixelColor(253, 150).red() > 235);
    }

    void otherFirstSteps()
    {
        ProcessEntry resize{ registry->findByScriptName("Resize"), {} },
            negative{ registry->findByScriptName("Negative"), {} };
        resize.params[QStringLiteral("width")] = 10;
        resize.params[QStringLiteral("resample")] = 7;
        resize.params[QStringLiteral("ratio")] = true;
        ZovFileInfo file;
        file.setPlainImage(1000, 1000, zovGetFormatIndexByName("jpeg"));
        LoadParams params;
        // Only a first step that shrinks can be moved into the load. Whatever follows it doesn't
        // matter, but with Negative in front, or with no step, the whole picture is needed.
        QVERIFY(requestReducedLoad({ resize, negative }, file, &params));
        QVERIFY(!requestReducedLoad({ negative, resize }, file, &params));
        QVERIFY(!requestReducedLoad({}, file, &params));
        // The same step and size as before, so it is the format alone that rules out the reduced
        // load.
        file.setPlainImage(1000, 1000, zovGetFormatIndexByName("png"));
        QVERIFY(!requestReducedLoad({ resize }, file, &params));
    }
};

TEST_CLASS(ReducedLoadTest)
#include "reducedload_test.moc"
