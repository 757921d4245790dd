// Scans with the test device that comes with the scanner drivers. Its feeder holds ten sheets.
#include "core/settingshelper.h"
#include "image/bitmap.h"
#include "platform/scanner.h"
#include "tests/support/dialogs.h"
#include "tests/support/imagelibrary.h"
#include "tests/support/testing.h"
#include "tools/acquire/dlgacquireinto.h"
#include "tools/acquire/scanpanel.h"
#include "tools/acquire/twainex.h"
#include "views/picture/mybitmapview.h"

#include <QDialogButtonBox>
#include <QInputDialog>
#include <QListWidget>
#include <QPushButton>

// Tests scanning on three levels: the scanner itself, the dialog that saves pages as files, and
// TwainEx, which hands pages over as bitmaps. choose() stores settings that the next dialog starts
// with. As exec() blocks, the handlers that answer a dialog are set up before it opens.
// initTestCase() must come first, since it points the drivers to a configuration with two
// simulated devices.
static const QString feeder = "Automatic Document Feeder";

class AcquireTest : public QObject {
    Q_OBJECT

    QTemporaryDir folder;

    static void press(QDialog *dialog, QDialogButtonBox::StandardButton button)
    {
        dialog->findChild<QDialogButtonBox *>()->button(button)->click();
    }

    // For the next dialog; a resolution of 75 keeps the pages small.
    static void choose(const QString &source, int firstNumber, const QString &format = "png", const QString &into = {})
    {
        SettingsHelper scan("Scan");
        scan.settings().setValue("source", source);
        scan.settings().setValue("resolution", 75);
        SettingsHelper files("ScanInto");
        files.settings().setValue("number", firstNumber);
        files.settings().setValue("format", format);
        files.settings().setValue("folder", into);
        // The two signs are places for digits, so number 1 gives "Page 01".
        files.settings().setValue("name", QStringList("Page ##"));
    }

    // Answers the names that the dialog lists.
    static QStringList scanInto(bool ask)
    {
        {
            SettingsHelper files("ScanInto");
            files.settings().setValue("ask", ask);
        }
        QStringList saved;
        QObject user;
        // The handler counts on the click to return only after the scan, as it reads the list
        // right away. Without reject() the dialog would stay open and exec() would not return.
        testing::whenShown<DlgAcquireInto>(&user, [&](DlgAcquireInto *dialog) {
            press(dialog, QDialogButtonBox::Ok);
            const auto *list = dialog->findChild<QListWidget *>();
            for (int row = 0; row < list->count(); ++row)
                saved += QFileInfo(list->item(row)->text()).fileName();
            dialog->reject();
        });
        DlgAcquireInto(nullptr).exec();
        return saved;
    }

private slots:
    void initTestCase()
    {
        testing::startImageLibrary();
        const QString drivers = folder.filePath("drivers");
        // Only the test driver is listed, so a real scanner on the machine can't change the number
        // of devices.
        QVERIFY(testing::writeFile(drivers + "/dll.conf", "test\n"));
        QVERIFY(testing::writeFile(
            drivers + "/test.conf", "number_of_devices 2\nmode Gray\ndepth 8\ntest-picture \"Color pattern\"\n"));
        qputenv("SANE_CONFIG_DIR", drivers.toLocal8Bit());
    }

    void deviceScansAsAsked()
    {
        const QVector<platform::ScannerInfo> found = platform::scanners();
        QCOMPARE(found.size(), 2);
        QCOMPARE(found[0].device, QString("test:0"));
        QVERIFY(!found[0].maker.isEmpty() && !found[0].model.isEmpty());

        platform::Scanner scanner;
        // The configured devices are 0 and 1, so number 9 must fail and leave a message.
        QVERIFY(!scanner.open("test:9") && !scanner.error().isEmpty());
        QVERIFY(scanner.open("test:0"));
        QVERIFY(scanner.sources().contains(feeder) && scanner.resolutions().contains(300));
        // The width is cut, not rounded: 200 / 25.4 * 75 is 590.55 and gives 590 pixels, and 150
        // dpi give 1181. Gray at 150 dpi comes last and stays set for the scans below.
        for (const auto &[mode, dpi] : { qMakePair(QString("Color"), 75), qMakePair(QString("Gray"), 150) }) {
            QVERIFY(scanner.setMode(mode) && scanner.setResolution(dpi));
            int last = 0;
            const QImage page = scanner.scan([&last](int percent) { return (last = percent) >= 0; });
            // The whole glass is 20 cm wide.
            QCOMPARE(page.width(), int(200 / 25.4 * dpi));
            // Images store whole dots per meter: 75 dpi become 2953, and 2953 * 0.0254 is 75.006,
            // hence the rounding.
            QCOMPARE(qRound(page.dotsPerMeterX() * 0.0254), dpi);
            QCOMPARE(page.isGrayscale(), mode == "Gray");
            QVERIFY(last > 0);
        }
        // Areas are fractions of the glass. Half of its width gives 590 pixels at 150 dpi and a
        // quarter gives 295. The second area replaces the first and isn't taken within it.
        for (const QRectF &area : { QRectF(0.5, 0.5, 0.5, 0.25), QRectF(0, 0, 0.25, 0.5) }) {
            scanner.setArea(area);
            QCOMPARE(scanner.scan([](int) { return true; }).width(), int(area.width() * 200 / 25.4 * 150));
        }
        // A callback that answers false cancels the scan. That gives no image but isn't an error,
        // and the scanner must work again afterwards.
        QVERIFY(scanner.scan([](int) { return false; }).isNull() && scanner.error().isEmpty());
        QVERIFY(!scanner.scan([](int) { return true; }).isNull());
    }

    void feederIsReadUntilItIsEmptyAndNothingIsReplaced()
    {
        const QString into = folder.filePath("stack");
        // Differs from "Page 03.png" in case only, and still has to count as taken on a file
        // system that tells them apart.
        QVERIFY(testing::writeFile(into + "/PAGE 03.png", "mine"));
        choose(feeder, 1, "png", into);
        const QStringList saved = scanInto(false);
        QCOMPARE(saved.size(), 10);
        QCOMPARE(saved.mid(0, 3), QStringList({ "Page 01.png", "Page 02.png", "Page 04.png" }));
        QCOMPARE(testing::readFile(into + "/PAGE 03.png"), QByteArray("mine"));
        QCOMPARE(QImage(into + "/Page 01.png").size(), QSize(590, 590));
        QCOMPARE(qRound(QImage(into + "/Page 01.png").dotsPerMeterX() * 0.0254), 75);
        // Ten sheets use the numbers 1, 2 and 4 to 11, so the next scan begins with 12.
        QCOMPARE(SettingsHelper("ScanInto").settings().value("number").toInt(), 12);
    }

    void userDecidesAboutFilesThatExist()
    {
        const QString into = folder.filePath("asked");
        // 1 stands for keeping the file, where the page moves on to number 2, and 0 for replacing
        // it. The page left by the first pass doesn't disturb the second, which stays at number 1.
        for (const int button : { 1, 0 }) {
            QVERIFY(testing::writeFile(into + "/PAGE 01.png", "mine"));
            choose("Flatbed", 1, "png", into);
            QObject user;
            QStringList saved;
            // The buttons stand in the order of the desktop, so the question is answered by its text.
            testing::whenShown<QMessageBox>(&user, [button](QMessageBox *box) {
                // Leaves the loop with the first click, as the answered box may close. For 1, the
                // first button without "Replace" is taken.
                for (QAbstractButton *choice : box->buttons()) {
                    if (choice->text().contains("Replace") == (button == 0))
                        return choice->click();
                }
            });
            saved = scanInto(true);
            QCOMPARE(saved, QStringList(button == 0 ? "PAGE 01.png" : "Page 02.png"));
            QCOMPARE(testing::readFile(into + "/PAGE 01.png") == "mine", button == 1);
        }
    }

    void pageThatCannotBeSavedIsNotLost()
    {
        const QString into = folder.filePath("locked");
        QVERIFY(testing::writeFile(into + "/note", "x"));
        choose("Flatbed", 1, "png", into);
        // A name longer than any file system takes.
        SettingsHelper("ScanInto").settings().setValue("name", QStringList(QString(300, 'n')));
        QObject user;
        int tries = 0;
        // Answers each box, not just one: the first attempt is repeated, and the second failure is
        // answered by discarding. "iscard" fits the word with a large or a small D.
        testing::whileShown<QMessageBox>(&user, [&](QMessageBox *box) {
            ++tries;
            for (QAbstractButton *choice : box->buttons()) {
                if (choice->text().contains(tries == 1 ? "again" : "iscard"))
                    return choice->click();
            }
        });
        QCOMPARE(scanInto(false), QStringList());
        QCOMPARE(tries, 2);
    }

    void chosenScannerIsRemembered()
    {
        QObject user;
        QStringList offered;
        testing::whenShown<QInputDialog>(&user, [&](QInputDialog *dialog) {
            offered = dialog->comboBoxItems();
            // Takes the last entry, so the remembered device can't merely be the first one by
            // default.
            dialog->setTextValue(offered.last());
            dialog->accept();
        });
        TwainEx(nullptr, nullptr).selectSource();
        // Two of one kind have to differ in the list.
        QVERIFY(offered.size() == 2 && offered[0] != offered[1]);
        QCOMPARE(ScanPanel::rememberedDevice(), QString("test:1"));
    }

    void windowClosesAfterTheScan()
    {
        choose("Flatbed", 1);
        QWidget window;
        TwainEx scanner(this, &window);
        QVector<Bitmap> pages;
        connect(&scanner, &TwainEx::scanDone, this, [&](const Bitmap &page) { pages += page; });
        // The first pass scans the whole glass. The second selects the upper left quarter in the
        // preview, so its page is half as wide: 295 instead of 590 pixels.
        for (const bool framed : { false, true }) {
            // The handler is tied to this object, which goes at the end of the pass, so scan() has
            // to show its dialog before it returns.
            QObject user;
            testing::whenShown<QDialog>(&user, [framed](QDialog *dialog) {
                if (framed) {
                    dialog->findChild<QPushButton *>("preview")->click();
                    auto *preview = dialog->findChild<MyBitmapView *>();
                    QVERIFY(preview->isVisible());
                    // The selection is in pixels of the preview image, so the preview has to be
                    // there when click() returns.
                    preview->setSelection(QRect(QPoint(), preview->imageSize() / 2));
                }
                press(dialog, QDialogButtonBox::Ok);
            });
            scanner.scan();
        }
        QCOMPARE(pages.size(), 2);
        QCOMPARE(pages[0].xDpi(), 75);
        QCOMPARE(pages[0].width(), 590);
        QCOMPARE(pages[1].width(), 295);
    }
};

TEST_CLASS(AcquireTest)
#include "acquire_test.moc"
