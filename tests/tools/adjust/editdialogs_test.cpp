// The dialogs for one edit each: rotation, resolution, colour depth, palette, user filters.
#include "core/appsettings.h"
#include "libzov/ops/zovops.h"
#include "tests/tools/adjust/editrun.h"
#include "tests/tools/namedregion.h"
#include "tools/adjust/dlgchangedepth.h"
#include "tools/adjust/dlgpalette.h"
#include "tools/adjust/dlgrotate.h"
#include "tools/adjust/dlgsetdpi.h"
#include "tools/adjust/dlguserfilter.h"
#include "tools/adjust/palettefile.h"
#include "tools/adjust/removebackground.h"
#include "tools/adjust/sizeprocesses.h"

#include <QCheckBox>
#include <QFileDialog>
#include <QLineEdit>
#include <QListWidget>
#include <QMessageBox>
#include <QPainter>
#include <QRadioButton>
#include <QSpinBox>
#include <QToolButton>

using namespace testing;

class EditDialogsTest : public QObject {
    Q_OBJECT

private slots:
    void initTestCase() { startImageLibrary(); }

    void rotationCropsWhatIsEmpty()
    {
        const std::tuple<double, QSize> cases[] = { { 10, { 328, 246 } }, { -10, { 328, 246 } }, { 45, { 242, 181 } },
            { 90, { 300, 400 } }, { 180, { 400, 300 } }, { -180, { 400, 300 } } };
        for (const auto &[angle, size] : cases) {
            EditRun run(Bitmap::fromImage(quadrants(400, 300)));
            auto *dialog = new DlgRotate(nullptr);
            const auto use = [&, angle = angle] {
                dialog->findChild<QCheckBox *>("cbCrop")->setChecked(true);
                dialog->findChild<QCheckBox *>("cbPreview")->setChecked(true);
                // Accepted before a preview of it could begin.
                dialog->findChild<QDoubleSpinBox *>("sbAngle")->setValue(angle);
            };
            QVERIFY(run.run(dialog, use, QDialogButtonBox::Ok));
            QCOMPARE(run.view.bitmap().size(), size);
        }
    }

    void aStraightenedPageLooksLikeItsPaper()
    {
        const QColor paper(244, 240, 226);
        QImage page(400, 500, QImage::Format_RGB32);
        page.fill(paper);
        QPainter painter(&page);
        painter.translate(200, 250);
        painter.rotate(1.5);
        for (int y = -160; y <= 160; y += 20)
            painter.fillRect(-150, y, 300, 6, Qt::black);
        painter.end();
        Bitmap result;
        ZovDeskew().process(result, Bitmap::fromImage(page), QRect());
        const QImage straight = result.toImage();
        QVERIFY(straight.width() > page.width());
        for (const QPoint &corner : { QPoint(), QPoint(straight.width() - 1, 0), QPoint(0, straight.height() - 1) })
            QCOMPARE(straight.pixelColor(corner), paper);
        // The lines end at the height at which they began.
        const auto topOfInk = [&](int x) {
            int y = 0;
            while (qGray(straight.pixel(x, y)) > 128)
                ++y;
            return y;
        };
        const int middle = straight.width() / 2;
        QVERIFY(qAbs(topOfInk(middle - 140) - topOfInk(middle + 140)) <= 1);
    }

    void namedRegionsFollowThePixels()
    {
        const Bitmap picture = pictureWithRegion();
        const auto rotated = [](double angle, bool crop) {
            auto process = std::make_unique<BitmapProcessRotate>();
            process->angle = angle;
            process->crop = crop;
            process->smooth = true;
            return process;
        };
        const auto resized = [] {
            auto process = std::make_unique<BitmapProcessResize>();
            process->width = 100;
            process->height = 90;
            process->method = ZOV_RESIZE_TRIANGLE;
            return process;
        };
        const auto onCanvas = [](int width, int height, int position) {
            auto process = std::make_unique<BitmapProcessCanvasResize>();
            process->width = width;
            process->height = height;
            process->position = position;
            return process;
        };
        const auto shifted = [](int method) {
            auto process = std::make_unique<BitmapProcessOffset>();
            process->horz = -70;
            process->vert = -20;
            process->method = method;
            return process;
        };
        auto trimmed = std::make_unique<BitmapProcessAutoCrop>();
        trimmed->direction = ZOV_SIDE_LEFT | ZOV_SIDE_TOP;
        std::unique_ptr<BitmapProcessBase> processes[] = { rotated(30, false), rotated(-20, true), rotated(90, false),
            resized(), onCanvas(300, 200, 8), onCanvas(150, 100, 1), shifted(2), std::move(trimmed) };
        for (const auto &process : processes) {
            Bitmap result;
            process->process(result, picture, QRect());
            QVERIFY2(regionIsOnItsPlace(result), typeid(*process).name());
        }
    }

    void theViewsOwnGridComesBack()
    {
        for (const bool shown : { false, true }) {
            EditRun run(Bitmap::fromImage(quadrants(40, 30)));
            run.view.setShowGrid(shown);
            auto *dialog = new DlgRotate(nullptr);
            const auto use = [&] {
                for (const bool wanted : { true, false }) {
                    dialog->findChild<QCheckBox *>("cbGrid")->setChecked(wanted);
                    QCOMPARE(run.view.showGrid(), wanted);
                }
            };
            run.run(dialog, use, QDialogButtonBox::Cancel);
            QCOMPARE(run.view.showGrid(), shown);
        }
    }

    void everyDepthOfEveryPicture()
    {
        const std::tuple<const char *, int, int> depths[] = { { "Binary", 1, 1 }, { "Grayscale", 1, 8 },
            { "Colors", 1, 8 }, { "24 bits", 3, 8 }, { "32 bits", 4, 8 } };
        for (const auto &[kind, picture] : everyKindOfPicture()) {
            for (const auto &[text, components, bits] : depths) {
                EditRun run(picture);
                run.view.setSelection(QRect(5, 5, 20, 20)); // of which no part can have a depth of its own
                auto *dialog = new DlgChangeDepth(nullptr);
                const auto use = [&, text = text] {
                    for (QRadioButton *button : dialog->findChildren<QRadioButton *>()) {
                        if (button->text() == text)
                            button->click();
                    }
                };
                QVERIFY2(run.run(dialog, use, QDialogButtonBox::Ok), kind);
                QCOMPARE(run.view.bitmap().componentCount(), components);
                QCOMPARE(run.view.bitmap().bitsPerComponent(), bits);
            }
        }
    }

    void theMaskOfTheAddOnBecomesTransparency()
    {
        EditRun run(Bitmap::fromImage(quadrants(41, 30)));
        const auto remove = [&run] {
            QObject user;
            whileShown<QMessageBox>(&user, [&run](QMessageBox *message) {
                ++run.messages;
                message->reject();
            });
            BitmapViewProcess edit(&run.view, &run.stack);
            removeBackground(nullptr, edit);
        };
        remove();
        QCOMPARE(run.messages, 1);
        QCOMPARE(run.stack.index(), 4);

        const QString addOns = AppSettings::instance()->userAddOnsFolder();
        QVERIFY(QDir().mkpath(addOns));
        QVERIFY(QFile::copy(programPath("libBackgroundRemover.so"), addOns + "BackgroundRemover.so"));
        remove();
        QCOMPARE(run.messages, 1);
        QCOMPARE(run.stack.index(), 5);
        QCOMPARE(run.shown().pixelColor(19, 2), QColor(Qt::red));
        QCOMPARE(run.shown().pixelColor(20, 29).alpha(), 0);
    }

    void resolutionIsSetOnACopy()
    {
        Bitmap image = Bitmap::fromImage(quadrants(300, 200));
        image.setDpi(300, 200, false);
        const Bitmap shared = image;
        QObject user;
        whenShown<DlgSetDpi>(
            &user, [](DlgSetDpi *dialog) { QTest::keyClick(dialog->findChild<QSpinBox *>("sbX"), Qt::Key_Return); });
        QVERIFY(!DlgSetDpi(nullptr).exec(image));
        whenShown<DlgSetDpi>(&user, [](DlgSetDpi *dialog) {
            QCOMPARE(dialog->findChild<QSpinBox *>("sbY")->value(), 200);
            dialog->findChild<QSpinBox *>("sbX")->setValue(100);
            QVERIFY(dialog->findChild<QLabel *>("lInfo")->text().startsWith("3.00 x 2.00 in"));
            dialog->accept();
        });
        QVERIFY(DlgSetDpi(nullptr).exec(image));
        QCOMPARE(QSize(image.xDpi(), image.yDpi()), QSize(100, 100));
        QCOMPARE(QSize(shared.xDpi(), shared.yDpi()), QSize(300, 200));

        for (int y : { 0, 250 }) {
            whenShown<DlgSetDpi>(&user, [y](DlgSetDpi *dialog) {
                dialog->findChild<QSpinBox *>("sbX")->setValue(0);
                dialog->findChild<QPushButton *>("pbLink")->setChecked(false);
                dialog->findChild<QSpinBox *>("sbY")->setValue(y);
                dialog->accept();
            });
            QCOMPARE(DlgSetDpi(nullptr).exec(image), y > 0);
            QCOMPARE(QSize(image.xDpi(), image.yDpi()), y ? QSize(250, 250) : QSize(100, 100));
        }
    }

    void palettesComeBackFromEachFormat()
    {
        QTemporaryDir folder;
        BitmapPalette palette;
        for (int i = 0; i < 256; ++i) {
            palette.red[i] = uchar(i);
            palette.green[i] = uchar(255 - i);
            palette.blue[i] = uchar(7 * i);
        }
        for (int format = 0; format <= int(PaletteFormat::Windows); ++format) {
            const QString path = folder.filePath(QString::number(format));
            QVERIFY(savePaletteFile(path, palette, PaletteFormat(format)));
            BitmapPalette loaded;
            QVERIFY(loadPaletteFile(path, loaded));
            QCOMPARE(loaded.colorCount, 256);
            QVERIFY(!memcmp(loaded.red, palette.red, 256) && !memcmp(loaded.green, palette.green, 256)
                && !memcmp(loaded.blue, palette.blue, 256));
        }
        QVERIFY(!savePaletteFile(folder.filePath("none/x.pal"), palette, PaletteFormat::Windows));
    }

    void aPaletteAsksBeforeItReplaces()
    {
        QTemporaryDir folder;
        const QString name = folder.filePath("colours");
        writeFile(name + ".pal", "mine");
        QObject user;
        whenShown<DlgPalette>(&user, [&](DlgPalette *dialog) {
            whenShown<QFileDialog>(&user, [&](QFileDialog *chooser) {
                chooser->findChild<QLineEdit *>("fileNameEdit")->setText(name);
                static_cast<QDialog *>(chooser)->accept();
            });
            whenShown<QMessageBox>(&user, [](QMessageBox *box) { box->button(QMessageBox::No)->click(); });
            dialog->findChild<QPushButton *>("pbSave")->click();
            dialog->reject();
        });
        BitmapPalette palette;
        QVERIFY(!DlgPalette().exec(palette));
        QCOMPARE(readFile(name + ".pal"), "mine");
    }

    void palettesOfOtherPrograms()
    {
        QTemporaryDir folder;
        const std::tuple<const char *, QByteArray, int, QColor> cases[] = {
            { "a.gpl", "GIMP Palette\nName: Two words\nColumns: 4\n#\n 10  20\t30\tDark blue\n", 256, { 10, 20, 30 } },
            { "a.pal", "JASC-PAL\r\n0100\r\n2\r\n10 20 30\r\n1 2 3\r\n", 2, { 10, 20, 30 } },
            { "b.pal", "JASC-PAL\r\n0100\r\n99999999\r\n10 20 30\r\n", 256, { 10, 20, 30 } },
            { "c.pal", "JASC-PAL\r\n0100\r\n-5\r\n10 20 30\r\n", -1, {} },
            { "d.pal", QByteArray(768, 9), 256, { 9, 9, 9 } },
            { "e.pal", QByteArray(767, 9), -1, {} },
            { "f.ACT", QByteArray("\x0a\x14\x1e", 3), 256, { 10, 20, 30 } },
            { "g.aco", QByteArray::fromHex("00010001 0000 0a00 1400 1e00 0000"), 256, { 10, 20, 30 } },
            { "h.pal", "", -1, {} },
            { "i.pal", "RIFF", -1, {} },
        };
        for (const auto &[name, content, count, first] : cases) {
            const QString path = folder.filePath(name);
            QVERIFY(writeFile(path, content));
            BitmapPalette palette;
            palette.colorCount = -1;
            QCOMPARE(loadPaletteFile(path, palette), count >= 0);
            QCOMPARE(palette.colorCount, count);
            if (count >= 0)
                QCOMPARE(QColor(palette.red[0], palette.green[0], palette.blue[0]), first);
        }
    }

    void userFiltersAreRead()
    {
        const UserFilterFile file = UserFilterFile::parse("# Lumora UDF v1.0 (do not edit)\n  A  b | 3 1 0 | 5x2 7 \r\n"
                                                          "# mine\nshort | 3 1 | 1\nhuge | 9 1 0 | 1x99999999\n"
                                                          " #1 | 7 0 500 | 1x99999999 \r\n");
        QCOMPARE(file.filters.size(), 2);
        QCOMPARE(file.filters[0].name, "A b");
        QVERIFY((file.filters[0].values == std::array<int, 49>{ 5, 5, 7 }));
        QCOMPARE(file.filters[1].name, "#1");
        QCOMPARE(file.filters[1].divisor, 1);
        // What could not be read is still there after a save.
        const UserFilterFile again = UserFilterFile::parse(file.toText());
        QVERIFY(again.filters == file.filters);
        QCOMPARE(again.otherLines, QStringList({ "# mine", "short | 3 1 | 1", "huge | 9 1 0 | 1x99999999" }));
    }

    void aChosenFilterShowsAtOnce()
    {
        EditRun run(Bitmap::fromImage(quadrants(40, 30)));
        const QImage before = run.shown();
        auto *dialog = new DlgUserFilter(nullptr);
        const auto use = [&] {
            dialog->findChild<QListWidget *>()->setCurrentRow(4);
            QTRY_VERIFY(run.shown() != before);
        };
        QVERIFY(!run.run(dialog, use, QDialogButtonBox::Cancel));
        QCOMPARE(run.shown(), before);
    }

    void deletingAFilterLeavesTheOthersAlone()
    {
        EditRun run(Bitmap::fromImage(quadrants(40, 30)));
        auto *dialog = new DlgUserFilter(nullptr);
        const auto use = [&] {
            auto *list = dialog->findChild<QListWidget *>();
            const int count = list->count();
            list->setCurrentRow(count - 2);
            dialog->findChild<QToolButton *>("tbDelete")->click();
            QCOMPARE(dialog->findChild<QLineEdit *>("leName")->text(), "9. Vintage");
            dialog->findChild<QToolButton *>("tbDelete")->click();
            QCOMPARE(list->count(), count - 2);
            dialog->findChild<QToolButton *>("tbAdd")->click();
            dialog->findChild<QSpinBox *>("sbBias")->setValue(50);
        };
        QVERIFY(run.run(dialog, use, QDialogButtonBox::Ok));
        QCOMPARE(run.shown().pixelColor(10, 10), QColor(50, 50, 50));
        UserFilterFile file;
        QVERIFY(file.load());
        QCOMPARE(file.filters.size(), 9);
        QCOMPARE(file.filters[7].name, "7. Sharp & Bright");
        QCOMPARE(file.filters[8].bias, 50);
    }
};

TEST_CLASS(EditDialogsTest)
#include "editdialogs_test.moc"
