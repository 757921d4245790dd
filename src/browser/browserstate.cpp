/*
 * Starts the browser in stages and saves and restores its state. Until start() runs from the event
 * loop, show() and showFileList() only note what is wanted; afterwards they act at once. start()
 * restores the settings unless restore() was called before it, then shows the noted location and
 * leaves the rest to finishStart(). Tab state and window geometry are saved separately, and
 * restore() reads back keys that saveGeometry() writes.
 */
#include "browser/browserstate.h"

#include "browser/browserdocks.h"
#include "browser/browserlayout.h"
#include "browser/browsernavigation.h"
#include "browser/browserpreview.h"
#include "browser/browserwindow.h"
#include "browser/categoryshortcut.h"
#include "browser/commandstate.h"
#include "browser/dbcheckprocess.h"
#include "browser/itemcommands.h"
#include "browser/layoutmenu.h"
#include "browser/mylittletoolbar.h"
#include "core/appsettings.h"
#include "core/jobsettings.h"
#include "core/mythumbsettings.h"
#include "items/maintenance/catalogalarm.h"
#include "items/model/itemmodel.h"
#include "views/filelist/mythumbview.h"
#include "views/folders/recentfolder.h"
#include "views/info/previewinfo.h"
#include "views/picture/myview.h"
#include "widgets/commands/mainmenu.h"
#include "widgets/diskanswer.h"
#include "widgets/notice.h"

#include <QStandardPaths>

// One of BrowserLayout's.
static const char layoutKey[] = "Browser/layout";

BrowserState::BrowserState(const BrowserParts &parts)
    : QObject(parts.window)
    , parts(parts)
    , layoutMenu(new LayoutMenu(parts.menu->menu("cmd_layoutM"), parts.window))
{
    connect(layoutMenu, &LayoutMenu::layoutRestored, this, [this] {
        this->parts.commandState->update();
        // window() gives the top-level window, which need not be the browser itself.
        this->parts.menu->setChecked("cmd_titleBar", !this->parts.window->window()->isFullScreen());
    });
    // A zero timer fires once control is back in the event loop. By then the record behind parts
    // is filled, which start() relies on.
    QTimer::singleShot(0, this, &BrowserState::start);
}

void BrowserState::show(const QString &path)
{
    // An empty path leaves an earlier request in place.
    if (path.isEmpty())
        return;
    if (started)
        return parts.navigation->show(path);
    startPath = path;
    // The later request wins: a path drops the list here, while a list that comes after a path is
    // looked at first in showStartLocation.
    startFiles.clear();
}

void BrowserState::showFileList(const QStringList &paths)
{
    if (started)
        parts.files->showFileList(paths);
    else
        startFiles = paths;
}

QString BrowserState::location() const
{
    return started ? parts.files->pathname() : startPath;
}

void BrowserState::start()
{
    // A caller may have restored the window before the event loop got here; restoring again would
    // overwrite that with the general settings.
    if (restored)
        parts.layout->settle();
    else
        restore(AppSettings::instance()->settings(), false);
    // Has to be set before showStartLocation, or show() and showFileList() would only store the
    // request again.
    started = true;
    parts.files->model()->setThumbnailsEnabled(true);
    showStartLocation();
    parts.commandState->update();
    QTimer::singleShot(250, this, &BrowserState::finishStart);
}

void BrowserState::showStartLocation()
{
    // Both requests are emptied as they are taken. When there is a list, the path is dropped.
    QString path = std::exchange(startPath, {});
    if (!startFiles.isEmpty())
        return showFileList(std::exchange(startFiles, {}));
    const auto facts = path.isEmpty() ? platform::FileFacts() : askForFacts(QDir::cleanPath(path));
    // No answer about the path counts the same as a missing one. The pictures folder takes its
    // place, or the current directory if that is no folder either. An empty path skips all this,
    // and show() then ignores it.
    if (!path.isEmpty() && !(facts && facts->exists)) {
        path = QStandardPaths::writableLocation(QStandardPaths::PicturesLocation);
        if (!QFileInfo(path).isDir())
            path = QDir::currentPath();
    }
    show(path);
}

// What the first thumbnails need not wait for.
void BrowserState::finishStart()
{
    connect(new CategoryShortcut(parts.window, parts.menu), &CategoryShortcut::shortcutActivated, parts.itemCommands,
        &ItemCommands::assignCategories);

    // Null means that there is nothing to run. Otherwise the result is connected and the settings
    // are given before the start, so that the answer can't be missed.
    if (DBCheckProcess *check = startCatalogCheck(this)) {
        connect(check, &DBCheckProcess::checked, this, [this](bool isOk) {
            if (!isOk) {
                showMessage(parts.window, BrowserWindow::tr("Error"),
                    BrowserWindow::tr("The database is corrupted, please check it before to continue!")
                        + catalogBackupHint(),
                    QMessageBox::Critical);
            }
        });
        giveSettings(check);
        check->start();
    }
}

void BrowserState::restoreTab(QSettings &settings, const QString &path, int layout)
{
    parts.docks->restoreTabState(settings);
    // A browser tab that is opened again goes on with the list of this run.
    if (RecentFolder::instance()->settingsKey.isEmpty()) {
        RecentFolder::instance()->load(settings);
        // Leaves no entry of the freshly loaded list selected in the path bar.
        parts.toolBar->pathCombo->setCurrentIndex(-1);
    }
    // A negative number means that no layout is asked for.
    if (layout >= 0)
        layoutMenu->restoreLayout(layout);
    parts.info->view()->setVolume(MyThumbSettings::instance()->audioVolume);
    show(path);
}

void BrowserState::restore(QSettings &settings, bool fromLayout)
{
    // Tells start() not to restore over this.
    restored = true;
    // Files of earlier versions don't tell which layout it was.
    const int layout = parts.layout->isFilmStrip() ? BrowserLayout::Free : MyThumbSettings::instance()->view.layout;
    // A layout without this key keeps the current one, or becomes free if the film strip is on.
    if (fromLayout)
        parts.layout->choose(settings.value(layoutKey, layout).toInt());
    restoreThumbnailSize(settings, fromLayout);
    parts.info->restoreState(parts.window, settings);
    if (settings.value("Browser/previewDisabled").toBool())
        parts.info->disablePreview();
    parts.layout->restoreDocks(settings.value("Browser/state").toByteArray());
    parts.window->setToolBarsVisible(MyThumbSettings::instance()->toolBar);
    parts.docks->restoreSets(settings);
}

void BrowserState::restoreThumbnailSize(QSettings &settings, bool fromLayout)
{
    const QSize size = settings.value("Browser/thumbSize").toSize();
    // A missing key gives an invalid size, which counts as empty; then the other two options keep
    // their values too.
    if (size.isEmpty())
        return;
    MyThumbSettings *options = MyThumbSettings::instance();
    // At a normal start the size in the options stands, and the stored one only shows that there
    // is something to restore.
    if (fromLayout)
        options->thumbSize = size;
    options->useThumbSize = settings.value("Browser/useThumbSize", true).toBool();
    options->thumbsPerColumn = settings.value("Browser/thumbsPerColumn", 4).toInt();
    parts.files->setSliderMode(started);
    parts.toolBar->setSliderMode(options->useThumbSize);
    parts.layout->fitFilmStrip();
}

// Inside an archive this is the newest entry of the recent folders, or empty if there are none.
// Locations that start with a colon give an empty string as well.
QString BrowserState::folderToReturnTo() const
{
    if (parts.files->model()->mode() == ItemModel::ArchiveMode)
        return RecentFolder::instance()->model->stringList().value(0);
    return location().startsWith(':') ? QString() : location();
}

void BrowserState::saveTab(QSettings &settings, bool purge) const
{
    parts.docks->saveTabState(settings);
    parts.preview->storeVolume();

    const QString folder = purge ? QString("") : folderToReturnTo();
    // There are three outcomes: a purge writes an empty path, a folder is written as it is, and
    // with nothing to return to the value saved earlier stays.
    if (purge || !folder.isEmpty())
        settings.setValue("Start/PathBrowser", folder);
    const bool remembersFile = !purge && parts.files->model()->mode() == ItemModel::FolderMode;
    const ItemData *item = remembersFile ? parts.files->singleSelectedItem() : nullptr;
    // A folder, the parent entry or anything but a single selection stores an empty name, so that
    // no older file is left behind.
    settings.setValue("Start/LastFilename", item && !item->isDir() && !item->isParentEntry() ? item->filePath() : "");
}

void BrowserState::saveGeometry(QSettings &settings) const
{
    const MyThumbSettings *options = MyThumbSettings::instance();
    settings.setValue("Browser/size", parts.window->size());
    // Read back only when a layout is restored, not at a normal start.
    settings.setValue(layoutKey, options->view.layout);
    settings.setValue("Browser/state", parts.layout->saveDocks());
    settings.setValue("Browser/thumbSize", options->thumbSize);
    settings.setValue("Browser/useThumbSize", options->useThumbSize);
    settings.setValue("Browser/thumbsPerColumn", options->thumbsPerColumn);
    parts.info->saveState(settings);
    parts.docks->saveSets(settings);
}
