#include "items/templates/infofields.h"
#include "items/templates/openlocationcode.h"
#include "items/templates/templateengine.h"
#include "metadata/exif/mylensid.h"
#include "metadata/exiftool/exiftool.h"
#include "tests/metadata/xmp/packets.h"
#include "tests/support/testing.h"

using Cases = std::initializer_list<std::pair<QString, QString>>;

static void check(const Cases &cases, const TemplateData &data, const QString &path = "/photos/trip/holiday.jpg")
{
    for (const auto &[text, expected] : cases) {
        QString result;
        expandTemplate(result, text, path, QString(), data);
        QCOMPARE(text + " -> " + result, text + " -> " + expected);
    }
}

class TemplateEngineTest : public QObject {
    Q_OBJECT

private slots:
    void initTestCase() { zovInit(1); }

    void grammar()
    {
        TemplateData data;
        data.counter = 7;
        check({ { "", "" }, { "IMG_###", "IMG_007" }, { R"(\\ \# \n {{)", R"(\ # \n {)" }, { "{Filename", "{Filename" },
                  { "{Nothing}{filename}", "{Nothing}holiday" }, { "{Filename  [x]}", "{Filename  [x]}" },
                  { "a((_{IPTC:City}))b", "ab" }, { "a((_{Folder name}))b", "a_tripb" }, { "a))b((c", "abc" } },
            data);
        data.keepSlash = 1;
        data.counter = -1;
        check({ { "##((_{IPTC:City}))", "##((_))" } }, data);
    }

    void labelsLeaveOutWhatIsEmpty()
    {
        TemplateData data;
        data.path = "/photos/trip/holiday.jpg";
        const std::pair<const char *, const char *> cases[]
            = { { "(({Filename} by {IPTC:City}-{IPTC:Country}))", "holiday by" },
                  { "(({IPTC:City}mm f/{IPTC:City} {Filename}s {IPTC:City}iso))", "holidays" },
                  { "a ((f/{IPTC:City} {IPTC:City}))b", "a b" }, { "f/{IPTC:City} b", "f/ b" } };
        for (const auto &[text, expected] : cases) {
            QString result;
            expandLabelTemplate(text, result, data);
            QCOMPARE(result, expected);
        }
    }

    void valueFormats()
    {
        check({ { "{Filename [1-3]}", "hol" }, { "{Filename [-4]}", "holi" }, { "{Filename [3-]}", "liday" },
                  { "{Filename [2]}", "o" }, { "{Filename [9]}", "holiday" }, { "{Filename [2-9]}", "holiday" },
                  { "{Filename [3-2]}", "" }, { "{Filename[x]}", "" }, { "{Filename [~day~ночь]}", "holiночь" },
                  { "{Filename With Ext [.]}", "holiday" } },
            {});
        TemplateData html;
        html.flags = TemplateData::EscapeHtml;
        check({ { "{Filename [-4]}", "a&lt;bc" } }, html, "/a<bcd.jpg");
    }

    void fileFields()
    {
        TemplateData data;
        data.flags = TemplateData::HasFileSize | TemplateData::HasDates;
        data.fileSize = 1025;
        data.modifiedDate = QDateTime(QDate(2024, 3, 9), QTime(14, 5));
        data.listCount = 12;
        check({ { "{Filename Number}|{File Type}|{Directory}", "0042|JPG|/a\\b/" },
                  { "{Size KB} {File Index}", "2 1/12" }, { "{Modified Date [Y-m-d_H-M-S]}", "2024-03-09_14-05-00" },
                  { "{META:ModifyDate [iso]}", "2024-03-09T14:05:00" }, { "{Creation Date [Y]}", "" } },
            data, "/a\\b/7_IMG_0042x.jpg");
        QString text;
        formatTemplateDateParts(text, 2020, 0, 0, QTime(), "Ymd", 0);
        QCOMPARE(text, "20200000");
    }

    void imageFields()
    {
        ZOV_FILEINFO info = {};
        info.width = 1000;
        info.height = 500;
        info.xDpi = 300;
        info.yDpi = -1;
        info.bitsPerComponent = info.components = 1;
        TemplateData data;
        check({ { "{Width}{Ratio}{DstWidth}{Color Model}", "" } }, data);
        data.loadedImage = data.destination = &info;
        check({ { "{WidthInch} {WidthCm} {DstWidthCm} {HeightInch}", "3 8.47 8.47 6" }, { "{DPI}/{DPI-Y}", "300/" },
                  { "{RatioHW} {MPixels} {Color Model}", "0.50 0.50 Black&White" } },
            data);
    }

    void metadataCannotChooseTheFolder()
    {
        const testing::Blocks blocks("<photoshop:City>../x&#xA;y</photoshop:City><photoshop:State>..</photoshop:State>"
                                     "<xmp:CreateDate>2021-06-01T10:00:00</xmp:CreateDate>");
        TemplateData data;
        data.metadata = blocks.head;
        data.flags = TemplateData::ForFileName;
        check({ { "{Directory}{XMP:City}", "/photos/trip/..-x-y" }, { "{XMP:photoshop.State}/a", "--/a" },
                  { "{EXIF:Date Taken [Y/m]}", "2021/06" } },
            data);
    }

    void generatorTexts()
    {
        const char pairs[] = "\2\0\0\0parameters\0Steps: 20, CFG scale: 7.5, Model: a\0"
                             "prompt\0{\"a\":{\"seed\":123456789012},\"b\":[{\"seed\":\"x\"}]}";
        testing::Blocks blocks;
        zovSetMetadataBlock(&blocks.head, ZOV_BLOCK_TEXT_PAIRS, pairs, sizeof pairs);
        TemplateData data;
        data.metadata = blocks.head;
        check({ { "{Extra:parameters [CFG scale]}", "7.5" }, { "{Extra:parameters [Model]}", "a" },
                  { "{Extra:parameters [(]}", "" }, { "{Extra:prompt [seed]}", "123456789012;x" } },
            data);
    }

    void fieldsOfARealFile()
    {
        if (!ExifTool::isInstalled())
            QSKIP("ExifTool is not installed");
        QTemporaryDir folder;
        const QString photo = folder.filePath("a.jpg");
        QImage image(9, 7, QImage::Format_RGB32);
        image.fill(Qt::red);
        QVERIFY(image.save(photo));
        testing::writeFile(folder.filePath("descript.ion"), "a.jpg At the lake\n");
        ExifTool::instance()->writeTags(photo,
            { "-Make=Acme", "-LensModel=50mm", "-UserComment=Grüße", "-XPTitle=Title",
                "-DateTimeOriginal=2019:02:03 04:05:06", "-GPSLatitude=48.85667", "-GPSLatitudeRef=N",
                "-GPSLongitude=2.35", "-GPSLongitudeRef=E", "-IPTC:Keywords=zoo, Apple, bird",
                "-XMP:Subject=sea, sun" },
            false, false);
        TemplateData data;
        data.flags = TemplateData::TemporaryCache;
        check({ { "{EXIF:Make}{EXIF:271}{EXIF:x10F}{ExifTool:Make}", "AcmeAcmeAcmeAcme" },
                  { "{META:LensID}", "Acme 50mm" }, { "{EXIF:User Comment} {EXIF:XPTitle}", "Grüße Title" },
                  { "{EXIF:Date Digitized [ymd]}", "190203" },
                  { "{EXIF:Latitude(f)} {EXIF:Location Code [-8]}", "48.85667 8FW4V942" },
                  { "{IPTC:Keywords}", "Apple, bird, zoo" }, { "{XMP:subject}", "sea sun" },
                  { "{Width}x{Height} {Annotation}", "9x7 At the lake" } },
            data, photo);
        check({ { "{Width}{Modified Date}{EXIF:Make}", "" } }, data, folder.filePath("missing.jpg"));
    }

    void whatNeedsTheFile()
    {
        QVERIFY(!templateNeedsImageInfo("{Filename}_{Modified Date [Y]}_###{ExifTool:Make}{{Width}"));
        for (const char *text : { "a{Width}", "{EXIF:271}", "{XMP:dc.creator}", "{META:CreateDate}" })
            QVERIFY2(templateNeedsImageInfo(text), text);
    }

    void infoFields()
    {
        QCOMPARE(infoFieldLabel(37), "EXIF: Make");
        TemplateData folder;
        folder.flags = TemplateData::IsFolder;
        folder.path = "/photos/2024.01";
        const std::pair<int, QString> cases[]
            = { { 0, "2024.01" }, { 4, "" }, { 5, "" }, { 54, "" }, { 55, "2024.01!" }, { 78, "" } };
        for (const auto &[row, expected] : cases) {
            QString text;
            evaluateInfoField(row, text, folder, { "{Width} wide", "{Filename}!" });
            QCOMPARE(text, expected);
        }
        // Nothing was read of a film, but what it is says its name.
        check({ { "{Format}", "MPEG-4 video" } }, TemplateData(), "/photos/film.mp4");
    }

    void locationCodes()
    {
        QCOMPARE(encodeOpenLocationCodeDefault(47.0000625, 8.0000625), "8FVC2222+22");
        QCOMPARE(encodeOpenLocationCode(20.3701125, 2.782234375, 11), "7FG49QCJ+2VX");
        QCOMPARE(encodeOpenLocationCode(90, 1, 4), "CFX30000+");
        QCOMPARE(encodeOpenLocationCodeDefault(1, 540), encodeOpenLocationCodeDefault(1, -180));
        QCOMPARE(encodeOpenLocationCodeDefault(1, qInf()), "");
    }

    void lensesOfRealCameras()
    {
        if (testing::samplesFolder().isEmpty())
            QSKIP("VISTORIA_SAMPLES is not set");
        TemplateData data;
        data.flags = TemplateData::TemporaryCache;
        const QString folder = testing::samplesFolder() + "/metadata/";
        check({ { "{META:LensID}", "AF Nikkor 50mm f/1.8D" } }, data, folder + "NikonD2Hs.jpg");
    }

    void lenses()
    {
        QCOMPARE(
            MyLensID::instance()->lensNames("NIKON D90", "8 16 158 4.5 5.7 ").value(0), "Sigma 8-16mm f/4.5-5.6 HSM");
        QCOMPARE(MyLensID::instance()->lensNames("Canon EOS", "50 50 1").value(0), "Canon EF 50mm f/1.8");
        QVERIFY(MyLensID::instance()->lensNames(" Canon", "").isEmpty());
    }
};

TEST_CLASS(TemplateEngineTest)
#include "templateengine_test.moc"
