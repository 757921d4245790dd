// Every batch action with a sensible setting, given as a script would: as text.
#include "image/bitmap.h"
#include "image/zovfrontend.h"
#include "tests/support/testing.h"
#include "tools/actions/actionregistry.h"
#include "tools/actions/dlgconvertpanel.h"

#include <QPainter>

// What differs from the defaults of the panel. Actions that are not listed do something by default.
static const QHash<QString, QString> settings = {
    { "Adjust", "brightness=30 contrast=20 gamma=1.15" },
    { "Align histogram", "black=1 white=1 align=70" },
    { "Aspect Pad", "ratio=1 color=#3366cc" },
    { "Automatic crop", "method=0 position=1 tolerance=40 direction=5" },
    { "Automatic deskew", "smooth=true" },
    { "Band", "value=60" },
    { "Black/White Points", "black=40 white=200" },
    { "Bloom", "blur=12 opacity=80" },
    { "Blur", "value=90" },
    { "Canvas resize", "unit=1 width2=130 height2=120 position=4 color=#ff8800" },
    { "Change color depth", "method=1 ncompo=16 dither=5" },
    { "Color balance", "red=60 blue=-60" },
    { "Conbright", "value=40" },
    { "Crop", "method=0 value_1=20 value_2=10 value_3=60 value_4=50" },
    { "Crystallize", "method=2 scale=8 edge=0.25" },
    { "Curves", "count=3 curve_0=0,0,0.5,0.7,1,1, curve_1=0,0,1,1, curve_2=0,0.2,1,0.8," },
    { "Exposure", "value=40" },
    { "Extract channel", "channel=1" },
    { "Gammasat", "value=2.3" },
    { "Gaussian blur", "size=7" },
    { "Average", "size=9" },
    { "HLS", "hue=30 saturation=20" },
    { "Halftone", "value=0.15" },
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
    { "Replace color", "src_color=#ffffff dst_color=#ff0000 tolerance=120" },
    { "Resize", "mode=1 width=60 height=0" },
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
    { "Waves", "value1=40 value2=0 value3=20" },
    { "White Balance", "limit=0.02" },
    { "Zealous crop", "method=0 tolerance=5" },
};

static ProcessParams fromText(const QString &text)
{
    ProcessParams params;
    for (const QString &setting : text.split(' ', Qt::SkipEmptyParts))
        params[setting.section('=', 0, 0)] = setting.section('=', 1);
    return params;
}

static ProcessParams asTexts(ProcessParams params)
{
    for (ProcessParam &param : params.params)
        param.value = param.value.toString();
    return params;
}

static QString toText(const ProcessParams &params)
{
    QStringList settings;
    for (const ProcessParam &param : params.params)
        settings << param.name + '=' + param.value.toString();
    return settings.join('\n');
}

static ProcessParams settingsOf(const ProcessBase *process)
{
    const std::unique_ptr<QWidget> panel(process->createWidget());
    process->setupWidget(panel.get());
    ProcessParams params = process->params(panel.get());
    for (const ProcessParam &param : fromText(settings.value(process->name())).params)
        params[param.name] = param.value;
    return asTexts(params);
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
    painter.drawLine(10, 76, 110, 70);
    return image;
}

class EveryActionTest : public QObject {
    Q_OBJECT

private slots:
    void panelKeepsWhatAScriptSays_data() { addActions(); }
    void panelKeepsWhatAScriptSays()
    {
        QFETCH(ProcessBase *, process);
        const std::unique_ptr<QWidget> panel(process->createWidget());
        process->setupWidget(panel.get());
        auto *options = qobject_cast<DlgConvertPanel *>(panel.get());
        QVERIFY(options);
        QSignalSpy changes(options, &DlgConvertPanel::settingsChanged);

        const QString defaults = toText(options->params());
        options->setParams(asTexts(options->params()));
        QCOMPARE(toText(options->params()), defaults);
        changes.clear();

        const ProcessParams script = settingsOf(process);
        options->setParams(script);
        QCOMPARE(toText(options->params()), toText(script));
        QCOMPARE(!changes.isEmpty(), toText(script) != defaults);
    }

    void pictureChanges_data() { addActions(); }
    void pictureChanges()
    {
        QFETCH(ProcessBase *, process);
        const QString sheets = qEnvironmentVariable("VISTORIA_CONTACT_SHEETS");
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
        const QImage start = bitmap.toImage().copy();

        QVERIFY(process->apply("/photos/cat.jpg", bitmap.zovBitmap(), params, ConvertTarget()));
        if (process->changesSize())
            QCOMPARE(bitmap.size(), QSize(predicted.width, predicted.height));
        const QImage after = bitmap.toImage();
        // These two leave a straight and neutral picture alone.
        const QStringList mayDoNothing = { "Automatic deskew", "White Balance" };
        if (!mayDoNothing.contains(process->name()))
            QVERIFY(after.convertToFormat(QImage::Format_ARGB32) != start.convertToFormat(QImage::Format_ARGB32));
        if (!sheets.isEmpty())
            after.save(sheets + '/' + scriptName(process) + ".png");
    }

private:
    void addActions()
    {
        QTest::addColumn<ProcessBase *>("process");
        for (ProcessBase *process : registry.actions())
            QTest::newRow(process->name()) << process;
    }

    ActionRegistry registry;
};

TEST_CLASS(EveryActionTest)
#include "everyaction_test.moc"
