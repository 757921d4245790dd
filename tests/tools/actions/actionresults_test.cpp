/*
 * Runs the registered picture actions on small pictures made in code and compares results with
 * values worked out by hand. Table-driven tests take rows of action, settings and expected size,
 * command line, colour or metadata field; the others build their own scenes. The usual path is
 * find() for the action, settings text turned into ProcessParams, apply() changing a Bitmap in
 * place, then a look at its pixels, size or metadata. All tests share one ActionRegistry, while
 * pictures and widgets are created anew within each test. The image library has to be started
 * before any of them, which initTestCase() does.
 */
#include "image/bitmap.h"
#include "image/zovfrontend.h"
#include "items/operations/iptcwriter.h"
#include "metadata/xmp/xmpmetadata.h"
#include "tests/image/testimages.h"
#include "tests/support/imagelibrary.h"
#include "tests/support/testing.h"
#include "tests/tools/actions/actionsettings.h"
#include "tests/tools/namedregion.h"
#include "tools/actions/actionregistry.h"
#include "tools/actions/dlgconvertpanel.h"

#include <QListView>
#include <QToolButton>

using namespace testing;

class ActionResultsTest : public QObject {
    Q_OBJECT

private slots:
    // Qt Test calls this once before the first test. The registry member is already built by then,
    // as it is constructed together with the test object.
    void initTestCase() { startImageLibrary(); }

    void sizes_data();
    void sizes();
    void commandLines_data();
    void commandLines();
    void namedRegionsFollowThePixels();
    void namedRegionsGoWithTheirPixels();
    void colors_data();
    void colors();
    void paintedColorsAreThoseThatWereChosen();
    void drawnWatermarksAreSharp();
    void watermarksShowOnTransparentGround();
    void mapLinksLeadToThePhotosPlace();
    void automaticCropKeepsWhatIsSeen();
    void refusedPicturesStayAsTheyAre();
    void panoramasLoseNothing();
    void turnedTextsStayWhole();
    void outlinedTextsStandWherePlainOnesDo();
    void thinOutlinesHaveTheirColor();
    void bordersGoRoundTheShadow();
    void rectangleLimitsOnlyWhatCanBeLimited();
    void missingSettingsReadAsNothing();
    void registryFindsActions();
    void galleriesFillWhileTheyAreOpen();
    void colorTables();
    void iptcFields_data();
    void iptcFields();
    void xmpFields();
    void cleanedMetadata();

private:
    // Compares the whole name, case and spaces included, and gives nullptr when nothing matches.
    // The tests use the result at once, so a name in a table has to be spelled exactly as the
    // action spells it.
    const ProcessBase *find(const QString &name)
    {
        for (const ProcessBase *process : registry.actions()) {
            if (process->name() == name)
                return process;
        }
        return nullptr;
    }

    // Changes the bitmap in place and returns whether the action accepted the work. The path is
    // just a name handed to the action, as the pixels come from the bitmap; it is the reason why
    // {Filename} turns into "cat" in the metadata tests.
    static bool apply(const ProcessBase *process, Bitmap &bitmap, const ProcessParams &params)
    {
        return process->apply("/photos/cat.jpg", bitmap.zovBitmap(), params, ConvertTarget());
    }

    ActionRegistry registry;
};

void ActionResultsTest::sizes_data()
{
    QTest::addColumn<QString>("action");
    QTest::addColumn<QString>("settings");
    QTest::addColumn<QSize>("before");
    QTest::addColumn<int>("dpi");
    QTest::addColumn<QSize>("after");
    // The resolution comes last here so that rows can leave it out, but it is streamed before the
    // expected size. The order of the << values has to follow the addColumn() calls, not the
    // parameters.
    const auto row = [](const char *action, const char *settings, QSize before, QSize after, int dpi = 0) {
        QTest::addRow("%s %s of %d x %d", action, settings, before.width(), before.height())
            << QString(action) << QString(settings) << before << dpi << after;
    };
    row("Resize", "width=80 height=60", { 400, 300 }, { 80, 60 });
    // The box is 80 x 60 and the smaller factor wins: 60 / 400 = 0.15 gives 45 x 60. With
    // orientation=true in the next row the box is turned to 60 x 80 for an upright picture, and
    // the factor becomes 0.2.
    row("Resize", "width=80 height=60", { 300, 400 }, { 45, 60 });
    row("Resize", "width=80 height=60 orientation=true", { 300, 400 }, { 60, 80 });
    row("Resize", "width=80 height=60 ratio=false", { 100, 100 }, { 80, 60 });
    // A zero side means "not given". Without the ratio it keeps its old length, 100; with the
    // ratio, in the next row, it follows the other side: 100 * 60 / 80 = 75.
    row("Resize", "width=0 height=60 ratio=false", { 100, 80 }, { 100, 60 });
    row("Resize", "width=0 height=60", { 100, 80 }, { 75, 60 });
    // Here the larger factor wins, so the picture covers the box instead of fitting into it: 80 /
    // 100 against 60 / 100 gives 80 x 80.
    row("Resize", "mode=4 width=80 height=60", { 100, 100 }, { 80, 80 });
    // mode=1 sets the longer side and mode=2 the shorter one, both read from width. In the next
    // row 300 becomes 80, and 400 * 80 / 300 = 106.7 is rounded to 107.
    row("Resize", "mode=1 width=80", { 300, 400 }, { 60, 80 });
    row("Resize", "mode=2 width=80", { 400, 300 }, { 107, 80 });
    // Ten millimetres at 300 dpi are 10 / 25.4 * 300 = 118 pixels for the longer side; the shorter
    // one follows with 200 * 118 / 300 = 78.7, so 79.
    row("Resize", "mode=1 width=10 unit=4", { 200, 300 }, { 79, 118 }, 300);
    // 0.01 million pixels are 10000, and the picture has 120000. The factor sqrt(10000 / 120000) =
    // 0.2887 leads to 115.5 x 86.6; 115 x 86 stays below the limit, where 115 x 87 = 10005 would
    // exceed it.
    row("Resize", "mode=3 sizeM=0.01", { 400, 300 }, { 115, 86 });
    row("Resize", "mode=5 width=100", { 400, 300 }, { 100, 75 });
    row("Resize", "mode=6 height=100", { 400, 300 }, { 133, 100 });
    // Half of 101 is 50.5, which goes up to 51.
    row("Resize", "unit=1 width=50 height=50", { 101, 101 }, { 51, 51 });
    // The picture has no resolution, so 72 dpi are taken: 4 inches give 288 pixels and 6 inches
    // 432.
    row("Resize", "unit=2 width=4 height=6 ratio=false", { 50, 50 }, { 288, 432 });
    // enlarge=1 lets the action make pictures smaller but not larger, and enlarge=2 the reverse.
    // In both rows the picture would have to go the forbidden way, so it keeps its size.
    row("Resize", "width=80 height=60 enlarge=1", { 40, 30 }, { 40, 30 });
    row("Resize", "width=80 height=60 enlarge=2", { 400, 300 }, { 400, 300 });
    // The exact height would be 10 * 10 / 5000 = 0.02 pixels; a side that would round to nothing
    // becomes 1.
    row("Resize", "mode=5 width=10", { 5000, 10 }, { 10, 1 }); // a long panorama keeps a row
    // The first two values are taken from the height, 100 - 10 - 20 = 70, and the last two from
    // the width, 200 - 30 - 40 = 130.
    row("Crop", "method=1 value_1=10 value_2=20 value_3=30 value_4=40", { 200, 100 }, { 130, 70 });
    // The square modes derive the side from the picture, the longer one for mode=1 and the shorter
    // for mode=2, so relative=true has no effect here.
    row("Canvas resize", "mode=1 relative=true", { 300, 200 }, { 300, 300 });
    row("Canvas resize", "mode=2", { 300, 200 }, { 200, 200 });
    row("Canvas resize", "width=800 height=600 orientation=true", { 300, 400 }, { 600, 800 });
    row("Canvas resize", "relative=true width=20 height=20", { 100, 50 }, { 120, 70 });
    row("Canvas resize", "relative=true width=-20 height=10", { 100, 50 }, { 80, 60 });
    // With unit=3 the numbers are read from width3 and height3, in centimetres: 10 / 2.54 * 300 =
    // 1181 and 15 / 2.54 * 300 = 1771.7, rounded to 1772.
    row("Canvas resize", "unit=3 width3=10 height3=15", { 50, 50 }, { 1181, 1772 }, 300);
    // Padding only adds. For 1.5 the width grows to 450, for 0.5 the height grows to 600, and the
    // mode=1 row reads ratio 2 as 1 / 2.
    row("Aspect Pad", "ratio=1.5", { 300, 300 }, { 450, 300 });
    row("Aspect Pad", "ratio=0.5", { 300, 300 }, { 300, 600 });
    row("Aspect Pad", "ratio=2 mode=1", { 300, 300 }, { 300, 600 });
    // Cropping keeps the proportions of the picture. The turned frame needs 400 * sin 10 + 300 *
    // cos 10 = 364.9 in height, so the factor is 300 / 364.9 = 0.822, and 328.9 x 246.6 is cut
    // down to 328 x 246. The next row is the same case for an upright picture turned the other
    // way.
    row("Rotate", "angle=10 crop=true", { 400, 300 }, { 328, 246 });
    row("Rotate", "angle=-10 crop=true", { 300, 400 }, { 246, 328 });
    row("Rotate", "angle=180 crop=true", { 400, 300 }, { 400, 300 });
    row("Rotate", "angle=90 crop=true", { 400, 300 }, { 300, 400 });
    // orient=1 leaves this landscape picture unturned; otherwise the size would be 300 x 400, as
    // in the row above.
    row("Rotate", "angle=90 orient=1", { 400, 300 }, { 400, 300 });
    row("Set DPI", "x=150 y=150 keep=true", { 300, 200 }, { 150, 100 }, 300);
    // With keep=true the printed size stays and the pixels change. A missing resolution counts as
    // 72, so 100 * 300 / 72 = 416.7 becomes 417. In the next row y is missing and follows x, while
    // the row without both leaves the picture alone.
    row("Set DPI", "x=300 y=300 keep=true", { 100, 100 }, { 417, 417 });
    row("Set DPI", "x=600 keep=true", { 300, 200 }, { 600, 400 }, 300);
    row("Set DPI", "keep=true", { 300, 200 }, { 300, 200 }, 300);
    // The default frame adds 10 pixels on each side. A second frame of 5 makes it 15, and
    // enlarge=false draws the frame without adding any pixels.
    row("Border", "", { 100, 80 }, { 120, 100 });
    row("Border", "frame2_width=5", { 100, 80 }, { 130, 110 });
    row("Border", "enlarge=false", { 100, 80 }, { 100, 80 });
    row("Border", "shadow_radius=3 shadow_depth=3 shadow_direction=8 shadow_color=#000000", { 100, 80 }, { 158, 138 });
    row("Blurred frame", "blur=30", { 400, 300 }, { 400, 400 });
    row("Blurred frame", "square=false width=300 height=200", { 200, 400 }, { 300, 200 });
}

// Checks two ways to the same size: apply() on real pixels, and updateSize(), which works out the
// new size from the file information alone. Both need the resolution, so it is put into the bitmap
// and into info.
void ActionResultsTest::sizes()
{
    QFETCH(QString, action);
    QFETCH(QString, settings);
    QFETCH(QSize, before);
    QFETCH(int, dpi);
    QFETCH(QSize, after);
    const ProcessBase *process = find(action);
    const ProcessParams params = settingsOf(process, settings);
    Bitmap bitmap(before.width(), before.height(), ZOV_RGB, dpi, Qt::gray);
    ZOV_FILEINFO info = {};
    info.width = before.width();
    info.height = before.height();
    info.xDpi = int16_t(dpi);

    QVERIFY(apply(process, bitmap, params));
    QCOMPARE(bitmap.size(), after);
    process->updateSize(&info, params);
    // Where changesSize() is false, updateSize() has to leave info alone, hence the comparison
    // with the old size.
    QCOMPARE(QSize(info.width, info.height), process->changesSize() ? after : before);
}

// An action that moves pixels has to move the named regions in the metadata along with them. Each
// case starts with a fresh picture, as apply() changes it; the cases cover shifting, turning,
// mirroring, scaling and a crop rectangle that begins at a negative value.
void ActionResultsTest::namedRegionsFollowThePixels()
{
    const std::pair<const char *, const char *> cases[] = {
        { "Crop", "method=1 value_1=10 value_2=20 value_3=30 value_4=40" },
        { "Crop", "method=0 value_1=-50 value_2=20 value_3=180 value_4=900" },
        { "Canvas resize", "width=300 height=300 position=8" },
        { "Aspect Pad", "ratio=4" },
        { "Rotate", "angle=90" },
        { "Rotate", "angle=-15 smooth=true crop=true" },
        { "Mirror", "method=0" },
        { "Mirror", "method=1" },
        { "Offset", "horz=-90 vert=30" },
        { "Automatic crop", "tolerance=10" },
        { "Zealous crop", "tolerance=10" },
        { "Border", "frame2_width=5" },
        { "Blurred frame", "square=false width=300 height=300" },
        { "Resize", "width=80 height=80 ratio=false" },
    };
    for (const auto &[action, settings] : cases) {
        const ProcessBase *process = find(action);
        Bitmap picture = pictureWithRegion();
        QVERIFY(apply(process, picture, settingsOf(process, settings)));
        QVERIFY2(regionIsOnItsPlace(picture), qPrintable(QString("%1 %2").arg(action, settings)));
    }
}

// One of which something is left stays.
void ActionResultsTest::namedRegionsGoWithTheirPixels()
{
    // left is the number of regions that should remain. The two crops differ just in value_1: at
    // 50 a part of the region is still inside, at 60 nothing is. The Offset by -90 loses the
    // region with method=0, although the same shift keeps it under the default method in the test
    // above.
    const struct {
        const char *action, *settings;
        int left;
    } cases[] = {
        { "Crop", "method=0 value_1=50 value_2=0 value_3=100 value_4=120", 1 },
        { "Crop", "method=0 value_1=60 value_2=0 value_3=100 value_4=120", 0 },
        { "Canvas resize", "width=80 height=80 position=8", 0 },
        { "Offset", "horz=-90 method=0", 0 },
        { "Rotate", "angle=45 smooth=true crop=true", 0 },
        { "Rotate", "angle=90", 1 },
    };
    for (const auto &c : cases) {
        const ProcessBase *process = find(c.action);
        Bitmap picture = pictureWithRegion();
        QVERIFY(apply(process, picture, settingsOf(process, c.settings)));
        QVERIFY2(XmpMetadata(picture.metadata()).regions().size() == c.left, c.settings);
    }
}

void ActionResultsTest::commandLines_data()
{
    QTest::addColumn<QString>("action");
    QTest::addColumn<QString>("settings");
    QTest::addColumn<QByteArray>("expected");
    // The expected text is compared byte by byte, trailing blanks included. It isn't used as a
    // format, so "%%" stands for two percent signs in the command line. An empty text means that
    // the action gives no command for these settings.
    const auto row = [](const char *action, const char *settings, const char *expected) {
        QTest::addRow("%s %s", action, settings) << QString(action) << QString(settings) << QByteArray(expected);
    };
    row("Negative", "", "-negate");
    row("Sepia", "value=50", "-sepia 50");
    row("Oil painting 2", "value=5", "");
    row("Average", "size=7", "-average 7");
    row("Gammasat", "value=1.5", "-gammasat 1.5");
    row("Halftone", "", "");
    row("Band", "value=7", "-band 7");
    // Brightness and contrast are left out while they are zero, but gamma is written even at its
    // neutral value of 1.
    row("Adjust", "", "-gamma 1 ");
    row("Adjust", "brightness=5 contrast=-3 gamma=0.25", "-brightness 5 -contrast -3 -gamma 0.25 ");
    row("Align histogram", "black=1.5 white=2 align=50", "-align 1.5 2 50");
    // The options take their values by position, so the lightness that wasn't set is still
    // written, as 0.
    row("HLS", "hue=10 saturation=-20", "-hls 10 0 -20");
    row("Resize", "width=800 height=600 enlarge=1", "-ratio -rtype lanczos -rflag decr -resize 800 600 ");
    row("Resize", "unit=1 width=50 height=50 ratio=false", "-rtype lanczos -resize 50%% 50%% ");
    row("Resize", "mode=1 unit=2 ratio=false", "-rtype lanczos ");
    row("Resize", "mode=5 width=7 ratio=false", "-rtype lanczos -resize 7 0 ");
    row("Rotate", "angle=-90 smooth=true", "-rotate_flag smooth -rotate -90");
    // Turning by the EXIF orientation takes the place of the angle and uses another option
    // altogether.
    row("Rotate", "byexif=true", "-jpegtrans exif");
    row("Crop", "method=0 value_1=1 value_2=2 value_3=3 value_4=4", "-crop 1 2 3 4");
    row("Crop", "", "");
    row("Canvas resize", "width=640 height=480 position=4", "-canvas 640 480 center -bgcolor 255 255 255");
    // Relative sizes get a leading "#", and for unit=1 the numbers come from width2 and height2.
    row("Canvas resize", "unit=1 width2=50 height2=60 relative=true color=#000000",
        "-canvas #50%%%% #60%%%% top-left -bgcolor 0 0 0");
    row("Automatic crop", "tolerance=10", "-autocrop 10 255 255 255 ");
    row("Automatic crop", "method=0", "");
    row("Mirror", "", "-xflip");
    // The option takes one number, so the resolution that is set serves when the other is missing.
    row("Set DPI", "y=300", "-dpi 300");
    row("Change color depth", "method=0 dither=5", "-binary floyd ");
    row("Change color depth", "method=2 ncompo=16 dither=1", "-dither -grey 16");
    row("Replace color", "tolerance=9", "-replace_ex 0 0 0 255 255 255 9");
    row("Add noise", "type=3 value=0.5", "-noise uniform 0.5");
    row("Swap color", "method=2", "-swap brg");
    row("De-interlace", "eliminate=1", "-deinter even int");
    row("Border 3D", "size=7 color=#010203", "-border3d 7 1 2 3");
    // File names are quoted: a double quote within becomes a single one, which keeps it from
    // ending the argument, and a percent sign is doubled.
    row("Watermark", "filename=/a\"&%b.png size=3 perc=40 position=8",
        "-wmopacity 100 -wmflag bottom-right -wmsize 40 -wmfile \"/a'&%%b.png\"");
    // A line break would split the command, so it becomes a blank, and double quotes turn into
    // single ones here, too.
    row("Text", "text=a\n\"b fontName=Mono position=8",
        "-text_font \"Mono\" 32 -text_color 255 255 255 -text_back 0 0 0 -text_flag bottom-right -text_pos 0 0 "
        "-text_rotation 0 -text \"a 'b\"");
}

void ActionResultsTest::commandLines()
{
    QFETCH(QString, action);
    QFETCH(QString, settings);
    QFETCH(QByteArray, expected);
    const ProcessBase *process = find(action);
    QCOMPARE(process->commandLine(settingsOf(process, settings)), expected);
}

void ActionResultsTest::colors_data()
{
    QTest::addColumn<QString>("action");
    QTest::addColumn<QString>("settings");
    QTest::addColumn<QColor>("before");
    QTest::addColumn<QColor>("after");
    const auto row = [](const char *action, const char *settings, const QColor &before, const QColor &after) {
        QTest::addRow("%s %s", action, settings) << QString(action) << QString(settings) << before << after;
    };
    const QColor grey(100, 100, 100);
    row("Levels", "", QColor(1, 128, 254), QColor(1, 128, 254));
    // The lists hold a value for all channels, then one each for red, green and blue. Here (100 -
    // 50) / (150 - 50) * 255 = 127.5, cut to 127. In the next row the swapped output ends invert
    // red alone: 255 - 100 = 155.
    row("Levels", "in_low=50,0,0,0, in_high=150,255,255,255,", grey, QColor(127, 127, 127));
    row("Levels", "out_low=0,255,0,0, out_high=255,0,255,255,", grey, QColor(155, 100, 100));
    // Both ends are equal, so the usual formula would divide by zero. A value at the common end
    // becomes white.
    row("Levels", "in_low=100, in_high=100,", grey, Qt::white);
    row("Curves", "", QColor(1, 128, 254), QColor(1, 128, 254));
    // Points are pairs of x and y between 0 and 1. A level line at 0.2 turns everything into 0.2 *
    // 255 = 51, while the single point of the next row makes no curve and changes nothing.
    row("Curves", "curve_0=0,0.2,1,0.2,", grey, QColor(51, 51, 51));
    row("Curves", "curve_0=0.5,0.2,", grey, grey);
    // With count=3 there is one curve for each channel; the falling one in the middle inverts
    // green: 255 - 100 = 155.
    row("Curves", "count=3 curve_0=0,0,1,1, curve_1=0,1,1,0, curve_2=0,0,1,1,", grey, QColor(100, 155, 100));
    row("Black/White Points", "black=0 white=255", grey, grey);
    row("Color balance", "red=255 green=-255", QColor(100, 90, 80), QColor(200, 0, 80));
    row("Saturation", "green=-100", Qt::green, QColor(127, 127, 127));
    // Pure green belongs to the green range, so changes to its neighbours must not reach it.
    row("Saturation", "yellow=-100 blue=-100", Qt::green, Qt::green);
    // The shares are percentages: 100 * 0.5 + 200 * 0.5 = 150 for all three channels.
    row("Mono Mixer", "red=50 green=50", QColor(100, 200, 0), QColor(150, 150, 150));
    // These two rows enclose the limit. The source is 100 in each channel; 105 lies sqrt(3 * 25) =
    // 8.7 away and is replaced, 106 lies sqrt(3 * 36) = 10.4 away and is kept.
    row("Replace color", "src_color=#646464 dst_color=#ff0000 tolerance=10", QColor(105, 105, 105), Qt::red);
    row("Replace color", "src_color=#646464 dst_color=#ff0000 tolerance=10", QColor(106, 106, 106),
        QColor(106, 106, 106));
    row("Swap color", "method=2", QColor(1, 2, 3), QColor(2, 3, 1));
    // The fill has an alpha of 128, so white becomes 255 * (1 - 128 / 255) = 127.
    row("Inner Frame", "offset=20 fill_color=#80000000", Qt::white, QColor(127, 127, 127));
}

void ActionResultsTest::colors()
{
    QFETCH(QString, action);
    QFETCH(QString, settings);
    QFETCH(QColor, before);
    QFETCH(QColor, after);
    const ProcessBase *process = find(action);
    Bitmap bitmap(8, 8, ZOV_RGB, 0, before);
    QVERIFY(apply(process, bitmap, settingsOf(process, settings)));
    // name() compares the colours as #rrggbb, so alpha plays no part.
    QCOMPARE(bitmap.toImage().pixelColor(0, 0).name(), after.name());
}

void ActionResultsTest::paintedColorsAreThoseThatWereChosen()
{
    // Colours are chosen in sRGB, but the pictures here carry the Adobe RGB profile, so an action
    // has to convert a colour before it paints. Writing the chosen numbers directly would show a
    // different colour.
    const QByteArray profile = readFile(ZOV::adobeRgbProfilePath());
    QVERIFY(!profile.isEmpty());
    const std::pair<const char *, const char *> cases[] = {
        { "Canvas resize", "width=60 height=60 position=8 color=%1" },
        { "Aspect Pad", "ratio=3 color=%1" },
        { "Rotate", "angle=45 smooth=true color=%1" },
        { "Offset", "horz=10 vert=-10 method=0 color=%1" },
        { "Border", "shadow_radius=0 frame1_width=-1 frame2_width=-1 frame3_width=9 frame3_color=%1 back_color=%1" },
        { "Inner Frame", "width=6 color=%1" },
        { "Text", "text=. useFill=true fillWidth=true fillColor=%1 fillOpacity=100 fontSize=30" },
        { "Replace color", "src_color=#000000 dst_color=%1" },
    };
    for (const QColor &chosen : { QColor(200, 60, 40), QColor(Qt::white) }) {
        for (const auto &[action, settings] : cases) {
            const ProcessBase *process = find(action);
            Bitmap bitmap(40, 40, ZOV_RGB, 0, Qt::black);
            zovSetMetadataBlock(
                &bitmap.zovBitmap()->metadata, ZOV_BLOCK_ICC, profile.constData(), size_t(profile.size()));
            // arg() replaces both %1 of the Border row with the one colour.
            QVERIFY(apply(process, bitmap, settingsOf(process, QString(settings).arg(chosen.name()))));
            // Every case paints over the pixel at 3, 3; the canvas, for example, puts the picture
            // in the bottom right corner and leaves 20 new pixels at the left and top. The stored
            // numbers are those in the file, the shown ones have gone through the profile.
            const QColor stored = bitmap.toImage().pixelColor(3, 3), shown = bitmap.toSrgb().toImage().pixelColor(3, 3);
            QVERIFY2(isNear(shown.rgb(), chosen.rgb(), 3), qPrintable(action + (' ' + shown.name())));
            // White is the same in both colour spaces and must be stored unchanged. For the other
            // colour the stored numbers must differ, which proves that a conversion took place.
            QCOMPARE(stored == chosen, chosen == Qt::white);
        }
    }
}

void ActionResultsTest::drawnWatermarksAreSharp()
{
    QTemporaryDir folder;
    const QString path = folder.filePath("half.svg");
    QVERIFY(writeFile(
        path, "<svg xmlns='http://www.w3.org/2000/svg' width='10' height='6'><rect width='5' height='6'/></svg>"));
    // The drawing is 10 x 6 and fills the 500 x 300 picture at 50 times its size, which puts the
    // edge of the black half at column 250. Columns 248 and 251 must be pure black and white;
    // enlarging a 10 x 6 raster smoothly would leave greys there.
    for (const char *size : { "size=2", "size=3 perc=100" }) {
        Bitmap bitmap(500, 300, ZOV_RGB, 0, Qt::white);
        QVERIFY(apply(find("Watermark"), bitmap, settingsOf(find("Watermark"), QString(size) + " filename=" + path)));
        QCOMPARE(bitmap.toImage().pixelColor(248, 150), QColor(Qt::black));
        QCOMPARE(bitmap.toImage().pixelColor(251, 150), QColor(Qt::white));
    }
}

void ActionResultsTest::watermarksShowOnTransparentGround()
{
    QTemporaryDir folder;
    const QString logo = folder.filePath("logo.png"), photo = folder.filePath("photo.png");
    QImage image(2, 1, QImage::Format_ARGB32);
    image.setPixel(0, 0, qRgba(255, 0, 0, 255));
    image.setPixel(1, 0, qRgba(0, 0, 255, 0));
    // The same two pixels are saved twice: the logo keeps its alpha channel, with blue hidden at
    // the right, and the photo has none, so its blue is opaque.
    QVERIFY(image.save(logo) && image.convertToFormat(QImage::Format_RGB32).save(photo));
    // The ground is green with alpha 0, and a clear watermark pixel must leave even that hidden
    // green alone. no_alpha=true ignores the watermark's own alpha and makes the blue appear; an
    // opacity of 40 percent then gives 255 * 0.4 = 102.
    const struct {
        QString file;
        const char *settings;
        QRgb left, right;
    } cases[] = {
        { logo, "", qRgba(255, 0, 0, 255), qRgba(0, 255, 0, 0) },
        { logo, " no_alpha=true", qRgba(255, 0, 0, 255), qRgba(0, 0, 255, 255) },
        { logo, " no_alpha=true opacity=40", qRgba(255, 0, 0, 102), qRgba(0, 0, 255, 102) },
        { photo, "", qRgba(255, 0, 0, 255), qRgba(0, 0, 255, 255) },
    };
    for (const auto &c : cases) {
        Bitmap bitmap(2, 1, ZOV_RGBA, 0, QColor(0, 255, 0, 0));
        QVERIFY(apply(find("Watermark"), bitmap, settingsOf(find("Watermark"), "filename=" + c.file + c.settings)));
        // This format keeps colour and alpha apart, so the green under an alpha of 0 can be read.
        // A premultiplied format would have turned it into black.
        const QImage result = bitmap.toImage().convertToFormat(QImage::Format_ARGB32);
        QCOMPARE(result.pixel(0, 0), c.left);
        QCOMPARE(result.pixel(1, 0), c.right);
    }
}

// Two codes that look alike say the same.
void ActionResultsTest::mapLinksLeadToThePhotosPlace()
{
    const std::unique_ptr<QWidget> panel(find("QR Code")->createWidget());
    // The buttons put their texts into the field of the panel, and the link is read back from
    // there, so the test uses what a user would get and needs no copy of the address.
    for (QToolButton *button : panel->findChildren<QToolButton *>())
        button->click();
    const QString link = find("QR Code")->params(panel.get()).text("text");
    const auto codeOf = [&](const QString &text, const char *latitude, const char *longitude) {
        Bitmap picture(100, 100, ZOV_RGB, 0, Qt::white);
        XmpMetadata xmp(static_cast<const ZOV_METADATA_BLOCK *>(nullptr));
        xmp.setValue("exif.GPSLatitude", latitude);
        xmp.setValue("exif.GPSLongitude", longitude);
        xmp.save(&picture.zovBitmap()->metadata);
        ProcessParams params = settingsOf(find("QR Code"), "scale=1");
        params["text"] = text;
        // The result isn't checked here because QVERIFY leaves the function without a value and
        // can't be used in a lambda that returns one. A refusal leaves a white picture, and the
        // comparison of the two pictures covers that.
        apply(find("QR Code"), picture, params);
        return picture.toImage();
    };
    // Minutes become fractions of a degree, and south and west become negative: 40,45.0N is 40 +
    // 45 / 60 = 40.75, and 33,30.0S is -33.5.
    const std::tuple<const char *, const char *, const char *> cases[] = {
        { "40,45.0N", "74,0.0W", "40.75000,-74.00000" },
        { "33,30.0S", "18,15.0E", "-33.50000,18.25000" },
    };
    for (const auto &[latitude, longitude, place] : cases) {
        // The expression is greedy and replaces everything from the first opening to the last
        // closing brace, so two placeholders with a comma between them go at once.
        const QString plain = QString(link).replace(QRegularExpression(R"(\{.*\})"), place);
        QVERIFY(plain.endsWith(place));
        QCOMPARE(codeOf(link, latitude, longitude), codeOf(plain, latitude, longitude));
    }
    // Nobody knows where these were taken.
    QCOMPARE(codeOf(link, "", ""), codeOf("", "", ""));
    // Without a place the whole link has to go, not just its placeholder, while the text in front
    // of it stays.
    QCOMPARE(codeOf("Our garden" + link, "", ""), codeOf("Our garden", "", ""));
}

void ActionResultsTest::automaticCropKeepsWhatIsSeen()
{
    // A black frame around a red logo, on a ground without anything to see.
    for (const QColor &hidden : { QColor(0, 0, 0, 0), QColor(255, 255, 255, 0), QColor(255, 0, 0, 0) }) {
        QImage logo(30, 20, QImage::Format_ARGB32);
        logo.fill(hidden);
        for (const QColor &frame : { QColor(Qt::black), QColor(Qt::white) }) {
            // The frame runs from column 5 to 24 and from row 5 to 14, so 20 x 10 has to remain.
            // The hidden colours include those of the frame and of the logo: comparing colours
            // without alpha would cut the frame away with the ground.
            for (int y = 5; y < 15; ++y) {
                for (int x = 5; x < 25; ++x)
                    logo.setPixelColor(x, y, y == 5 || y == 14 || x == 5 || x == 24 ? frame : QColor(Qt::red));
            }
            for (const char *action : { "Automatic crop", "Zealous crop" }) {
                for (const char *settings :
                    { "method=1", "method=1 tolerance=20", "method=0", "method=0 tolerance=20" }) {
                    Bitmap picture = Bitmap::fromImage(logo);
                    QVERIFY(apply(find(action), picture, settingsOf(find(action), settings)));
                    QCOMPARE(picture.size(), QSize(20, 10));
                }
            }
        }
    }
    // On an opaque ground the colour counts, with an alpha channel and round corners, too.
    const QVector<QPoint> holes[] = { { { 7, 8 } }, { { 12, 0 } }, { { 0, 0 }, { 29, 0 }, { 0, 19 }, { 29, 19 } } };
    // A few clear pixels don't make the ground transparent, whether one lies inside, one at the
    // edge or four in the corners. Nor do they count as content: the black dot at 9, 9 has to be
    // all that is left.
    for (const QVector<QPoint> &clear : holes) {
        QImage page(30, 20, QImage::Format_ARGB32);
        page.fill(Qt::white);
        for (const QPoint &hole : clear)
            page.setPixelColor(hole, QColor(0, 0, 0, 0));
        page.setPixelColor(9, 9, Qt::black);
        for (const char *settings : { "method=1", "method=0", "method=0 position=3 tolerance=10" }) {
            Bitmap picture = Bitmap::fromImage(page);
            QVERIFY(apply(find("Automatic crop"), picture, settingsOf(find("Automatic crop"), settings)));
            QCOMPARE(picture.size(), QSize(1, 1));
        }
    }
    // Lettering may touch the edge.
    QImage letter(20, 20, QImage::Format_ARGB32);
    letter.fill(Qt::transparent);
    // The strokes form an L over columns 0 and 1 and rows 18 and 19. It reaches all four edges, so
    // nothing may be cut, although three of the four corners are ink and only one shows the
    // ground.
    for (int i = 0; i < 20; ++i) {
        for (const QPoint &dot : { QPoint(0, i), QPoint(1, i), QPoint(i, 18), QPoint(i, 19) })
            letter.setPixelColor(dot, Qt::black);
    }
    Bitmap picture = Bitmap::fromImage(letter);
    QVERIFY(apply(find("Automatic crop"), picture, settingsOf(find("Automatic crop"), "method=0 position=2")));
    QCOMPARE(picture.size(), QSize(20, 20));
}

void ActionResultsTest::refusedPicturesStayAsTheyAre()
{
    // Each case leaves nothing useful to do: margins of 4 + 4 use up the width of 8, the canvas
    // would get a negative width, the new size is zero, or a file is missing. The action must
    // return false before it has touched a pixel.
    const struct {
        const char *action, *settings;
    } cases[] = { { "Crop", "method=1 value_3=4 value_4=4" }, { "Canvas resize", "relative=true width=-100 height=0" },
        { "Resize", "width=0 height=0 gamma_correct=true" }, { "Curves", "count=2" },
        { "Watermark", "filename=/missing.png" }, { "Add mask", "filename=/missing.png" },
        { "Normalize Ex", "black=150" } };
    for (const auto &[action, settings] : cases) {
        const ProcessBase *process = find(action);
        Bitmap bitmap(8, 8, ZOV_RGB, 0, QColor(10, 20, 30));
        // copy() gives the image pixels of its own, so it can't change along with the bitmap.
        const QImage before = bitmap.toImage().copy();
        QVERIFY2(!apply(process, bitmap, settingsOf(process, settings)), action);
        QVERIFY2(bitmap.toImage() == before, action);
    }
    // Nothing to write is no change, but no failure either.
    Bitmap grey(8, 8, ZOV_GREY, 0, Qt::gray);
    QVERIFY(apply(find("Text"), grey, settingsOf(find("Text"), "")));
    // The picture must not have been converted to RGB on the way, as nothing was painted that
    // would need colours.
    QCOMPARE(grey.type(), int(ZOV_GREY));
}

// Sums up how dark the page is: 0 for a white pixel, 255 for a black one. Soft edges count in
// part, so the sum hardly depends on where a text falls on the pixel grid.
static qint64 inkOf(const Bitmap &page)
{
    const QImage image = page.toImage().convertToFormat(QImage::Format_Grayscale8);
    qint64 ink = 0;
    for (int y = 0; y < image.height(); ++y) {
        for (int x = 0; x < image.width(); ++x)
            ink += 255 - image.constScanLine(y)[x];
    }
    return ink;
}

// Grows a rectangle around every pixel darker than the middle grey. It starts out null, and
// uniting a null rectangle with another gives the other; a page without dark pixels returns it
// empty.
static QRect inkedPart(const Bitmap &page)
{
    const QImage image = page.toImage();
    QRect part;
    for (int y = 0; y < image.height(); ++y) {
        for (int x = 0; x < image.width(); ++x) {
            if (qGray(image.pixel(x, y)) < 128)
                part |= QRect(x, y, 1, 1);
        }
    }
    return part;
}

void ActionResultsTest::outlinedTextsStandWherePlainOnesDo()
{
    // The first text has to be wrapped on a page of 300 pixels, the second has a line break of its
    // own. Both kinds of drawing have to break and align the lines alike.
    for (const char *text : { "Two_friends_at_the_lake_in_the_evening_sun", "One\ntwo_or_three" }) {
        for (int align = 0; align < 3; ++align) {
            QRect parts[2];
            for (const bool outlined : { false, true }) {
                Bitmap page(300, 200, ZOV_RGB, 0, Qt::white);
                ProcessParams params
                    = settingsOf(find("Text"), "fontSize=20 textColor=#000000 position=4 outlineSize=1");
                params["text"] = QString(text).replace('_', ' ');
                params["align"] = align;
                params["useOutline"] = outlined;
                QVERIFY(apply(find("Text"), page, params));
                parts[outlined] = inkedPart(page);
            }
            // An outline of one pixel makes the text slightly larger, so each part has to lie
            // within the other with three pixels to spare. A height above 30 makes sure that there
            // really are two lines of 20.
            const QMargins around(3, 3, 3, 3);
            QVERIFY(parts[0].height() > 30 && (parts[0] + around).contains(parts[1])
                && (parts[1] + around).contains(parts[0]));
        }
    }
}

void ActionResultsTest::thinOutlinesHaveTheirColor()
{
    for (const int size : { 1, 4 }) {
        Bitmap page(300, 100, ZOV_RGB, 0, Qt::white);
        const char *settings = "text=Lake fontSize=30 useOutline=true outlineColor=#ff0000 outlineSize=%1";
        QVERIFY(apply(find("Text"), page, settingsOf(find("Text"), QString(settings).arg(size))));
        const QImage image = page.toImage();
        int reddest = 255;
        for (int y = 0; y < image.height(); ++y) {
            for (int x = 0; x < image.width(); ++x) {
                // White page, white letters and red outline all have full red, so a lower value
                // would show that some other colour got in. Green is the measure instead: 255 on
                // white and 0 where the outline is pure.
                QVERIFY(qRed(image.pixel(x, y)) > 250);
                reddest = qMin(reddest, qGreen(image.pixel(x, y)));
            }
        }
        // At least one pixel has to be nearly pure red. A thin outline that is only blended into
        // its surroundings would stay pale.
        QVERIFY(reddest < 50);
    }
}

void ActionResultsTest::bordersGoRoundTheShadow()
{
    // Measures the size of everything dark: border and shadow as well as text. In the middle of
    // the page there is room on all sides, so position 4 serves as the measure; a border placed
    // without regard to the shadow would be cut at an edge and come out smaller.
    const auto partAt = [&](int position, int angle) {
        Bitmap page(400, 300, ZOV_RGB, 0, Qt::white);
        const QString settings = QString("text=Lake fontSize=20 useBorder=true borderSize=6 useShadow=true "
                                         "shadowOffsetX=20 shadowOffsetY=20 position=%1 angle=%2");
        apply(find("Text"), page, settingsOf(find("Text"), settings.arg(position).arg(angle)));
        return inkedPart(page).size();
    };
    for (const int angle : { 0, 90 }) {
        for (int position = 0; position < 9; ++position)
            QCOMPARE(partAt(position, angle), partAt(4, angle));
    }
}

void ActionResultsTest::turnedTextsStayWhole()
{
    const auto inkAt = [&](int position, int angle) {
        Bitmap page(400, 300, ZOV_RGB, 0, Qt::white);
        const QString settings = QString("text=A_turned_line fontSize=20 textColor=#000000 position=%1 angle=%2");
        apply(find("Text"), page, settingsOf(find("Text"), settings.arg(position).arg(angle)));
        return inkOf(page);
    };
    for (int angle : { 90, 45, 270 }) {
        const qint64 whole = inkAt(4, angle);
        QVERIFY(whole > 0);
        // A text that is cut off at an edge or corner loses ink against the one in the middle. Two
        // percent are allowed for, as soft edges fall differently on the pixels at another place.
        for (int position = 0; position < 9; ++position)
            QVERIFY2(std::abs(inkAt(position, angle) - whole) < whole / 50,
                qPrintable(QString("%1 degrees at %2").arg(angle).arg(position)));
    }
}

// The toolkit's painter ends at 32767 pixels.
void ActionResultsTest::panoramasLoseNothing()
{
    const std::pair<const char *, const char *> cases[]
        = { { "Border", "frame1_color=#0000ff" }, { "Inner Frame", "width=3" },
              { "Text", "text=Panorama position=8 fontSize=12" }, { "QR Code", "text=x position=8" } };
    for (const auto &[action, settings] : cases) {
        const ProcessBase *process = find(action);
        Bitmap bitmap(40000, 60, ZOV_RGB, 0, Qt::red);
        const bool drawn = apply(process, bitmap, settingsOf(process, settings));
        // The width is read after the action, as Border makes the picture wider. Only the last 80
        // columns are taken, which lie beyond the painter's limit.
        const QImage end = bitmap.toImage(QRect(bitmap.width() - 80, 0, 80, bitmap.height()));
        // This point is 70 pixels from the right end and clear of frame, text and code, so it has
        // to show the picture itself. A part that was lost on the way would not be red.
        QVERIFY2(end.pixelColor(10, 30) == QColor(Qt::red), action);
        QImage plain(end.size(), end.format());
        plain.fill(Qt::red);
        // Either the action worked and its drawing reaches the far end, or it refused and left the
        // end plain. Reporting success with nothing drawn there fails, as does drawing and then
        // reporting a refusal.
        QCOMPARE(end != plain, drawn);
    }
}

void ActionResultsTest::rectangleLimitsOnlyWhatCanBeLimited()
{
    // The second value tells whether the action is expected to keep to the rectangle. Gammasat is
    // the one of the five that may change pixels outside.
    const std::pair<const char *, bool> cases[] = { { "Negative", true }, { "Sepia", true }, { "Add noise", true },
        { "Unsharp Mask", false }, { "Gammasat", false } };
    for (const auto &[action, limited] : cases) {
        const ProcessBase *process = find(action);
        // Squares of 4 x 4 pixels in two colours give sharpening edges to work on; on an even
        // surface it would change nothing.
        QImage chart(40, 40, QImage::Format_RGB32);
        for (int y = 0; y < 40; ++y) {
            for (int x = 0; x < 40; ++x)
                chart.setPixelColor(x, y, (x / 4 + y / 4) % 2 ? QColor(200, 90, 60) : QColor(60, 90, 130));
        }
        Bitmap bitmap = Bitmap::fromImage(chart).toRgb();
        const ProcessParams params = settingsOf(process, QByteArray(action) == "Add noise" ? "value=10" : "value=3");
        QVERIFY(process->applyInRect(QString(), bitmap.zovBitmap(), QRect(20, 20, 20, 20), params, ConvertTarget()));
        // Images of different formats don't compare as equal, so the result goes back to the
        // format of the chart.
        const QImage after = bitmap.toImage().convertToFormat(QImage::Format_RGB32);
        QVERIFY2(after.copy(20, 20, 20, 20) != chart.copy(20, 20, 20, 20), action);
        const bool outsideIsSame = after.copy(0, 0, 20, 40) == chart.copy(0, 0, 20, 40);
        QCOMPARE(outsideIsSame, limited || QByteArray(action) == "Unsharp Mask");
    }
}

// Scripts may lack settings, or hold some that nobody knows.
void ActionResultsTest::missingSettingsReadAsNothing()
{
    for (const ProcessBase *process : registry.actions()) {
        const std::unique_ptr<QWidget> panel(process->createWidget());
        process->setupWidget(panel.get());
        // "active" and "unknown" are no settings of the panels. Setting them must do no harm, and
        // "active" must not come back when the panel is read.
        process->setParams(panel.get(), paramsFromText("active=false unknown=7"));
        QVERIFY2(!process->params(panel.get()).contains("active"), process->name());
        Bitmap bitmap(8, 8, ZOV_RGB, 0, Qt::gray);
        // The result is ignored because an action may refuse to work without settings. What counts
        // is that it gets through with an empty set and leaves a bitmap that still has a width.
        apply(process, bitmap, ProcessParams());
        process->commandLine(ProcessParams());
        QVERIFY2(bitmap.width() > 0, process->name());
    }
}

void ActionResultsTest::registryFindsActions()
{
    // Script names have underscores where the shown names have blanks or slashes. The cast only
    // gives both sides the same type for QCOMPARE.
    QCOMPARE(registry.findByScriptName("Oil_painting_2"), const_cast<ProcessBase *>(find("Oil painting 2")));
    QCOMPARE(registry.findByScriptName("Black_White_Points"), const_cast<ProcessBase *>(find("Black/White Points")));
    QVERIFY(std::is_sorted(registry.actions().begin(), registry.actions().end(), actionNameLess));
    QSet<QString> names;
    for (const ProcessBase *process : registry.actions())
        names.insert(scriptName(process).toLower());
    // The names are compared in lower case, so two actions that differ only in capitals would make
    // the set smaller than the list.
    QCOMPARE(names.size(), registry.actions().size());
}

void ActionResultsTest::galleriesFillWhileTheyAreOpen()
{
    QDir::setSearchPaths("THUMB", { QCoreApplication::applicationDirPath() + "/AddOn/Thumbs" });
    for (const char *action : { "Fantasy", "Retro" }) {
        // The first one goes while its thumbnails are being made.
        delete find(action)->createWidget();
        const std::unique_ptr<QWidget> panel(find(action)->createWidget());
        auto *list = panel->findChild<QListView *>();
        const QAbstractItemModel *model = list->model();
        // The spy has to be in place before the event loop runs again, or the first thumbnails
        // would arrive uncounted. QTRY_COMPARE keeps the loop running until there has been one
        // change for each row.
        QSignalSpy arrived(model, &QAbstractItemModel::dataChanged);
        QTRY_COMPARE(arrived.count(), model->rowCount());
        // Also those that only old scripts have.
        for (int effect : { 0, model->rowCount() - 1 }) {
            const ProcessParams params = settingsOf(find(action), QString("effect=%1").arg(effect));
            find(action)->setParams(panel.get(), params);
            QCOMPARE(find(action)->params(panel.get()).integer("effect"), effect);
        }
    }
}

void ActionResultsTest::colorTables()
{
    // The same colours in both arrangements: red and blue exchanged.
    QTemporaryDir folder;
    // Both images hold 64 levels for each of three channels, and 64 * 64 * 64 = 512 * 512 pixels.
    // rows puts the entries one after another; tiles has 8 x 8 squares, one for each blue level,
    // with red going right and green going down. Entry 4227, for red 3, green 2 and blue 1, is at
    // 131, 8 in the first and at 67, 2 in the second.
    QImage rows(512, 512, QImage::Format_RGB32), tiles(512, 512, QImage::Format_RGB32);
    for (int i = 0; i < 64 * 64 * 64; ++i) {
        const int red = i % 64, green = i / 64 % 64, blue = i / 4096;
        const auto value = [](int level) { return qRound(level * 255 / 63.0); };
        const QRgb color = qRgb(value(blue), value(green), value(red));
        rows.setPixel(i % 512, i / 512, color);
        tiles.setPixel(blue % 8 * 64 + red, blue / 8 * 64 + green, color);
    }
    QVERIFY(rows.save(folder.filePath("swap.png")) && tiles.save(folder.filePath("lookup_swap.png")));
    const ProcessBase *film = find("Film Simulation");
    for (const char *name : { "swap.png", "lookup_swap.png" }) {
        for (const QColor &color : { QColor(0, 128, 255), QColor(201, 7, 90), QColor(255, 255, 255) }) {
            Bitmap bitmap(4, 4, ZOV_RGBA, 0, color);
            QVERIFY(apply(film, bitmap, paramsFromText("intensity=100 clut=" + folder.filePath(name))));
            const QColor after = bitmap.toImage().pixelColor(0, 0);
            // Red is compared with the old blue and the reverse. A green of 128 lies between the
            // levels 31 and 32, which hold 125 and 130, so taking the nearest entry would be off
            // by 2; the limit of 1 requires values in between to be calculated.
            const int difference = std::max({ std::abs(after.red() - color.blue()),
                std::abs(after.green() - color.green()), std::abs(after.blue() - color.red()) });
            QVERIFY2(difference <= 1, qPrintable(after.name()));
        }
    }
    Bitmap bitmap(4, 4, ZOV_RGB, 0, Qt::gray);
    QVERIFY(!apply(film, bitmap, paramsFromText("intensity=100 clut=/missing.png")));
}

static QString iptcText(const Bitmap &bitmap, int dataset)
{
    return iptcDatasetText(bitmap.metadata(), dataset);
}

// The caption is full of characters with a meaning elsewhere, such as braces, parentheses and a
// backslash, so that a test notices when a text from the file is expanded or changed on its way.
// The fields go into both IPTC and XMP.
static Bitmap captionedPicture()
{
    Bitmap bitmap(8, 8, ZOV_RGB, 0, Qt::gray);
    IptcRecord record;
    record.utf8 = 1;
    setIptcRecordDataset(&record, 120, "Paris ((x)) {Filename} \\ #", 0);
    setIptcRecordDataset(&record, 105, "Old", 0);
    setIptcRecordDataset(&record, 7, "Draft", 0); // which XMP doesn't know
    setIptcRecordDataset(&record, IptcKeywords, "city;river", 0);
    writeIptcMetadata(&bitmap.zovBitmap()->metadata, &record, IptcAndXmp, true);
    return bitmap;
}

void ActionResultsTest::iptcFields_data()
{
    QTest::addColumn<QString>("settings");
    QTest::addColumn<int>("dataset");
    QTest::addColumn<QString>("after");
    const auto row = [](const char *settings, int dataset, const char *after) {
        QTest::addRow("%s: %d", settings, dataset) << QString(settings) << dataset << QString(after);
    };
    row("id_105=Trip", 105, "Trip");
    row("id_105=Trip", 120, "Paris ((x)) {Filename} \\ #");
    row("id_105=from_{Filename}", 105, "from_cat");
    // What a placeholder brings in isn't expanded again, so the {Filename} within the caption
    // stays as it is.
    row("id_105={IPTC:Caption}", 105, "Paris ((x)) {Filename} \\ #");
    // New keywords are added after the old ones; the empty entry between the semicolons is
    // skipped, and "city", which is there already, isn't repeated.
    row("id_25=boat;;bridge;city", IptcKeywords, "city;river;boat;bridge");
    row("id_25=boat keepKeywords=false", IptcKeywords, "boat");
    row("id_25=boat replace=true keepKeywords=false", 105, "");
    // replace=true starts with an empty record, so there are no old keywords to keep, even though
    // nothing asked for their removal.
    row("id_25=boat replace=true", IptcKeywords, "boat");
    row("id_105=Trip replace=true mode=1", IptcKeywords, "");
    row("id_105=Trip replace=true mode=3", 7, "");
    // The caption is read before the old record is dropped. In the reverse order the placeholder
    // would find nothing.
    row("id_105={IPTC:Caption} replace=true", 105, "Paris ((x)) {Filename} \\ #");
    row("id_105=Trip mode=1", 105, "Trip");
    // mode=2 writes to XMP alone, so the old headline stays in IPTC.
    row("id_105=Trip mode=2", 105, "Old");
    row("id_105=Trip mode=3", 105, "Trip");
}

void ActionResultsTest::iptcFields()
{
    QFETCH(QString, settings);
    QFETCH(int, dataset);
    QFETCH(QString, after);
    Bitmap bitmap = captionedPicture();
    QVERIFY(apply(find("IPTC-IIM/XMP"), bitmap, settingsOf(find("IPTC-IIM/XMP"), settings)));
    QCOMPARE(iptcText(bitmap, dataset), after);
    // The three modes that rows name all write XMP, and rows without a mode leave it alone. The
    // headline there was "Old" before, so "Trip" can only come from the action.
    const bool headlineInXmp = settings.contains("Trip") && settings.contains("mode=");
    QCOMPARE(XmpMetadata(bitmap.metadata()).values("photoshop.Headline").contains("Trip"), headlineInXmp);
}

void ActionResultsTest::xmpFields()
{
    const ProcessBase *process = find("XMP");
    Bitmap bitmap = captionedPicture();
    // A single underscore in a setting's name stands for the dot after the prefix, and a double
    // one for the step into a structure, as in the contact address below.
    QVERIFY(apply(process, bitmap, settingsOf(process, "xmp_Rating=4 dc_title=About_{Filename}")));
    QCOMPARE(XmpMetadata(bitmap.metadata()).values("dc.title"), QStringList("About_cat"));
    // A step that tells no rating keeps that of the file, and all else.
    QVERIFY(apply(process, bitmap,
        settingsOf(process, "Iptc4xmpCore_CreatorContactInfo__Iptc4xmpCore_CiAdrCity=Rome active=false")));
    const XmpMetadata xmp(bitmap.metadata());
    QCOMPARE(xmp.values("xmp.Rating"), QStringList("4"));
    QCOMPARE(xmp.values("dc.title"), QStringList("About_cat"));
    QCOMPARE(xmp.values("Iptc4xmpCore.CreatorContactInfo/Iptc4xmpCore.CiAdrCity"), QStringList("Rome"));
    // The XMP action leaves the IPTC record alone.
    QCOMPARE(iptcText(bitmap, 105), QString("Old"));
}

void ActionResultsTest::cleanedMetadata()
{
    const ProcessBase *process = find("Clean metadata");
    Bitmap bitmap = captionedPicture();
    // strdup() gives the picture an allocated copy of its own, which a string literal would not
    // be.
    bitmap.zovBitmap()->comment = strdup("A comment");
    // Each flag is one bit. 16 removes the IPTC record and nothing else that is checked here; 5 is
    // 4 + 1 and takes XMP and the comment together.
    QVERIFY(apply(process, bitmap, paramsFromText("flags=16")));
    QVERIFY(iptcText(bitmap, 105).isEmpty());
    QVERIFY(zovHasMetadataBlock(bitmap.metadata(), ZOV_BLOCK_XMP));
    QCOMPARE(bitmap.comment(), "A comment");
    QVERIFY(apply(process, bitmap, paramsFromText("flags=5")));
    QVERIFY(!zovHasMetadataBlock(bitmap.metadata(), ZOV_BLOCK_XMP) && !bitmap.comment());
    // The command line numbers one flag differently: 63 is 31 + 32 and 95 is 31 + 64, so the bit
    // for 32 moves to 64 and the lower five stay.
    QCOMPARE(process->commandLine(paramsFromText("flags=63")), QByteArray("-clean 95"));
    QCOMPARE(process->cleanedMetadata(paramsFromText("flags=8")), int(ZOV_CLEAN_THUMBNAIL));
}

TEST_CLASS(ActionResultsTest)
#include "actionresults_test.moc"
