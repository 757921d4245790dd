#include "app/programservices.h"

#include "app/commandline.h"
#include "app/crashreport.h"
#include "catalog/cdb.h"
#include "core/autocorrectmanager.h"
#include "core/desktopfont.h"
#include "core/filetypemanager.h"
#include "core/knownformats.h"
#include "core/mythumbsettings.h"
#include "core/product.h"
#include "core/viewsettings.h"
#include "disk/sidefiles/companionfiles.h"
#include "image/loadoptions.h"
#include "image/shareddecode.h"
#include "items/model/temporaryfilelist.h"
#include "metadata/exiftool/exiftool.h"
#include "metadata/xmp/xmpmetadata.h"
#include "settings/pages/dlgsettingsformat.h"
#include "settings/storedrecords.h"
#include "tools/convert/window/dlgconvert.h"
#include "views/files/openwith.h"
#include "views/folders/bookmarksmanager.h"
#include "views/folders/purgehistories.h"
#include "views/folders/recentfilesmenu.h"
#include "views/folders/recentfolder.h"
#include "widgets/commands/contextmenumanager.h"
#include "widgets/commands/shortcutmanager.h"
#include "widgets/commands/toolbarmanager.h"
#include "widgets/diskanswer.h"

#include <QLibraryInfo>
#include <QThreadPool>

static void initImageLibrary(const QString &pluginFolder, bool allFormats)
{
    zovSetPluginFolder(QFile::encodeName(pluginFolder).constData());
    zovInit(allFormats);
    fillKnownFormats();
}

// No more than a decode needs: whatever stands here delays the first picture.
static void loadDecodingServices(QSettings &store)
{
    AppSettings *settings = AppSettings::instance();
    settings->load(store);
    initImageLibrary(settings->userPlugInsFolder(), settings->allFormats);
    FileTypeManager::instance()->readCategories(store);
    CompanionFiles::instance()->readSettings(store);
    LoadOptions::instance()->read("Load", &store);
    forgetDesktopFont(store);
    MyThumbSettings::instance()->load(store);
    ViewSettings::instance()->load(store);
}

static void loadOtherRecords(QSettings &store)
{
    DlgConvert::editFormats = DlgSettingsFormat::execInDialog;
    LoadOptions::instance()->saveSettings.readSave("Save", &store);
    LoadOptions::instance()->copySettings.readSave("SaveAs", &store);
    RecentFilesMenu::instance()->load(store);
    OpenWith::instance()->load(&store);
}

static void chooseIconSet(const QString &name)
{
    ToolBarManager *manager = ToolBarManager::instance();
    manager->setIconSet(name);
    const QString folder
        = manager->iconSetFolder.isEmpty() ? QCoreApplication::applicationDirPath() + "/icons" : manager->iconSetFolder;
    QStringList paths = { ":/lumora/Resources/" };
    if (QFileInfo(folder).isDir())
        paths.prepend(folder);
    QDir::setSearchPaths("ICONS", paths);
}

static QString customisationFile(const QString &chosen, const QString &defaultName)
{
    const QString standard = AppSettings::instance()->settingsFolder() + defaultName;
    return chosen.isEmpty() && QFile::exists(standard) ? standard : chosen;
}

static void loadCustomisation(const QSettings &store)
{
    chooseIconSet(store.value("Start/toolbarIcons").toString());
    QDir::setSearchPaths("THUMB", { QCoreApplication::applicationDirPath() + "/AddOn/Thumbs" });
    ShortcutManager::instance()->load(customisationFile(store.value("Start/shortcut").toString(), "default.keys"));
    ToolBarManager::instance()->load(customisationFile(store.value("Start/toolbar").toString(), "default.bar"));
    ContextMenuManager::instance()->load(QString());
}

ProgramServices::ProgramServices(const CommandLine &commandLine)
{
    AppSettings *settings = AppSettings::instance();
    QSettings &store = settings->settings();
    loadDecodingServices(store);
    installLanguage(commandLine.english);
    setupCrashReporting(QDir::tempPath(), product::maker, product::version, settings->language,
        "Please describe the steps to reproduce the path which lead to crash:\n1.\n2.\n3. \n-- " + settings->language);

    if (!commandLine.files.isEmpty())
        SharedDecode::startEarly(commandLine.files.first());

    loadOtherRecords(store);
    loadCustomisation(store);
    rememberSettingsRecords();
}

void ProgramServices::installLanguage(bool english)
{
    AppSettings *settings = AppSettings::instance();
    QString language = english ? "en" : settings->settings().value("Start/language").toString();
    if (language != "en") {
        if (language.isEmpty())
            language = QLocale::system().name();
        const QString folder = QCoreApplication::applicationDirPath() + "/language";
        if (programTexts.load(QString("lumora_%1.qm").arg(language), folder)) {
            QCoreApplication::installTranslator(&programTexts);
            const QString name = QString("qt_%1.qm").arg(language);
            if (toolkitTexts.load(name, folder)
                || toolkitTexts.load(name, QLibraryInfo::location(QLibraryInfo::TranslationsPath)))
                QCoreApplication::installTranslator(&toolkitTexts);
        }
        language = language.section('_', 0, 0);
        zovExifSetLabelFile((folder + "/exif_" + language + ".lng").toUtf8().constData());
    }
    settings->language = language;
}

bool ProgramServices::save()
{
    AppSettings *settings = AppSettings::instance();
    QSettings &store = settings->settings();
    store.sync(); // other instances may have written since
    if (settings->purgeRecent)
        purgeHistories(store);

    RecentFilesMenu::instance()->save(store);
    RecentFolder::instance()->save(store);
    if (AutoCorrectManager *corrections = AutoCorrectManager::existingInstance())
        corrections->save();
    return saveSettingsRecords(store);
}

void ProgramServices::abandon()
{
    BookmarksManager::destroyInstance();
    CDB::instance()->close();
    TemporaryFileList::instance()->removeAll();
}

// Workers that belong to no window read the settings and call the library to their last moment.
void ProgramServices::waitForWorkers()
{
    QCoreApplication::sendPostedEvents(nullptr, QEvent::DeferredDelete);
    SharedDecode::dropEarly();
    QThreadPool::globalInstance()->waitForDone();
    constexpr int patienceMs = 2000;
    if (waitForReaders(patienceMs))
        return;
    abandon();
    fflush(nullptr);
    std::_Exit(EXIT_SUCCESS); // all that writes has ended, and the rest hangs on a disk
}

ProgramServices::~ProgramServices()
{
    waitForWorkers();
    CDB::destroyInstance();

    BookmarksManager::destroyInstance();
    AutoCorrectManager::destroyInstance();
    RecentFilesMenu::destroyInstance();
    RecentFolder::destroyInstance();
    OpenWith::destroyInstance();
    ShortcutManager::destroyInstance();
    ToolBarManager::destroyInstance();
    ContextMenuManager::destroyInstance();
    TemporaryFileList::instance()->removeAll();
    ExifTool::release();

    terminateXmpToolkit();
    zovExifFreeLabels();
    zovExit();

    ViewSettings::destroyInstance();
    MyThumbSettings::destroyInstance();
    AppSettings::destroyInstance();
}
