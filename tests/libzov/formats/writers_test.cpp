// Every writer of the table, with every kind of bitmap that it takes.
#include "libzov/core/filereplacement.h"
#include "libzov/core/resultlook.h"
#include "tests/libzov/qtpictures.h"
#include "tests/support/fulldisk.h"
#include "tests/support/testing.h"

#include <QDir>

using namespace qtpictures;

// Their pixels come back close, not equal.
static const QByteArrayList lossyFormats
    = { "jpeg", "guetzli", "webp", "heic", "avif", "jp2", "jxr", "bmp565", "dds", "pdf", "ps", "rad", "uyvy", "uyvyi" };
// The reader has to be told what these files hold.
static const QByteArrayList headerlessFormats = { "raw", "rawe", "uyvy", "uyvyi" };

// The phones' logos are shown on the phones' background.
static const QByteArrayList greenFormats = { "nlm", "otb" };

class WritersTest : public QObject {
    Q_OBJECT

private slots:
    void initTestCase() { zovInit(1, ""); }
    void cleanupTestCase() { zovExit(); }

    void readsBack_data() { addFormats(true); }
    void readsBack()
    {
        QFETCH(int, format);
        QFETCH(int, mode);
        const QTemporaryDir folder;
        const QString path = pathIn(folder, format);
        ZovScopedBitmap bitmap, back;
        makeBitmap(&bitmap, format, mode);
        QCOMPARE(save(path, bitmap, format), ZOV_OK);
        QCOMPARE(save(path, bitmap, format), ZOV_OK); // over a file of its own
        const QByteArray name = zovGetFormatName(format);
        if (name == "arcib" && bitmap.type & ZOV_TRUE_COLOR) { // a grid for each colour
            QCOMPARE(QDir(folder.path()).entryList(QDir::Files).size(), 6);
            return;
        }
        QVERIFY(QFileInfo(path).size() > 0);
        if (!zovFormatIsReadable(format) || headerlessFormats.contains(name))
            return;

        ZOV_LOAD_PARAMS params = loadParams();
        params.formatIndex = format;
        // GROB files don't say how many grey pictures below each other are one.
        if (name == "grob" && bitmap.type == ZOV_GREY)
            params.grobBpp = uint8_t(zovBitsForColors(bitmap.colorsUsed));
        ZOV_FILEINFO info;
        QCOMPARE(load(path, &back, params, &info), ZOV_OK);
        zovFreeFileInformation(&info);
        // Otherwise no batch may replace such a file, or delete it.
        QVERIFY(info.holds & ZOV_HOLDS_NO_MORE || name == "arcib"); // whose cells are heights
        QCOMPARE(info.imageCount, 1);
        if (name == "alias") // takes alpha, but has no room for it
            zovChangeColorDepth(&bitmap, nullptr, ZOV_TO_RGB);
        if (bitmap.type & ZOV_TRUE_COLOR)
            zovChangeColorDepth(&bitmap, nullptr, ZOV_TO_RGBA);
        if (greenFormats.contains(name)) {
            QVERIFY(back.colorMap && back.colorMap->green[0] == 204);
            back.colorMap->red[0] = back.colorMap->green[0] = back.colorMap->blue[0] = 255;
        }
        QImage shown = imageOf(back);
        if (name == "palm") // has white on its right up to a whole word
            shown = shown.copy(0, 0, bitmap.width, bitmap.height);
        const Difference off = difference(shown, imageOf(bitmap));
        if (lossyFormats.contains(name))
            QVERIFY2(off.mean < 4, qPrintable(QString::number(off.mean)));
        else
            QCOMPARE(off.largest, 0);
    }

    // A codec may write what its own decoder refuses, and a disk may lose the end.
    void onlyWhatIsWholeReplacesAFile_data() { addFormats(false); }
    void onlyWhatIsWholeReplacesAFile()
    {
        QFETCH(int, format);
        QFETCH(int, mode);
        if (!zovCanLookAtResults(format))
            return;
        // In other formats, the last byte may only fill up.
        static const QByteArrayList fullToTheEnd = { "jpeg", "png", "gif", "tiff", "webp", "bmp", "emf", "pdf", "ps" };
        const QTemporaryDir folder;
        const QString path = pathIn(folder, format);
        for (const int pages : { 1, 3 }) {
            if (pages > 1 && !zovFormatIsMultiPage(format))
                continue;
            ZovScopedBitmap bitmap;
            fill(&bitmap, gradient(160, 120));
            zovChangeColorDepth(&bitmap, nullptr, mode);
            QCOMPARE(pages == 1 ? save(path, bitmap, format) : savePages(path, bitmap, format, pages), ZOV_OK);
            const QByteArray whole = testing::readFile(path);
            for (const int missing :
                { 0, fullToTheEnd.contains(zovGetFormatName(format)) ? 1 : 0, int(whole.size() / 10) }) {
                QVERIFY(testing::writeFile(path, "the only copy"));
                ZovFileReplacement output(QFile::encodeName(path), platform::WriteAs::ownFile());
                QCOMPARE(output.open(), ZOV_OK);
                fwrite(whole.constData(), 1, size_t(whole.size() - missing), output.file());
                QCOMPARE(output.commitPicture({ format, bitmap.width, bitmap.height, pages }, false),
                    missing ? ZOV_RESULT_UNREADABLE : ZOV_OK);
                QCOMPARE(testing::readFile(path), missing ? QByteArray("the only copy") : whole);
            }
        }
    }

    // The original may be deleted as soon as the file is there.
    void longPicturesOpenOrAreRefused_data() { addFormats(false); }
    void longPicturesOpenOrAreRefused()
    {
        QFETCH(int, format);
        QFETCH(int, mode);
        const QByteArray name = zovGetFormatName(format);
        if (!zovFormatIsReadable(format) || headerlessFormats.contains(name) || name == "arcib")
            return;
        const bool hasOwnSize = name == "emf" || name == "palm" || name == "grob";
        for (const QSize &size : { QSize(5001, 17), QSize(17, 20000), QSize(33000, 16) }) {
            const QTemporaryDir folder;
            const QString path = pathIn(folder, format);
            ZovScopedBitmap bitmap, back;
            fill(&bitmap, gradient(size.width(), size.height()));
            zovChangeColorDepth(&bitmap, nullptr, mode);
            if (save(path, bitmap, format))
                continue;
            ZOV_LOAD_PARAMS params = loadParams();
            params.formatIndex = format;
            QCOMPARE(load(path, &back, params), ZOV_OK);
            QVERIFY(hasOwnSize || QSize(back.width, back.height) == size);
        }
    }

    void failureLeavesTheOldFile_data() { addFormats(false); }
    void failureLeavesTheOldFile()
    {
        QFETCH(int, format);
        QFETCH(int, mode);
        const QTemporaryDir folder;
        const QString path = pathIn(folder, format);
        ZovScopedBitmap bitmap;
        makeBitmap(&bitmap, format, mode);
        QVERIFY(testing::writeFile(path, "the only copy"));

        const int onFullDisk = (testing::FullDisk(), save(path, bitmap, format));
        QVERIFY(onFullDisk != ZOV_OK);
        QCOMPARE(save(path, bitmap, format, [](int, int, void *) { return 1; }), ZOV_ABORTED);
        QCOMPARE(save(folder.filePath("missing/picture"), bitmap, format), ZOV_CANNOT_CREATE);
        QCOMPARE(testing::readFile(path), "the only copy");
        QCOMPARE(QDir(folder.path()).entryList(QDir::Files | QDir::Hidden).size(), 1);
    }

private:
    static void makeBitmap(ZOV_BITMAP *bitmap, int format, int mode)
    {
        fill(bitmap, gradient(37, 21, mode == ZOV_TO_ARGB && zovFormatSupportsAlpha(format)));
        zovChangeColorDepth(bitmap, nullptr, mode);
    }

    static void addFormats(bool withEveryMode)
    {
        QTest::addColumn<int>("format");
        QTest::addColumn<int>("mode");
        for (int format = 0; format < zovGetNumberOfFormats(); ++format) {
            for (const int mode : { ZOV_TO_RGB, ZOV_TO_BGR, ZOV_TO_ARGB, ZOV_TO_256_COLORS, ZOV_TO_8_COLORS,
                     ZOV_TO_256_GREYS, ZOV_TO_16_GREYS, ZOV_TO_BINARY }) {
                ZovScopedBitmap bitmap;
                makeBitmap(&bitmap, format, mode);
                if (!zovFormatIsWritable(format) || !zovFormatSupportsBitmap(format, &bitmap))
                    continue;
                QTest::addRow("%s, mode %d", zovGetFormatName(format), mode) << format << mode;
                if (!withEveryMode)
                    break;
            }
        }
    }

    static QString pathIn(const QTemporaryDir &folder, int format)
    {
        return folder.filePath(QString("picture.") + zovGetFormatDefaultExtension(format));
    }

    static int save(const QString &path, const ZOV_BITMAP &bitmap, int format, ZOV_PROGRESS progress = nullptr)
    {
        ZOV_SAVE_PARAMS params;
        zovSetDefaultSaveParams(&params);
        params.formatIndex = format;
        params.progress = progress;
        return zovSaveBitmap(QFile::encodeName(path), &bitmap, &params);
    }

    static int savePages(const QString &path, const ZOV_BITMAP &bitmap, int format, int pages)
    {
        ZOV_SAVE_PARAMS params;
        zovSetDefaultSaveParams(&params);
        params.formatIndex = int16_t(format);
        void *file;
        int status = zovMultiPageBegin(&file, QFile::encodeName(path), pages, &params);
        for (int page = 0; page < pages && !status; ++page)
            status = zovMultiPageAddBitmap(file, &bitmap, &params);
        return status ? status : zovMultiPageEnd(file);
    }
};

TEST_CLASS(WritersTest)
#include "writers_test.moc"
