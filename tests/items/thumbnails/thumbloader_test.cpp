#include "catalog/cdb.h"
#include "core/filetypemanager.h"
#include "core/mythumbsettings.h"
#include "disk/sidefiles/descriptionfile.h"
#include "image/filedescription.h"
#include "image/savesettings.h"
#include "image/zovfrontend.h"
#include "items/model/itemdata.h"
#include "items/operations/catalogmarks.h"
#include "items/operations/fileoperation.h"
#include "items/operations/markwriter.h"
#include "items/thumbnails/thumbjob.h"
#include "items/thumbnails/thumbloader.h"
#include "items/thumbnails/thumbnailmaker.h"
#include "libzov/formats/codecs/codecsupport.h"
#include "metadata/exiftool/exiftool.h"
#include "metadata/writing/xmpfields.h"
#include "metadata/xmp/xmpsupport.h"
#include "platform/filestamp.h"
#include "tests/image/testimages.h"
#include "tests/metadata/xmp/packets.h"

#include <QImageWriter>
#include <QProcess>
#include <QSettings>
#include <QtEndian>

using namespace testing;

namespace {

struct Items : QVector<ItemData *> {
    explicit Items(const QStringList &paths)
    {
        for (const QString &path : paths)
            append(new ItemData(QFileInfo(path)));
    }
    ~Items() { qDeleteAll(*this); }
};

} // namespace

// As other programs write it behind a JPEG 2000 picture
static QByteArray boxOf(const ZOV_METADATA_BLOCK &xmp)
{
    const QByteArray content = "uuid" + QByteArray::fromHex("BE7ACFCB97A942E89C71999491E3AFAC")
        + QByteArray(reinterpret_cast<const char *>(xmp.data), int(xmp.size));
    QByteArray size(4, 0);
    qToBigEndian(quint32(content.size() + 4), size.data());
    return size + content;
}

static int hugeFormatLoads = 0;

// Only the header of such a file finds room in memory.
static const ZOV_FORMAT hugeFormat[]
    = { { "huge", "Takes all memory", "huge", 0, [](ZOV_STREAM *, ZOV_LOAD_CONTEXT *ctx) -> int {
             ZOV_IMAGE_HEADER header = zovCodecHeader(30000, 20000, 3, 8, ZOV_COMPRESSION_OTHER);
             if (ctx->infoOnly)
                 return zovLoadBegin(ctx, &header);
             ++hugeFormatLoads;
             return ZOV_NO_MEMORY;
         } } };
static const ZovFormatFamily hugeFamily(hugeFormat);

static const char fourStars[]
    = "<x:xmpmeta xmlns:x='adobe:ns:meta/'><rdf:RDF xmlns:rdf='http://www.w3.org/1999/02/22-rdf-syntax-ns#'>"
      "<rdf:Description xmlns:xmp='http://ns.adobe.com/xap/1.0/' xmp:Rating='4'/></rdf:RDF></x:xmpmeta>";

class ThumbLoaderTest : public QObject {
    Q_OBJECT

    QTemporaryDir folder;
    QStringList photos;

    static std::shared_ptr<ThumbLoadResult> loadOne(const QString &path)
    {
        const Items items({ path });
        ThumbLoaderThread loader;
        loader.setFileList(QString(), items, 96, 96, 192, 144, true, false, CDB::instance());
        return QTest::qWaitFor([&] { return !loader.isBusy(); }, patienceMs) ? loader.takeResults().value(0).second
                                                                             : nullptr;
    }

private slots:
    void initTestCase()
    {
        startImageLibrary();
        for (int i = 0; i < 60; ++i) {
            photos << folder.filePath(QString("photos/%1.jpg").arg(i, 2, 10, QChar('0')));
            QVERIFY(writeJpeg(photos.last(), quadrants(400, 200)));
        }
    }

    void beginsWithTheCurrentRowAndStaysInSight()
    {
        const Items items(photos.mid(0, 8));
        ThumbLoaderThread loader;
        loader.setFileList(QString(), items, 96, 96, 96, 96, true, true, nullptr);
        loader.setFirstItemToLoad(3, 6, 5, true);
        QTRY_VERIFY(!loader.isBusy());
        QVector<int> order, withThumbnail;
        for (const auto &[item, result] : loader.takeResults()) {
            order << result->index;
            QCOMPARE(item, items[result->index]);
            QCOMPARE(result->info.info.width, 400);
            if (!result->thumbnail.isNull())
                withThumbnail << result->index;
        }
        QCOMPARE(order, QVector<int>({ 5, 3, 4, 6, 7, 0, 1, 2 }));
        QCOMPARE(withThumbnail, QVector<int>({ 5, 3, 4, 6 }));

        loader.setFirstItemToLoad(0, 3, -1, true);
        QTRY_VERIFY(!loader.isBusy());
        QCOMPARE(loader.takeResults().size(), 3);
    }

    void theSecondVisitNeedsNoFile()
    {
        const QString path = folder.filePath("turned.jpg");
        QVERIFY(writeJpeg(path, quadrants(400, 200), 6));
        const auto first = loadOne(path);
        QVERIFY(first && first->imageId > 0);

        // Size and date stay, so only the catalog can know the picture.
        const QDateTime modified = QFileInfo(path).lastModified();
        QFile file(path);
        QVERIFY(file.open(QIODevice::ReadWrite) && file.write(QByteArray(int(file.size()), 0)) && file.flush());
        QVERIFY(file.setFileTime(modified, QFile::FileModificationTime));
        const auto second = loadOne(path);
        for (const auto &result : { first, second }) {
            QCOMPARE(result->imageId, first->imageId);
            QCOMPARE(result->thumbnail.size(), QSize(48, 96));
            QVERIFY(result->orientationApplied);
            QVERIFY(isNear(result->thumbnail.pixel(4, 4), qRgb(0, 0, 255)));
            QCOMPARE(result->info.info.width, 200);
        }
    }

    // For a while the user has called its extension a text.
    void aPictureComesBackFromTheTexts()
    {
        const QString path = folder.filePath("note.png");
        QVERIFY(quadrants(64, 48).save(path));
        FileTypeManager *types = FileTypeManager::instance();
        const QString texts = types->extensions(FileTypeManager::Text);
        for (const auto &[extensions, size] : { std::pair(texts, QSize(64, 48)),
                 std::pair(texts + "png", QSize(96, 72)), std::pair(texts, QSize(64, 48)) }) {
            types->addExtensions(FileTypeManager::Text, extensions);
            const auto result = loadOne(path);
            QVERIFY(result && result->info.isValid());
            QCOMPARE(result->thumbnail.size(), size);
        }
        QVERIFY(types->is(path, FileTypeManager::Image));
    }

    // 204 x 98 dots per inch: more columns than rows, and yet a portrait.
    void aStandardFaxKeepsItsSize()
    {
        const QString path = folder.filePath("fax.jpg");
        QImage fax = quadrants(432, 286);
        fax.setDotsPerMeterX(qRound(204 / 0.0254));
        fax.setDotsPerMeterY(qRound(98 / 0.0254));
        QVERIFY(writeJpeg(path, fax));
        for (const char *visit : { "first", "second" }) {
            const auto result = loadOne(path);
            QVERIFY(result && result->thumbnail.width() < result->thumbnail.height());
            QVERIFY2(result->info.info.width == 432 && result->info.info.height == 286, visit);
        }
    }

    void embeddedThumbnailsLoseTheirBlackBars()
    {
        const struct {
            QSize photo;
            QRect picture; // within 160 x 120 black pixels
            QSize shown;
        } cases[] = {
            { { 536, 356 }, { 0, 7, 160, 106 }, { 160, 106 } }, { { 640, 360 }, { 0, 15, 160, 90 }, { 160, 90 } },
            { { 400, 400 }, { 20, 0, 120, 120 }, { 120, 120 } },
            { { 640, 360 }, { 0, 0, 160, 120 }, { 160, 120 } }, // squeezed
            { { 640, 360 }, { 0, 30, 160, 90 }, { 160, 120 } }, // under a night sky
            { { 640, 480 }, { 40, 30, 80, 60 }, { 160, 120 } }, // the black is the photo's
            { { 480, 640 }, { 0, 0, 160, 120 }, { 108, 144 } }, // left by who turned the photo, and not used
        };
        const QString path = folder.filePath("bars.jpg");
        for (const auto &c : cases) {
            QImage embedded(160, 120, QImage::Format_RGB32);
            embedded.fill(Qt::black);
            QPainter(&embedded).drawImage(c.picture, quadrants(8, 8));
            QVERIFY(writeJpeg(path, quadrants(c.photo.width(), c.photo.height()), embedded));
            QCOMPARE(ZOV::thumbnailImage(path, 192, 144, ThumbnailSettings().params, nullptr).size(), c.shown);
        }
    }

    void ratingsOutliveANewThumbnail()
    {
        const QString picture = folder.filePath("rated.jpg");
        QVERIFY(writeJpeg(picture, quadrants(40, 20)));
        for (const QString &path : { picture, folder.filePath("photos") }) {
            const QFileInfo file(path);
            CDB::instance()->setRating(path, 4, 1, file.lastModified().addDays(-1));
            const auto result = loadOne(path);
            QVERIFY(!result->thumbnail.isNull());
            QCOMPARE(result->rating, 4);
            QCOMPARE(CDB::instance()->getRating(result->imageId), 4);
        }
    }

    void starsThatAnotherProgramRemovesGo()
    {
        const struct {
            int inFile, givenHere, inFileNow, days, rating; // days by which the file is younger then
        } cases[] = {
            { 4, -1, 0, 1, 0 }, { 4, -1, -1, 1, 0 },  // rejected
            { 4, 5, 0, 1, 5 }, { 0, 3, 0, 1, 3 },     // as cameras write it
            { 4, -1, 0, -1, 4 }, { 4, -1, -1, 0, 4 }, // backups
        };
        for (const auto &c : cases) {
            const QString photo = folder.filePath("starred.jpg");
            const auto write = [&](int rating, int days) {
                QVERIFY(writeJpeg(photo, quadrants(64, 48)));
                ExifTool::instance()->writeTags(photo, { "-XMP-xmp:Rating=" + QString::number(rating) }, false, false);
                QFile file(photo);
                QVERIFY(file.open(QIODevice::ReadWrite));
                QVERIFY(file.setFileTime(
                    QDateTime(QDate(2024, 5, 1), QTime(10, 0)).addDays(days), QFileDevice::FileModificationTime));
            };
            CDB::instance()->deleteImage(photo);
            write(c.inFile, 0);
            const int id = loadOne(photo)->imageId;
            if (c.givenHere >= 0)
                QVERIFY(CDB::instance()->setRatingById(id, c.givenHere));
            write(c.inFileNow, c.days);
            QCOMPARE(loadOne(photo)->rating, c.rating);
            QCOMPARE(loadOne(photo)->rating, c.rating);
            write(c.inFileNow, 5); // something else has changed
            QCOMPARE(loadOne(photo)->rating, c.rating);
        }
    }

    // Who synchronises folders finds the photo with its old date.
    void marksThatAnotherComputerRemovesGo()
    {
        QString photo;
        const QDateTime date(QDate(2024, 5, 1), QTime(10, 0));
        MetadataUpdateOptions &options = MyThumbSettings::instance()->metadataOptions;
        QSettings none(folder.filePath("none.ini"), QSettings::IniFormat);
        options.load(none);
        const auto write = [&](int rating, int label) {
            QVERIFY(writeXmpFieldsToFile(photo, { { "xmp.Rating", rating }, { colorLabelKey, label } }, 0, options));
            platform::setFileTimes(photo, 0, platform::fileTime(date));
        };
        const auto shown = [&] {
            const auto result = loadOne(photo);
            return QPair<int, int>(result->rating, result->colorLabel);
        };
        for (const QString name : { "synchronised.jpg", "synchronised.tif" }) {
            photo = folder.filePath(name);
            ZOV_SAVE_PARAMS params;
            zovSetDefaultSaveParams(&params);
            params.formatIndex = int16_t(zovGetWritableFormatByPath(photo.toUtf8()));
            const Bitmap picture = Bitmap::fromImage(quadrants(64, 48));
            QCOMPARE(ZOV::save(photo, platform::WriteAs::ownFile(), picture.zovBitmap(), &params), ZOV_OK);
            write(4, 1);
            const QByteArray turned = readFile(photo); // which may make it smaller
            QVERIFY(testing::writeFile(photo, turned + QByteArray(5000, ' ')));
            platform::setFileTimes(photo, 0, platform::fileTime(date));
            QCOMPARE(shown(), qMakePair(4, 1));
            QVERIFY(testing::writeFile(photo, turned));
            write(0, 0);
            QCOMPARE(shown(), qMakePair(0, 0));
            const QByteArray backup = readFile(photo);
            // The larger ones are from before the photo was turned or cropped.
            for (const int more : { 0, 268, 50'000 }) {
                write(3, 2);
                QCOMPARE(shown(), qMakePair(3, 2));
                QVERIFY(testing::writeFile(photo, backup + QByteArray(more, ' ')));
                platform::setFileTimes(photo, 0, platform::fileTime(date));
                QCOMPARE(shown(), qMakePair(3, 2));
            }
        }
    }

    // As when it is exported once more
    void starsStayWhenAPhotoIsWrittenAnew()
    {
        const QString photo = folder.filePath("anew.jpg");
        QVERIFY(writeJpeg(photo, quadrants(64, 48)));
        QVERIFY(writeXmpFieldsToFile(photo, { { "xmp.Rating", 4 } }, 0, MetadataUpdateOptions()));
        QCOMPARE(loadOne(photo)->rating, 4);
        QVERIFY(writeJpeg(photo, quadrants(64, 48)));
        ExifTool::instance()->writeTags(photo, { "-XMP-xmp:Rating=0" }, false, false);
        QFile file(photo);
        QVERIFY(file.open(QIODevice::ReadWrite));
        QVERIFY(file.setFileTime(QDateTime::currentDateTime().addDays(1), QFileDevice::FileModificationTime));
        file.close();
        QCOMPARE(loadOne(photo)->rating, 4);
    }

    // git-annex keeps photos where nobody may write.
    void starsOfASidecarBesideALinkShow()
    {
        const QString photo = folder.filePath("kept.jpg"), link = folder.filePath("link.jpg");
        QVERIFY(writeJpeg(photo, quadrants(64, 48)));
        QVERIFY(QFile::link(photo, link));
        QVERIFY(writeFile(link + ".xmp", fourStars));
        QCOMPARE(loadOne(link)->rating, 4);
        QCOMPARE(loadOne(photo)->rating, 0);
    }

    void starsOfALostSidecarStay()
    {
        const QString photo = folder.filePath("lost.jpg"), sidecar = folder.filePath("lost.xmp");
        for (int days = 0; days < 3; ++days) {
            QVERIFY(writeJpeg(photo, quadrants(64, 48)));
            ExifTool::instance()->writeTags(photo, { "-XMP-xmp:Rating=0" }, false, false);
            if (days == 0)
                QVERIFY(writeFile(sidecar, fourStars));
            else
                QFile::remove(sidecar);
            QFile file(photo);
            QVERIFY(file.open(QIODevice::ReadWrite));
            QVERIFY(file.setFileTime(
                QDateTime(QDate(2024, 5, 1), QTime(10, 0)).addDays(days), QFileDevice::FileModificationTime));
            file.close();
            QCOMPARE(loadOne(photo)->rating, 4);
        }
    }

    // For colours it leaves out its list. Where others have written into its sidecar, it may never have read that.
    void marksThatDarktableRemovesGo()
    {
        QSettings none(folder.filePath("none.ini"), QSettings::IniFormat);
        MyThumbSettings::instance()->metadataOptions.load(none);
        const QString photo = folder.filePath("dotted.jpg");
        QByteArray version = "<darktable:xmp_version>5</darktable:xmp_version>";
        const auto write = [&](const QByteArray &properties, int days) {
            const QByteArray names
                = "xmlns:darktable='http://darktable.sf.net/' xmlns:xmp='http://ns.adobe.com/xap/1.0/' xmlns:own='"
                + QByteArray(xmp::ownSchema) + "' xmlns:MicrosoftPhoto='http://ns.microsoft.com/photo/1.0/'";
            QVERIFY(writeFile(photo + ".xmp",
                "<x:xmpmeta xmlns:x='adobe:ns:meta/'><rdf:RDF xmlns:rdf='http://www.w3.org/1999/02/22-rdf-syntax-ns#'>"
                "<rdf:Description rdf:about='' "
                    + names + '>' + version + properties + "</rdf:Description></rdf:RDF></x:xmpmeta>"));
            QFile file(photo);
            QVERIFY(file.open(QIODevice::ReadWrite));
            QVERIFY(file.setFileTime(
                QDateTime(QDate(2024, 5, 1), QTime(10, 0)).addDays(days), QFileDevice::FileModificationTime));
        };
        const QByteArray red = xmpArray("darktable:colorlabels", "Seq", { "0" });
        const QByteArray note = "<own:lastWritten>jpg label=/yB5y</own:lastWritten>";
        const QByteArray stars = "<MicrosoftPhoto:Rating>75</MicrosoftPhoto:Rating>";
        for (const QByteArray &ours : { QByteArray(), note, stars }) {
            QVERIFY(writeJpeg(photo, quadrants(64, 48)));
            CDB::instance()->deleteImage(photo);
            write("<xmp:Rating>4</xmp:Rating>" + red + ours, 0);
            QCOMPARE(loadOne(photo)->colorLabel, 1);
            write("<xmp:Rating>0</xmp:Rating>" + ours, 1);
            const auto result = loadOne(photo);
            QCOMPARE(result->colorLabel, ours.isEmpty() ? 0 : 1);
            QCOMPARE(result->rating, ours.isEmpty() ? 0 : 4);
        }

        // Stars in the photo, which it has read before they were given, or afterwards
        for (const int minutes : { -1, 1 }) {
            QVERIFY(QFile::remove(photo + ".xmp") && writeJpeg(photo, quadrants(64, 48)));
            QVERIFY(writeXmpFieldsToFile(photo, { { "xmp.Rating", 4 } }, 0, MetadataUpdateOptions()));
            CDB::instance()->deleteImage(photo);
            QCOMPARE(loadOne(photo)->rating, 4);
            const qint64 imported
                = QDateTime(QDate(1, 1, 1), QTime(0, 0), Qt::UTC).msecsTo(QDateTime::currentDateTime())
                + minutes * 60000;
            write("<xmp:Rating>0</xmp:Rating><darktable:import_timestamp>" + QByteArray::number(imported * 1000)
                    + "</darktable:import_timestamp>",
                1000);
            QCOMPARE(loadOne(photo)->rating, minutes < 0 ? 4 : 0);
        }

        // A photo that it has exported, beside the sidecar of another program
        QVERIFY(QFile::remove(photo + ".xmp") && writeJpeg(photo, quadrants(64, 48)));
        QVERIFY(writeXmpFieldsToFile(photo, { { "dt.xmp_version", 5 } }, 0, MetadataUpdateOptions()));
        CDB::instance()->deleteImage(photo);
        version.clear();
        write("<xmp:Rating>4</xmp:Rating>" + stars, 0);
        QCOMPARE(loadOne(photo)->rating, 4);
        write("<xmp:Rating>0</xmp:Rating>" + stars, 1);
        QCOMPARE(loadOne(photo)->rating, 0);
    }

    // darktable gives one star to each photo that it takes in.
    void darktablesFirstStarIsNoNews()
    {
        const QString photo = folder.filePath("taken-in.jpg");
        const auto write = [&](const char *stars, const char *percent) {
            QVERIFY(writeFile(photo + ".xmp",
                QByteArray("<x:xmpmeta xmlns:x='adobe:ns:meta/'><rdf:RDF"
                           " xmlns:rdf='http://www.w3.org/1999/02/22-rdf-syntax-ns#'><rdf:Description rdf:about=''"
                           " xmlns:darktable='http://darktable.sf.net/' darktable:xmp_version='5'"
                           " xmlns:xmp='http://ns.adobe.com/xap/1.0/' xmp:Rating='")
                    + stars + "' xmlns:MicrosoftPhoto='http://ns.microsoft.com/photo/1.0/'" + percent
                    + "/></rdf:RDF></x:xmpmeta>"));
        };
        const char ours[] = " MicrosoftPhoto:Rating='75'";
        const struct {
            const char *before, *after, *percent;
            int rating;
        } cases[] = { { "4", "1", ours, 4 }, { "4", "3", ours, 3 }, { "3", "1", ours, 1 }, { "4", "1", "", 1 },
            { nullptr, "1", ours, 4 }, { nullptr, "1", "", 1 }, { nullptr, "1", " MicrosoftPhoto:Rating='-999'", 1 } };
        int seconds = 0;
        for (const auto &c : cases) {
            QVERIFY(writeJpeg(photo, quadrants(64, 48)));
            CDB::instance()->deleteImage(photo);
            for (const char *stars : { c.before, c.after }) {
                if (!stars)
                    continue;
                write(stars, c.percent);
                platform::setFileTimes(photo, 0, platform::fileTime(QDateTime::currentDateTime().addSecs(++seconds)));
                const int rating = loadOne(photo)->rating;
                QCOMPARE(rating, stars == c.after ? c.rating : atoi(stars));
            }
        }
    }

    void backupsHaveNoStarsCategoriesOrThumbnails()
    {
        const QString photo = folder.filePath("plate.jpg");
        QVERIFY(writeJpeg(photo, quadrants(64, 48)));
        MetadataUpdateOptions options;
        options.exportKeywords = true;
        QVERIFY(writeXmpFieldsToFile(photo, { { allKeywordsKey, "glass plate" }, { "xmp.Rating", 4 } }, 0, options));
        QVERIFY(QFile::copy(photo, photo + "_original"));
        for (const auto &[path, joins] : { std::pair(photo, true), { photo + "_original", false } }) {
            const auto result = loadOne(path);
            QVERIFY(result);
            QCOMPARE(!result->thumbnail.isNull(), joins);
            QCOMPARE(result->hasCategories, joins);
            QCOMPARE(result->rating, joins ? 4 : 0);
        }
    }

    // But those that the user has taken away here stay away, whatever happens to the file.
    void keywordsBehindThePictureComeWithTheRestOfACopy()
    {
        MetadataUpdateOptions options;
        options.exportKeywords = true;
        const Bitmap picture = Bitmap::fromImage(quadrants(400, 200));
        QVERIFY(applyXmpFields(&picture.zovBitmap()->metadata, { { allKeywordsKey, "glass plate" } }, 0, options));
        const ZOV_METADATA_BLOCK &texts = *zovFindMetadataBlock(picture.zovBitmap()->metadata, ZOV_BLOCK_XMP);
        for (const auto &[name, isBehind] : { std::pair("copied.webp", true), { "copied.heic", true },
                 { "copied.jp2", true }, { "copied.jpg", false } }) {
            const QString path = folder.filePath(name);
            QCOMPARE(ZOV::saveWithSettings(path, platform::WriteAs::ownFile(), picture.zovBitmap(), -1, SaveSettings()),
                ZOV_OK);
            const QByteArray whole = readFile(path) + (path.endsWith("jp2") ? boxOf(texts) : QByteArray());
            QVERIFY(writeFile(path, whole.left(whole.size() - 40)));
            const auto half = loadOne(path);
            QCOMPARE(half->hasCategories, !isBehind);
            CDB::instance()->clearImageTags(half->imageId);
            QVERIFY(writeFile(path, whole));
            QCOMPARE(loadOne(path)->hasCategories, isBehind);
            CDB::instance()->clearImageTags(half->imageId);
            QVERIFY(writeFile(path, whole + "more"));
            QVERIFY(!loadOne(path)->hasCategories);
        }
    }

    void whatTheDiskRefusedIsReadAtTheNextVisit()
    {
        const QString photo = folder.filePath("share.jpg"), away = photo + ".away";
        QVERIFY(writeJpeg(photo, quadrants(64, 48)));
        QVERIFY(writeXmpFieldsToFile(photo, { { "xmp.Rating", 4 } }, 0, MetadataUpdateOptions()));
        for (const bool thumbnails : { true, false }) {
            const Items items({ photo });
            QVERIFY(QFile::rename(photo, away));
            ThumbLoaderThread loader;
            loader.setFileList(QString(), items, 96, 96, 192, 144, thumbnails, false, CDB::instance());
            QTRY_VERIFY(!loader.isBusy());
            const auto result = loader.takeResults().value(0).second;
            items[0]->setImageInfo(*result);
            QVERIFY(items[0]->passesFilter(ItemData::ShowImages, false));
            QCOMPARE(CDB::instance()->getImageId(photo), -1);
            QVERIFY(QFile::rename(away, photo));
        }
        QCOMPARE(loadOne(photo)->rating, 4);

        // Another program is still copying the file, so it has grown since it was listed.
        for (const bool thumbnails : { true, false }) {
            const Items items({ photo });
            QFile file(photo);
            QVERIFY(file.open(QIODevice::Append) && file.write("more") && file.flush());
            CDB::instance()->deleteImage(photo);
            ThumbLoaderThread loader;
            loader.setFileList(QString(), items, 96, 96, 192, 144, thumbnails, false, CDB::instance());
            QTRY_VERIFY(!loader.isBusy());
            QCOMPARE(loader.takeResults().value(0).second->info.info.width, 64);
            QCOMPARE(CDB::instance()->getImageId(photo), -1);
        }

        // The photo may also go before its sidecar is read.
        ZovFileInfo info;
        QVERIFY(ZOV::loadInfo(photo, info, true) && info.wasRead());
        QVERIFY(QFile::remove(photo));
        describeSidecar(photo, info);
        QVERIFY(!info.wasRead());
    }

    void anotherListMayReadTheSameNewPhoto()
    {
        const QString photo = folder.filePath("in-two-lists.jpg");
        QVERIFY(writeJpeg(photo, quadrants(64, 48)));
        ThumbJob job(ItemData(QFileInfo(photo)), std::make_shared<ThumbnailSettings>(), CDB::instance(),
            std::make_shared<CatalogPermission>());
        job.lookupCatalog();
        job.read();
        QVERIFY(loadOne(photo)->imageId > 0);
        QVERIFY(job.finish()->info.wasRead());
    }

    void anUnreadableFileIsAnsweredToo()
    {
        QVERIFY(writeFile(folder.filePath("broken.jpg"), "nothing"));
        const auto result = loadOne(folder.filePath("broken.jpg"));
        QVERIFY(result && result->hasThumbnail && result->thumbnail.isNull());

        // Some pictures are always too large, but not their headers. For others there may be room next time.
        QVERIFY(writeFile(folder.filePath("panorama.huge"), "no other format begins like this"));
        QVERIFY(writeFile(folder.filePath("panorama.xmp"), fourStars));
        for (const int loads : { 1, 2 }) {
            const auto huge = loadOne(folder.filePath("panorama.huge"));
            QVERIFY(huge && huge->hasThumbnail && huge->thumbnail.isNull());
            QCOMPARE(huge->info.info.width, 30000);
            QCOMPARE(huge->rating, 4);
            QCOMPARE(hugeFormatLoads, loads);
        }

        // Cameras are newer than programs.
        QVERIFY(writeFile(folder.filePath("new.cr3"), "nothing"));
        QVERIFY(writeFile(folder.filePath("new.xmp"), fourStars));
        const auto raw = loadOne(folder.filePath("new.cr3"));
        QVERIFY(raw && raw->thumbnail.isNull());
        QCOMPARE(raw->rating, 4);
    }

    void aDamagedPhotoShowsWhatIsLeft()
    {
        const QImage photo = quadrants(400, 200);
        for (const bool progressive : { false, true }) {
            const QString path = folder.filePath(progressive ? "cut-progressive.jpg" : "cut.jpg");
            QImageWriter writer(path, "jpg");
            writer.setProgressiveScanWrite(progressive);
            QVERIFY(writer.write(photo));
            QVERIFY(QFile::resize(path, QFileInfo(path).size() * 7 / 10));
            const auto result = loadOne(path);
            QVERIFY(result && !result->thumbnail.isNull());
            QVERIFY(isNear(result->thumbnail.pixel(4, 4), photo.pixel(4, 4)));
        }
    }

    void aPhotoBringsItsMarksBackFromTheTrash()
    {
        CDB *catalog = CDB::instance();
        const QString path = folder.filePath("deleted.jpg");
        QVERIFY(writeJpeg(path, quadrants(40, 20)));
        const int id = loadOne(path)->imageId;
        QVERIFY(catalog->setRatingById(id, 4));
        catalog->addImageKeywords(id, { "Family|" }, 1, false);
        const int album = catalog->addAlbum("Best | of 2020");
        catalog->addImagesToAlbum({ id }, album);
        const QString text = "Ann, Ben\nand the dog";
        DescriptionFile().setDescription(path, text);
        FileOperation::File file(path);
        MarksToSend({ &file }).give(&file);
        DescriptionFile().removeEntry(path);
        for (int rating : { 4, 0 }) {
            catalog->deleteImage(path);
            const auto result = loadOne(path);
            QCOMPARE(result->rating, rating);
            QCOMPARE(result->hasCategories, rating > 0);
            QCOMPARE(catalog->getAlbumImages(album).size(), rating > 0 ? 1 : 0);
        }
        MarkWriter::instance()->finish();
        QCOMPARE(DescriptionFile().description(path), text);
    }

    // The list's order is not the archive's, and other folders lie between.
    void archivesShowTheirPictures()
    {
        const QString archivePath = folder.filePath("photos.tar");
        QStringList names = QDir(folder.filePath("photos")).entryList(QDir::Files);
        QVERIFY(writeFile(folder.filePath("photos/broken.jpg"), "nothing"));
        QVERIFY(writeFile(folder.filePath("other/00.jpg"), "other"));
        names.insert(20, "broken.jpg");
        QProcess tar;
        tar.start("tar", { "-C", folder.path(), "-cf", archivePath, "other", "photos" });
        QVERIFY(tar.waitForFinished() && tar.exitCode() == 0);
        QVector<ItemData *> items;
        for (const QString &name : qAsConst(names))
            items.prepend(new ItemData(ArchiveEntry{ archivePath, "photos/" + name, 1, {}, {}, false }));
        ThumbLoaderThread loader;
        loader.setFileList(QString(), items, 96, 96, 96, 96, true, false, CDB::instance());
        QTRY_VERIFY(!loader.isBusy());
        int pictures = 0;
        for (const auto &[item, result] : loader.takeResults()) {
            item->setImageInfo(*result);
            pictures += item->thumbnail() && item->imageInfo().info.width == 400;
            QCOMPARE(item->passesFilter(ItemData::ShowImages, false), item->fileName() != "broken.jpg");
        }
        QCOMPARE(pictures, names.size() - 1);
        loader.clear();
        qDeleteAll(items);
    }

    void itemsMayGoAfterStop()
    {
        ThumbLoader loader;
        QSignalSpy loaded(&loader, &ThumbLoader::loaded);
        for (int round = 0; round < 20; ++round) {
            const Items items(photos);
            loader.setFileList(QString(), items, true, false);
            if (round % 2)
                QVERIFY(loaded.wait(patienceMs));
            loader.stop();
            QVERIFY(!loader.loaderThread()->isBusy());
            QVERIFY(loader.loaderThread()->takeResults().isEmpty());
        }

        const Items items(photos);
        loader.setFileList(QString(), items, true, false);
        QTRY_VERIFY(std::all_of(items.begin(), items.end(), [](const ItemData *item) { return item->thumbnail(); }));
        loader.stop();
    }

    void foldersShowTheirPictures()
    {
        const QString album = folder.filePath("album");
        QImage red(84, 52, QImage::Format_RGB32), blue = red;
        red.fill(Qt::red);
        blue.fill(Qt::blue);
        QVERIFY(writeJpeg(album + "/B.jpg", blue) && writeJpeg(album + "/a.jpg", red));
        QVERIFY(writeFile(album + "/0.jpg", "no picture"));
        const auto thumbnail = [&] {
            const std::atomic<bool> cancelled{ false };
            ZovScopedBitmap bitmap;
            ThumbnailMaker(ThumbnailSettings(), { 96, 72 }, cancelled).makeFolderThumbnail(album, &bitmap);
            return ZOV::toImage(&bitmap);
        };
        QVERIFY(isNear(thumbnail().pixel(25, 24), red.pixel(0, 0)));
        QVERIFY(isNear(thumbnail().pixel(71, 24), blue.pixel(0, 0)));
        QCOMPARE(thumbnail().pixel(50, 6), qRgb(197, 140, 0));
        QVERIFY(writeJpeg(album + "/Folder.JPG", blue));
        QVERIFY(isNear(thumbnail().pixel(25, 24), blue.pixel(0, 0)));
    }
};

TEST_CLASS(ThumbLoaderTest)
#include "thumbloader_test.moc"
