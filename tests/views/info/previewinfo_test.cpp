/*
 * Tests the info pane with its preview, property, XMP, ExifTool and map tabs against a real folder
 * of three small pictures. Each test gets a fresh catalog, list model, selection and main window
 * from init(). select() plays the part of the file view, and the helpers then read tab titles and
 * tree rows as plain text. Much of the pane's work finishes later in the event loop, so the QTRY
 * macros wait for it, while a plain QCOMPARE demands that the result is there at once.
 */
#include "image/bitmaploadthread.h"
#include "items/model/itemselectionmodel.h"
#include "items/operations/itemprocess.h"
#include "metadata/exiftool/exiftool.h"
#include "tests/catalog/catalogfixture.h"
#include "tests/items/model/modeltesting.h"
#include "views/info/metadatainfoviews.h"
#include "views/info/previewinfo.h"
#include "views/info/previewpanelfilter.h"
#include "views/info/summarywidget.h"
#include "views/picture/myview.h"

#include <QDockWidget>
#include <QQmlExpression>
#include <QQuickItem>
#include <QQuickWidget>
#include <QTreeWidget>

// Covers the shapes that need rows of their own: a text in two languages, a list, a structure, and
// a position for the map.
static const QByteArray packet
    = "<x:xmpmeta xmlns:x='adobe:ns:meta/'>"
      "<rdf:RDF xmlns:rdf='http://www.w3.org/1999/02/22-rdf-syntax-ns#'><rdf:Description rdf:about=''"
      " xmlns:dc='http://purl.org/dc/elements/1.1/' xmlns:exif='http://ns.adobe.com/exif/1.0/'>"
      "<dc:title><rdf:Alt><rdf:li xml:lang='x-default'>Dog</rdf:li><rdf:li xml:lang='de-DE'>Hund</rdf:li></rdf:Alt></dc:title>"
      "<dc:subject><rdf:Bag><rdf:li>pet</rdf:li></rdf:Bag></dc:subject>"
      "<exif:Flash rdf:parseType='Resource'><exif:Fired>True</exif:Fired></exif:Flash>"
      "<exif:GPSLatitude>48,30.0N</exif:GPSLatitude><exif:GPSLongitude>2,15.0W</exif:GPSLongitude>"
      "</rdf:Description></rdf:RDF></x:xmpmeta>";

class PreviewInfoTest : public ModelTestBase {
    Q_OBJECT

    int rowOf(const QString &name) const { return model->findRow(name); }

    // As the file view does it: itemSelected comes first.
    void select(const QString &name, bool useTimer = false)
    {
        // Without the block, select() would announce the new selection before itemSelected() has
        // been called.
        selection->blockSignals(true);
        selection->select(model->index(rowOf(name)), QItemSelectionModel::ClearAndSelect);
        selection->blockSignals(false);
        pane->itemSelected(rowOf(name), useTimer);
        // Sent by hand with empty ranges, so a listener learns what is selected only by asking the
        // selection model.
        emit selection->selectionChanged({}, {});
    }

    // The row is looked up right after checkContentOfCurrent(), so the model has to drop the file
    // within that call.
    void deleteOutside(const QString &name)
    {
        QVERIFY(QFile::remove(folder + name));
        model->checkContentOfCurrent();
        QCOMPARE(rowOf(name), -1);
    }

    QString shownName() const { return pane->currentItem() ? pane->currentItem()->fileName() : QString(); }
    QTabWidget *tabs() const { return pane->findChild<QTabWidget *>(); }
    // Null if the page of the current tab has no tree. row() and value() use the result unchecked,
    // so such a tab must be left with openTab() first.
    QTreeWidget *tree() const { return tabs()->currentWidget()->findChild<QTreeWidget *>(); }

    QString tabTitles() const
    {
        QStringList titles;
        for (int i = 0; i < tabs()->count(); ++i)
            titles.append(tabs()->tabText(i));
        return titles.join(' ');
    }

    // The position in the split text equals the tab index only as long as no title contains a
    // blank.
    void openTab(const QString &title) { tabs()->setCurrentIndex(tabTitles().split(' ').indexOf(title)); }
    // Searches the first column at all depths for the exact name and gives null if there is none.
    // value() turns that into an empty string, so QTRY_COMPARE can poll while rows are being
    // rebuilt.
    QTreeWidgetItem *row(const QString &name) const { return tree()->findItems(name, Qt::MatchRecursive).value(0); }
    QString value(const QString &name) const { return row(name) ? row(name)->text(1) : QString(); }

    static QString text(const QWidget &view)
    {
        return itemToText(view.findChild<QTreeWidget *>()->invisibleRootItem()).simplified();
    }

    std::unique_ptr<CatalogFixture> catalog;
    std::unique_ptr<ItemModel> model;
    std::unique_ptr<QMainWindow> window;
    // Not owned here: the selection is a child of the model and the pane a child of its dock. Both
    // pointers dangle between cleanup() and the next init().
    ItemSelectionModel *selection = nullptr;
    PreviewInfo *pane = nullptr;

private slots:
    void init()
    {
        reset();
        catalog = std::make_unique<CatalogFixture>();
        makePicture("a.jpg", 40, 30);
        makePicture("b.png", 20, 10);
        makePicture("c.png", 8, 8);
        // Only a.jpg gets the packet, so the XMP and Map tabs come and go with this file.
        QCOMPARE(zovWriteXmpToFile(QFile::encodeName(folder + "a.jpg"), packet.constData(), packet.size()), 0);
        model = opened();
        selection = new ItemSelectionModel(model.get(), model.get());

        window = std::make_unique<QMainWindow>();
        auto *dock = new QDockWidget(window.get());
        dock->setWidget(pane = new PreviewInfo(dock));
        window->addDockWidget(Qt::LeftDockWidgetArea, dock);
        pane->setModel(model.get(), selection);
        window->resize(600, 400);
        window->show();
    }

    void cleanup()
    {
        // The pane in the window works on the model and its selection, so the window has to go
        // first.
        window.reset();
        model.reset();
        catalog.reset();
    }

    void tabsFollowTheFileAndOnlyTheCurrentOneIsBuilt()
    {
        select("a.jpg");
        QTRY_COMPARE(tabTitles(), "Preview Properties Histogram XMP ExifTool Map");
        // All six titles are there, but neither a tree nor the map exists until its tab is opened.
        QVERIFY(!pane->findChild<InfoTreeView *>() && !pane->findChild<QQuickWidget *>());

        openTab("Properties");
        QCOMPARE(value("Width"), "40");
        QCOMPARE(pane->findChildren<InfoTreeView *>().size(), 1);
        // The collapsed group and the current row must survive the rebuilding of the tree for the
        // next file.
        row("Image")->setExpanded(false);
        tree()->setCurrentItem(row("File size"));

        select("b.png");
        QTRY_COMPARE(value("Width"), "20");
        QCOMPARE(tabTitles(), "Preview Properties Histogram ExifTool");
        QVERIFY(!row("Image")->isExpanded());
        QCOMPARE(tree()->currentItem(), row("File size"));

        // A second selected file leaves only the preview. Deselecting it must bring back the
        // Properties tab as the current one, with its values, without another itemSelected().
        selection->select(model->index(rowOf("c.png")), QItemSelectionModel::Select);
        QCOMPARE(tabTitles(), "Preview");
        selection->select(model->index(rowOf("c.png")), QItemSelectionModel::Deselect);
        QCOMPARE(value("Width"), "20");
    }

    void aChosenTabComesBack()
    {
        const auto shownTab = [this] { return tabs()->tabText(tabs()->currentIndex()); };
        select("a.jpg");
        QTRY_VERIFY(tabTitles().contains("XMP"));
        openTab("XMP");
        // Two files without XMP in between: the choice must not be forgotten when the tab is
        // missing more than once.
        for (const char *name : { "b.png", "c.png" }) {
            select(name);
            QTRY_VERIFY(shownName() == name && !tabTitles().contains("XMP"));
        }
        select("a.jpg");
        QTRY_COMPARE(shownTab(), "XMP");
    }

    void theTimerLoadsTheLastFileWhereverItsRowGoes()
    {
        QSignalSpy loads(pane->view(), &MyView::loaded);
        select("c.png", true);
        select("b.png", true);
        // If a.jpg stands above b.png, its removal moves b.png up while the timer runs, and a
        // remembered row number would then mean c.png. The single load shows that c.png was
        // skipped.
        deleteOutside("a.jpg");
        QTRY_COMPARE(shownName(), "b.png");
        QCOMPARE(loads.count(), 1);
    }

    void aHiddenPreviewReadsOnlyTheHeader()
    {
        select("b.png");
        QTRY_VERIFY(pane->currentImage());
        pane->setVisibleTabs(pane->visibleTabs() & ~PreviewInfo::PreviewTab);
        select("a.jpg");
        // The old image must be gone at once, and the width of 40 is already known although no
        // image has been loaded.
        QVERIFY(!pane->currentImage());
        QCOMPARE(pane->currentFileInfo().info.width, 40);

        // Showing the tab again has to load the current file by itself, as nothing is selected
        // anew.
        pane->setVisibleTabs(pane->visibleTabs() | PreviewInfo::PreviewTab);
        QTRY_COMPARE(pane->currentBitmap().width(), 40);
    }

    void theShownFileIsRenamedAndRemoved()
    {
        select("b.png");
        QTRY_COMPARE(shownName(), "b.png");
        openTab("Properties");
        QSignalSpy loads(pane->view(), &MyView::loaded);
        QVERIFY(model->renameRow(rowOf("b.png"), "z.png"));
        // The new name appears without a wait and without loading the picture again.
        QCOMPARE(value("Filename"), "z.png");
        QCOMPARE(loads.count(), 0);

        deleteOutside("z.png");
        QVERIFY(!pane->currentItem());
        QCOMPARE(tree()->topLevelItemCount(), 0);
    }

    void ratingDuringTheLoadKeepsThePreview()
    {
        select("b.png");
        // No wait before this line: the change of the item may arrive while the load is still
        // running and must not cancel it.
        model->setRatingAt(rowOf("b.png"), 2);
        QTRY_COMPARE(pane->currentBitmap().width(), 20);
    }

    void aPictureChangedInAnotherListIsLoadedAgain()
    {
        select("b.png");
        QTRY_COMPARE(pane->currentBitmap().width(), 20);
        // A second model of the same folder. The rewriting goes through this one, yet the pane,
        // which works on the first, has to show the new width of 10 instead of 20.
        const auto viewersList = opened();
        const auto turn = [this](const QString &) {
            makePicture("b.png", 10, 20);
            return Written::Picture;
        };
        ItemProcess::rewriteFiles(viewersList.get(), { viewersList->findRow("b.png") }, turn, false);
        QTRY_COMPARE(pane->currentBitmap().width(), 10);
    }

    void aPictureChangedWhileItLoadsIsReadAnew()
    {
        MyView *view = pane->view();
        QSignalSpy loaded(view, &MyView::loaded);
        QVERIFY(view->set(folder + "b.png", true, true));
        // Yielding runs no events, so the finished bitmap, 20 wide, lies ready in the thread but
        // cannot reach the view yet. The second set() with the same path must discard it and read
        // the new file, 10 wide.
        while (view->findChild<BitmapLoadThread *>()->readyFilename().isEmpty())
            QThread::yieldCurrentThread();
        makePicture("b.png", 10, 20);
        QVERIFY(view->set(folder + "b.png", true, true));
        // The signal may have come during set(), and wait() notices only later ones.
        QVERIFY(loaded.count() || loaded.wait());
        QCOMPARE(pane->currentBitmap().width(), 10);
    }

    void onlyAClickOnTheStripWrites()
    {
        select("b.png");
        QTRY_COMPARE(shownName(), "b.png");
        auto *strip = pane->findChild<PreviewPanelFilter *>();
        const QPoint thirdStar(82, 10);
        const auto hover = [&] {
            QMouseEvent move(QEvent::MouseMove, thirdStar, Qt::NoButton, Qt::NoButton, Qt::NoModifier);
            QApplication::sendEvent(strip, &move);
        };
        QSignalSpy writes(model.get(), &ItemModel::itemChanged);
        // Hovering over a star may show something, but checkChanges() must not take it for a
        // rating.
        hover();
        pane->checkChanges();
        QCOMPARE(writes.count(), 0);

        // The first click on the third star sets 3, the second on the same star takes the rating
        // away. The value is read from the catalog, not from the pane.
        for (int expected : { 3, 0 }) {
            hover();
            QTest::mouseClick(strip, Qt::LeftButton, {}, thirdStar);
            QCOMPARE(catalog->ratingOf(folder + "b.png"), expected);
        }
    }

    void anOpenEditorIsCommittedToItsOwnFile()
    {
        select("b.png");
        QTRY_COMPARE(shownName(), "b.png");
        openTab("Properties");
        tree()->setCurrentItem(row("Color Label"), 1);
        tree()->editItem(row("Color Label"), 1);
        auto *editor = tree()->findChild<QComboBox *>();
        QVERIFY(editor);
        // Changes the box but leaves the editor open, so it is the following select() that has to
        // commit it, and to b.png although c.png is arriving.
        editor->setCurrentIndex(3);
        select("c.png");
        QCOMPARE(model->itemAt(rowOf("b.png"))->colorLabel(), 3);
        QCOMPARE(model->itemAt(rowOf("c.png"))->colorLabel(), 0);
    }

    void thePreviewMovesBetweenDockAndTab()
    {
        // The test stores nothing in this file beforehand, so restoreState() works from its
        // defaults: the preview in a dock of its own and no Histogram tab.
        QSettings settings(folder + "pane.ini", QSettings::IniFormat);
        pane->restoreState(window.get(), settings);
        QTRY_VERIFY(pane->view()->isVisible());
        select("b.png");
        QTRY_COMPARE(tabTitles(), "Properties ExifTool");
        QCOMPARE(pane->previewPanel()->widget(), pane->view());

        // Closing the dock counts as hiding the preview and clears its bit; attaching brings it
        // back as the first tab.
        pane->previewPanel()->close();
        QVERIFY(!(pane->visibleTabs() & PreviewInfo::PreviewTab));
        pane->attachPreviewPanel();
        QCOMPARE(tabTitles(), "Preview Properties ExifTool");
        pane->saveState(settings);
        QCOMPARE(settings.value("Preview/prevDocked"), QVariant(false));
    }

    void theMapCentresOnAPositionFromXmp()
    {
        select("a.jpg");
        QTRY_COMPARE(shownName(), "a.jpg");
        openTab("Map");
        QQuickItem *page = pane->findChild<QQuickWidget *>()->rootObject();
        QVERIFY(page);
        QCOMPARE(page->property("markers").toList().size(), 1);
        // Evaluated in the context of the page, where the id of the map is known. 48,30.0N is 48 +
        // 30/60 = 48.5, and 2,15.0W is -(2 + 15/60) = -2.25.
        QQmlExpression centre(qmlContext(page), page, "map.center.latitude + ' ' + map.center.longitude");
        QCOMPARE(centre.evaluate().toString(), "48.5 -2.25");
    }

    void xmpRows()
    {
        InfoXMPView view(pane);
        // The default language gives a plain "title", others carry their code, list entries count
        // from 1, and fields of a structure are joined with a dot.
        view.showPacket(packet);
        QVERIFY2(text(view).startsWith("dc title Dog title[de-DE] Hund subject[1] pet exif Flash.Fired True"),
            qPrintable(text(view)));
    }

    void exifToolRows()
    {
        InfoExifToolView view(pane);
        const QByteArray longValue(300, 'x');
        // "Early" precedes the first group and "Cut" has no line end, so both are left out. File
        // moves to the top although it comes last, and only the first colon separates, which keeps
        // 12:30 whole.
        view.showOutput("Early : no\n---- Photoshop ----\nA : 1\n---- PrintIM ----\r\nB   : " + longValue
            + "\n---- File ----\nTime : 12:30\nCut : no");
        QCOMPARE(text(view), "File Time 12:30 Photoshop A 1 PrintIM B " + longValue);
        view.onFilter("TIME");
        // Row 1 is Photoshop, where nothing matches the filter.
        QVERIFY(view.findChild<QTreeWidget *>()->topLevelItem(1)->isHidden());
    }

    void exifToolAnswersForTheCurrentFileOnly()
    {
        if (!ExifTool::isInstalled())
            QSKIP("ExifTool is not installed");
        select("b.png");
        QTRY_COMPARE(shownName(), "b.png");
        openTab("ExifTool");
        // Follows at once, so the answer for b.png may still be on its way. A single File group
        // shows that the two answers were not mixed.
        select("c.png");
        // The blanks around the colon stay in the cells; exifToolRows() does not see them because
        // text() simplifies.
        QTRY_COMPARE(value("File Name "), " c.png");
        QCOMPARE(tree()->findItems("File", Qt::MatchExactly).size(), 1);
    }

    void summaryIcons()
    {
        // 0x19 and 0x18 differ only in the lowest bit, which decides between on and off. Both show
        // "auto", which 0x10 does not. A missing icon is empty, so only the joining blank remains.
        const struct {
            int flash, metering;
            const char *icons;
        } cases[] = { { 0x19, 4, "flash_on_auto metering_spot" }, { 0x18, 1, "flash_off_auto metering_average" },
            { 0x10, 255, "flash_off " }, { -1, 0, " " } };
        for (const auto &c : cases) {
            CameraSummary summary;
            summary.flash = c.flash;
            summary.metering = c.metering;
            QCOMPARE(summary.flashIcon() + ' ' + summary.meteringIcon(), c.icons);
        }
    }
};

TEST_CLASS(PreviewInfoTest)
#include "previewinfo_test.moc"
