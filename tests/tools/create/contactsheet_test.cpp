/*
 * Tests the making of contact sheets, both by the process alone and through its dialog. preview
 * lays out a single page in memory by passing a page index to startJob; without an index the job
 * writes its sheets to the output folder. The dialog tests register a handler first and then start
 * the modal run: the handler operates the widgets and closes the dialog, so that the run returns.
 * The photos share one folder for the whole class, and stored dialog settings can outlive a
 * dialog, so a test that changes them affects later ones unless it cleans up.
 */
#include "tests/image/testimages.h"
#include "tests/support/dialogs.h"

#include "core/settingshelper.h"
#include "tools/create/contactsheetprocess.h"
#include "tools/create/dlgcontactsheet.h"
#include "widgets/fields/fontbutton.h"

#include <QComboBox>
#include <QDialogButtonBox>
#include <QDoubleSpinBox>
#include <QMenu>
#include <QPushButton>
#include <QScreen>
#include <QToolButton>

using namespace testing;

class ContactSheetTest : public QObject {
    Q_OBJECT

    QTemporaryDir folder;

    // QVERIFY cannot be used in a function that returns a value, so a failed write is passed on as
    // a null path and shows up in the checks of the calling test.
    QString makePhoto(const QString &name, const QImage &image, int orientation = 1)
    {
        const QString path = folder.filePath(name);
        return writeJpeg(path, image, orientation) ? path : QString();
    }

    // Pages count from 0. A page beyond the last one, or an empty list of files, gives a null
    // image.
    static QImage preview(const PictureSources &files, const ContactSheetParams &params, int page = 0)
    {
        ContactSheetProcess process(files, params);
        process.startJob(nullptr, page);
        return process.resultPage().toImage();
    }

    // Rows and columns keep their default of one each, so the cell takes up the page. The black
    // background makes the space beside a picture easy to tell from its four colours.
    static ContactSheetParams oneCell(int width, int height)
    {
        ContactSheetParams params;
        params.pageWidth = width;
        params.pageHeight = height;
        params.backColor = Qt::black;
        return params;
    }

private slots:
    void initTestCase() { startImageLibrary(); }

    void fitsOrFillsUpright_data()
    {
        QTest::addColumn<bool>("fill");
        QTest::addColumn<int>("orientation");
        QTest::addColumn<QPoint>("place");
        QTest::addColumn<QRgb>("color");

        // A panorama of 3000 x 1000 in a cell of 300 x 200.
        QTest::newRow("above the picture") << false << 1 << QPoint(150, 44) << qRgb(0, 0, 0);
        // Fitted, the panorama is about 300 x 100 and lies between rows 50 and 150. The points
        // keep some pixels away from its edges, so that a narrow margin or smoothing does not
        // matter.
        QTest::newRow("its first corner") << false << 1 << QPoint(6, 56) << qRgb(255, 0, 0);
        QTest::newRow("its last corner") << false << 1 << QPoint(293, 143) << qRgb(255, 255, 255);
        // Filling scales to 600 x 200 and cuts off 150 columns on each side. The left half of what
        // remains still belongs to the red quadrant.
        QTest::newRow("filled to the edge") << true << 1 << QPoint(4, 4) << qRgb(255, 0, 0);
        QTest::newRow("turned: beside it") << false << 6 << QPoint(100, 100) << qRgb(0, 0, 0);
        // Upright, the picture is 1000 x 3000 and shrinks to about 67 x 200, from column 117 to
        // 183. Orientation 6 turns clockwise, which brings the stored top left corner to the top
        // right.
        QTest::newRow("turned: its top right") << false << 6 << QPoint(175, 10) << qRgb(255, 0, 0);
    }

    void fitsOrFillsUpright()
    {
        QFETCH(bool, fill);
        QFETCH(int, orientation);
        QFETCH(QPoint, place);
        QFETCH(QRgb, color);
        const QString photo = makePhoto("panorama.jpg", quadrants(3000, 1000), orientation);
        ContactSheetParams params = oneCell(300, 200);
        params.fill = fill;
        const QImage page = preview({ photo }, params);
        QCOMPARE(page.size(), QSize(300, 200));
        QVERIFY2(isNear(page.pixel(place), color), qPrintable(QColor(page.pixel(place)).name()));
    }

    void pagesAndTheirTexts()
    {
        const QString photo = makePhoto("a.jpg", quadrants(60, 40));
        ContactSheetParams params = oneCell(400, 400);
        params.rows = params.columns = 4;
        params.textColor = Qt::yellow;
        // A page has 4 x 4 = 16 cells, so 17 files leave one picture for the second page. It lies
        // in the first cell of 100 x 100, enlarged to its full width, and the cell next to it
        // stays empty.
        const PictureSources files(17, photo);
        const QImage second = preview(files, params, 1);
        QVERIFY(isNear(second.pixel(10, 40), qRgb(255, 0, 0)));
        QCOMPARE(second.pixel(150, 50), qRgb(0, 0, 0));
        QVERIFY(preview(files, params, 2).isNull());
        QVERIFY(preview({}, params).isNull());

        // A header and captions leave the thumbnails less room, and are seen.
        params.header = "{Page number} of {Page count}";
        params.info = "{Filename}";
        const QImage captioned = preview(files, params);
        int yellow = 0;
        for (int y = 0; y < captioned.height(); ++y) {
            // The wide tolerance also counts the smoothed edges of letters. Red, green, blue and
            // white each differ from yellow by 255 in one channel, so the thumbnails themselves
            // add nothing.
            for (int x = 0; x < captioned.width(); ++x)
                yellow += isNear(captioned.pixel(x, y), qRgb(255, 255, 0), 90);
        }
        QVERIFY(yellow > 20);
    }

    void textsAreAsLargeOnPaperWhateverTheResolution()
    {
        ContactSheetParams params = oneCell(720, 720);
        params.backColor = Qt::white;
        params.header = "EEE";
        params.font.setPointSize(36);
        // Counts the rows that hold at least one dark pixel, which is the height of the letters
        // since the header is a single line. In the grey format a pixel is one byte, so 720 bytes
        // are a whole row of this page.
        const auto letterHeight = [&](int dpi) {
            params.dpi = dpi;
            const QImage page
                = preview({ makePhoto("a.jpg", quadrants(1, 1)) }, params).convertToFormat(QImage::Format_Grayscale8);
            int rows = 0;
            for (int y = 0; y < 200; ++y)
                rows += std::any_of(page.scanLine(y), page.scanLine(y) + 720, [](uchar grey) { return grey < 40; });
            return rows;
        };
        const int small = letterHeight(72);
        // At 72 dpi a point is a pixel, so the font has 36, and a capital E takes only part of
        // that. At 144 dpi the letters need twice the rows, with 3 allowed for rounding.
        QVERIFY2(small > 20 && small < 36, qPrintable(QString::number(small)));
        QVERIFY(qAbs(letterHeight(144) - 2 * small) <= 3);
    }

    // The font was chosen by what the screen showed.
    void anOldFontKeepsItsHeightInPixels()
    {
        {
            SettingsHelper helper("ContactSheet");
            helper.settings().remove("sheetFont");
            helper.settings().setValue("font", QFont("Sans", 15));
            helper.settings().setValue("dpi", 300);
        }
        DlgContactSheet dialog(nullptr);
        // Converts points to pixels on a sheet of 300 dpi. On a screen of 96 dpi the old 15 points
        // were 15 * 96 / 72 = 20 pixels, which is 4.8 points on the sheet.
        const auto pixels = [&] { return dialog.findChild<FontButton *>()->currentFont().pointSizeF() * 300 / 72; };
        double first = 0;
        whenShown<DlgContactSheet>(&dialog, [&](DlgContactSheet *) {
            first = pixels();
            // The resolution changes after the font was converted. If the next dialog converted
            // the old font again, it would do so for 72 dpi and arrive at another size.
            dialog.findChild<QSpinBox *>("sbDPI")->setValue(72);
            dialog.reject();
        });
        runContactSheetDialog(&dialog, {});
        QCOMPARE(qRound(first), qRound(15 * QGuiApplication::primaryScreen()->logicalDotsPerInchY() / 72));
        // Once and for all.
        DlgContactSheet next(nullptr);
        whenShown<DlgContactSheet>(&next, [&](DlgContactSheet *) { next.reject(); });
        runContactSheetDialog(&next, {});
        QCOMPARE(next.findChild<FontButton *>()->currentFont(), dialog.findChild<FontButton *>()->currentFont());
        SettingsHelper("ContactSheet").settings().remove("");
    }

    void paperKeepsItsSize()
    {
        DlgContactSheet dialog(nullptr);
        const auto box = [&](const char *name) { return dialog.findChild<QSpinBox *>(name); };
        whenShown<DlgContactSheet>(&dialog, [&](DlgContactSheet *) {
            // The click on the preset button does not return while its menu is open, so a timer
            // has to make the choice from inside. It tries again every 10 ms until the popup is
            // there.
            QTimer chooser;
            connect(&chooser, &QTimer::timeout, &dialog, [] {
                auto *menu = qobject_cast<QMenu *>(QApplication::activePopupWidget());
                if (!menu)
                    return;
                menu->setActiveAction(menu->actions()[2]); // A4
                QTest::keyClick(menu, Qt::Key_Return);
            });
            chooser.start(10);
            dialog.findChild<QToolButton *>("tbPreset")->click();
            box("sbDPI")->setValue(30);
            box("sbDPI")->setValue(300);
            // 8.3 x 11.7 inches at 300 dpi are 2490 x 3510 pixels. The detour over 30 dpi, with
            // 249 x 351, must not change the paper.
            QCOMPARE(QSize(box("sbWInt")->value(), box("sbHInt")->value()), QSize(2490, 3510));
            // A width typed in pixels gives up the preset, so from here on another resolution
            // leaves the pixels alone.
            box("sbWInt")->setValue(2000);
            box("sbDPI")->setValue(72);
            QCOMPARE(box("sbWInt")->value(), 2000);
            dialog.reject();
        });
        runContactSheetDialog(&dialog, {});
        SettingsHelper("ContactSheet").settings().remove("");
    }

    void withoutRoom()
    {
        ContactSheetParams params = oneCell(100, 100);
        // Two margins of 60 are more than the 100 pixels of the page, so the cell has no room at
        // all. The page must still come out at its full size.
        params.horzMargin = params.vertMargin = 60;
        params.info = "{Filename}";
        QCOMPARE(preview({ makePhoto("a.jpg", quadrants(60, 40)) }, params).size(), QSize(100, 100));
    }

    void newFilesOnly()
    {
        QTemporaryDir output;
        QVERIFY(writeFile(output.filePath("Sheet_01_#.png"), "mine"));
        ContactSheetParams params = oneCell(50, 50);
        params.dpi = 300;
        params.outputFolder = output.path();
        // The two # become a number of two digits, while the single one stays as it is. The first
        // sheet takes 00; 01 exists already, so the others become 02 and 03. The unreadable
        // picture still gets its sheet.
        params.fileNameTemplate = "Sheet_##_#";
        params.formatIndex = zovGetFormatIndexByName("png");
        const QString photo = makePhoto("a.jpg", quadrants(60, 40)), broken = folder.filePath("broken.jpg");
        QVERIFY(writeFile(broken, "no picture"));
        ContactSheetProcess process({ photo, broken, photo }, params);
        process.startJob(nullptr);
        QCOMPARE(QDir(output.path()).entryList(QDir::Files).join(' '),
            QString("Sheet_00_#.png Sheet_01_#.png Sheet_02_#.png Sheet_03_#.png"));
        QCOMPARE(readFile(output.filePath("Sheet_01_#.png")), QByteArray("mine"));
        QCOMPARE(process.unreadable, QStringList(broken));
        QCOMPARE(qRound(QImage(output.filePath("Sheet_00_#.png")).dotsPerMeterX() * 0.0254), 300);

        params.columns = 2;
        ContactSheetProcess stopped({ photo, photo, photo, photo }, params);
        // The direct connection stops the job from within its first progress signal. The number of
        // files stays 4, so not even the page in progress is written.
        connect(&stopped, &ContactSheetProcess::progressChanged, &stopped, &ContactSheetProcess::stopIt,
            Qt::DirectConnection);
        stopped.startJob(nullptr);
        QCOMPARE(QDir(output.path()).entryList(QDir::Files).size(), 4);

        params.outputFolder = folder.filePath("missing");
        ContactSheetProcess failing({ photo }, params);
        failing.startJob(nullptr);
        QCOMPARE(failing.unwritten.size(), 1);
    }

    void unitsKeepTheSize()
    {
        DlgContactSheet dialog(nullptr);
        auto *unit = dialog.findChild<QComboBox *>("cbUnit");
        auto *width = dialog.findChild<QDoubleSpinBox *>("sbWDbl");
        auto *pixels = dialog.findChild<QSpinBox *>("sbWInt");
        QList<double> widths;
        whenShown<DlgContactSheet>(&dialog, [&](DlgContactSheet *) {
            for (int chosen : { 1, 2, 3 }) {
                unit->setCurrentIndex(chosen);
                widths.append(width->value());
            }
            unit->setCurrentIndex(0);
            dialog.reject();
        });
        QVERIFY(!runContactSheetDialog(&dialog, {}));
        // 1024 pixels at 72 dpi, in inches, centimeters and millimeters. Each unit is chosen after
        // the other, so rounding in the box must not add up: back in pixels the width is 1024
        // again.
        QCOMPARE(widths, (QList<double>{ 14.22, 36.12, 361.2 }));
        QCOMPARE(pixels->value(), 1024);
    }

    void aNewUserOnlyPressesCreate()
    {
        // The sheet is expected next to the picture, so the picture gets a folder of its own,
        // without the files of other tests.
        QTemporaryDir pictures;
        QVERIFY(QFile::copy(makePhoto("a.jpg", quadrants(60, 40)), pictures.filePath("a.jpg")));
        DlgContactSheet dialog(nullptr);
        whenShown<DlgContactSheet>(&dialog, [&](DlgContactSheet *) {
            dialog.findChild<QDialogButtonBox *>("buttonBox")->button(QDialogButtonBox::Ok)->click();
        });
        QVERIFY(runContactSheetDialog(&dialog, { pictures.filePath("a.jpg") }));
        QVERIFY(QFile::exists(pictures.filePath("Sheet_0000.jpg")));
    }
};

TEST_CLASS(ContactSheetTest)
#include "contactsheet_test.moc"
