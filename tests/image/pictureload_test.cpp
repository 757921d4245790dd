/*
 * Checks in which size pictures arrive, depending on where they come from and what they are wanted
 * for. initTestCase writes the files that the tests then read, so it has to succeed first. Each
 * row of sizes_data pairs a PictureSource with a PictureUse; sizes passes both to loadPicture and
 * to readPictureInfo, which must agree on the size unless a box limits it.
 */
#include "image/pictureload.h"
#include "image/savesettings.h"
#include "image/zovfrontend.h"
#include "tests/image/testimages.h"

using namespace testing;

// The columns of sizes_data hold these types in a QVariant, which must know them for addColumn and
// QFETCH.
Q_DECLARE_METATYPE(PictureSource)
Q_DECLARE_METATYPE(PictureUse)

static const PictureUse whole{};
static const PictureUse square{ LoadColors::Srgb, {}, false, true };

static PictureUse boxed(int width, int height, bool fills = false)
{
    return { LoadColors::Srgb, { width, height }, fills };
}

class PictureLoadTest : public QObject {
    Q_OBJECT

    QTemporaryDir folder;

    QString path(const char *name) const { return folder.filePath(name); }

    // Writes a square page for each side, in the order given, which is the order that page numbers
    // refer to later. zovMultiPageEnd returns 0 when all went well, hence the negation.
    bool writePages(const char *name, const char *format, const QVector<int> &sides) const
    {
        ZOV_SAVE_PARAMS params;
        SaveSettings().toZovSaveOptionsEx(&params, zovGetFormatIndexByName(format), ZOV_RGB, 0);
        void *file = ZOV::beginMultiPage(path(name), platform::WriteAs::ownFile(), sides.size(), &params);
        for (int side : sides) {
            if (!file || ZOV::addPage(file, Bitmap::fromImage(quadrants(side, side)).zovBitmap(), &params))
                return false;
        }
        return !zovMultiPageEnd(file);
    }

private slots:
    void initTestCase()
    {
        startImageLibrary();
        // The 8 is an Exif orientation, a quarter turn, so these 1200 x 800 pixels are 800 x 1200
        // when upright.
        QVERIFY(writeJpeg(path("tall.jpg"), quadrants(1200, 800), 8) && quadrants(1200, 800).save(path("wide.png")));
        QVERIFY(writePages("icon.ico", "ico", { 16, 64, 32 }) && writePages("pages.tif", "tiff", { 40, 30, 20 }));
        QVERIFY(writeFile(path("icon.svg"),
            "<svg xmlns='http://www.w3.org/2000/svg' width='24' height='12'>"
            "<rect width='12' height='6' fill='red'/></svg>"));
        QImage fax = quadrants(300, 100).convertToFormat(QImage::Format_Mono);
        // There are twice as many dots to the metre across as down. In true shape, the 100 lines
        // therefore need the height of 200.
        fax.setDotsPerMeterX(8032);
        fax.setDotsPerMeterY(4016);
        QVERIFY(fax.save(path("fax.png")));
    }

    // Lists draw no picture larger than its file says.
    void anIconFileTellsOfTheIconThatIsShown()
    {
        ZovFileInfo file;
        QVERIFY(ZOV::loadInfo(path("icon.ico"), file, true));
        // This is the largest of the three icons, while the first in the file has 16 pixels.
        QCOMPARE(QSize(file.info.width, file.info.height), QSize(64, 64));
    }

    void sizes_data()
    {
        QTest::addColumn<PictureSource>("source");
        QTest::addColumn<PictureUse>("use");
        QTest::addColumn<QSize>("size");
        const Bitmap edited = Bitmap::fromImage(quadrants(50, 60));
        QTest::newRow("upright") << PictureSource(path("tall.jpg")) << whole << QSize(800, 1200);
        // A reduced picture keeps about half as much again as the box needs. To fit, 100 x 67
        // would do, and 150 x 100 comes; to fill, 150 x 100 would do, and 226 x 151 comes.
        QTest::newRow("reduced") << PictureSource(path("wide.png")) << boxed(100, 100) << QSize(150, 100);
        QTest::newRow("reduced to fill") << PictureSource(path("wide.png")) << boxed(100, 100, true) << QSize(226, 151);
        QTest::newRow("never enlarged") << PictureSource(path("wide.png")) << boxed(2000, 2000) << QSize(1200, 800);
        QTest::newRow("shown icon") << PictureSource(path("icon.ico")) << whole << QSize(64, 64);
        // Without a number, an icon file gives the icon that is shown. The number 0 asks for the
        // first one.
        QTest::newRow("first icon") << PictureSource(path("icon.ico"), 0) << whole << QSize(16, 16);
        QTest::newRow("document") << PictureSource(path("pages.tif")) << whole << QSize(40, 40);
        QTest::newRow("page") << PictureSource(path("pages.tif"), 2) << whole << QSize(20, 20);
        QTest::newRow("drawing") << PictureSource(path("icon.svg")) << whole << QSize(24, 12);
        // A drawing has no pixels to run out of, so unlike the photo above it may grow to the box,
        // from 24 to 240.
        QTest::newRow("drawn anew") << PictureSource(path("icon.svg")) << boxed(240, 240) << QSize(240, 120);
        QTest::newRow("fax") << PictureSource(path("fax.png")) << whole << QSize(300, 100);
        QTest::newRow("fax in its shape") << PictureSource(path("fax.png")) << square << QSize(300, 200);
        // The edited bitmap goes before the file, which has another size.
        QTest::newRow("edited") << PictureSource(path("tall.jpg"), 0, edited, {}) << whole << QSize(50, 60);
    }

    void sizes()
    {
        QFETCH(PictureSource, source);
        QFETCH(PictureUse, use);
        QFETCH(QSize, size);
        ZovScopedBitmap picture;
        QCOMPARE(loadPicture(source, use, &picture), 0);
        QCOMPARE(QSize(picture.width, picture.height), size);
        ZovFileInfo info;
        QVERIFY(readPictureInfo(source, use, &info));
        // With a box, the information may tell the full size while the picture is smaller.
        if (use.box.isEmpty())
            QCOMPARE(QSize(info.info.width, info.info.height), size);
    }

    // Lines of one pixel, such as letters in a scan have, become grey and don't come and go.
    void reducedSmoothly()
    {
        QImage lines(1600, 1600, QImage::Format_RGB32);
        for (int y = 0; y < lines.height(); ++y) {
            for (int x = 0; x < lines.width(); ++x)
                lines.setPixel(x, y, x % 2 ? qRgb(255, 255, 255) : qRgb(0, 0, 0));
        }
        QVERIFY(lines.save(path("lines.png")));
        const QImage small = askForPicture(path("lines.png"), boxed(100, 100)).toImage();
        // Each pixel covers several columns, half of them black, so the mean is near 128. Picking
        // single columns would give 0 or 255, far outside the tolerance of 30. The first columns
        // are left out because of the edge.
        for (int x = 5; x < 95; ++x)
            QVERIFY2(isNear(small.pixel(x, 50), qRgb(128, 128, 128), 30), qPrintable(QString::number(x)));
    }
};

TEST_CLASS(PictureLoadTest)
#include "pictureload_test.moc"
