/*
 * Plays a user in the resize dialog and checks the picture that comes out. A test puts a picture
 * into an EditRun, makes a new DlgResize, and lets run() show it, work its widgets and press Ok or
 * Cancel. The result is read from the run's view, and the undo stack tells whether an edit was
 * recorded: it starts at index 4, so 5 means one new step. The dialog remembers values in the
 * settings from one run to the next, which is why cleanup() drops them.
 */
#include "tools/adjust/dlgresize.h"

#include "core/appsettings.h"
#include "tests/tools/adjust/editrun.h"

#include <QCheckBox>
#include <QComboBox>
#include <QGroupBox>
#include <QSpinBox>

using namespace testing;

class DlgResizeTest : public QObject {
    Q_OBJECT

    // "sbWidth=100 cbRatio=0 cbPreset=Photo"
    static void set(const QDialog *dialog, const QString &changes)
    {
        // Changes apply from left to right, and the order matters: "cbRatio=0 sbWidth=100
        // cbRatio=1" sets the width while the ratio is free, then ties the height to it again.
        for (const QString &change : changes.split(' ', Qt::SkipEmptyParts)) {
            auto *widget = dialog->findChild<QWidget *>(change.section('=', 0, 0));
            const QString value = change.section('=', 1);
            // QVERIFY2 returns only from set(): after an unknown name the test has failed, but the
            // caller still goes on to press its button.
            QVERIFY2(widget, qPrintable(change));
            // A number picks an entry by index, other text by caption. toInt() gives 0 for text
            // too, so "0" needs its own check: "50%" does not convert and goes to findText().
            if (auto *combo = qobject_cast<QComboBox *>(widget))
                combo->setCurrentIndex(value.toInt() || value == "0" ? value.toInt() : combo->findText(value));
            else
                widget->setProperty(widget->inherits("QAbstractSpinBox") ? "value" : "checked", value.toDouble());
        }
    }

private slots:
    void initTestCase()
    {
        startImageLibrary();
        // Rows below pick 40x30, 50% and Photo by caption, and another test counts the entries, so
        // a change here must be matched there.
        QVERIFY(writeFile(AppSettings::instance()->userDataFolder() + "ResizePresets.txt",
            "40x30\n\n50%\n1x1i,Photo\n800X600\n0x5\n\xff,,\n"));
    }

    // Qt Test calls this after each data row as well, so a row does not start with what the one
    // before it left in the settings.
    void cleanup() { AppSettings::instance()->openSettings()->remove("ResizeDlg"); }

    void eachWayToStateTheSizeLeadsToPixels_data()
    {
        QTest::addColumn<QSize>("picture");
        QTest::addColumn<QString>("changes");
        QTest::addColumn<QSize>("size");
        const QSize wide(400, 300), high(300, 400);
        // Sizes follow from the 4:3 picture: height 100 gives 400 * 100 / 300 = 133, and 0.2
        // megapixels give the root of 200000 * 4 / 3, about 516, by 387. The thin line would
        // become a quarter of a pixel high and must stay at 1. 2.54 cm at 100 per inch are 100
        // pixels.
        const std::tuple<const char *, QSize, const char *, QSize> rows[] = {
            { "untouched", wide, "", wide },
            { "width", wide, "sbWidth=100", { 100, 75 } },
            { "height", wide, "sbHeight=100", { 133, 100 } },
            { "both", wide, "cbRatio=0 sbWidth=100 sbHeight=100", { 100, 100 } },
            { "ratio again", wide, "cbRatio=0 sbWidth=100 cbRatio=1", { 100, 75 } },
            { "percent", wide, "cbMode=1 sbWidthPerc=50.5", { 202, 151 } },
            { "longest side", high, "cbMode=2 sbLongestSize=100", { 75, 100 } },
            { "shortest side", high, "cbMode=3 sbShortestSize=75", { 75, 100 } },
            { "megapixels", wide, "cbMode=4 sbImageSize=0.2", { 516, 387 } },
            { "thin line", { 400, 1 }, "sbWidth=100", { 100, 1 } },
            { "inches", wide, "sbRes=100 sbPrintWidth=2", { 200, 150 } },
            { "centimetres", wide, "cbPrintUnit=2 sbRes=100 sbPrintWidth=2.54", { 100, 75 } },
            { "half the paper", wide, "cbPrintUnit=0 sbPrintWidth=50", { 200, 150 } },
            { "resolution alone", wide, "gbResample=0 sbPrintWidth=1", wide },
            { "preset of the file", wide, "cbPreset=40x30", { 40, 30 } },
            { "preset keeps the ratio", high, "cbPreset=40x30", { 40, 53 } },
            { "preset in percent", wide, "cbPreset=50%", { 200, 150 } },
            { "preset in inches", wide, "cbRatio=0 cbPrintUnit=2 sbRes=100 cbPreset=Photo", { 100, 100 } },
        };
        for (const auto &[name, picture, changes, size] : rows)
            QTest::newRow(name) << picture << QString(changes) << size;
    }

    void eachWayToStateTheSizeLeadsToPixels()
    {
        QFETCH(QSize, picture);
        QFETCH(QString, changes);
        QFETCH(QSize, size);
        EditRun run(Bitmap::fromImage(quadrants(picture.width(), picture.height())));
        auto *dialog = new DlgResize(nullptr, DlgResize::Picture);
        QVERIFY(run.run(
            dialog, [&] { set(dialog, changes); }, QDialogButtonBox::Ok));
        QCOMPARE(run.view.bitmap().size(), size);
        // Ok without a change must not add a step. "resolution alone" keeps its 400 x 300 pixels
        // but still counts as an edit.
        QCOMPARE(run.stack.index(), changes.isEmpty() ? 4 : 5);
    }

    void aDrawingStaysSharp()
    {
        const QTemporaryDir folder;
        const QString path = folder.filePath("half.svg");
        QVERIFY(writeFile(
            path, "<svg xmlns='http://www.w3.org/2000/svg' width='10' height='6'><rect width='5' height='6'/></svg>"));
        Bitmap picture;
        QCOMPARE(picture.load(path), int(ZOV_OK));
        EditRun run(picture);
        auto *dialog = new DlgResize(nullptr, DlgResize::Picture);
        // With the path the dialog can draw the SVG anew at the new size instead of enlarging the
        // 10 x 6 pixels already loaded.
        dialog->drawing = path;
        QVERIFY(run.run(
            dialog, [&] { set(dialog, "sbWidth=500"); }, QDialogButtonBox::Ok));
        const QImage shown = run.shown();
        QCOMPARE(shown.size(), QSize(500, 300));
        // The rectangle ends at 5 of 10 units, so at x = 250 of 500. Opaque at 248 and clear at
        // 251 leaves no room for the wide blur that enlarging pixels 50 times would give.
        QVERIFY(shown.pixelColor(248, 150).alpha() == 255 && shown.pixelColor(251, 150).alpha() == 0);
    }

    void theFileHasOnlyPresetsThatMakeAPicture()
    {
        EditRun run(Bitmap::fromImage(quadrants(40, 30)));
        auto *dialog = new DlgResize(nullptr, DlgResize::Picture);
        const auto look = [&] { QCOMPARE(dialog->findChild<QComboBox *>("cbPreset")->count(), 2 + 3); };
        run.run(dialog, look, QDialogButtonBox::Cancel);
    }

    void everyKindOfPictureIsResized()
    {
        for (const auto &[kind, picture] : everyKindOfPicture()) {
            for (const char *changes : { "sbWidth=32", "sbWidth=32 cbGammaCorrect=1 cbSharpen=1", "sbWidth=100" }) {
                EditRun run(picture);
                // Taken before the dialog opens, because the view holds the resized picture
                // afterwards.
                const QColor corner = run.shown().pixelColor(0, 0);
                auto *dialog = new DlgResize(nullptr, DlgResize::Picture);
                QVERIFY(run.run(
                    dialog, [&] { set(dialog, changes); }, QDialogButtonBox::Ok));
                QVERIFY2(isNear(run.shown().pixelColor(0, 0).rgb(), corner.rgb()),
                    qPrintable(QString("%1, %2").arg(kind, changes)));
                // A colour map with a transparent entry has to come out with a real alpha channel;
                // the corner check above cannot see this, as rgb() drops alpha.
                QCOMPARE(run.view.bitmap().hasAlpha(), picture.hasAlpha() || picture.transparentIndex() >= 0);
            }
        }
    }

    void aSizeOfNothingIsRefused()
    {
        EditRun run(Bitmap::fromImage(quadrants(40, 30)));
        const Bitmap before = run.view.bitmap();
        auto *dialog = new DlgResize(nullptr, DlgResize::Canvas);
        QVERIFY(!run.run(
            dialog, [&] { set(dialog, "cbRatio=0 sbWidth=0"); }, QDialogButtonBox::Ok));
        // Only boxes without a Yes button are counted, so this is a plain message and not a
        // question.
        QCOMPARE(run.messages, 1);
        QVERIFY(run.view.bitmap() == before);
        QCOMPARE(run.stack.index(), 4);
    }

    void theCanvasKeepsThePixels()
    {
        EditRun run(Bitmap::fromImage(quadrants(40, 30)));
        const QImage before = run.shown();
        auto *dialog = new DlgResize(nullptr, DlgResize::Canvas);
        QVERIFY(run.run(
            dialog, [&] { set(dialog, "cbRatio=0 sbWidth=50 sbHeight=50 cbPosition=8"); }, QDialogButtonBox::Ok));
        // Position 8 is the bottom right corner: the old picture starts at 50 - 40 = 10 and 50 -
        // 30 = 20, and the added area above and left of it is black.
        QCOMPARE(run.shown().copy(10, 20, 40, 30), before);
        QCOMPARE(run.shown().pixelColor(0, 0), QColor(Qt::black));

        // The next time it starts with the picture's own size, and the same place.
        dialog = new DlgResize(nullptr, DlgResize::Canvas);
        const auto look = [&] {
            QCOMPARE(dialog->findChild<QSpinBox *>("sbWidth")->value(), 50);
            QCOMPARE(dialog->findChild<QComboBox *>("cbPosition")->currentIndex(), 8);
        };
        run.run(dialog, look, QDialogButtonBox::Cancel);

        // A logo stays one without a ground.
        QImage clear(40, 30, QImage::Format_ARGB32);
        clear.fill(qRgba(200, 0, 0, 128));
        EditRun logo(Bitmap::fromImage(clear));
        dialog = new DlgResize(nullptr, DlgResize::Canvas);
        QVERIFY(logo.run(
            dialog, [&] { set(dialog, "cbRatio=0 sbWidth=60 sbHeight=60 cbPosition=4"); }, QDialogButtonBox::Ok));
        // The corner lies in the added area. It is fully clear, neither the picture's own alpha of
        // 128 nor the black that a picture without alpha gets.
        QCOMPARE(logo.shown().pixelColor(0, 0).alpha(), 0);
    }
};

TEST_CLASS(DlgResizeTest)
#include "dlgresize_test.moc"
