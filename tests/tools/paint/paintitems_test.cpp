// What the paint editor draws: where it can be grabbed, how it is reshaped, and how presets keep its settings.
#include "core/appsettings.h"
#include "tests/support/imagelibrary.h"
#include "tests/support/testing.h"
#include "tools/paint/paintcallout.h"
#include "tools/paint/paintimage.h"
#include "tools/paint/paintpresets.h"
#include "tools/paint/paintshapes.h"
#include "tools/paint/painttext.h"

#include <QGuiApplication>
#include <QPainter>
#include <QWindow>

using namespace testing;

// Builds paint items in memory and checks them in three ways: by asking them directly, by drawing
// them, and by writing them to the presets file and reading them back. For the drawing checks,
// painted() renders an item on a white image and paintedArea() reduces that image to the rectangle
// of changed pixels, which is compared with the expected geometry. Items are local to each test,
// while the presets file in the user data folder is shared, so tests that use it write their own
// content first.
static QImage painted(const PaintItem &item, const QSize &size = QSize(200, 200))
{
    // This format has no transparency, so pixel() reports alpha 0xFF and untouched white reads
    // exactly 0xFFFFFFFF, the value paintedArea() compares with.
    QImage image(size, QImage::Format_RGB32);
    image.fill(Qt::white);
    QPainter painter(&image);
    item.paint(&painter);
    return image;
}

// Where it differs from white.
static QRect paintedArea(const QImage &image)
{
    // Starts empty, and uniting an empty rectangle with a pixel gives just that pixel. An image
    // left wholly white therefore returns an empty rectangle. Faint antialiased edge pixels count
    // as painted, and whatever falls outside the image is not seen.
    QRect area;
    for (int y = 0; y < image.height(); ++y) {
        for (int x = 0; x < image.width(); ++x) {
            if (image.pixel(x, y) != 0xFFFFFFFF)
                area |= QRect(x, y, 1, 1);
        }
    }
    return area;
}

// Qt Test runs the private slots as tests in the order they are declared, so helpers such as
// presetsFile() belong outside that section. Q_OBJECT in a source file also needs the .moc include
// at the end.
class PaintItemsTest : public QObject {
    Q_OBJECT

    static QString presetsFile() { return AppSettings::instance()->userDataFolder() + "paint_presets.xml"; }

private slots:
    // Runs once before the tests, so the folder exists by the time the preset tests write into it.
    // mkpath() also succeeds when the folder is already there.
    void initTestCase()
    {
        startImageLibrary();
        QDir().mkpath(AppSettings::instance()->userDataFolder());
    }

    void itemsAnswerForTheirPlainBases()
    {
        const PaintRectangle rectangle;
        const PaintLine line;
        const PaintCallout callout;
        const PaintPencil pencil;
        // inherits() looks the base up by its name as text, so renaming a base class would compile
        // and only fail here. The false rows matter as much: they show which settings an item does
        // not offer.
        const std::tuple<const PaintItem *, const char *, bool> cases[]
            = { { &rectangle, "PaintColorObject", true }, { &rectangle, "PaintFillObject", true },
                  { &rectangle, "PaintLineStyleObject", true }, { &rectangle, "PaintLineModeObject", false },
                  { &line, "PaintLineModeObject", true }, { &line, "PaintFillObject", true },
                  { &callout, "PaintFillObject", true }, { &callout, "PaintLineStyleObject", false },
                  { &pencil, "PaintColorObject", true }, { &pencil, "PaintFillObject", false } };
        for (const auto &[item, name, expected] : cases)
            QVERIFY2(item->inherits(name) == expected, name);
    }

    void itemsAreHitOnTheirBorder()
    {
        PaintRectangle rectangle;
        rectangle.rect = QRect(10, 10, 50, 30);
        rectangle.thickness = 5;
        PaintEllipse ellipse;
        ellipse.rect = QRect(0, 0, 101, 51);
        PaintLine line;
        line.p2 = QPoint(100, 0);
        PaintPencil stroke;
        stroke.beginStroke({ 10, 10 });
        stroke.addStrokePoint({ 60, 10 });
        stroke.endStroke({ 60, 10 });
        // The points lie in pairs around the limit. With thickness 5 the rectangle's left border
        // at x = 10 is still hit at 8 but not at 7. The ellipse is hit at its centre and slightly
        // past its right edge at x = 100, yet not at 0,0, the corner of its rectangle.
        const std::tuple<const PaintItem *, QPoint, bool> cases[]
            = { { &rectangle, { 8, 10 }, true }, { &rectangle, { 7, 10 }, false }, { &ellipse, { 50, 25 }, true },
                  { &ellipse, { 102, 25 }, true }, { &ellipse, { 104, 25 }, false }, { &ellipse, { 0, 0 }, false },
                  { &line, { 50, 4 }, true }, { &line, { 50, 5 }, false }, { &line, { 106, 0 }, false },
                  { &stroke, { 30, 10 }, true }, { &stroke, { 30, 13 }, false } };
        for (const auto &[item, point, expected] : cases)
            QVERIFY2(item->hitTest(point) == expected,
                qPrintable(QString("%1 %2,%3").arg(item->metaObject()->className()).arg(point.x()).arg(point.y())));
    }

    void shiftKeepsTheShapeWhileDragging()
    {
        QWindow window;
        PaintRectangle rectangle;
        rectangle.rect = QRect(10, 10, 5, 5);
        PaintLine line;
        // The rectangle starts at 10,10. Dragged freely to 50,40 it ends at 49,39, one less
        // because QRect's bottom right is the last pixel inside. With Shift it becomes a square
        // ending at 50,50. The line goes flat to 50,0 with Shift, but Ctrl added to Shift lets it
        // follow the mouse again.
        const std::tuple<Qt::KeyboardModifiers, QPoint, QPoint> cases[]
            = { { Qt::NoModifier, { 49, 39 }, { 50, 40 } }, { Qt::ShiftModifier, { 50, 50 }, { 50, 0 } },
                  { Qt::ShiftModifier | Qt::ControlModifier, { 50, 50 }, { 50, 40 } } };
        for (const auto &[modifiers, corner, end] : cases) {
            // dragHandle() takes no modifiers, so they are set through a key event sent to a
            // window. The comparison below makes sure they arrived before any drag is judged.
            QTest::keyPress(&window, Qt::Key_F35, modifiers);
            QCOMPARE(QGuiApplication::keyboardModifiers(), modifiers);
            rectangle.dragHandle({ 50, 40 }, PaintItem::BottomRight);
            QCOMPARE(rectangle.rect.bottomRight(), corner);
            line.dragHandle({ 50, 40 }, PaintLine::EndPoint);
            QCOMPARE(line.p2, end);
            // Released without modifiers, so that Shift or Ctrl does not stay held for the next
            // case.
            QTest::keyRelease(&window, Qt::Key_F35);
        }
    }

    void calloutsTakeTheUsersColours()
    {
        const QString folder = QCoreApplication::applicationDirPath() + "/AddOn/Callout";
        const QStringList files = QDir(folder).entryList(QDir::Files, QDir::Name);
        // Without this, a missing or empty folder would let the loop below pass without testing a
        // single callout.
        QVERIFY(files.size() >= 8);
        for (const QString &file : files) {
            PaintCallout callout;
            callout.loadSvg(folder + '/' + file);
            callout.rect = QRect(20, 20, 160, 160);
            callout.color = Qt::blue;
            callout.fillColor = Qt::red;
            callout.opacity = 255;
            callout.thickness = 10;
            // The colour expected at 100,80, a point inside the shape: red where the fill is
            // drawn, white where only the contour is.
            const std::tuple<int, QRgb> cases[] = { { PaintFillObject::FillAndContour, 0xFFFF0000 },
                { PaintFillObject::FillOnly, 0xFFFF0000 }, { PaintFillObject::ContourOnly, 0xFFFFFFFF } };
            for (const auto &[mode, inside] : cases) {
                callout.fillMode = mode;
                const QImage image = painted(callout);
                QCOMPARE(image.pixel(100, 80), inside);
                // The callout's rectangle covers 20 to 179 and this one 18 to 181, so a contour 10
                // thick may stick out by 2 pixels at most. The next check rules out a drawing that
                // is much too small.
                QVERIFY(QRect(18, 18, 164, 164).contains(paintedArea(image)));
                QVERIFY2(paintedArea(image).width() > 140 && paintedArea(image).height() > 140, qPrintable(file));
            }
        }
    }

    void textGrowsAroundItsCentre()
    {
        PaintText text;
        text.startCreate({ 100, 100 });
        QVERIFY(text.rect.width() > 20); // the invitation to type
        for (const char *words : { "A", "A much longer text", "", "Two\nlines" }) {
            // Taken anew before each change, so the 2 pixels allow for rounding in one step and do
            // not have to cover the sum of all four.
            const QPoint center = text.rect.center();
            text.setText(words);
            QVERIFY((text.rect.center() - center).manhattanLength() <= 2);
        }
    }

    void effectsStayBesideTheText()
    {
        PaintText text;
        text.startCreate({ 60, 60 });
        text.setText("Text");
        text.setAlignment(Qt::AlignLeft);
        const QRect plain = paintedArea(painted(text));
        QVERIFY(text.boundingRect().contains(plain));

        PaintTextEffects effects;
        effects.useShadow = true;
        effects.shadowOffsetX = 30;
        effects.shadowOffsetY = 20;
        effects.shadowBlur = 0;
        text.setEffects(effects);
        // With no blur the shadow is an exact copy of the text, so the painted area must be the
        // text's own rectangle united with the same one moved by 30,20.
        QCOMPARE(paintedArea(painted(text)), plain | plain.translated(30, 20));

        // The shadow has to go first, since its offset would reach far beyond the 5 pixels allowed
        // below.
        effects.useShadow = false;
        effects.useOutline = true;
        effects.outlineSize = 4;
        effects.outlineColor = Qt::red;
        text.setEffects(effects);
        const QRect outlined = paintedArea(painted(text));
        // An outline of size 4 must show at least 1 pixel beyond the text on every side and at
        // most 5, which leaves room for antialiasing.
        QVERIFY(outlined.contains(plain.adjusted(-1, -1, 1, 1)) && plain.adjusted(-5, -5, 5, 5).contains(outlined));
    }

    void insertedPicturesKeepTheirShape()
    {
        QTemporaryDir folder;
        QImage stripe(400, 100, QImage::Format_RGB32);
        stripe.fill(Qt::red);
        QVERIFY(stripe.save(folder.filePath("stripe.png")));
        PaintImage image(folder.filePath("stripe.png"));
        image.setRect(QRect(0, 0, 200, 200));
        // A 400 x 100 picture scaled to a width of 200 is 50 high, and centring it leaves (200 -
        // 50) / 2 = 75 rows free above. This is the behaviour without touching keepRatio.
        QCOMPARE(paintedArea(painted(image)), QRect(0, 75, 200, 50));
        image.keepRatio = false;
        QCOMPARE(paintedArea(painted(image)), QRect(0, 0, 200, 200));
        QVERIFY(PaintImage(folder.filePath("missing.png")).image.isNull());
    }

    void presetsBringTheSettingsBack()
    {
        PaintRectangle rectangle;
        rectangle.color = QColor(1, 2, 3);
        rectangle.fillColor = QColor(250, 251, 252);
        rectangle.thickness = 7;
        rectangle.fillMode = PaintFillObject::ContourOnly;
        PaintText text;
        // Markup characters, quotes and the line break have to survive the XML file. The final
        // \x0b is a control character that XML 1.0 does not allow.
        text.text = "5 < 6 & \"so\"\non\x0b";
        text.isBold = true;
        text.outlineSize = 1.5;
        text.shadowColor = Qt::green;
        // Three presets go in and two come back, in the same order: the one with an empty tool
        // name is dropped.
        QVERIFY(writePaintPresets({ { "Thick", "Rectangle", rectangle.properties(true) }, { "no tool", "", {} },
            { "<Title>", "Text", text.properties(false) } }));

        const QList<PaintPreset> read = readPaintPresets();
        QCOMPARE(read.size(), 2);
        PaintRectangle newRectangle;
        newRectangle.setProperties(read[0].properties);
        QCOMPARE(newRectangle.properties(true), rectangle.properties(true));
        QCOMPARE(read[1].name, QString("<Title>"));
        PaintText newText;
        newText.color = Qt::cyan; // that the user has chosen
        newText.setProperties(read[1].properties);
        // properties(false) leaves the colour out, so applying such a preset does not overwrite
        // the current one.
        QCOMPARE(newText.color, QColor(Qt::cyan));
        // The control character is lost on the way through the file, so it is cut off here before
        // everything else is compared.
        text.text.chop(1);
        QCOMPARE(newText.properties(false), text.properties(false));
    }

    void aDamagedPresetsFileIsKept()
    {
        const QByteArray root = "<Lumora_paint version=\"1.0\"><Line name=\"one\" thickness=\"3\"/>";
        // Each row holds the file content, the number of presets read from it and whether a backup
        // is expected. A file that breaks off in its second element still yields the first preset.
        // One with version 2.0 yields none, though it is well formed.
        const std::tuple<QByteArray, int, bool> cases[] = { { root + "</Lumora_paint>", 1, false },
            { root + "<Line name=</Lumora_paint>", 1, true }, { "<Lumora_paint version=\"2.0\"/>", 0, true } };
        const QString backup = AppSettings::instance()->userDataFolder() + "paint_presets.bak";
        for (const auto &[content, count, isKept] : cases) {
            // A backup left by the previous round would otherwise be mistaken for one made in this
            // round.
            QFile::remove(backup);
            QVERIFY(writeFile(presetsFile(), content));
            QList<PaintPreset> presets = readPaintPresets();
            QCOMPARE(presets.size(), count);
            presets << PaintPreset{ "new", "Line", {} };
            QVERIFY(writePaintPresets(presets));
            // The backup must match the damaged content byte for byte, even though the presets
            // file itself has been rewritten by now. For the intact file an empty result is
            // expected.
            QCOMPARE(readFile(backup), isKept ? content : QByteArray());
            QCOMPARE(readPaintPresets().size(), count + 1);
        }
    }
};

TEST_CLASS(PaintItemsTest)
#include "paintitems_test.moc"
