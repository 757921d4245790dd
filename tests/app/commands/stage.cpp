#include "tests/app/commands/stage.h"

#include "app/commandline.h"
#include "app/pagemanager.h"
#include "app/pagetabs.h"
#include "browser/browserviewwindow.h"
#include "browser/browserwindow.h"
#include "catalog/cdb.h"
#include "core/appsettings.h"
#include "disk/archive/zipfiles.h"
#include "items/categories/categorymanager.h"
#include "items/model/itemmodel.h"
#include "items/model/itemselectionmodel.h"
#include "items/model/selectionsource.h"
#include "items/thumbnails/thumbloader.h"
#include "tests/image/testimages.h"
#include "tests/support/madefiles.h"
#include "viewer/baseviewwindow.h"
#include "viewer/quickslideshow.h"
#include "viewer/viewedits.h"
#include "viewer/viewfilelist.h"
#include "views/filelist/mythumbview.h"
#include "views/folders/bookmarksmanager.h"
#include "views/folders/bookmarksmodel.h"
#include "views/folders/mydirmodel.h"
#include "views/folders/myfolderview.h"
#include "views/folders/recentfilesmenu.h"
#include "views/info/previewinfo.h"
#include "views/picture/mybitmapview.h"
#include "views/picture/myview.h"
#include "widgets/commands/mainmenu.h"
#include "widgets/dlgmessage.h"

#include <QClipboard>
#include <QDirIterator>
#include <QMimeData>
#include <QScopedValueRollback>

using testing::encoded;
using testing::Scene;
using testing::Stage;

// Dull, askew and with a red spot, so that every correction has something to do.
static QImage picture(int width, int height)
{
    QImage image(width, height, QImage::Format_RGB32);
    image.fill(QColor(170, 190, 200));
    QPainter painter(&image);
    painter.fillRect(width / 4, height / 4, 12, 12, QColor(200, 40, 40));
    painter.rotate(4);
    for (int y = 0; y < height; y += 16)
        painter.fillRect(0, y, width, 4, QColor(40 + y / 8, 60, 50));
    return image;
}

static QByteArray number(int value)
{
    return QByteArray::number(value, 16).rightJustified(4, '0');
}

static QByteArray segment(const char *marker, const QByteArray &content)
{
    return QByteArray::fromHex(marker + number(content.size() + 2)) + content;
}

// With XMP, IPTC and EXIF: an orientation (upside down), a position (48 N, 2 E) and a thumbnail.
static QByteArray photo()
{
    const QByteArray thumbnail = encoded(picture(64, 48), "JPEG");
    const QByteArray tiff = QByteArray::fromHex("4d4d002a00000008"
                                                "0002 0112 0003 00000001 00030000 8825 0004 00000001 00000026 0000008c"
                                                "0004 0001 0002 00000002 4e000000 0002 0005 00000003 0000005c"
                                                "     0003 0002 00000002 45000000 0004 0005 00000003 00000074 00000000"
                                                "00000030 00000001 00000000 00000001 00000000 00000001"
                                                "00000002 00000001 00000000 00000001 00000000 00000001"
                                                "0002 0201 0004 00000001 000000aa 0202 0004 00000001 0000"
                                + number(thumbnail.size()) + "00000000")
        + thumbnail;
    const QByteArray xmp = "<x:xmpmeta xmlns:x='adobe:ns:meta/'>"
                           "<rdf:RDF xmlns:rdf='http://www.w3.org/1999/02/22-rdf-syntax-ns#'>"
                           "<rdf:Description xmlns:xmp='http://ns.adobe.com/xap/1.0/' xmp:Nickname='Lake'/>"
                           "</rdf:RDF></x:xmpmeta>";
    const QByteArray iptc = "8BIM" + QByteArray::fromHex("0404 0000 0000000a 1c0205 0005") + "Shore";
    return encoded(picture(320, 240), "JPEG")
        .insert(2,
            segment("ffe1", QByteArray("Exif\0\0", 6) + tiff)
                + segment("ffe1", QByteArray("http://ns.adobe.com/xap/1.0/") + '\0' + xmp)
                + segment("ffed", QByteArray("Photoshop 3.0") + '\0' + iptc));
}

static QByteArray film(const QString &path)
{
    testing::ffmpeg({ "-f", "lavfi", "-i", "color=blue:160x120:d=2:r=5", "-pix_fmt", "yuv420p", path });
    return testing::readFile(path);
}

static QByteArray archive(const QString &path)
{
    zipFiles(path, { testing::dataPath("read/jpeg/baseline.jpg"), testing::dataPath("read/gif/palette.gif") });
    return testing::readFile(path);
}

void Stage::makeOriginals()
{
    originals = {
        { "alpha.png", encoded(noise(60, 40, QImage::Format_ARGB32), "PNG") },
        { "animation.gif", readFile(dataPath("read/gif/frames.gif")) },
        { "icon.ico", iconFile({ picture(16, 16), picture(32, 32) }) },
        { "nice.jpg", photo() },
        { "other.jpg", photo() },
        { "pages.dcx", readFile(dataPath("read/dcx/pages.dcx")) },
        { "palette.gif", readFile(dataPath("read/gif/transparent.gif")) },
        { "readme.txt", "Text\n" },
        { "sub/cut.jpg", photo().chopped(2000) },
        { "sub/packed.zip", archive(scratch.filePath("packed.zip")) },
        { "sub/film.mp4", film(scratch.filePath("film.mp4")) },
        { "sub/inner.png", encoded(picture(40, 30), "PNG") },
        { ".hidden.png", encoded(picture(40, 30), "PNG") },
    };
}

// The machine's own programs must not be started, and one for globes has to be there.
static void installPrograms(const QString &folder)
{
    testing::writeFile(
        folder + "/applications/globe.desktop", "[Desktop Entry]\nType=Application\nName=Globe\nExec=true\n");
    testing::writeFile(
        folder + "/applications/mimeinfo.cache", "[MIME Cache]\napplication/vnd.google-earth.kml+xml=globe.desktop;\n");
    qputenv("XDG_DATA_DIRS", QFile::encodeName(folder));
    qputenv("XDG_CONFIG_DIRS", QFile::encodeName(folder));
}

Stage::Stage()
{
    installPrograms(scratch.filePath("share"));
    makeOriginals();
    QApplication::setQuitOnLastWindowClosed(false);
    services = std::make_unique<ProgramServices>(CommandLine());
    firstThumbSettings = *MyThumbSettings::instance();
    firstViewSettings = *ViewSettings::instance();
    firstViewSettings.autoPlay = false;
}

Stage::~Stage()
{
    lumora.reset();
}

PageTabs *Stage::tabs() const
{
    return lumora->findChild<PageTabs *>(QString(), Qt::FindDirectChildrenOnly);
}

PageManager *Stage::pages() const
{
    return lumora->findChild<PageManager *>(QString(), Qt::FindDirectChildrenOnly);
}

QWidget *Stage::frontWindow() const
{
    return pages()->isBrowserFullScreen() ? static_cast<QWidget *>(pages()->browserViewer()) : lumora.get();
}

BrowserWindow *Stage::browser() const
{
    return pages()->browser();
}

AbstractViewWindow *Stage::viewer() const
{
    return pages()->isBrowserFullScreen() ? pages()->browserViewer()
                                          : qobject_cast<AbstractViewWindow *>(tabs()->currentPage());
}

MyView *Stage::view() const
{
    return viewer() ? viewer()->view() : browser() ? browser()->previewInfo()->view() : nullptr;
}

void Stage::trigger(const char *command) const
{
    MainMenu *menu = viewer() ? viewer()->commands() : browser()->mainMenu();
    emit menu->aboutToShow();
    menu->action(command)->trigger();
    settle();
}

QString Stage::contents() const
{
    QStringList files;
    const QDir::Filters all = QDir::AllEntries | QDir::Hidden | QDir::NoDotAndDotDot;
    for (QDirIterator entries(folder, all, QDirIterator::Subdirectories); entries.hasNext();) {
        const QString file = entries.next();
        files.append(file.mid(folder.size()) + ':' + QString::number(qHash(readFile(file))));
    }
    files.sort();
    return files.join(' ');
}

QString Stage::marks() const
{
    QStringList marks;
    QList<int> ids;
    const QHash<QString, CatalogEntry> entries = CDB::instance()->getFolderImages(path(), false);
    for (auto entry = entries.cbegin(); entry != entries.cend(); ++entry) {
        ids.append(entry->imageId);
        if (entry->rating || entry->colorLabel || entry->tagged)
            marks.append(entry.key() + QString(":%1%2%3").arg(entry->rating).arg(entry->colorLabel).arg(entry->tagged));
    }
    marks += CDB::instance()->getImagesTagLabels(ids);
    marks.sort();
    return marks.join(' ');
}

void Stage::clearMarks() const
{
    ItemModel *model = viewer() ? viewer()->files()->model() : browser() ? browser()->thumbView()->model() : nullptr;
    if (!model)
        return;
    for (int row = 0; row < model->rowCount(); ++row) {
        if (model->itemAt(row)->hasRating())
            model->setRatingAt(row, 0);
        if (model->itemAt(row)->hasColorLabel())
            model->setColorLabelAt(row, 0);
        if (model->itemAt(row)->hasCatalogCategories())
            model->removeAllCategories({ row });
    }
}

// Putting the old one right would keep its watchers busy while the next command is judged.
void Stage::takeNewFolder()
{
    folder = scratch.filePath(QString("%1/photos").arg(++folderCount));
    for (auto file = originals.cbegin(); file != originals.cend(); ++file)
        writeFile(path(file.key()), file.value());
    CDB::instance()->clearTagged();
    untouched = contents();
}

bool Stage::isBusy() const
{
    return (view() && view()->isLoading()) || (browser() && browser()->thumbView()->model()->loaderObject()->isBusy());
}

bool Stage::settle() const
{
    // Parts tell each other by timers of no length, one after the other.
    constexpr int quietTurns = 4;
    const QDeadlineTimer limit(60000);
    for (int quiet = 0; quiet < quietTurns && !limit.hasExpired(); ++quiet) {
        QCoreApplication::processEvents();
        QCoreApplication::sendPostedEvents(nullptr, QEvent::DeferredDelete);
        if (isBusy()) {
            quiet = -1;
            QThread::usleep(500);
        }
    }
    return !limit.hasExpired();
}

static void resetAppSettings()
{
    AppSettings *settings = AppSettings::instance();
    static_cast<AppOptions &>(*settings) = AppOptions();
    settings->showAgain = DlgMessage::LosslessModifiesOriginal;
    settings->fixFlicker = false;
    settings->maxRecent = 1;
    settings->settings().clear();
    settings->settings().setValue("Start/sessionFlag", 2);
    settings->settings().setValue("Start/fixedSize", QSize(1100, 700));
    for (const char *link : { "website", "forum", "support", "bugReports", "wiki", "donation" })
        settings->settings().setValue(QString("Addresses/") + link, "maker.test");
    // Nobody answers there.
    for (const char *server : { "imgurServer", "addonServer" })
        settings->settings().setValue(QString("Addresses/") + server, "127.0.0.1:9");
}

static void forgetAdditions()
{
    RecentFilesMenu::instance()->clear();
    BookmarksModel *favorites = BookmarksManager::instance()->bookmarksModel();
    while (favorites->removeRow(0)) {}
    CategoryManager *categories = CategoryManager::instance();
    while (CategoryNode *added = categories->nodeOfCategory(CDB::instance()->getTagIdByLabel("New Category")))
        categories->removeCategory(added);
}

bool Stage::start(const Scene &scene)
{
    lumora.reset();
    for (const QFileInfo &old : QDir(scratch.path()).entryInfoList({ "[0-9]*" }))
        QDir(old.filePath()).removeRecursively();
    resetAppSettings();
    forgetAdditions();
    *MyThumbSettings::instance() = firstThumbSettings;
    *ViewSettings::instance() = firstViewSettings;
    lumora = std::make_unique<Lumora>();
    lumora->show();
    takeNewFolder();
    return QTest::qWaitForWindowExposed(lumora.get(), 60000) && enter(scene, 60000);
}

bool Stage::restore(const Scene &scene)
{
    if (!marks().isEmpty())
        clearMarks();
    if (contents() != untouched || !marks().isEmpty())
        takeNewFolder();
    return (lumora->isVisible() && enter(scene, 0)) || start(scene);
}

bool Stage::enter(const Scene &scene, int patience)
{
    if (!QApplication::clipboard()->mimeData()->formats().isEmpty())
        QApplication::clipboard()->clear();
    QTest::keyRelease(lumora.get(), Qt::Key_F35); // with it, Qt forgets a held Shift key
    const bool inBrowser = scene.page == Scene::Browser || scene.page == Scene::BrowserInFullScreen;
    if (!(inBrowser ? enterBrowser(scene, patience) : enterViewer(scene)))
        return false;
    if (scene.prepare)
        scene.prepare(*this);
    const bool settled = settle();
    // The window manager takes its time after each dialog.
    QApplication::setActiveWindow(frontWindow());
    return settled;
}

static void discardEdits(AbstractViewWindow *viewer)
{
    viewer->slideShow()->setRunning(false);
    viewer->edits()->closeTool();
    viewer->bitmapView()->clearSelection();
    if (QDir::isAbsolutePath(viewer->currentFilename()))
        viewer->files()->reloadDiscardingEdits();
    viewer->edits()->reset();
}

void Stage::closeOtherPages(const QWidget *kept) const
{
    const QScopedValueRollback neverSave(AppSettings::instance()->savingChanges, 2);
    for (AbstractWindow *page : tabs()->pages<AbstractWindow>()) {
        if (page == kept)
            continue;
        // Even so it would ask about a picture that is in no file.
        if (auto *viewer = qobject_cast<AbstractViewWindow *>(page))
            viewer->edits()->reset();
        pages()->closePage(page);
    }
}

bool Stage::enterBrowser(const Scene &scene, int patience)
{
    const bool fullScreen = scene.page == Scene::BrowserInFullScreen;
    if (pages()->isBrowserFullScreen())
        discardEdits(viewer());
    if (!browser() || browser()->thumbView()->pathname() != path() || browser()->modelMode() != ItemModel::FolderMode
        || (pages()->isBrowserFullScreen() && !fullScreen))
        pages()->browse(path());
    closeOtherPages(browser());
    settle();

    MyThumbView *list = browser()->thumbView();
    // Ends the editor of a new name.
    list->currentView()->setFocus();
    QStringList paths;
    for (const QString &name : scene.files)
        paths.append(path(name));
    paths.sort();
    const auto isSelected = [&] {
        QStringList selected
            = list->selectionSource().filePaths(SelectionSource::Selected | SelectionSource::WithFolders);
        selected.sort();
        return selected == paths;
    };
    if (!isSelected()) {
        if (!pages()->isBrowserFullScreen())
            list->selectionModel()->clear();
        if (!paths.isEmpty())
            list->selectionModel()->setCurrentFilename(paths.first());
        if (paths.size() > 1)
            list->selectionModel()->selectFiles(paths);
    }
    if (fullScreen && !pages()->isBrowserFullScreen())
        pages()->toggleBrowserFullScreen();
    settle();

    // The tree may still be reading. Until it is here, its menu would act on some folder above ours.
    const auto *tree = browser()->findChild<MyFolderView *>();
    const auto treeIsHere
        = [&] { return !tree->isVisible() || tree->dirModel()->pathname(tree->currentIndex()) == path(); };
    return list->pathname() == path() && isSelected() && (treeIsHere() || QTest::qWaitFor(treeIsHere, patience));
}

bool Stage::enterViewer(const Scene &scene)
{
    if (scene.files.isEmpty()) {
        if (!viewer() || !viewer()->isEmpty())
            pages()->openEmpty();
    } else if (const QString file = path(scene.files.first()); BaseViewWindow *first = tabs()->viewers().value(0)) {
        tabs()->setCurrentWidget(first);
        discardEdits(first);
        if (first->currentFilename() != file)
            first->open(file);
    } else {
        pages()->open(file);
    }
    closeOtherPages(viewer());
    if (!viewer())
        return false;
    viewer()->files()->completeList();
    if (viewer()->isFullScreenMode() != (scene.page == Scene::ViewerInFullScreen))
        viewer()->onFullscreen();
    viewer()->setFocus();
    return settle() && viewer()->currentFilename() == (scene.files.isEmpty() ? QString() : path(scene.files.first()));
}
