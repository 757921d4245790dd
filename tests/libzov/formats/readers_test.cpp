// Every reader against the pairs in tests/read/<format>/. Beside a file NAME stands the PNG that
// an independent tool made of it: NAME.png must be met exactly, NAME.near.png closely, and
// NAME.2.png (or NAME.2.near.png) is image 2 of a file with several.
#include "tests/libzov/qtpictures.h"
#include "tests/support/testing.h"

#include <QDirIterator>
#include <QProcess>
#include <QRegularExpression>

#include <random>

using namespace qtpictures;

// Files that say nowhere how long they are: a cut one holds a shorter picture.
static const QStringList endlessFormats
    = { "fax", "rfa", "rfax", "can", "jtf", "mh", "oaz", "ofx", "sci", "vfx", "wfx", "sfax" };

// libheif makes RGB of the colours by itself, and since its version 1.17 it rounds otherwise.
static int roundingOf(const QString &path)
{
    return path.endsWith(".heic") ? 1 : 0;
}

class ReadersTest : public QObject {
    Q_OBJECT

private slots:
    void initTestCase() { zovInit(1, ""); }
    void cleanupTestCase() { zovExit(); }

    void givesThePixels_data() { addPairs(); }
    void givesThePixels()
    {
        QFETCH(QString, path);
        QFETCH(QString, reference);
        QFETCH(int, image);
        ZOV_LOAD_PARAMS params = loadParams();
        params.imageIndex = image;
        ZovScopedBitmap bitmap;
        ZOV_FILEINFO info;
        QCOMPARE(load(path, &bitmap, params, &info), ZOV_OK);
        zovFreeFileInformation(&info);
        QVERIFY(info.imageCount > image);
        QVERIFY(!(info.flags & ZOV_INFO_DAMAGED));

        const QImage expected(reference);
        QCOMPARE(QSize(bitmap.width, bitmap.height), expected.size());
        const Difference off = difference(imageOf(bitmap), expected);
        if (reference.endsWith(".near.png"))
            QVERIFY2(off.mean < 3, qPrintable(QString::number(off.mean)));
        else
            QVERIFY2(off.largest <= roundingOf(path), qPrintable(QString::number(off.largest)));
    }

    void probeAndReducedLoadAgree_data() { addPairs(); }
    void probeAndReducedLoadAgree()
    {
        QFETCH(QString, path);
        ZOV_LOAD_PARAMS params = loadParams();
        ZovScopedBitmap bitmap;
        ZOV_FILEINFO loaded, probed;
        QCOMPARE(load(path, &bitmap, params, &loaded), ZOV_OK);
        QCOMPARE(zovGetFileInformation(QFile::encodeName(path), -1, 0, &probed), ZOV_OK);
        zovFreeFileInformation(&loaded);
        zovFreeFileInformation(&probed);
        QCOMPARE(probed.formatIndex, loaded.formatIndex);
        QCOMPARE(QSize(probed.width, probed.height), QSize(loaded.width, loaded.height));

        const int longerSide = std::max(bitmap.width, bitmap.height);
        params.flags |= ZOV_LOAD_REDUCED;
        params.requestedWidth = params.requestedHeight = 7;
        QCOMPARE(load(path, &bitmap, params), ZOV_OK);
        QCOMPARE(std::max(bitmap.width, bitmap.height), std::min(longerSide, 7));
    }

    void neverCallsHalfAPictureWhole_data() { addPairs(); }
    void neverCallsHalfAPictureWhole()
    {
        QFETCH(QString, path);
        ZovScopedBitmap bitmap;
        QCOMPARE(load(path, &bitmap), ZOV_OK);
        const QImage whole = imageOf(bitmap);
        const bool mayBeShorter = endlessFormats.contains(QFileInfo(path).dir().dirName());
        const QByteArray bytes = testing::readFile(path);
        const QString copy = folder.filePath(QFileInfo(path).fileName());
        constexpr int cuts = 24;
        for (int cut = 0; cut < cuts; ++cut) {
            const int size = bytes.size() * cut / cuts;
            QVERIFY(testing::writeFile(copy, bytes.left(size)));
            ZOV_LOAD_PARAMS params = loadParams();
            if (load(copy, &bitmap, params) == ZOV_OK) {
                const QImage expected = mayBeShorter ? whole.copy(0, 0, whole.width(), bitmap.height) : whole;
                QVERIFY2(
                    difference(imageOf(bitmap), expected).largest == 0, qPrintable(QString("cut at %1").arg(size)));
            } else
                QVERIFY(!bitmap.data);
            params.flags |= ZOV_LOAD_ACCEPT_DAMAGED;
            const int status = load(copy, &bitmap, params);
            QCOMPARE(status == ZOV_OK, bitmap.data != nullptr);
        }
    }

    // A few bytes that claim gigabytes, or have once crashed or held up a reader
    void refusesWhatAFileCannotHold_data()
    {
        QTest::addColumn<QString>("path");
        const QDir folder(testing::dataPath("read/damaged"));
        for (const QString &name : folder.entryList(QDir::Files))
            QTest::newRow(qPrintable(name)) << folder.filePath(name);
    }
    void refusesWhatAFileCannotHold()
    {
        QFETCH(QString, path);
        const auto isModest = [&path](int image, uint32_t flags) {
            ZovScopedBitmap bitmap;
            ZOV_LOAD_PARAMS params = loadParams();
            params.imageIndex = image;
            params.flags |= flags;
            return load(path, &bitmap, params) != ZOV_OK || int64_t(bitmap.width) * bitmap.height < 1000000;
        };
        QVERIFY(isModest(0, 0));
        QVERIFY(isModest(1, 0));
        QVERIFY(isModest(0, ZOV_LOAD_ACCEPT_DAMAGED));
    }

    // Whoever vouches for a file has to know more of it than its name and its length.
    void vouchesForNoNoise()
    {
        QStringList fooled;
        const int lengths[] = { 32034, 32066, 70001 };
        for (uint seed = 0; seed < 60; ++seed) {
            QByteArray noise(lengths[seed % std::size(lengths)], 0);
            std::minstd_rand next(seed + 1);
            std::generate(noise.begin(), noise.end(), [&] { return char(next() >> 8); });
            const QString path = folder.filePath("noise");
            QVERIFY(testing::writeFile(path, noise));
            for (int format = 0; format < zovGetNumberOfFormats(); ++format) {
                ZOV_FILEINFO info;
                const int status = zovGetFileInformation(
                    QFile::encodeName(path), format, ZOV_LOAD_BY_EXTENSION_ONLY | ZOV_LOAD_ACCOUNT, &info);
                if (!status && (info.holds & ZOV_HOLDS_NO_MORE))
                    fooled.append(zovGetFormatName(format));
                zovFreeFileInformation(&info);
            }
        }
        QVERIFY2(fooled.isEmpty(), qPrintable(fooled.join(' ')));
    }

    void survivesDamagedCopiesInSilence()
    {
        QProcess fuzzer;
        fuzzer.start(testing::programPath("zfuzz"),
            { "--seed", "1", "--runs", "1000", "--seconds", "60", testing::dataPath("read") });
        QVERIFY(fuzzer.waitForFinished(200000));
        const QByteArray printed = fuzzer.readAllStandardError() + fuzzer.readAllStandardOutput();
        QVERIFY2(fuzzer.exitStatus() == QProcess::NormalExit && fuzzer.exitCode() == 0, printed.constData());
        // The fuzzer's own first and last line
        QVERIFY2(printed.count('\n') == 2, printed.constData());
    }

private:
    static void addPairs()
    {
        QTest::addColumn<QString>("path");
        QTest::addColumn<QString>("reference");
        QTest::addColumn<int>("image");
        const QRegularExpression referenceName(R"(^(.*/[^/.]+\.[^/.]+)(?:\.(\d+))?(?:\.near)?\.png$)");
        const QDir root(testing::dataPath("read"));
        int count = 0;
        for (QDirIterator files(root.path(), QDir::Files, QDirIterator::Subdirectories); files.hasNext();) {
            const QRegularExpressionMatch match = referenceName.match(files.next());
            if (!match.hasMatch())
                continue;
            QTest::newRow(qPrintable(root.relativeFilePath(files.filePath())))
                << match.captured(1) << files.filePath() << match.captured(2).toInt();
            ++count;
        }
        QVERIFY(count > 0);
    }

    QTemporaryDir folder;
};

TEST_CLASS(ReadersTest)
#include "readers_test.moc"
