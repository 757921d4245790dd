#include "tests/libzov/judges.h"
#include "tests/support/picturepair.h"

class JpegEditingTest : public JudgedTest {
    Q_OBJECT

    static void makeMultiPicture(const char *name, const QByteArray &second)
    {
        testing::writeFile(name, testing::picturePair(run("cjpeg small.ppm"), second));
    }

private slots:
    void initTestCase() { makePicture("small.ppm", 203, 151); }

    void transformsLikeJpegtran()
    {
        const char *const transforms[] = { "", "-rotate 90", "-rotate 180", "-rotate 270", "-flip vertical",
            "-flip horizontal", "", "-transverse", "-transpose" };
        for (const char *coding : { "", "-sample 2x1 -progressive", "-sample 4x2 -restart 2", "-grayscale -sample 2x2",
                 "-rgb -quality 100", "-quality 3 2> /dev/null" }) {
            run(QString("cjpeg > a.jpg < small.ppm ") + coding);
            for (int code = 0; code <= ZOV_JPEG_TRANSPOSE; code++) {
                for (int trim : { 0, 1 }) {
                    QFile::remove("b.jpg");
                    QVERIFY(zovJpegTransform("a.jpg", "b.jpg", code, trim));
                    const QString judge = QString("jpegtran %1 %2 a.jpg > c.jpg 2> /dev/null")
                                              .arg(transforms[code], trim ? "-trim" : "");
                    run(judge);
                    QVERIFY2(
                        !QImage("c.jpg").isNull() && QImage("b.jpg") == QImage("c.jpg"), qPrintable(coding + judge));
                }
            }
            QVERIFY(QFile::remove("b.jpg"));
            QVERIFY(zovJpegLosslessTransform("a.jpg", "b.jpg", 45, 21, 100, 77, ZOV_JPEG_NONE, 0));
            QVERIFY(run("djpeg b.jpg") == run("jpegtran -crop 100x77+45+21 a.jpg 2> /dev/null | djpeg"));
        }
    }

    void turnsThePictureAsShown()
    {
        makePicture("whole.ppm", 64, 48);
        run("cjpeg -grayscale whole.ppm > plain.jpg");
        for (int orientation = 1; orientation <= 8; orientation++) {
            run("cp plain.jpg a.jpg");
            QCOMPARE(zovJpegSetExifDates("a.jpg", nullptr, nullptr, nullptr, orientation), 0);
            const QByteArray turned = judgedRgba("a.jpg -auto-orient -rotate 90");
            QFile::remove("b.jpg");
            QVERIFY(zovJpegTransform(
                "a.jpg", "b.jpg", ZOV_JPEG_ROTATE_90, ZOV_JPEG_FOLD_ORIENTATION | ZOV_JPEG_RESET_ORIENTATION));
            QVERIFY(distance(judgedRgba("b.jpg -auto-orient"), turned) <= 2);
            QFile::remove("b.jpg");
            QVERIFY(zovJpegTransform(
                "a.jpg", "b.jpg", ZOV_JPEG_FLIP_HORIZONTAL, ZOV_JPEG_FOLD_ORIENTATION | ZOV_JPEG_RESET_ORIENTATION));
            QVERIFY(distance(judgedRgba("b.jpg -auto-orient"), judgedRgba("a.jpg -auto-orient -flop")) <= 2);
            QCOMPARE(zovJpegSetExifDates("a.jpg", nullptr, nullptr, nullptr, 90), 0);
            QCOMPARE(distance(judgedRgba("a.jpg -auto-orient"), turned), 0);
            QVERIFY(zovJpegTransformInPlace("a.jpg", ZOV_JPEG_UPRIGHT, 0));
            QVERIFY(distance(judgedRgba("a.jpg -auto-orient"), turned) <= 2);
        }
    }

    void turnChangesOnlyTheTagsOfItsGeometry()
    {
        makeTaggedPhoto("a.jpg");
        const QString others = "exiftool -a --File:all --Composite:all --Orientation --ExifImage* --Thumbnail* a.jpg";
        const QByteArray before = run(others);
        QVERIFY(zovJpegTransformInPlace("a.jpg", ZOV_JPEG_UPRIGHT, ZOV_JPEG_TRIM));
        QCOMPARE(run(others), before);
        QCOMPARE(
            tags("a.jpg", "-Orientation -ExifImageWidth -ExifImageHeight -ImageWidth -Comment"), "1|64|100|64|Hello");
        QVERIFY(run("exiftool -b -ThumbnailImage a.jpg | djpeg") == run("jpegtran -rotate 90 thumbnail.jpg | djpeg"));
    }

    void thumbnailIsTurnedOrReplacedAlone()
    {
        makeTaggedPhoto("a.jpg", "II");
        const QString others = "exiftool -a --File:all --Composite:all --Thumbnail* a.jpg; djpeg a.jpg";
        const QByteArray before = run(others);
        QCOMPARE(zovJpegRotateExifThumbnail("a.jpg", -90), 0);
        QVERIFY(run("exiftool -b -ThumbnailImage a.jpg | djpeg") == run("jpegtran -rotate 270 thumbnail.jpg | djpeg"));
        const QByteArray larger = run("cjpeg small.ppm");
        QCOMPARE(zovJpegSetExif("a.jpg", larger.data(), larger.size()), 0);
        QVERIFY(run("exiftool -b -ThumbnailImage a.jpg") == larger);

        const QByteArray tooLargeForTheBlock = larger + QByteArray(65500 - larger.size(), 0);
        QCOMPARE(zovJpegSetExif("a.jpg", tooLargeForTheBlock.data(), tooLargeForTheBlock.size()), ZOV_BAD_ARGUMENT);
        QVERIFY(run("exiftool -b -ThumbnailImage a.jpg") == larger);
        QVERIFY(run(others) == before);
    }

    void thumbnailsOfAnySizeStayWhole()
    {
        makeTaggedPhoto("a.jpg");
        run("convert -size 60x41 gradient:red-blue -sampling-factor 2x2 odd.jpg; "
            "exiftool -q -overwrite_original '-ThumbnailImage<=odd.jpg' a.jpg");
        int angle = 0;
        for (const int turn : { 90, 90, 90, -90, 180 }) {
            QCOMPARE(zovJpegRotateExifThumbnail("a.jpg", turn), 0);
            angle += turn;
            run("exiftool -b -ThumbnailImage a.jpg > turned.jpg");
            QVERIFY(distance(judgedRgba("turned.jpg"), judgedRgba(QString("odd.jpg -rotate %1").arg(angle))) <= 12);
        }

        // Damage that a decoder takes
        const QByteArray quantizers = QByteArray::fromHex("ffdb004300");
        QByteArray thumbnail = testing::readFile("odd.jpg");
        QVERIFY(thumbnail.contains(quantizers));
        thumbnail[thumbnail.indexOf(quantizers) + quantizers.size()] = 0;
        testing::writeFile("odd.jpg", thumbnail);
        run("printf '0; 1; 2;' > scans; convert -size 60x41 gradient:red-blue odd.ppm; "
            "cjpeg -scans scans odd.ppm > scans.jpg");
        QByteArray lacksColours = testing::readFile("scans.jpg");
        const QByteArray scan = QByteArray::fromHex("ffda");
        lacksColours.truncate(lacksColours.indexOf(scan, lacksColours.indexOf(scan) + 1));
        testing::writeFile("colours.jpg", lacksColours + QByteArray::fromHex("ffd9"));
        for (const char *name : { "odd.jpg", "colours.jpg" }) {
            run(QString("exiftool -q -overwrite_original '-ThumbnailImage<=%1' a.jpg").arg(name));
            QCOMPARE(zovJpegRotateExifThumbnail("a.jpg", 90), 0);
        }
    }

    void secondPictureSurvives()
    {
        const QByteArray second = run("cjpeg -grayscale small.ppm");
        makeMultiPicture("a.jpg", second);
        QCOMPARE(zovJpegSetComment("a.jpg", "behind the index"), 0);
        QCOMPARE(zovJpegSetExifDates("a.jpg", nullptr, nullptr, nullptr, 90), 0);
        QVERIFY(run("exiftool -b -MPImage2 a.jpg") == second);
        QVERIFY(zovJpegTransformInPlace("a.jpg", ZOV_JPEG_NONE, 0));
        QVERIFY(run("exiftool -b -MPImage2 a.jpg") == second);
        run("cp a.jpg a.mpo");
        ZovScopedBitmap bitmap;
        ZOV_FILEINFO info;
        QCOMPARE(load("a.mpo", &bitmap, ZOV_LOAD_METADATA, &info, 1), ZOV_OK);
        zovFreeFileInformation(&info);
        QCOMPARE(info.imageCount, 2);
        QCOMPARE(bitmap.type, ZOV_GREY);
        QVERIFY(zovExifHasBlock(bitmap.metadata)); // the first picture's
    }

    void secondPictureFollowsTheFirst()
    {
        run("cjpeg -grayscale small.ppm > map.jpg; "
            "exiftool -q -overwrite_original -GPSMapDatum=SECRET -XMP:Title=Map -Comment=Hello map.jpg");
        const QByteArray second = testing::readFile("map.jpg");
        const auto listing
            = [](const QByteArray &picture) { return "Item:Length=\"" + QByteArray::number(picture.size()) + '"'; };
        makeMultiPicture("a.jpg", second);
        testing::writeFile("a.xmp", "<x:xmpmeta xmlns:x='adobe:ns:meta/' " + listing(second) + "/>");
        run("exiftool -q -overwrite_original '-XMP<=a.xmp' a.jpg; cp a.jpg b.jpg");
        const QString extract = "exiftool -b -MPImage2 a.jpg > second.jpg; ";

        QVERIFY(zovJpegTransformInPlace("a.jpg", ZOV_JPEG_ROTATE_90, 0));
        QVERIFY(run(extract + "djpeg second.jpg") == run("jpegtran -rotate 90 -trim map.jpg | djpeg"));
        QVERIFY(testing::readFile("a.jpg").contains(listing(testing::readFile("second.jpg"))));
        QCOMPARE(tags("second.jpg", "-Comment"), "Hello");
        QVERIFY(zovJpegCleanInPlace("a.jpg", ZOV_CLEAN_GPS | ZOV_CLEAN_COMMENT));
        QCOMPARE(run(extract + "exiftool -T -GPSMapDatum -Comment -Title second.jpg").trimmed(), "-\t-\tMap");
        QVERIFY(!testing::readFile("a.jpg").contains("SECRET"));

        // A crop can't be done to a picture of another size.
        const auto crop = [](int flags) {
            return zovJpegLosslessTransform("b.jpg", "cropped.jpg", 0, 0, 32, 32, ZOV_JPEG_NONE, flags);
        };
        QVERIFY(!crop(ZOV_JPEG_TRIM) && !QFile::exists("cropped.jpg"));
        QVERIFY(crop(ZOV_JPEG_TRIM | ZOV_JPEG_DROP_PICTURES));
        QVERIFY(
            !testing::readFile("cropped.jpg").contains("MPF") && !testing::readFile("cropped.jpg").contains("SECRET"));
    }

    void aCropLeavesNoThumbnailOfTheWhole()
    {
        run("cjpeg small.ppm > small.jpg; cp small.jpg a.jpg; "
            "exiftool -q -overwrite_original '-PhotoshopThumbnail<=small.jpg' -IPTC:City=Oslo a.jpg");
        QVERIFY(testing::readFile("a.jpg").count("\xff\xd8\xff") == 2);
        const QByteArray jfxx = QByteArray::fromHex("ffe0000a") + QByteArray("JFXX\0\x10p", 7) + 'q';
        testing::writeFile("a.jpg", testing::readFile("a.jpg").insert(20, jfxx));
        QVERIFY(zovJpegLosslessTransform("a.jpg", "part.jpg", 0, 0, 32, 32, ZOV_JPEG_NONE, 0));
        const QByteArray cropped = testing::readFile("part.jpg");
        QVERIFY(cropped.count("\xff\xd8\xff") == 1 && !cropped.contains("JFXX"));
        QCOMPARE(tags("part.jpg", "-City -Warning"), "Oslo|-");
    }

    // Content credentials show the whole picture, and vouch for it. What else stands in such segments says nothing of
    // its parts.
    void contentCredentialsGoWithWhatTheyTell()
    {
        const auto box = [](const QByteArray &type, const QByteArray &content) {
            QByteArray length(4, 0);
            qToBigEndian(quint32(8 + content.size()), length.data());
            return length + type + content;
        };
        const auto described = [&](const QByteArray &kind) {
            const QByteArray id = kind + QByteArray::fromHex("00110010800000aa00389b71 03");
            return box("jumb", box("jumd", id + kind + '\0') + box("bidb", QByteArray(300, 'x') + "SHOWS " + kind));
        };
        // In two segments, the second of which has only the header again.
        const auto segments = [](char number, const QByteArray &whole) {
            QByteArray all;
            for (int part = 0; part < 2; ++part) {
                const QByteArray content = part ? whole.mid(200) : whole.mid(8, 192);
                const QByteArray payload
                    = QByteArray("JP\0", 3) + number + QByteArray(3, 0) + char(1 + part) + whole.left(8) + content;
                QByteArray length(2, 0);
                qToBigEndian(quint16(2 + payload.size()), length.data());
                all += QByteArray::fromHex("ffeb") + length + payload;
            }
            return all;
        };
        const QByteArray plain = run("cjpeg small.ppm");
        testing::writeFile("a.jpg",
            QByteArray(plain).insert(2,
                segments(1, described("c2pa")) + segments(2, described("hdrx"))
                    + segments(1, box("RESI", QByteArray(300, 'r')))));
        QCOMPARE(tags("a.jpg", "-Warning -JUMDLabel"), "-|c2pa");
        const auto turn = [](const char *target, int size) {
            return zovJpegLosslessTransform("a.jpg", target, 0, 0, size, size, ZOV_JPEG_NONE, ZOV_JPEG_TRIM);
        };
        for (const int size : { 0, 32 }) {
            QFile::remove("b.jpg");
            QVERIFY(turn("b.jpg", size));
            const QByteArray result = testing::readFile("b.jpg");
            QCOMPARE(result.count("c2pa") > 0, size == 0);
            QCOMPARE(result.count(QByteArray::fromHex("ffeb")), size == 0 ? 6 : 4);
            QVERIFY(result.contains("SHOWS hdrx") && result.contains("RESI"));
        }

        // Content credentials also repeat where the photo was taken. Those that don't stay when the position goes.
        for (const bool tellsPlace : { true, false }) {
            QByteArray photo = testing::readFile("a.jpg");
            if (tellsPlace)
                photo.replace("SHOWS c2pa", "GPSLatitud");
            testing::writeFile("c.jpg", photo);
            QVERIFY(zovJpegCleanInPlace("c.jpg", ZOV_CLEAN_GPS));
            const QByteArray result = testing::readFile("c.jpg");
            QCOMPARE(result.count(QByteArray::fromHex("ffeb")), tellsPlace ? 4 : 6);
            QVERIFY(!result.contains("GPSL") && result.contains("SHOWS hdrx"));
        }
    }

    void cleansWhatIsNamed()
    {
        makeTaggedPhoto("a.jpg");
        const struct {
            int flags;
            const char *left;
        } cases[] = {
            { ZOV_CLEAN_EXIF, "-|-|Oslo|Old|Hello" },
            { ZOV_CLEAN_GPS | ZOV_CLEAN_THUMBNAIL | ZOV_CLEAN_OPTIMIZE, "400|-|Oslo|Old|Hello" },
            { ZOV_CLEAN_IPTC | ZOV_CLEAN_XMP | ZOV_CLEAN_COMMENT, "400|SECRET|-|-|-" },
            { ZOV_CLEAN_EVERYTHING, "-|-|-|-|-" },
        };
        for (const auto &c : cases) {
            QFile::remove("b.jpg");
            QVERIFY(zovJpegCleanFile("a.jpg", "b.jpg", c.flags));
            QCOMPARE(tags("b.jpg", "-ISO -GPSMapDatum -City -Title -Comment"), c.left);
            QCOMPARE(testing::readFile("b.jpg").contains("SECRET"), QByteArray(c.left).contains("SECRET"));
            QVERIFY(run("djpeg a.jpg") == run("djpeg b.jpg"));
            QCOMPARE(run("exiftool -n -s3 -IFD0:Orientation -InteropIndex b.jpg"), "6\nR03\n");
        }
    }

    void editsKeepTheColoursOfRgbFiles()
    {
        const QByteArray pixels = run("cjpeg -rgb small.ppm | tee a.jpg | djpeg");
        QVERIFY(zovJpegCleanInPlace("a.jpg", ZOV_CLEAN_EVERYTHING));
        QCOMPARE(zovJpegSetComment("a.jpg", "text"), 0);
        QVERIFY(run("djpeg a.jpg") == pixels);
    }

    // Long EXIF and thermal data fill several segments, which readers join only while they follow each other.
    void newSegmentsDivideNoData()
    {
        run("cjpeg small.ppm > parts.jpg");
        for (const QByteArray &name : { QByteArray("Exif\0\0", 6), QByteArray("FLIR\0\1", 6) }) {
            const QByteArray part = QByteArray::fromHex("ffe10010") + name + "12345678";
            testing::writeFile("long.jpg", testing::readFile("parts.jpg").insert(2, part + part + part));
            QCOMPARE(zovWriteXmpToFile("long.jpg", "<x:xmpmeta/>", -1), 0);
            const QByteArray changed = testing::readFile("long.jpg");
            QVERIFY(changed.contains("<x:xmpmeta/>"));
            QVERIFY(changed.contains(part + part + part));
        }
    }

    void failureLeavesTheFileAlone()
    {
        const QByteArray cut = run("cjpeg small.ppm").left(3000);
        testing::writeFile("alone/a.jpg", cut);
        QVERIFY(!zovJpegTransformInPlace("alone/a.jpg", ZOV_JPEG_ROTATE_90, 0));
        QCOMPARE(zovJpegSetComment("alone/a.jpg", QByteArray(65533, 'c')), ZOV_BAD_ARGUMENT);
        QCOMPARE(testing::readFile("alone/a.jpg"), cut);
        QCOMPARE(QDir("alone").entryList(QDir::Files | QDir::Hidden), QStringList("a.jpg"));
        QCOMPARE(zovJpegSetComment("small.ppm", "text"), ZOV_READ_ERROR);
    }
};

TEST_CLASS(JpegEditingTest)
#include "jpegediting_test.moc"
