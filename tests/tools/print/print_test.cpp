// Prints into PDF files and lets other programs judge them.
#include "core/settingshelper.h"
#include "modules/entrypoint.h"
#include "modules/printer.h"
#include "tests/image/testimages.h"
#include "tests/support/dialogs.h"
#include "tools/print/dlgprint.h"
#include "tools/print/printjob.h"
#include "tools/print/printpresets.h"
#include "tools/print/printpreview.h"
#include "widgets/longwork.h"

#include <QDialogButtonBox>
#include <QDoubleSpinBox>
#include <QProcess>

using namespace testing;

static QString output(const QString &program, const QStringList &arguments)
{
    QProcess process;
    process.start(program, arguments);
    process.waitForFinished();
    return QString::fromUtf8(process.readAllStandardOutput());
}

class PrintTest : public QObject {
    Q_OBJECT

    QTemporaryDir folder;
    std::unique_ptr<Printer> printer;

    QString file(const QString &name) const { return folder.filePath(name); }

    static PrintOptions onA4()
    {
        PrintOptions options;
        options.margins = QMarginsF(20, 20, 20, 20);
        options.gap = 10;
        return options;
    }

    PrintResult print(const QStringList &files, const PrintOptions &options, const QString &pdf, bool stopped = false)
    {
        PictureSources sources;
        for (const QString &path : files)
            sources += pagesOf(path);
        printer->setPdfFile(pdf);
        PrintResult result;
        runLongWork(QString(), [&](LongWork &work) {
            work.stop = stopped;
            result = printPictures(*printer, options, sources, work);
        });
        return result;
    }

    // At 72 pixels to the inch, so that a pixel is a point.
    static QImage pageOf(const QString &pdf, int page = 1)
    {
        const QString number = QString::number(page), stem = pdf + number;
        output("pdftoppm", { "-r", "72", "-png", "-singlefile", "-f", number, "-l", number, pdf, stem });
        return QImage(stem + ".png");
    }

private slots:
    void initTestCase()
    {
        startImageLibrary();
        printer.reset(moduleEntryPoint<decltype(createPrinter)>("printer", "createPrinter")());
        QVERIFY(writeJpeg(file("wide.jpg"), quadrants(1200, 800))
            && writeJpeg(file("tall.jpg"), quadrants(1200, 800), 6) && writeFile(file("broken.jpg"), "no picture"));
        QImage glass(300, 300, QImage::Format_ARGB32);
        glass.fill(Qt::transparent);
        QVERIFY(glass.save(file("glass.png")));
    }

    void pictureTakesItsPlace_data()
    {
        QTest::addColumn<int>("size");
        QTest::addColumn<QSizeF>("box");
        QTest::addColumn<int>("position");
        QTest::addColumn<QSizeF>("picture");
        QTest::addColumn<QRectF>("place");

        // On a page of 200 x 300 with margins of 20.
        const QSizeF photo(60, 40), none;
        QTest::newRow("fit") << int(PrintOptions::FitPage) << none << 4 << photo << QRectF(20, 96.67, 160, 106.67);
        QTest::newRow("top") << int(PrintOptions::FitPage) << none << 1 << photo << QRectF(20, 20, 160, 106.67);
        QTest::newRow("actual") << int(PrintOptions::ActualSize) << none << 8 << photo << QRectF(120, 240, 60, 40);
        QTest::newRow("own") << int(PrintOptions::OwnSize) << QSizeF(30, 90) << 0 << photo << QRectF(20, 20, 30, 20);
        QTest::newRow("preset") << int(PrintOptions::PresetSize) << QSizeF(30, 90) << 0 << photo
                                << QRectF(20, 20, 45, 30);
        QTest::newRow("too large") << int(PrintOptions::ActualSize) << none << 0 << photo * 10
                                   << QRectF(20, 20, 160, 240);
    }

    void pictureTakesItsPlace()
    {
        QFETCH(int, size);
        QFETCH(QSizeF, box);
        QFETCH(int, position);
        QFETCH(QSizeF, picture);
        QFETCH(QRectF, place);
        PrintOptions options = onA4();
        options.paper = QSizeF(200, 300);
        options.orientation = PrintOptions::Portrait;
        options.size = size;
        options.box = box;
        options.position = position;
        const PrintPlace found = layOutPage(options, { picture }).places.first();
        const QRectF difference(found.picture.topLeft() - place.topLeft(), found.picture.size() - place.size());
        QVERIFY2(
            qAbs(difference.x()) + qAbs(difference.y()) + qAbs(difference.width()) + qAbs(difference.height()) < 0.1,
            QTest::toString(found.picture));
        QCOMPARE(found.reduced, picture.width() > 500);
    }

    void pictureTurnsForItsSizeAndFillsIt()
    {
        // Cells of 555 x 396 on standing paper.
        PrintOptions options = onA4();
        options.rows = 2;
        options.size = PrintOptions::PresetSize;
        const QSizeF wide(600, 400), tall(400, 600), panorama(900, 300);
        const auto places = [&options](const QVector<QSizeF> &sizes) {
            QStringList all;
            const PrintPage page = layOutPage(options, sizes);
            for (const PrintPlace &place : page.places)
                all += QString("%1x%2%3%4")
                           .arg(qRound(place.picture.width()))
                           .arg(qRound(place.picture.height()))
                           .arg(place.turned ? " turned" : "", place.reduced ? " reduced" : "");
            return (page.landscape ? "landscape: " : "") + all.join(", ");
        };
        options.box = QSizeF(280, 420);
        QCOMPARE(places({ wide, tall }), "420x280, 420x280 turned");
        options.box = QSizeF(400, 600);
        QCOMPARE(places({ wide, tall }), "555x370 reduced, 555x370 turned reduced");
        options.box = QSizeF(280, 420);
        options.fill = true;
        QCOMPARE(places({ panorama, tall }), "420x280, 420x280 turned");
        options.size = PrintOptions::FitPage;
        options.fill = false;
        QCOMPARE(places({ wide, tall }), "555x370, 264x396");

        // The whole paper, as far as the printer goes
        options.rows = 1;
        options.fill = true;
        QCOMPARE(places({ wide }), "landscape: 842x595");
        options.orientation = PrintOptions::Portrait;
        QCOMPARE(places({ wide }), "595x842 turned");
        options.leastMargins = QMarginsF(10, 10, 10, 10);
        QCOMPARE(places({ tall }), "575x822");
    }

    void filledPaperShowsTheMiddle()
    {
        PrintOptions options = onA4();
        options.fill = true;
        options.orientation = PrintOptions::Portrait;
        const QString pdf = file("filled.pdf");
        QCOMPARE(int(print({ file("wide.jpg") }, options, pdf).status), int(PrintResult::Printed));
        const QImage page = pageOf(pdf);
        // Turned to the left: the upper right, which is green, is now the upper left.
        QVERIFY(isNear(page.pixel(3, 3), qRgb(0, 255, 0)));
        QVERIFY(isNear(page.pixel(290, 415), qRgb(0, 255, 0)) && isNear(page.pixel(290, 428), qRgb(255, 0, 0)));
        QVERIFY(isNear(page.pixel(3, 838), qRgb(255, 0, 0)));
    }

    void reducedPicturesAreTold()
    {
        PrintOptions options = onA4();
        options.size = PrintOptions::OwnSize;
        options.box = QSizeF(600, 400);
        LongWork work;
        const PictureSources sources{ file("wide.jpg"), file("tall.jpg"), file("broken.jpg") };
        QCOMPARE(countReduced(options, sources, work), 0);
        options.rows = 2;
        QCOMPARE(countReduced(options, sources, work), 1);
    }

    void presetLines()
    {
        const struct {
            const char *line;
            const char *label;
            QSizeF size;
        } cases[] = { { "10x15c,Photo 10x15", "Photo 10x15", QSizeF(283.46, 425.2) },
            { "4x6i , Photo 4x6 ", "Photo 4x6", QSizeF(288, 432) }, { "3.5x5i", "3.5x5i", QSizeF(252, 360) },
            { "10x15", "", {} }, { "-1x5c,Minus", "", {} }, { "", "", {} },
            { "0x5c,Nothing", "Nothing", QSizeF(0, 1) } };
        for (const auto &c : cases) {
            const PrintPreset preset = parsePrintPreset(c.line);
            QCOMPARE(preset.label, QString(c.label));
            QVERIFY2(preset.size.isEmpty() == c.size.isEmpty()
                    && (c.size.isEmpty() || qAbs(preset.size.width() - c.size.width()) < 0.01),
                c.line);
        }
        QVERIFY(readPrintPresets().size() > 3);
    }

    void eachPictureUprightOnItsPage()
    {
        const QString pdf = file("pages.pdf");
        const PrintResult result
            = print({ file("wide.jpg"), file("broken.jpg"), file("tall.jpg"), file("glass.png") }, onA4(), pdf);
        QCOMPARE(int(result.status), int(PrintResult::Printed));
        QCOMPARE(result.unreadable, QStringList(file("broken.jpg")));
        const QString facts = output("pdfinfo", { "-l", "9", pdf }).simplified();
        QVERIFY(facts.contains("Title: wide.jpg... "));
        QVERIFY2(
            facts.contains("Pages: 3 ") && facts.contains("1 size: 842 x 595") && facts.contains("2 size: 595 x 842"),
            qPrintable(facts));

        const QImage wide = pageOf(pdf, 1), tall = pageOf(pdf, 2), glass = pageOf(pdf, 3);
        // 802 x 535 in the middle of 842 x 595.
        QVERIFY(isNear(wide.pixel(25, 35), qRgb(255, 0, 0)) && isNear(wide.pixel(815, 560), qRgb(255, 255, 255)));
        QVERIFY(isNear(wide.pixel(815, 35), qRgb(0, 255, 0)) && isNear(wide.pixel(25, 25), qRgb(255, 255, 255)));
        // Turned to the right, red is at the top right.
        QVERIFY(isNear(tall.pixel(560, 30), qRgb(255, 0, 0)) && isNear(tall.pixel(35, 30), qRgb(0, 0, 255)));
        QVERIFY(isNear(glass.pixel(glass.rect().center()), qRgb(255, 255, 255)));
    }

    void documentsArePrintedWithAllTheirPages()
    {
        const QString document = dataPath("read/dcx/pages.dcx"), pdf = file("document.pdf");
        const int pages = pagesOf(document).size();
        QVERIFY(pages > 1);
        // The further pictures of an animation are no pages.
        QCOMPARE(
            int(print({ document, dataPath("read/gif/frames.gif") }, onA4(), pdf).status), int(PrintResult::Printed));
        QVERIFY(output("pdfinfo", { pdf }).simplified().contains(QString("Pages: %1 ").arg(pages + 1)));

        // From the viewer at first the shown one
        const struct {
            const char *range;
            int pages;
        } cases[] = { { "", 1 }, { "1-2", 2 }, { "1,2-9", pages } };
        const QString target = QDir::homePath() + "/print.pdf";
        for (const auto &c : cases) {
            QFile::remove(target);
            QObject user;
            whileShown<QDialog>(&user, [](QDialog *dialog) {
                if (dialog->inherits("QPrintDialog"))
                    dialog->accept();
            });
            whenShown<DlgPrint>(&user, [&](DlgPrint *dialog) {
                auto *range = dialog->findChild<QLineEdit *>("lePageRange");
                if (*c.range) {
                    range->selectAll();
                    QTest::keyClicks(range, c.range);
                } else {
                    QCOMPARE(range->text(), QString("2"));
                }
                dialog->findChild<QDialogButtonBox *>()->button(QDialogButtonBox::Ok)->click();
            });
            Bitmap shown;
            ZovFileInfo info;
            QCOMPARE(shown.load(document, &info, 1), 0);
            DlgPrint::execForPicture(nullptr, { document, 1, shown, info });
            const QString printed = output("pdfinfo", { target });
            QVERIFY2(printed.simplified().contains(QString("Pages: %1 ").arg(c.pages)), qPrintable(printed));
        }
    }

    void picturesAreReducedToThePrinterAndNeverEnlarged()
    {
        PrintOptions options = onA4();
        options.size = PrintOptions::OwnSize;
        const QString pdf = file("small.pdf");
        QVERIFY(QImage(file("wide.jpg")).convertToFormat(QImage::Format_Mono).save(file("scan.png")));
        const struct {
            const char *name;
            double inches;
            int width;
        } cases[] = { { "wide.jpg", 0.5, 300 }, { "wide.jpg", 5, 1200 }, { "scan.png", 1.5, 1200 } };
        for (const auto &[name, inches, width] : cases) {
            options.box = QSizeF(inches * 72, 1000);
            QCOMPARE(int(print({ file(name) }, options, pdf).status), int(PrintResult::Printed));
            const QStringList image
                = output("pdfimages", { "-list", pdf }).split('\n').value(2).simplified().split(' ');
            QCOMPARE(image.value(3).toInt(), width);
        }
    }

    void stoppedOrFailedLeavesTheOldFile()
    {
        const QString pdf = file("old.pdf");
        QVERIFY(writeFile(pdf, "old"));
        QCOMPARE(int(print({ file("wide.jpg") }, onA4(), pdf, true).status), int(PrintResult::Stopped));
        QCOMPARE(int(print({ file("broken.jpg") }, onA4(), pdf).status), int(PrintResult::Failed));
        QCOMPARE(readFile(pdf), QByteArray("old"));
        QCOMPARE(int(print({ file("wide.jpg") }, onA4(), file("gone/new.pdf")).status), int(PrintResult::Failed));
    }

    void paperEqualsThePreview()
    {
        {
            SettingsHelper stored("Print");
            stored.settings().setValue("columns", 2);
            stored.settings().setValue("rows", 2);
            stored.settings().setValue("caption", "{Filename}: a caption");
        }
        const QString pdf = QDir::homePath() + "/print.pdf";
        QFile::remove(pdf);
        QImage shown;
        QObject user;
        // The print dialog has its own timer, since the other one is still at the button that opened it.
        whileShown<QDialog>(&user, [](QDialog *dialog) {
            if (dialog->inherits("QPrintDialog"))
                dialog->accept();
        });
        whileShown<QDialog>(&user, [&](QDialog *dialog) {
            auto *preview = dialog->findChild<PrintPreview *>();
            const auto *buttons = dialog->findChild<QDialogButtonBox *>();
            if (!preview || !shown.isNull())
                return;
            // A sheet of 842 x 595 with its border of 8.
            preview->setFixedSize(842 + 16, 595 + 16);
            const QImage image = preview->grab().toImage().copy(8, 8, 842, 595);
            if (!isNear(image.pixel(100, 100), qRgb(255, 0, 0)))
                return; // still loading
            shown = image;
            auto *margin = dialog->findChild<QDoubleSpinBox *>();
            margin->setFocus();
            QTest::keyClick(margin, Qt::Key_Return);
            QVERIFY(!QFile::exists(pdf));
            buttons->button(QDialogButtonBox::Ok)->click();
        });
        DlgPrint::execForFiles(nullptr, { file("wide.jpg"), file("tall.jpg"), file("wide.jpg") });
        const QImage paper = pageOf(pdf);
        QCOMPARE(paper.size(), shown.size());
        QVERIFY(output("pdftotext", { pdf, "-" }).contains("tall: a caption"));
        int different = 0;
        for (int y = 0; y < paper.height(); ++y) {
            for (int x = 0; x < paper.width(); ++x)
                different += !isNear(paper.pixel(x, y), shown.pixel(x, y), 100);
        }
        // Edges may fall on the next pixel, and letters are smoothed differently.
        QVERIFY2(different < 3000, qPrintable(QString::number(different)));
    }
};

TEST_CLASS(PrintTest)
#include "print_test.moc"
