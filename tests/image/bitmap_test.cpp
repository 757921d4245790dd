#include "image/loadoptions.h"
#include "image/zovfrontend.h"
#include "tests/image/testimages.h"

using namespace testing;

class BitmapTest : public QObject {
    Q_OBJECT

    QTemporaryDir folder;

private slots:
    void initTestCase() { startImageLibrary(); }

    void changingThePaletteLeavesCopiesAlone()
    {
        const Bitmap original(4, 4, ZOV_COLORS, 72, Qt::red);
        Bitmap changed = original;
        BitmapPalette palette = changed.palette();
        palette.red[0] = 7;
        changed.setPalette(palette);
        QCOMPARE(int(original.palette().red[0]), 255);
        QCOMPARE(int(changed.palette().red[0]), 7);
    }

    void copyKeepsTheSizeAskedFor()
    {
        const QImage image = noise(100, 100);
        const QImage copy = Bitmap::fromImage(image).copy(-10, -10, 50, 50).toImage();
        QCOMPARE(copy.size(), QSize(50, 50));
        QCOMPARE(copy.copy(0, 0, 40, 40), image.copy(0, 0, 40, 40));
    }

    void survivesTheWayThroughQImage()
    {
        QImage whiteFirst = noise(37, 5, QImage::Format_Mono);
        whiteFirst.setColorTable({ qRgb(255, 255, 255), qRgb(0, 0, 0) });
        QImage twoColors = whiteFirst, oneColor(37, 5, QImage::Format_Mono);
        twoColors.setColorTable({ qRgb(255, 140, 0), qRgb(0, 0, 200) });
        oneColor.fill(0);
        oneColor.setColorTable({ qRgb(200, 30, 30) });
        const QRect part(3, 1, 21, 3);
        for (const QImage &image : { noise(37, 5), twoColors, oneColor, noise(37, 5, QImage::Format_RGB888),
                 noise(37, 5, QImage::Format_RGBA64), noise(37, 5, QImage::Format_ARGB32),
                 noise(37, 5, QImage::Format_RGBA8888), noise(37, 5).convertToFormat(QImage::Format_Indexed8),
                 noise(37, 5, QImage::Format_Grayscale8), whiteFirst,
                 whiteFirst.convertToFormat(QImage::Format_MonoLSB) }) {
            QCOMPARE(Bitmap::fromImage(image).toImage(part).convertToFormat(QImage::Format_ARGB32),
                image.copy(part).convertToFormat(QImage::Format_ARGB32));
        }
    }

    void thumbnailsHaveSquarePixels()
    {
        Bitmap image(400, 100, ZOV_RGB);
        image.setDpi(300, 150, false);
        QCOMPARE(Bitmap::createThumbnail(image, 100, 100, true).size(), QSize(100, 50));
        QCOMPARE(Bitmap::createThumbnail(image, 100, 100, false).size(), QSize(100, 25));
        image.setDpi(1, 300, false);
        QCOMPARE(Bitmap::createThumbnail(image, 100, 100, true).size(), QSize(100, 1));
    }

    void loadsUpright()
    {
        const struct {
            int orientation, transform;
            QSize size;
            QColor topLeft, topRight;
        } cases[] = {
            { 1, 0, { 64, 32 }, Qt::red, Qt::green },
            { 2, 0, { 64, 32 }, Qt::green, Qt::red },
            { 3, 17, { 64, 32 }, Qt::white, Qt::blue },
            { 4, 0, { 64, 32 }, Qt::blue, Qt::white },
            { 5, 128, { 32, 64 }, Qt::red, Qt::blue },
            { 6, 1, { 32, 64 }, Qt::blue, Qt::red },
            { 7, 145, { 32, 64 }, Qt::white, Qt::green },
            { 8, 16, { 32, 64 }, Qt::green, Qt::white },
        };
        const QString path = folder.filePath("turned.jpg");
        for (const auto &c : cases) {
            QVERIFY(writeJpeg(path, quadrants(64, 32), c.orientation));
            Bitmap bitmap;
            ZovFileInfo info;
            QCOMPARE(bitmap.load(path, LoadParams::forViewer(path), &info), 0);
            QCOMPARE(bitmap.size(), c.size);
            QCOMPARE(QSize(info.info.width, info.info.height), c.size);
            QCOMPARE(bitmap.loadTransform(), c.transform);
            QVERIFY(isNear(bitmap.toImage().pixel(2, 2), c.topLeft.rgb()));
            QVERIFY(isNear(bitmap.toImage().pixel(c.size.width() - 3, 2), c.topRight.rgb()));
            QCOMPARE(ZOV::orientationTag(bitmap.metadata()), 1);
            QCOMPARE(ZOV::orientationTag(info.info.metadata), c.orientation);
        }
    }

    void aFailedLoadLeavesNothing()
    {
        Bitmap bitmap(2, 2, ZOV_RGB);
        QVERIFY(bitmap.load(folder.filePath("missing.jpg")) != 0);
        QVERIFY(bitmap.isNull());
    }

    void findsItsOwnSidecar()
    {
        const struct {
            const char *image, *sidecar, *owner;
            bool merged;
        } cases[] = {
            { "a.jpg", "a.xmp", "xmpMM:PreservedFileName=\"A.JPG\"", true },
            { "b.jpg", "b.jpg.xmp", "photoshop:SidecarForExtension=\"JPG\"", true },
            { "C.jpg", "C.XMP", "", true },
            { "d.jpg", "d.xmp", "xmpMM:PreservedFileName=\"d.nef\"", false },
            { "e.jpg", "e.xmp", "photoshop:SidecarForExtension=\"DNG\"", false },
        };
        for (const auto &c : cases) {
            QVERIFY(writeJpeg(folder.filePath(c.image), quadrants(8, 8)));
            QVERIFY(writeFile(folder.filePath(c.sidecar),
                QByteArray("<x:xmpmeta xmlns:x='adobe:ns:meta/'><rdf:RDF "
                           "xmlns:rdf='http://www.w3.org/1999/02/22-rdf-syntax-ns#'><rdf:Description "
                           "xmlns:xmp='http://ns.adobe.com/xap/1.0/' xmlns:xmpMM='http://ns.adobe.com/xap/1.0/mm/' "
                           "xmlns:photoshop='http://ns.adobe.com/photoshop/1.0/' xmp:Rating=\"3\" ")
                    + c.owner + "/></rdf:RDF></x:xmpmeta>"));
            ZovFileInfo info;
            QCOMPARE(Bitmap().load(folder.filePath(c.image), &info), 0);
            QCOMPARE(bool(info.info.flags & ZOV_INFO_SIDECAR_MERGED), c.merged);
            QCOMPARE(bool(zovHasMetadataBlock(info.info.metadata, ZOV_BLOCK_XMP)), c.merged);
        }
    }

    void savingChangesNeitherPixelsNorMetadata()
    {
        QImage image = quadrants(300, 200).convertToFormat(QImage::Format_ARGB32);
        for (int y = 0; y < 16; ++y)
            std::fill_n(reinterpret_cast<QRgb *>(image.scanLine(y)), 16, 0);
        const Bitmap bitmap = Bitmap::fromImage(image);
        const QString path = folder.filePath("saved.jpg");
        // Format -1 goes by the extension.
        QCOMPARE(ZOV::saveWithSettings(path, platform::WriteAs::ownFile(), bitmap.zovBitmap(), -1, SaveSettings()), 0);
        QCOMPARE(bitmap.toImage(), image);
        QVERIFY(!bitmap.metadata());

        Bitmap saved;
        QCOMPARE(saved.load(path), 0);
        QVERIFY(isNear(saved.toImage().pixel(4, 4), qRgb(255, 255, 255)));
        QVERIFY(isNear(saved.toImage().pixel(50, 50), qRgb(255, 0, 0)));
        int width = 0, height = 0;
        QVERIFY(zovExifGetThumbnailSize(saved.metadata(), &width, &height));
        QCOMPARE(width, 160);
        QVERIFY(bitmap.save(folder.filePath("no/such/folder.png"), zovGetFormatIndexByName("png")) != 0);
    }

    void copiesOwnTheirMemory()
    {
        const LoadParams first(LoadParams::ConvertIcc);
        LoadParams second;
        second = first;
        QVERIFY(second.zovParams.cmykProfile != first.zovParams.cmykProfile);
        QCOMPARE(second.zovParams.cmykProfile, first.zovParams.cmykProfile);

        ZovFileInfo info;
        info.setPlainImage(3, 2, 0);
        info.info.comment = zovStrDup("hello");
        const ZovFileInfo copy = info;
        info.clear();
        QCOMPARE(copy.info.comment, "hello");
        QCOMPARE(int(info.info.formatIndex), -1);
    }

    void pixelsWithoutAHeaderAreReadInTheChosenByteOrder()
    {
        const QString path = folder.filePath("grey.raw");
        QVERIFY(writeFile(path, QByteArray("\x01\x10\x02\x20\x03\x30\x04\x40", 8)));
        LoadOptions &options = *LoadOptions::instance();
        const LoadOptions former = options;
        options.RAWBpp = 16;
        options.RAWWidth = options.RAWHeight = 2;
        options.channelType = 10;
        for (const int mostSignificantFirst : { 0, 1 }) {
            options.byteOrder = mostSignificantFirst;
            ZovScopedBitmap picture;
            QCOMPARE(ZOV::load(path, &picture, LoadParams(path, -1, 0), nullptr), ZOV_OK);
            QCOMPARE(int(zovRow(&picture, 1)[1]), mostSignificantFirst ? 4 : 0x40);
        }
        options = former;
    }

    void settingsComeBack()
    {
        QSettings store(folder.filePath("settings.ini"), QSettings::IniFormat);
        LoadOptions options;
        options.PDFPageSize = 6;
        options.saveSettings.JPEGQuality = 61;
        options.write("Load", &store);
        options.saveSettings.writeSave("Save", &store);
        QCOMPARE(store.allKeys().filter("Save/").size(), 65);
        QVERIFY(!store.contains("Load/GIFFullLoading"));

        LoadOptions read;
        read.read("Load", &store);
        read.saveSettings.readSave("Save", &store);
        LoadParams params(QString(), -1, 0);
        read.prepareLoadParams("clip.YUV422", &params.zovParams, 5, true, false);
        QCOMPARE(int(params.zovParams.pdfPageHeight), 842);
        QCOMPARE(params.zovParams.rawWidth, 720);

        SaveSettings scripted;
        for (const ScriptEntry &entry : read.saveSettings.toParams())
            scripted.fromParams(entry.name, entry.params);
        QCOMPARE(scripted.JPEGQuality, 61);
        QVERIFY(!scripted.fromParams("raw", {}));
    }

    void savedPhotosKeepTheirQualityAtFirst()
    {
        const QTemporaryDir folder;
        QSettings store(folder.filePath("settings.ini"), QSettings::IniFormat);
        SaveSettings settings;
        settings.readSave("ExportSettings", &store);
        QVERIFY(!settings.useOriginalJPEGQuality);
        settings.readSave("Save", &store);
        QVERIFY(settings.useOriginalJPEGQuality);
        store.setValue("Save/useOriginalJPEGQuality", false);
        settings.readSave("Save", &store);
        QVERIFY(!settings.useOriginalJPEGQuality);
    }

    void originalJpegQualityCountsWhenKnown()
    {
        SaveSettings settings;
        settings.useOriginalJPEGQuality = true;
        for (const auto &[source, expected] : { std::pair(5, 85), std::pair(92, 92) }) {
            ZOV_SAVE_PARAMS params;
            settings.toZovSaveOptions(&params, zovGetFormatIndexByName("jpeg"), ZOV_RGB, source);
            QCOMPARE(int(params.quality), expected);
        }
    }
};

TEST_CLASS(BitmapTest)
#include "bitmap_test.moc"
