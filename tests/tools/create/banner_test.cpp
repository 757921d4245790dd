/*
 * Tests the process that adds a band with text to a picture, and the composing of wallpapers. Some
 * band tests call static functions that compute a picture or a font in memory; the others go
 * through run, which processes a real file and leaves a result on disk to be loaded again. The
 * wallpaper tests compose an image directly, or grab what the dialog shows during its modal run.
 * Files go to a temporary folder that is replaced before each test, so no test sees those of
 * another.
 */
#include "tests/image/testimages.h"
#include "tests/support/dialogs.h"

#include "image/savesettings.h"
#include "image/zovfrontend.h"
#include "tools/create/bannerprocess.h"
#include "tools/create/dlgwallpaper.h"

#include <QComboBox>

using namespace testing;

class BannerTest : public QObject {
    Q_OBJECT

    std::unique_ptr<QTemporaryDir> folder;

    // Makes the band half as high as the upright picture: 60 x 40 becomes 60 x 60. A failing
    // QVERIFY returns from this helper alone, so the caller goes on, with beside unchanged.
    static void run(const QString &file, bool overwrite, QStringList *beside = nullptr)
    {
        BannerProcess::Params params;
        params.overwrite = overwrite;
        params.size = 50;
        BannerProcess process({ file }, params);
        process.startJob(nullptr);
        QVERIFY(process.unreadable.isEmpty() && process.unwritten.isEmpty());
        if (beside)
            *beside = process.savedBeside;
    }

private slots:
    void initTestCase() { startImageLibrary(); }
    void init() { folder = std::make_unique<QTemporaryDir>(); }

    // The band adds a twentieth of the side it extends: 800 rows gain 40, 1000 columns gain 50. At
    // the top or left it moves the picture's corner by that amount. The band points are corners of
    // the band, so one that ends too early is noticed.
    void addsABand_data()
    {
        QTest::addColumn<int>("position");
        QTest::addColumn<QSize>("size");
        QTest::addColumn<QPoint>("picture"); // its corner
        QTest::addColumn<QPoint>("band");    // inside it
        QTest::newRow("top") << int(BannerProcess::Top) << QSize(1000, 840) << QPoint(0, 40) << QPoint(999, 39);
        QTest::newRow("bottom") << int(BannerProcess::Bottom) << QSize(1000, 840) << QPoint(0, 0) << QPoint(0, 800);
        QTest::newRow("left, down") << int(BannerProcess::LeftDownwards) << QSize(1050, 800) << QPoint(50, 0)
                                    << QPoint(49, 799);
        QTest::newRow("left, up") << int(BannerProcess::LeftUpwards) << QSize(1050, 800) << QPoint(50, 0)
                                  << QPoint(0, 0);
        QTest::newRow("right, down") << int(BannerProcess::RightDownwards) << QSize(1050, 800) << QPoint(0, 0)
                                     << QPoint(1000, 799);
        QTest::newRow("right, up") << int(BannerProcess::RightUpwards) << QSize(1050, 800) << QPoint(0, 0)
                                   << QPoint(1049, 0);
    }

    void addsABand()
    {
        QFETCH(int, position);
        QFETCH(QSize, size);
        QFETCH(QPoint, picture);
        QFETCH(QPoint, band);
        const QImage source = quadrants(1000, 800);
        BannerProcess::Params params;
        params.position = position;
        params.backColor = Qt::magenta;
        const QImage result = BannerProcess::process(source, params).toImage();
        QCOMPARE(result.size(), size);
        // QImage treats pictures of different formats as unequal, so the cut-out part is converted
        // first. The comparison is exact: the picture may be neither scaled nor recoloured.
        QCOMPARE(result.copy(QRect(picture, source.size())).convertToFormat(source.format()), source);
        QCOMPARE(result.pixel(band), QColor(Qt::magenta).rgb());
    }

    // fontFor gets the size of the picture, not of the band. 800 rows give a band of 40 and
    // letters of 24, three fifths of it; 4000 rows give 200 and 120.
    void aFittingFontFollowsTheBand()
    {
        BannerProcess::Params params;
        params.fitFont = true;
        params.text = "Low tide";
        const auto pixels
            = [&](int width, int height) { return BannerProcess::fontFor(QSize(width, height), params).pixelSize(); };
        QCOMPARE(pixels(1200, 800), 24); // of 40
        QCOMPARE(pixels(6000, 4000), 120);
        params.text += "\non the beach";
        QCOMPARE(pixels(6000, 4000), 60);
        params.text = QString(400, 'm');
        // Here the width is the limit. If an m is at least half as wide as the font's pixel size,
        // 400 of them need 200 times that size, which has to stay below 6000.
        QVERIFY(pixels(6000, 4000) * 200 < 6000);

        // One that was chosen for a large photo stays inside the band of a small one.
        params.fitFont = false;
        params.text = "Low tide";
        params.font.setPixelSize(120);
        QCOMPARE(pixels(6000, 4000), 120);
        // The band of a photo with 600 rows has 30, so the 120 pixels must shrink below that. The
        // lower bound catches a font that collapses.
        QVERIFY(pixels(800, 600) > 10 && pixels(800, 600) < 30);
    }

    void savesBeside()
    {
        const QString photo = folder->filePath("photo.jpg");
        QVERIFY(writeJpeg(photo, quadrants(60, 40), 6) && writeFile(folder->filePath("photo_banner.jpg"), "mine"));
        const QByteArray before = readFile(photo);
        run(photo, false);
        QCOMPARE(readFile(photo), before);
        QCOMPARE(readFile(folder->filePath("photo_banner.jpg")), QByteArray("mine"));
        // Orientation 6 makes the stored 60 x 40 an upright 40 x 60, and half of that height is
        // added: 60 + 30 = 90.
        QCOMPARE(QImage(folder->filePath("photo_banner_01.jpg")).size(), QSize(40, 90));
    }

    void overwritingKeepsWhatElseTheFileHeld()
    {
        const QString photo = folder->filePath("photo.jpg");
        QVERIFY(writeJpeg(photo, quadrants(60, 40), 6));
        run(photo, true);
        QCOMPARE(QDir(folder->path()).entryList(QDir::Files), QStringList("photo.jpg"));
        Bitmap stored;
        QVERIFY(!stored.load(photo));
        QCOMPARE(stored.size(), QSize(40, 90));
        // The pixels were saved upright, so the tag has to be 1. With the old 6 a viewer would
        // turn them once more.
        QCOMPARE(ZOV::orientationTag(stored.metadata()), 1); // the block is still there

        // Pages and a write protection would be lost.
        const QString pages = folder->filePath("pages.dcx");
        QVERIFY(makePages(pages) && QFile::setPermissions(photo, QFile::ReadOwner));
        for (const QString &file : { pages, photo }) {
            const QByteArray before = readFile(file);
            QStringList beside;
            run(file, true, &beside);
            QCOMPARE(readFile(file), before);
            QCOMPARE(beside.size(), 1);
        }
        QCOMPARE(QDir(folder->path()).entryList(QDir::Files),
            QStringList({ "pages.dcx", "pages_banner.dcx", "photo.jpg", "photo_banner.jpg" }));
    }

    void photosKeepTheirProfile()
    {
        const QString photo = folder->filePath("photo.jpg");
        Bitmap picture = Bitmap::fromImage(quadrants(60, 40));
        QFile profile(ZOV::adobeRgbProfilePath());
        QVERIFY(profile.open(QIODevice::ReadOnly));
        const QByteArray bytes = profile.readAll();
        zovSetMetadataBlock(&picture.zovBitmap()->metadata, ZOV_BLOCK_ICC, bytes.constData(), size_t(bytes.size()));
        QVERIFY(!picture.save(photo, zovGetFormatIndexByName("jpeg")));
        // The pass without overwriting comes first because the other one replaces photo.jpg; this
        // way both start from the same picture.
        for (const bool overwrite : { false, true }) {
            run(photo, overwrite);
            Bitmap stored;
            QVERIFY(!stored.load(folder->filePath(overwrite ? "photo.jpg" : "photo_banner.jpg")));
            const ZOV_METADATA_BLOCK *kept = zovFindIccBlock(stored.metadata());
            QVERIFY(kept && kept->size == bytes.size());
            // The band is below the picture, so (45, 10) lies in the upper right quadrant. Its
            // numbers must come back unchanged, give or take the losses of JPEG.
            QVERIFY(isNear(stored.toImage().pixel(45, 10), qRgb(0, 255, 0), 10)); // in sRGB it would have no red at all
        }
    }

    // Centered, 800 x 600 on 1920 x 1080 starts at (1920 - 800) / 2 = 560 and (1080 - 600) / 2 =
    // 240. Fitting scales by 1080 / 600 = 1.8 to a width of 1440, which leaves 240 on each side.
    void wallpapers_data()
    {
        QTest::addColumn<int>("position");
        QTest::addColumn<QPoint>("corner"); // the first red pixel of the picture, or of its middle tile
        QTest::newRow("center") << 0 << QPoint(560, 240);
        QTest::newRow("tile") << 1 << QPoint(800, 600);
        QTest::newRow("tile from center") << 2 << QPoint(560, 240);
        QTest::newRow("stretch") << 3 << QPoint(0, 0);
        QTest::newRow("fit") << 4 << QPoint(240, 0);
    }

    void wallpapers()
    {
        QFETCH(int, position);
        QFETCH(QPoint, corner);
        const QImage desktop
            = composeWallpaper(quadrants(800, 600), QSize(1920, 1080), WallpaperPosition(position), Qt::black);
        QCOMPARE(desktop.size(), QSize(1920, 1080));
        // Two pixels inside the corner must be red and two pixels to its left must not, which pins
        // the place without touching blended edges.
        QVERIFY(isNear(desktop.pixel(corner + QPoint(2, 2)), qRgb(255, 0, 0)));
        if (corner.x() > 0)
            QVERIFY(!isNear(desktop.pixel(corner + QPoint(-2, 2)), qRgb(255, 0, 0)));
    }

    void aFaxHasItsShapeOnTheDesktop()
    {
        // 400 dots at 8000 per meter and 100 dots at 2000 per meter are both 5 cm, so this fax has
        // to appear as a square.
        QImage fax(400, 100, QImage::Format_RGB32);
        fax.fill(Qt::white);
        fax.setDotsPerMeterX(8000);
        fax.setDotsPerMeterY(2000);
        QVERIFY(fax.save(folder->filePath("fax.png")));
        QImage shown;
        // Registered before runForPicture, which returns once reject has closed the dialog. The
        // grab has to come before that.
        whenShown<DlgWallpaper>(this, [&](DlgWallpaper *dialog) {
            dialog->findChild<QComboBox *>()->setCurrentIndex(int(WallpaperPosition::Fit));
            shown = dialog->findChild<WallpaperWidget *>()->grab().toImage();
            dialog->reject();
        });
        DlgWallpaper(nullptr).runForPicture(folder->filePath("fax.png"));
        const QPoint middle = shown.rect().center();
        QCOMPARE(shown.pixelColor(middle), QColor(Qt::white));
        // A fitted square reaches half the height to either side of the middle, so two thirds of
        // the height is outside it.
        QCOMPARE(shown.pixelColor(middle - QPoint(shown.height() * 2 / 3, 0)), QColor(Qt::black)); // beside a square
    }

private:
    // The library calls return zero on success, and the chain stops at the first failure.
    static bool makePages(const QString &path)
    {
        ZOV_SAVE_PARAMS params;
        SaveSettings().toZovSaveOptionsEx(&params, zovGetFormatIndexByName("dcx"), ZOV_RGB, 0);
        void *file = ZOV::beginMultiPage(path, platform::WriteAs::ownFile(), 2, &params);
        const Bitmap page = Bitmap::fromImage(quadrants(20, 20));
        return file && !ZOV::addPage(file, page.zovBitmap(), &params) && !ZOV::addPage(file, page.zovBitmap(), &params)
            && !zovMultiPageEnd(file);
    }
};

TEST_CLASS(BannerTest)
#include "banner_test.moc"
