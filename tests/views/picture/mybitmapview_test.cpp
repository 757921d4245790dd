#include "core/turnedrect.h"
#include "image/loadparams.h"
#include "image/zovfrontend.h"
#include "metadata/xmp/xmpmetadata.h"
#include "tests/image/testimages.h"
#include "views/edit/bitmapprocesses.h"
#include "views/filelist/myhistogram.h"
#include "views/picture/mybitmapview.h"
#include "views/picture/mybitmapwidget.h"
#include "views/picture/mymovie.h"
#include "views/picture/panwidget.h"

#include <QProcess>
#include <QScrollBar>

using namespace testing;

namespace {

struct View : MyBitmapView {
    explicit View(const Bitmap &image, int fit = FitLarger)
    {
        resize(800, 600);
        setFit(fit);
        setBitmap(QString(), image, ZovFileInfo());
    }

    void mouse(QEvent::Type type, const QPoint &position, Qt::MouseButton button, Qt::KeyboardModifiers modifiers)
    {
        QMouseEvent event(type, position, type == QEvent::MouseMove ? Qt::NoButton : button,
            type == QEvent::MouseButtonRelease ? Qt::NoButton : button, modifiers);
        QApplication::sendEvent(this, &event);
    }

    void drag(const QPoint &from, const QPoint &to, Qt::MouseButton button = Qt::LeftButton,
        Qt::KeyboardModifiers modifiers = {})
    {
        mouse(QEvent::MouseButtonPress, from, button, modifiers);
        mouse(QEvent::MouseMove, to, button, modifiers);
        mouse(QEvent::MouseButtonRelease, to, button, modifiers);
    }

    QImage picture() { return grab().toImage().convertToFormat(QImage::Format_RGB32); }
};

struct Cut : BitmapProcessBase {
    Bitmap &process(Bitmap &result, const Bitmap &source, const QRect &area) override
    {
        return result = source.copy(area);
    }
};

Bitmap blank(int width, int height)
{
    return Bitmap(width, height, ZOV_GREY);
}

// An animated GIF. Each frame has a grey of its own, and takes a few kilobytes: codes for ever longer runs.
QByteArray plainFrames(int side, int count)
{
    const int clear = 4, end = 5;
    QByteArray codes;
    quint32 bits = 0;
    int waiting = 0, width = 3;
    const auto append = [&](int code) {
        bits |= quint32(code) << waiting;
        for (waiting += width; waiting >= 8; waiting -= 8, bits >>= 8)
            codes.append(char(bits));
    };
    append(clear);
    for (int run = 1, left = side * side; left > 0; left -= run++) {
        const int length = qMin(run, left);
        append(length == 1 ? 0 : end + length - 1);
        width += run > 1 && end + run == 1 << width;
    }
    append(end);
    codes.append(char(bits));

    const QByteArray size = QByteArray(1, char(side)) + char(side >> 8) + char(side) + char(side >> 8);
    QByteArray gif = "GIF89a" + size + QByteArray(3, 0);
    for (int frame = 0; frame < count; ++frame) {
        gif += QByteArray::fromHex("21f904040a000000 2c00000000") + size + char(0x81) + QByteArray(3, char(frame))
            + QByteArray(9, 0) + char(2);
        for (int i = 0; i < codes.size(); i += 255)
            gif += char(qMin(255, codes.size() - i)) + codes.mid(i, 255);
        gif += char(0);
    }
    return gif + ';';
}

} // namespace

class MyBitmapViewTest : public QObject {
    Q_OBJECT

    QTemporaryDir folder;

private slots:
    void initTestCase() { startImageLibrary(); }

    void htmlColorsAreThoseOfWebPages()
    {
        QImage image(8, 8, QImage::Format_RGB32);
        image.fill(QColor(120, 167, 133));
        const Bitmap photo = Bitmap::fromImage(image);
        const QByteArray profile = readFile(ZOV::adobeRgbProfilePath());
        zovSetMetadataBlock(&photo.zovBitmap()->metadata, ZOV_BLOCK_ICC, profile.constData(), profile.size());
        const QColor seen = photo.toSrgb().toImage().pixelColor(3, 3);
        QVERIFY(qAbs(seen.red() - 120) > 5);
        const QString info = View(photo).pixelInfo(3, 3);
        QVERIFY2(info.contains("RGB (120,167,133)") && info.contains("HTML (" + seen.name() + ')'), qPrintable(info));
    }

    void namesThePixelUnderThePointerAfterAZoom()
    {
        View view(blank(4000, 3000));
        QCursor::setPos(view.mapToGlobal(QPoint(400, 300)));
        QSignalSpy cursor(&view, &MyBitmapView::cursorChanged);
        view.setZoom(10000);
        QVERIFY(!cursor.isEmpty());
        QCOMPARE(cursor.last().at(0).toPoint(), QPoint(2000, 1500));
    }

    void fits()
    {
        const struct {
            QSize image;
            int mode;
            QSize shown;
        } cases[] = {
            { { 4000, 3000 }, 1, { 800, 600 } },
            { { 4000, 3000 }, 0, { 4000, 3000 } },
            { { 4000, 3000 }, 6, { 4000, 3000 } },
            { { 200, 100 }, 1, { 200, 100 } },
            { { 200, 100 }, 2, { 800, 400 } },
            { { 200, 100 }, 3, { 800, 400 } },
            { { 200, 100 }, 4, { 1200, 600 } },
            { { 200, 100 }, 6, { 800, 400 } },
            { { 100, 200 }, 5, { 800, 1600 } },
            { { 9000, 1 }, 1, { 800, 1 } },
        };
        for (const auto &c : cases)
            QCOMPARE(View(blank(c.image.width(), c.image.height()), c.mode).displaySize(), c.shown);

        Bitmap fax = blank(200, 100);
        fax.setDpi(300, 150, false);
        QCOMPARE(View(fax).displaySize(), QSize(200, 200));
    }

    void zoomsInStepsAroundTheAnchor()
    {
        View view(blank(4000, 3000), MyBitmapView::NoFit);
        QCOMPARE(view.zoomLevels(),
            QVector<int>({ 2, 3, 4, 5, 7, 9, 13, 18, 26, 36, 51, 71, 100, 142, 200, 283, 400, 566, 800, 1132, 1600 }));
        view.centerOn(2000, 1500);
        QCOMPARE(view.scrollPosition(), QPoint(1600, 1200));
        const QPoint anchor(100, 50);
        view.zoomInAt(&anchor);
        QCOMPARE(view.zoomX(), 142.0f);
        QVERIFY((view.mapToImage(anchor) - QPoint(1700, 1250)).manhattanLength() <= 2);
        view.setZoom(0);
        view.zoomOut();
        QCOMPARE(view.zoomX(), 1.0f);
    }

    void panningShowsWhatAFreshViewWould()
    {
        const Bitmap image = Bitmap::fromImage(noise(2000, 1500));
        for (int zoom : { 7100, 10000, 28300 }) {
            View panned(image), fresh(image);
            for (View *view : { &panned, &fresh }) {
                view->setZoomFilters(0, 0);
                view->setZoom(zoom);
            }
            panned.picture();
            panned.drag({ 300, 300 }, { 263, 351 }, Qt::RightButton);
            fresh.setXPosition(panned.scrollPosition().x());
            fresh.setYPosition(panned.scrollPosition().y());
            QCOMPARE(panned.picture(), fresh.picture());
            if (zoom == 10000)
                QCOMPARE(panned.picture(), image.toImage(QRect(panned.scrollPosition(), panned.size())));
        }
    }

    void everyFilterPutsThePictureInItsPlace()
    {
        for (int filter : { -1, 0, 4 }) {
            for (int zoom : { 5000, 160000 }) {
                View view(Bitmap::fromImage(quadrants(1000, 800)));
                view.setZoomFilters(filter, filter);
                view.setZoom(zoom);
                view.centerOn(500, 400);
                const QImage picture = view.picture();
                QVERIFY(isNear(picture.pixel(380, 280), qRgb(255, 0, 0)));
                QVERIFY(isNear(picture.pixel(420, 280), qRgb(0, 255, 0)));
                QVERIFY(isNear(picture.pixel(380, 320), qRgb(0, 0, 255)));
            }
        }
    }

    void aFineGridEnds()
    {
        View view(blank(1000, 100));
        GridSettings grid;
        grid.horizontalSpacing = 1;
        grid.useSubdivisions = grid.spacingInImagePixels = true;
        grid.verticalMode = GridSettings::Divisions;
        QCOMPARE(GridSettings::fromByteArray(grid.toByteArray()).verticalMode, grid.verticalMode);
        view.setGridSettings(grid);
        view.setShowGrid(true);
        QVERIFY(qRed(view.picture().pixel(5, 301)) > 0);
    }

    void theMouseSelectsMovesAndTurns()
    {
        View view(blank(800, 600));
        view.setInteractionFlags(MyBitmapView::SelectionMode | MyBitmapView::RotationHandle);
        view.drag({ 300, 250 }, { 101, 101 });
        QCOMPARE(view.selectionRect(), QRect(101, 101, 200, 150));
        view.drag({ 200, 200 }, { 790, 210 });
        QCOMPARE(view.selectionRect(), QRect(600, 111, 200, 150));
        view.drag({ 600, 180 }, { 650, 400 });
        QCOMPARE(view.selectionRect(), QRect(650, 111, 150, 150));
        const QPoint center = view.selectionRect().center();
        view.drag(center - QPoint(88, 0), center - QPoint(0, 88));
        QCOMPARE(qRound(view.selectionAngle()), 90);
        view.drag({ 10, 10 }, { 90, 40 }, Qt::LeftButton);
        QCOMPARE(view.selectionAngle(), 0.0);
        view.drag({ 400, 400 }, { 400, 400 });
        QVERIFY(view.selectionRect().isEmpty());
    }

    void zoomsToADraggedRectangle()
    {
        View view(blank(800, 600));
        view.setInteractionFlags(MyBitmapView::RectangleDrags);
        view.drag({ 100, 100 }, { 299, 249 }, Qt::LeftButton, Qt::ControlModifier);
        QCOMPARE(view.zoomX(), 400.0f);
        QCOMPARE(view.scrollPosition(), QPoint(400, 400));
    }

    void onlyARightClickOpensTheMenu()
    {
        View view(blank(2000, 2000), MyBitmapView::NoFit);
        QSignalSpy menu(&view, &MyBitmapView::contextMenuRequested);
        view.drag({ 300, 300 }, { 200, 200 }, Qt::RightButton);
        QCOMPARE(menu.size(), 0);
        view.drag({ 300, 300 }, { 300, 300 }, Qt::RightButton);
        QCOMPARE(menu.size(), 1);
    }

    void ratiosShapeTheSelection()
    {
        const struct {
            int preset;
            QRect given, fitted;
            int dpi = 300;
        } cases[] = {
            { 5, { 0, 0, 1000, 1000 }, { 0, 0, 1000, 750 } },
            { 21, { 0, 0, 10, 10 }, { 0, 0, 1772, 1181 } },
            { 21, { 0, 0, 1500, 1500 }, { 0, 0, 1500, 1000 }, 72 },
            { 0, { 2900, 1900, 500, 500 }, { 2500, 1500, 500, 500 } },
            { 2, { 0, 0, 3000, 2000 }, { 0, 0, 2000, 2000 } },
        };
        for (const auto &c : cases) {
            Bitmap image = blank(3000, 2000);
            image.setDpi(c.dpi, c.dpi, false);
            View view(image);
            view.setSelection(c.given);
            view.setSelectionRatioPreset(c.preset);
            QCOMPARE(view.selectionRect(), c.fitted);
        }
    }

    void theSelectionIsFoundInTheFile()
    {
        const QString path = folder.filePath("turned.jpg");
        const QRect green(32, 0, 32, 16);
        for (int orientation = 1; orientation <= 8; ++orientation) {
            QVERIFY(writeJpeg(path, quadrants(64, 32), orientation));
            MyBitmapView view;
            QVERIFY(view.load(path, LoadParams::forViewer(path)));
            const QSizeF size = view.imageSize();
            const QRectF relative = turnedRect({ 0.5, 0, 0.5, 0.5 }, orientation);
            view.setSelection(QTransform::fromScale(size.width(), size.height()).mapRect(relative).toRect());
            QVERIFY(isNear(view.bitmap().toImage().pixel(view.selectionRect().center()), qRgb(0, 255, 0)));
            QCOMPARE(view.selectionInFileOrientation(), green);

            // Saved with the file's tag, the upright pixels would be turned again.
            view.reloadInfo();
            QCOMPARE(ZOV::orientationTag(view.bitmap().metadata()), 1);
        }
    }

    void namedRegionsStayOnTheShownPixels()
    {
        const QString path = folder.filePath("faces.jpg");
        for (int orientation : { 1, 3, 6 }) {
            QVERIFY(writeJpeg(path, quadrants(64, 32), orientation));
            const QStringList faces = { "-q", "-overwrite_original",
                "-RegionInfoMP={Regions=[{Rectangle=0.1|, 0.2|, 0.2|, 0.2,PersonDisplayName=Ann},"
                "{Rectangle=0.6|, 0.5|, 0.2|, 0.2,PersonDisplayName=Bob}]}" };
            QCOMPARE(QProcess::execute("exiftool", faces + QStringList(path)), 0);
            MyBitmapView view;
            QVERIFY(view.load(path, LoadParams::forViewer(path)));
            for (bool cut : { false, true }) {
                const auto places = [&] {
                    QVector<QPointF> centres;
                    for (const FaceRegion &region : XmpMetadata(view.bitmap().metadata()).regions())
                        centres += region.rect.center();
                    return centres;
                };
                if (cut) { // down to the quarter without Bob
                    const QSize size = view.bitmap().size() / 2;
                    const QPointF face = places()[0];
                    ZovBitmapProcess process([=](ZOV_BITMAP *source, ZOV_BITMAP *target, const ZOV_RECT *) {
                        return cropWithRegions(source, target,
                            { face.x() < 0.5 ? 0 : size.width(), face.y() < 0.5 ? 0 : size.height(), size.width(),
                                size.height() });
                    });
                    view.applyProcess(&process);
                }
                const QVector<QPointF> before = places();
                view.reloadInfo();
                const QVector<QPointF> after = places();
                const int count = cut ? 1 : 2;
                QVERIFY(before.size() == count && after.size() == count);
                for (int i = 0; i < count; ++i)
                    QVERIFY((before[i] - after[i]).manhattanLength() < 1e-3);
                // So does one that is given another name in the file.
                const QString name = cut ? "Zoe" : "Eve";
                QCOMPARE(QProcess::execute("exiftool",
                             { "-q", "-overwrite_original",
                                 "-RegionInfoMP={Regions=[{Rectangle=0.1|, 0.2|, 0.2|, 0.2,PersonDisplayName=" + name
                                     + "},{Rectangle=0.6|, 0.5|, 0.2|, 0.2,PersonDisplayName=Bob}]}",
                                 path }),
                    0);
                view.reloadInfo();
                QCOMPARE(XmpMetadata(view.bitmap().metadata()).regions().value(0).name, name);
                QVERIFY(places().size() == count && (before[0] - places()[0]).manhattanLength() < 1e-3);
            }
        }
    }

    void regionsInPixelsToo()
    {
        const QString path = folder.filePath("pixels.jpg");
        QVERIFY(writeJpeg(path, quadrants(64, 32)));
        const QStringList face = { "-q", "-overwrite_original",
            "-ImageRegion=[{PersonInImage=Ann,RegionBoundary={RbShape=rectangle,RbUnit=pixel,RbX=24,RbY=8,RbW=8,"
            "RbH=8}}]" };
        QCOMPARE(QProcess::execute("exiftool", face + QStringList(path)), 0);
        MyBitmapView view;
        QVERIFY(view.load(path, LoadParams::forViewer(path)));
        for (const int left : { 24, 8 }) {
            view.reloadInfo();
            QCOMPARE(XmpMetadata(view.bitmap().metadata()).regions().value(0).rect, QRectF(left, 8, 8, 8));
            ZovBitmapProcess crop([](ZOV_BITMAP *source, ZOV_BITMAP *target, const ZOV_RECT *) {
                return cropWithRegions(source, target, { 16, 0, 48, 32 });
            });
            view.applyProcess(&crop);
        }
    }

    void aPreviewStandsForTheWholeFile()
    {
        ZovFileInfo info;
        info.setPlainImage(1600, 1200, 0);
        info.reduced = true;
        MyBitmapView view;
        view.setBitmap(QString(), blank(400, 299), info);
        QCOMPARE(view.pixelFactor(), 4);
        QCOMPARE(view.imageSize().width(), 1600);
        view.setBitmap(QString(), blank(400, 250), info);
        QVERIFY(view.pixelFactor() == 1 && view.isReduced());
    }

    void anEditReplacesTheImage()
    {
        View view(blank(300, 200));
        view.createHistogram(QByteArray());
        view.setHistogramVisible(true);
        view.setSelection({ 10, 10, 50, 40 });
        QSignalSpy changed(&view, &MyBitmapView::imageChanged);
        Cut cut;
        QVERIFY(view.applyProcess(&cut));
        QCOMPARE(changed.size(), 1);
        QCOMPARE(view.fileInfo().info.width, 50);
        QVERIFY(view.selectionRect().isEmpty());

        MyHistogram restored(&view);
        view.histogram()->setStyle(MyHistogram::Blue);
        QVERIFY(restored.restoreState(view.histogramState()));
        QCOMPARE(restored.histogramStyle(), int(MyHistogram::Blue));
        view.clear();
        QVERIFY(!view.applyProcess(&cut));
    }

    void playsAndStepsAnAnimation()
    {
        // Two frames of one pixel, black and white, ten milliseconds each.
        const QString path = dataPath("views/picture/blink.png");
        MyBitmapView view;
        view.setUseAnimation(true);
        QSignalSpy ended(&view, &MyBitmapView::animationEnded), stopped(&view, &MyBitmapView::animationStopped);
        view.show();
        QVERIFY(view.loadPage(path, 0));
        QTRY_VERIFY(ended.size() >= 2);
        view.firstPage();
        view.nextPage();
        QCOMPARE(stopped.size(), 1);
        QCOMPARE(view.currentPage(), 1);
        QCOMPARE(view.bitmap().toImage().pixel(0, 0), qRgb(255, 255, 255));
    }

    void aHiddenAnimationWaits()
    {
        MyBitmapView views[2];
        for (MyBitmapView &view : views) {
            view.setUseAnimation(true);
            view.show();
            QVERIFY(view.loadPage(dataPath("views/picture/blink.png"), 0));
        }
        QSignalSpy hidden(&views[0], &MyBitmapView::animationFrameChanged);
        QSignalSpy shown(&views[1], &MyBitmapView::animationFrameChanged);
        QTRY_VERIFY(hidden.size() > 2);
        views[0].hide();
        hidden.clear();
        shown.clear();
        QTRY_VERIFY(shown.size() > 9);
        QVERIFY(hidden.size() <= 1);
        views[0].show();
        QTRY_VERIFY(hidden.size() > 2);
    }

    void aLongAnimationIsKeptPacked()
    {
        const int side = 2000, count = 60;
        const QString path = folder.filePath("long.gif");
        QVERIFY(writeFile(path, plainFrames(side, count)));
        const auto megabytes = [] { return readFile("/proc/self/statm").split(' ')[1].toLongLong() / 256; };
        const qint64 before = megabytes();
        MyMovie movie(path, zovGetFormatIndexByName("gif"));
        QCOMPARE(movie.frameCount(), count);
        for (int frame : { 0, count - 1, 1, count - 2 })
            QCOMPARE(movie.frameBitmap(frame).toImage().pixel(side - 1, side - 1), qRgb(frame, frame, frame));
        QVERIFY2(megabytes() - before < 400, qPrintable(QString::number(megabytes() - before)));
    }

    void stepsThroughPages()
    {
        const QString path = folder.filePath("pages.tif");
        ZOV_SAVE_PARAMS params;
        zovSetDefaultSaveParams(&params);
        void *writer = ZOV::beginMultiPage(path, platform::WriteAs::ownFile(), 3, &params);
        for (int width : { 10, 20, 30 })
            QCOMPARE(zovMultiPageAddBitmap(writer, blank(width, 5).zovBitmap()), 0);
        QCOMPARE(zovMultiPageEnd(writer), 0);

        MyBitmapView view;
        QVERIFY(view.loadPage(path, 0));
        for (int width : { 20, 30, 30 }) {
            view.nextPage();
            QCOMPARE(view.imageSize().width(), width);
        }
        QCOMPARE(view.currentPage(), 2);
        QVERIFY(QFile::remove(path));
        view.firstPage();
        QCOMPARE(view.imageSize().width(), 30);
    }

    void theHostFollowsTheView()
    {
        MyBitmapWidget host;
        host.horizontalKeyMode = MyBitmapWidget::KeyScrollsWhenPossible;
        host.resize(400, 300);
        host.show();
        MyBitmapView *view = host.view();
        view->setNavigatorVisible(true);
        view->setBitmap(QString(), blank(2000, 100), ZovFileInfo());
        QSignalSpy right(&host, &MyBitmapWidget::rightKeyPressed);
        QTest::keyClick(view, Qt::Key_Right);
        QCOMPARE(right.size(), 1);
        QVERIFY(view->findChild<PanWidget *>()->isHidden());

        view->setZoom(20000);
        view->setXPosition(0);
        QVERIFY(host.horizontalScrollBar()->isVisible() && host.verticalScrollBar()->isHidden());
        QVERIFY(view->findChild<PanWidget *>()->isVisible());
        QTest::keyClick(view, Qt::Key_Right, Qt::ShiftModifier);
        QCOMPARE(view->scrollPosition().x(), 40);

        view->bestFit();
        QCOMPARE(view->size(), host.size());
        QCOMPARE(view->displaySize().width(), 400);
    }
};

TEST_CLASS(MyBitmapViewTest)
#include "mybitmapview_test.moc"
