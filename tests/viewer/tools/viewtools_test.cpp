#include "image/zovfrontend.h"
#include "tests/tools/namedregion.h"
#include "tests/viewer/viewerfixture.h"
#include "viewer/tools/toolprocesses.h"
#include "viewer/tools/viewaction.h"
#include "viewer/tools/watermarkobject.h"
#include "viewer/viewedits.h"
#include "views/edit/cropsize.h"
#include "views/edit/dlggrid.h"
#include "widgets/colors/mycolorbutton.h"

#include <QListWidget>

using namespace testing;

struct ToolFixture : ViewerFixture {
    explicit ToolFixture(const char *command)
    {
        quadrants(400, 200).save(path("a.png"));
        window->show();
        open("a.png");
        trigger(command);
    }

    MyBitmapView *view() const { return window->bitmapView(); }
    ViewAction *tool() const { return window->edits()->tool(); }
    QImage shown() const { return view()->bitmap().toImage().convertToFormat(QImage::Format_RGB32); }

    void press(const QString &text)
    {
        for (QAbstractButton *button : tool()->findChildren<QAbstractButton *>()) {
            if (button->text() == text)
                button->click();
        }
        QCoreApplication::sendPostedEvents(nullptr, QEvent::DeferredDelete);
    }

    void draw(const QRect &area)
    {
        emit view()->selectionStarted();
        view()->setSelection(area);
        emit view()->selectionChangedEnd();
    }
};

class ViewToolsTest : public QObject {
    Q_OBJECT

private slots:
    void initTestCase() { startImageLibrary(); }

    void turnedSelectionIsCutUpright()
    {
        for (const double angle : { 0.005, 30.0, 90.0, 200.0, 345.0 }) {
            QImage image(300, 200, QImage::Format_RGB32);
            image.fill(Qt::black);
            QPainter painter(&image);
            painter.translate(100, 80);
            painter.rotate(angle);
            painter.drawImage(-40, -20, quadrants(80, 40));
            painter.end();

            BitmapProcessCrop crop;
            crop.angle = angle;
            crop.rect = QRect(60, 60, 80, 40);
            Bitmap result;
            const QImage cut = crop.process(result, Bitmap::fromImage(image), QRect()).toImage();
            QCOMPARE(cut.size(), QSize(80, 40));
            for (const QPoint &point : { QPoint(3, 3), QPoint(76, 3), QPoint(3, 36), QPoint(76, 36) })
                QCOMPARE(cut.pixel(point), quadrants(80, 40).pixel(point));

            crop.rect = QRect(10, 16, 80, 60);
            QVERIFY(regionIsOnItsPlace(crop.process(result, pictureWithRegion(), QRect())));
        }
    }

    void cropFollowsPresetAndFields()
    {
        QVERIFY(saveCropSizes(cropSizePath(),
            { { false, 1, 1 }, { true, 120, 90, 0, CropSize::Pixel }, { true, 16, 9, 0, CropSize::Ratio } }));
        ToolFixture f("cmd_crop");
        QFile::remove(cropSizePath());
        f.tool()->findChild<QComboBox *>()->setCurrentIndex(2);
        QCOMPARE(f.view()->selectionRect(), QRect(0, 0, 120, 90));
        f.tool()->findChild<QSpinBox *>()->setValue(999);
        QCOMPARE(f.tool()->findChild<QSpinBox *>()->value(), 280);
        f.press("Crop");
        QVERIFY(!f.tool());
        QCOMPARE(f.shown(), quadrants(400, 200).copy(280, 0, 120, 90));
        f.trigger("cmd_undo");
        QCOMPARE(f.shownSize(), QSize(400, 200));
    }

    void cropGivesEachPhotoTheChosenSize()
    {
        const struct {
            CropSize chosen;
            bool swaps;
            QList<QSize> frames; // on a wide photo, an upright one, a small wide one, and a wide one again
        } cases[] = {
            { { true, 150, 100, 0, CropSize::Metric }, false,
                { { 300, 200 }, { 200, 300 }, { 30, 20 }, { 300, 200 } } },
            { { true, 150, 100, 0, CropSize::Metric }, true, { { 133, 200 }, { 200, 300 }, { 13, 20 }, { 133, 200 } } },
            { { true, 100, 50, 0, CropSize::Pixel }, false, { { 100, 50 }, { 100, 50 }, { 40, 20 }, { 100, 50 } } },
            { { true, 3, 2, 0, CropSize::Ratio }, false, { { 300, 200 }, { 200, 300 }, { 30, 20 }, { 30, 20 } } },
        };
        for (const auto &c : cases) {
            QVERIFY(saveCropSizes(cropSizePath(), { c.chosen }));
            ToolFixture f("cmd_crop");
            QFile::remove(cropSizePath());
            AppSettings::instance()->showAgain = ~0u;
            quadrants(200, 400).save(f.path("b.png"));
            quadrants(400, 200).save(f.path("d.png"));
            auto *choice = f.tool()->findChild<QComboBox *>();
            choice->setCurrentIndex(2);
            if (f.view()->selectionRect().isEmpty())
                f.draw(QRect(0, 0, 300, 200));
            if (c.swaps)
                f.press("<>");
            QList<QSize> frames;
            for (const char *name : { "a.png", "b.png", "c.png", "d.png" }) {
                QCOMPARE(f.shownName(), QString(name));
                QCOMPARE(choice->currentText(), c.chosen.displayText());
                frames << f.view()->selectionRect().size();
                f.press("Crop, Save && Next");
                QCOMPARE(f.sizeOnDisk(name), frames.last());
            }
            QCOMPARE(frames, c.frames);
        }
    }

    void cropGivesBackTheRatioThatItFound()
    {
        for (const char *found : { "cmd_selectionFree", "cmd_selectionImage" }) {
            ToolFixture f(found);
            const int before = f.view()->ratioMode();
            f.trigger("cmd_crop");
            f.tool()->findChild<QComboBox *>()->setCurrentIndex(2);
            QCOMPARE(f.view()->ratioMode(), int(ViewSelection::FixedRatio));
            f.press("Cancel");
            QCOMPARE(f.view()->ratioMode(), before);
        }
    }

    void cropWithoutSelectionChangesNothing()
    {
        ToolFixture f("cmd_crop");
        f.trigger("cmd_crop");
        QVERIFY(!f.window->isModified());
    }

    void spotlightIsOneStep()
    {
        ToolFixture f("cmd_spotlight");
        f.draw(QRect(0, 0, 20, 20));
        f.draw(QRect(380, 0, 20, 20));
        f.draw(QRect(0, 180, 20, 20));
        f.press("Undo");
        f.press("Apply");
        QCOMPARE(f.shown().pixel(5, 5), qRgb(255, 0, 0));
        QCOMPARE(f.shown().pixel(390, 5), qRgb(0, 255, 0));
        QCOMPARE(f.shown().pixel(5, 190), qRgb(0, 0, 153));
        f.trigger("cmd_undo");
        QCOMPARE(f.shown(), quadrants(400, 200));
    }

    void spotlightNeverPutsItsImageOnAnotherFile()
    {
        ToolFixture f("cmd_spotlight");
        f.draw(QRect(0, 0, 300, 20));
        QVERIFY(f.open("b.png"));
        f.window->edits()->closeTool();
        QCOMPARE(f.shown(), quadrants(50, 20));
        QVERIFY(!f.window->isModified());
    }

    void typedTextIsPaintedIn()
    {
        const auto typed = [](const QList<Qt::Key> &keys) {
            ToolFixture f("cmd_text");
            for (const Qt::Key key : keys)
                QTest::keyClick(f.view(), key);
            f.press("Apply");
            return f.shown();
        };
        const QImage letter = typed({ Qt::Key_S });
        QVERIFY(letter != quadrants(400, 200));
        QVERIFY(letter != typed({ Qt::Key_S, Qt::Key_Return, Qt::Key_S }));
        QCOMPARE(typed({ Qt::Key_Backspace, Qt::Key_S, Qt::Key_X, Qt::Key_Delete, Qt::Key_Backspace }), letter);
    }

    void textHasTheChosenColorWhateverTheProfile()
    {
        ToolFixture f("cmd_text");
        const QByteArray profile = readFile(ZOV::adobeRgbProfilePath());
        zovSetMetadataBlock(
            &f.view()->bitmap().zovBitmap()->metadata, ZOV_BLOCK_ICC, profile.constData(), size_t(profile.size()));
        const QColor brand(200, 60, 40);
        for (MyColorButton *button : f.tool()->findChildren<MyColorButton *>())
            button->setCurrentColor(brand);
        f.press("Apply");
        QVERIFY(isNear(f.view()->bitmap().toSrgb().toImage().pixel(200, 100), brand.rgb(), 3));
    }

    void typedTextIsSavedUnapplied()
    {
        ToolFixture f("cmd_text");
        AppSettings::instance()->showAgain = ~0u;
        QVERIFY(f.window->save());
        QCOMPARE(QImage(f.path("a.png")).convertToFormat(QImage::Format_RGB32), quadrants(400, 200));
        QTest::keyClick(f.view(), Qt::Key_S);
        QVERIFY(f.window->save());
        QVERIFY(QImage(f.path("a.png")).convertToFormat(QImage::Format_RGB32) != quadrants(400, 200));
    }

    void watermarkKeepsItsProportions()
    {
        const struct {
            int dx, dy;
            QRect area;
        } cases[] = {
            { 40, 40, { 0, 200, 800, 200 } },
            { 400, 0, { 0, 200, 400, 100 } },
            { -400, 0, { 400, 200, 400, 100 } },
            { 0, -50, { 0, 350, 200, 50 } },
            { 1, 0, { 0, 200, 1, 1 } },
        };
        for (const auto &c : cases) {
            WatermarkObject mark(quadrants(2000, 500));
            mark.placeInImage(800, 600);
            mark.resizeBy(c.dx, c.dy);
            QCOMPARE(mark.rect(), c.area);
        }
    }

    void drawnWatermarkIsSharpInAnySize()
    {
        ToolFixture f("cmd_text");
        f.press("Cancel");
        const QString path = f.path("half.svg");
        QVERIFY(writeFile(
            path, "<svg xmlns='http://www.w3.org/2000/svg' width='10' height='6'><rect width='5' height='6'/></svg>"));
        f.user.answers << path;
        f.window->edits()->addWatermark();
        QVERIFY(f.tool());
        for (QObject *child : f.tool()->children()) {
            if (auto *mark = dynamic_cast<WatermarkObject *>(child)) {
                mark->moveTo({ 50, 10 });
                mark->resizeBy(300, 0);
            }
        }
        f.press("Apply");
        QCOMPARE(f.shown().pixel(198, 80), qRgb(0, 0, 0));
        QCOMPARE(f.shown().pixel(202, 80), quadrants(400, 200).pixel(202, 80));
    }

    void paintingKeepsAlphaAndResolution()
    {
        for (const auto format : { QImage::Format_ARGB32, QImage::Format_Indexed8, QImage::Format_Mono }) {
            Bitmap source = Bitmap::fromImage(noise(31, 21, format)), result;
            source.setDpi(300, 150, false);
            WatermarkObject mark(quadrants(10, 10));
            mark.placeInImage(31, 21);
            BitmapProcessObject(&mark).process(result, source, QRect());
            QCOMPARE(result.toImage().pixel(11, 6), qRgb(255, 0, 0));
            QCOMPARE(result.toImage().pixel(2, 1), source.toImage().pixel(2, 1));
            QCOMPARE(QSize(result.xDpi(), result.yDpi()), QSize(300, 150));
        }
    }

    void colorMapStaysTransparent()
    {
        QImage image(2, 1, QImage::Format_Indexed8);
        image.setColorTable({ qRgba(0, 0, 0, 0), qRgba(9, 9, 9, 128) });
        image.setPixel(0, 0, 0);
        image.setPixel(1, 0, 1);
        QTemporaryDir folder;
        Bitmap mark;
        QVERIFY(image.save(folder.filePath("mark.png")) && mark.load(folder.filePath("mark.png")) == ZOV_OK);
        QCOMPARE(paintableImage(mark), image.convertToFormat(QImage::Format_ARGB32));
    }

    void presetsAreReadAndWritten()
    {
        const QByteArray items = R"(<array><item width="9"/></array><array><item width="279" height="216" unit="cm"/>
            <item width="4" visible="no"/><item label="a &amp; b" width="1.5" unit="inch"/></array></crop_size>)";
        QVERIFY(writeFile(cropSizePath(), R"(<crop_size version="1.0">)" + items));
        QVERIFY(saveCropSizes(cropSizePath(), loadCropSizes()));
        QStringList texts;
        for (const CropSize &preset : loadCropSizes())
            texts << preset.displayText() + (preset.visible ? "" : " hidden");
        QCOMPARE(texts, QStringList({ "279x216 mm", "4.00 (4:1) hidden", "a & b" }));

        QVERIFY(writeFile(cropSizePath(), R"(<crop_size version="2.0">)" + items));
        QCOMPARE(loadCropSizes().size(), 33);
        const CropSize print = loadCropSizes().at(15); // 80 x 60 mm
        QCOMPARE(print.sizeInPixels({ 4000, 2000 }, 300, 300), QSize(944, 708));
        QCOMPARE(print.sizeInPixels({ 2000, 4000 }, 300, 300), QSize(708, 944));
        const CropSize passport{ true, 35, 45, 0, CropSize::Metric };
        QCOMPARE(passport.sizeInPixels({ 4000, 2000 }, 300, 300), QSize(413, 531));
        for (const int dpi : { 0, 72, 96 }) {
            QCOMPARE(print.sizeInPixels({ 4000, 2000 }, dpi, dpi), QSize(2666, 2000));
            QCOMPARE(print.sizeInPixels({ 3000, 4500 }, dpi, dpi), QSize(3000, 4000));
        }
        QVERIFY(!saveCropSizes(cropSizePath() + "/below-a-file", {}));
        QFile::remove(cropSizePath());
    }

    void gridEditorPreviewsAndStores()
    {
        for (const bool accept : { false, true }) {
            GridSettings shown, stored;
            shown.verticalMode = GridSettings::NoLines;
            DlgGrid dialog;
            connect(&dialog, &DlgGrid::changed, this, [&](const GridSettings &grid) { shown = grid; });
            QTimer::singleShot(0, &dialog, [&] {
                auto *spacing = dialog.findChild<QSpinBox *>("sbHSpacing");
                spacing->setValue(1);
                dialog.findChild<QCheckBox *>("cbUseSub")->click();
                dialog.findChild<QLineEdit *>("leName")->setText("Fine");
                dialog.findChild<QToolButton *>("tbSave")->click();
                const auto *grids = dialog.findChild<QListWidget *>("lwGrid");
                for (int i = 0; i < 2; ++i) { // the second time it is the choice already
                    spacing->setValue(7);
                    QTest::mouseClick(
                        grids->viewport(), Qt::LeftButton, {}, grids->visualItemRect(grids->item(0)).center());
                }
                dialog.done(accept);
            });
            dialog.exec(shown);
            QCOMPARE(shown.verticalMode, int(GridSettings::NoLines));
            QCOMPARE(shown.subdivisions, accept ? 1 : 5);
            QCOMPARE(loadDefaultGrid(stored).horizontalSpacing, accept ? 1 : 40);
            QCOMPARE(AppSettings::instance()->settings().value("Grid/grids").toList().size(), 1);
        }
    }
};

TEST_CLASS(ViewToolsTest)
#include "viewtools_test.moc"
