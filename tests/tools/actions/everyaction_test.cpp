// Every batch action with a sensible setting, given as a script would: as text. With a "photo.png" in the folder
// VISTORIA_CONTACT_SHEETS, each action leaves its panel and that photo's result there.
#include "image/bitmap.h"
#include "image/zovfrontend.h"
#include "libzov/ops/zovops.h"
#include "tests/support/imagelibrary.h"
#include "tests/support/testing.h"
#include "tests/tools/actions/actionsettings.h"
#include "tools/actions/actionregistry.h"
#include "tools/actions/dlgconvertpanel.h"
#include "tools/actions/firstvalues.h"
#include "tools/convert/scripts/scriptxml.h"

#include <QBuffer>
#include <QPainter>

using namespace testing;

// What differs from the defaults of the panel. Actions that are not listed do something by default.
static const QHash<QString, QString> settings = {
    { "Add mask", "filename=%masks/oval.png color=#2244aa" },
    { "Adjust", "brightness=30 contrast=20 gamma=1.15" },
    { "Align histogram", "black=1 white=1 align=70" },
    { "Aspect Pad", "ratio=1 color=#3366cc" },
    { "Automatic crop", "method=0 position=1 tolerance=40 direction=5" },
    { "Automatic deskew", "smooth=true" },
    { "Band", "value=60" },
    { "Black/White Points", "black=40 white=200" },
    { "Bloom", "blur=12 opacity=80" },
    { "Blur", "value=90" },
    { "Blurred frame", "blur=40" },
    { "Canvas resize", "unit=1 width2=130 height2=120 position=4 color=#ff8800" },
    { "Change color depth", "method=1 ncompo=16 dither=5" },
    { "Clean metadata", "flags=17" },
    { "Color balance", "red=60 blue=-60" },
    { "Conbright", "value=40" },
    { "Crop", "method=0 value_1=20 value_2=10 value_3=60 value_4=50" },
    { "Crystallize", "method=2 scale=8 edge=0.25" },
    { "Curves", "count=3 curve_0=0,0,0.5,0.7,1,1, curve_1=0,0,1,1, curve_2=0,0.2,1,0.8," },
    { "Exposure", "value=40" },
    { "Extract channel", "channel=1" },
    { "Fantasy", "effect=9" },
    { "Film Simulation", "clut=%clut/Slide.png intensity=80" },
    { "Gammasat", "value=2.3" },
    { "Gaussian blur", "size=7" },
    { "Average", "size=9" },
    { "HLS", "hue=30 saturation=20" },
    { "Halftone", "value=0.15" },
    { "ICC convert", "output_profile=*srgb rendering=1" },
    { "IPTC-IIM/XMP", "id_120={Filename} id_25=pond;forest" },
    { "Inner Frame", "width=3 offset=6" },
    { "Lens", "value=90" },
    { "Levels", "in_low=30,0,0,0, in_high=220,255,200,255, gamma=1.2,1,1,0.8, mode=0" },
    { "Mono Mixer", "red=40 green=50 blue=10 color=#ffcc88 saturation=20" },
    { "Mosaic", "value=6" },
    { "Normalize Ex", "black=2 white=2 expansion=50" },
    { "Offset", "horz=20 vert=10 method=0 color=#ff00ff" },
    { "Oil painting", "value=4" },
    { "Oil painting 2", "value=4" },
    { "Photo Spread", "count=3 angle=20.5" },
    { "Pointillize", "value=4" },
    { "Posterize", "count=4" },
    { "QR Code", "text={Filename} position=2 marginX=-4 marginY=4 scale=2 border=6" },
    { "Replace color", "src_color=#ffffff dst_color=#ff0000 tolerance=120" },
    { "Resize", "mode=1 width=60 height=0" },
    { "Retro", "effect=3 power=0.8" },
    { "Rotate", "angle=12.5 smooth=true crop=true" },
    { "Saturation", "red=-100 green=100" },
    { "Sepia", "value=80" },
    { "Set DPI", "x=150 y=150 keep=true" },
    { "Shadow-Highlight", "shadow=-60 highlight=-30" },
    { "Sharpen", "value=80" },
    { "Soften", "value=80" },
    { "Enhance edges", "value=60" },
    { "Solarize", "value=120" },
    { "Spread", "value=6" },
    { "Swirl", "value=90" },
    { "Symmetry", "method=3 sides=6 angle=20" },
    { "Temperature", "value=50" },
    { "Text", "text={Filename} position=8 fontUnit=1 fontSize=20.5 useFill=true fillColor=#203040 fillOpacity=60" },
    { "Tile", "value=10" },
    { "Transparent color", "color=#ffffff tolerance=90" },
    { "Add noise", "type=1 value=20" },
    { "Unsharp Mask", "radius=4 amount=1.15" },
    { "Watermark", "filename=%masks/circle.png size=3 perc=30 perc_mode=1 position=8 opacity=60" },
    { "Waves", "value1=40 value2=0 value3=20" },
    { "XMP", "dc_title={Filename} xmp_Rating=3" },
    { "White Balance", "limit=0.02" },
    { "Zealous crop", "method=0 tolerance=5" },
};

// One line per setting, sorted, so that two sets compare equal whatever their order and whether a
// value is held as a number or as text.
static QString toText(const ProcessParams &params)
{
    QStringList settings;
    for (const ProcessParam &param : params.params)
        settings << param.name + '=' + param.value.toString();
    settings.sort();
    return settings.join('\n');
}

// All that an action can change.
static QByteArray contentOf(const Bitmap &bitmap)
{
    // One format for every depth, so that colours are compared and not the way they are stored.
    // With four bytes a pixel the rows have no padding, whose bytes could differ at random.
    const QImage image = bitmap.toImage().convertToFormat(QImage::Format_ARGB32);
    QByteArray content(reinterpret_cast<const char *>(image.constBits()), int(image.sizeInBytes()));
    content += bitmap.comment();
    for (const ZOV_METADATA_BLOCK *block = bitmap.metadata(); block; block = block->next)
        content += QByteArray(reinterpret_cast<const char *>(block->data), block->size);
    // The width in front tells apart pictures with as many pixels in another shape, such as 120 x
    // 90 and 90 x 120.
    return QByteArray::number(image.width()) + content;
}

static ProcessParams settingsOf(const ProcessBase *process)
{
    // An action without an entry gets an empty text and so the plain defaults of its panel. The
    // text is a copy, since replace works in place and the table has to stay as it is.
    QString text = settings.value(process->name());
    const QString addOns = QCoreApplication::applicationDirPath() + "/AddOn";
    return settingsOf(process, text.replace("%masks", addOns + "/Masks").replace("%clut", addOns + "/clut"));
}

// A bright frame, soft tones, strong colours and a slanted line.
static QImage drawnPhoto()
{
    QImage image(120, 90, QImage::Format_RGB32);
    image.fill(QColor(225, 225, 215));
    QPainter painter(&image);
    QLinearGradient sky(0, 0, 0, 90);
    sky.setColorAt(0, QColor(90, 140, 220));
    sky.setColorAt(1, QColor(200, 170, 120));
    painter.fillRect(6, 6, 108, 78, sky);
    painter.fillRect(20, 40, 30, 30, QColor(190, 40, 30));
    painter.fillRect(70, 30, 24, 40, QColor(30, 120, 50));
    painter.setPen(QPen(QColor(40, 30, 30), 2));
    // Rises 6 pixels over a width of 100, a slant of about 3.4 degrees.
    painter.drawLine(10, 76, 110, 70);
    return image;
}

// Between single channels, in pictures of one size with four of them.
static double meanDifference(const QImage &one, const QImage &other)
{
    // Counts the bytes of the first picture, so the other one must be as large; the caller
    // compares the sizes first. Two pictures without pixels would give 0 / 0, which is not a
    // number.
    qint64 sum = 0;
    for (qint64 i = 0; i < one.sizeInBytes(); ++i)
        sum += std::abs(one.constBits()[i] - other.constBits()[i]);
    return double(sum) / one.sizeInBytes();
}

// Runs each test once for every action of the registry: the slot with the _data suffix fills a
// table with one row per action, and QFETCH picks the action of the current row. The rows hold
// plain pointers taken from the registry, a member that lives as long as the test object.
class EveryActionTest : public QObject {
    Q_OBJECT

private slots:
    void initTestCase()
    {
        startImageLibrary();
        QDir::setSearchPaths("THUMB", { QCoreApplication::applicationDirPath() + "/AddOn/Thumbs" });
    }

    void panelKeepsWhatAScriptSays_data() { addActions(); }
    // Takes settings three ways: the defaults through a stored script and back, the script's texts
    // through the panel, and what the panel then holds through storage into a second panel. Each
    // time the text form must stay the same.
    void panelKeepsWhatAScriptSays()
    {
        QFETCH(ProcessBase *, process);
        const std::unique_ptr<QWidget> panel(process->createWidget());
        process->setupWidget(panel.get());
        auto *options = qobject_cast<DlgConvertPanel *>(panel.get());
        QVERIFY(options);
        QSignalSpy changes(options, &DlgConvertPanel::settingsChanged);

        const QString defaults = toText(options->params());
        options->setParams(storedAndRead(process, options->params()));
        QCOMPARE(toText(options->params()), defaults);
        // Setting the defaults may have sent signals; from here on only those caused by the script
        // count.
        changes.clear();

        const ProcessParams script = settingsOf(process);
        options->setParams(script);
        QCOMPARE(toText(options->params()), toText(script));
        // A signal is due exactly when the script differs from the defaults, so an action without
        // an entry in the table must stay quiet.
        QCOMPARE(!changes.isEmpty(), toText(script) != defaults);
        const std::unique_ptr<QWidget> other(process->createWidget());
        process->setupWidget(other.get());
        process->setParams(other.get(), storedAndRead(process, options->params()));
        QCOMPARE(toText(process->params(other.get())), toText(script));
        if (!sheets.isEmpty()) {
            QDir().mkpath(sheets + "/panel");
            panel->resize(360, panel->sizeHint().height());
            QTest::qWait(200); // thumbnails
            panel->grab().save(sheets + "/panel/" + scriptName(process) + ".png");
        }
    }

    void pictureChanges_data() { addActions(); }
    // Applies the action to an RGB picture and demands a change in pixels, width, comment or
    // metadata, but for the two actions excused below. Where an action changes the size, the size
    // foretold by updateSize must be the one that apply produces.
    void pictureChanges()
    {
        QFETCH(ProcessBase *, process);
        const QImage before = sheets.isEmpty() ? drawnPhoto() : QImage(sheets + "/photo.png");
        Bitmap bitmap = Bitmap::fromImage(before).toRgb();
        const ProcessParams params = settingsOf(process);

        ZOV_FILEINFO predicted = {};
        predicted.width = bitmap.width();
        predicted.height = bitmap.height();
        process->updateSize(&predicted, params);
        const bool needsAlpha = QByteArray(process->name()) == "Remove alpha channel"
            || QByteArray(process->name()) == "Clear transparent pixels";
        if (needsAlpha)
            QCOMPARE(zovAddAlpha(bitmap.zovBitmap(), nullptr, 0), 0);
        // Has to come before the start content is taken: a comment that is lost or altered then
        // counts as a change, but adding it here does not.
        bitmap.zovBitmap()->comment = strdup("A comment");
        const QByteArray start = contentOf(bitmap);

        QVERIFY(process->apply("/photos/cat.jpg", bitmap.zovBitmap(), params, ConvertTarget()));
        if (process->changesSize())
            QCOMPARE(bitmap.size(), QSize(predicted.width, predicted.height));
        // These two leave a straight and neutral picture alone.
        const QStringList mayDoNothing = { "Automatic deskew", "White Balance" };
        if (!mayDoNothing.contains(process->name()))
            QVERIFY(contentOf(bitmap) != start);
        if (!sheets.isEmpty())
            bitmap.toImage().save(sheets + '/' + scriptName(process) + ".png");
    }

    // Who adds a step or an effect sees at once what it is for.
    void firstResultIsAPicture_data() { addActions(); }
    // Uses the values that showFirstValues puts into the panel, not those of the table, and asks
    // only that the result has contrast and a usual shape.
    void firstResultIsAPicture()
    {
        QFETCH(ProcessBase *, process);
        if (QByteArray(process->name()) == "Watermark")
            return; // nobody can guess whose
        const std::unique_ptr<QWidget> panel(process->createWidget());
        process->setupWidget(panel.get());
        showFirstValues(process, panel.get());
        Bitmap bitmap = Bitmap::fromImage(drawnPhoto()).toRgb();
        QVERIFY(process->apply("/photos/cat.jpg", bitmap.zovBitmap(), process->params(panel.get()), ConvertTarget()));
        const QImage result = bitmap.toImage();
        int darkest = 255, brightest = 0;
        for (int y = 0; y < result.height(); ++y) {
            for (int x = 0; x < result.width(); ++x) {
                const int level = qGray(result.pixel(x, y));
                darkest = qMin(darkest, level);
                brightest = qMax(brightest, level);
            }
        }
        // The drawn photo has light and dark parts, so a span of 60 grey levels or less means that
        // the action has washed the picture out or covered it.
        QVERIFY(brightest - darkest > 60);
        // Some steps scale to a size of their own, but none makes a strip of it.
        QVERIFY(qMax(result.width(), result.height()) <= 2 * qMin(result.width(), result.height()));
    }

    // A scan, a logo or a cut-out gets what a photo gets.
    void everyKindGetsTheSame_data() { addActions(); }
    // Applies an action to a picture of low depth and to the same picture made RGBA, and demands
    // nearly equal results. An action may refuse a picture, but then it has to refuse both: a null
    // image has size 0 x 0 and fails the comparison with a real one.
    void everyKindGetsTheSame()
    {
        QFETCH(ProcessBase *, process);
        // Chance decides the result of these, so two runs can't be compared.
        const QStringList random
            = { "Add noise", "Crystallize", "Photo Spread", "Pointillize", "Shear", "Slice", "Spread", "Tile" };
        if (random.contains(process->name()) || QByteArray(process->name()) == "Change color depth")
            return;
        const ProcessParams params = settingsOf(process);
        const auto applied = [&](Bitmap picture) {
            const bool done = process->apply("/photos/cat.jpg", picture.zovBitmap(), params, ConvertTarget());
            // With colours multiplied by alpha, all clear pixels are equal, whatever colour lies
            // beneath them.
            return done ? picture.toImage().convertToFormat(QImage::Format_ARGB32_Premultiplied) : QImage();
        };
        for (const int mode : { ZOV_TO_BINARY, ZOV_TO_16_GREYS, ZOV_TO_256_GREYS, ZOV_TO_16_COLORS }) {
            Bitmap picture = Bitmap::fromImage(drawnPhoto());
            QCOMPARE(zovChangeColorDepth(picture.zovBitmap(), nullptr, mode), 0);
            // Makes the colour index in the first byte of the pixels transparent. This comes
            // before the RGBA copy is made, so that the copy has the same clear parts.
            if (mode == ZOV_TO_16_COLORS)
                picture.zovBitmap()->transparentIndex = picture.zovBitmap()->data[0];
            Bitmap photo = picture;
            photo.convertToRgba();
            QImage result = applied(picture), expected = applied(photo);
            // What a picture without alpha can't show as clear is black.
            for (QImage *image : { &result, &expected }) {
                if (mode != ZOV_TO_16_COLORS)
                    *image = image->convertToFormat(QImage::Format_RGB32);
            }
            QCOMPARE(result.size(), expected.size());
            // The mean may be off by less than one level, which leaves room for rounding. Null is
            // asked first, because the mean of no bytes is not a number and would fail.
            QVERIFY2(result.isNull() || meanDifference(result, expected) < 1, qPrintable(QString::number(mode)));
        }
    }

private:
    // Writes the settings as a script into memory and reads them back. If reading yields no
    // action, value(0) gives an empty one, and the caller's comparison shows the loss.
    ProcessParams storedAndRead(const ProcessBase *process, const ProcessParams &params)
    {
        QBuffer file;
        Script script;
        writeScript(&file, "Test", { { process->name(), params } }, {});
        // The buffer keeps its bytes when closed, and reading starts at the first of them once it
        // is opened again.
        file.close();
        readScriptDevice(&file, registry, &script);
        return script.actions.value(0).params;
    }

    // Rows are named after the action, so a single one can be run from the command line, as with
    // pictureChanges:Sepia.
    void addActions()
    {
        QTest::addColumn<ProcessBase *>("process");
        for (ProcessBase *process : registry.actions())
            QTest::newRow(process->name()) << process;
    }

    // Empty unless the variable is set; the tests then save no pictures and use the drawn photo.
    const QString sheets = qEnvironmentVariable("VISTORIA_CONTACT_SHEETS");
    ActionRegistry registry;
};

TEST_CLASS(EveryActionTest)
#include "everyaction_test.moc"
