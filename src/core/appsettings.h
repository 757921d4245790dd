// The settings store of the program, the options of the groups "Start", "Policy" and "General", and
// the data folders. Jobs have a copy without the store.
// The main window loads it, and saves and destroys it at the end.
#pragma once

#include "core/jobsettings.h"

#include <QMap>
#include <QSettings>

#include <tuple>

// Members are named after their keys; the initial values are the defaults.
struct AppOptions {
    enum Location { UserFolder, ProgramFolder, CustomFolder, NativeStore, SameAsCatalog };
    enum Policy {
        NoRemoveAllCategories = 0x1,
        NoSetCategory = 0x2,
        NoSettings = 0x10,
        NoCatalogSettings = 0x100,
        NoBaseFolderSetting = 0x200,
        NoHelpMenu = 0x10000,
    };

    // "Start"
    bool fixFlicker = true;
    int startupType = 1; // 0 no folder, 1 the last one, 2 customPath
    QString customPath;
    int startInFull = 0; // 0 viewer, 1 viewer in full screen, 2 browser in full screen, 3 browser
    bool startBrowser = true;
    bool restoreLastFilename = false;
    bool singleView = false;
    bool oneInstance = false;
    int debug = 0;
    bool classicSaveDialog = false;
    bool scanClose = true;
    int otherFlag = UserFolder;
    QString otherFolder;
    int dbFlag = UserFolder;
    QString dbFolder;
    int dbThumbFlag = SameAsCatalog;
    QString dbThumbFolder;

    uint policy = 0; // Policy bits

    // "General": files and editing
    QByteArray version; // of the program that last saved the settings
    bool allFormats = false;
    bool useRecycleBin = true;
    bool confirmDel = true;
    bool selectNewFiles = true;
    int copyTemplate = 0; // key "m_copyTemplate"
    bool savingKeepDate = false;
    bool copyingKeepDate = false;
    bool metaKeepDate = true;
    int savingChanges = 0; // 0 ask, 1 always save, 2 never save
    bool renameDialog = false;
    bool lrotateBackup = false;
    bool lcropBackup = true;
    bool lotherBackup = true;
    bool pasteIntoSubfolder = false;
    int undoMax = 5;
    bool forceIccConvert = false;
    QString importPathname;
    bool dropLink = false;
    bool useInternalVideoPlayer = true;
    bool localizedSortCategory = true;
    bool iconProviderBug = false;
    QString mapService;
    QString webNameTemplate = "Web-{Current Date [Y-m-d_H-M]}";
    QString scanNameTemplate = "Scan-{Current Date [Y-m-d_H-M-S]}";
    QString screenshotNameTemplate = "Screen-{Current Date [Y-m-d_H-M-S]}";
    QString wallpaperNameTemplate = "Wallpaper-{Current Date [Y-m-d_H-M]}";

    // "General": interface
    bool useTabs = true;
    bool tabsOnBottom = false;
    int tabWidthMax = 20;
    int tabMax = 0; // unit of tabWidthMax: 0 characters, 1 pixels
    bool tabClose = true;
    int tabThumb = 1;       // 0 none, 1 thumbnail, 2 icon
    int tabDoubleClick = 1; // 0 nothing, 1 close, 2 duplicate
    bool tabIconify = false;
    bool allInTab = false;
    bool hideMenuBar = false;
    bool showWriteSettings = false;
    bool showMostUsedFormat = true;
    bool sync = true;
    int maxRecent = 20;
    bool purgeRecent = false;
    bool expandUNC = false;
    // 0 to and from full screen, 1 between browser and viewer, 2 browser, full screen, viewer,
    // 3 browser, viewer, full screen, 4 nothing
    int dblMode = 1;
    int midMode = 0;
    int enterMode = 1;
    uint escKeyMode2 = 2; // Esc closes: bit 0 the browser, bit 1 the viewer
    bool positiveRatio = true;
    bool lastTab = true;
    uint showAgain = 0; // a set bit silences that message of DlgMessage
    bool useAnonymousLogs = true;
};

// Where the settings, the user's files and the two databases lie; the numbers are Locations.
struct StoreLocations {
    int mode = AppOptions::UserFolder;
    int otherFlag = AppOptions::UserFolder;
    QString otherFolder;
    int dbFlag = AppOptions::UserFolder;
    QString dbFolder;
    int dbThumbFlag = AppOptions::SameAsCatalog;
    QString dbThumbFolder;

    bool operator==(const StoreLocations &other) const
    {
        return std::tie(mode, otherFlag, otherFolder, dbFlag, dbFolder, dbThumbFlag, dbThumbFolder)
            == std::tie(other.mode, other.otherFlag, other.otherFolder, other.dbFlag, other.dbFolder, other.dbThumbFlag,
                other.dbThumbFolder);
    }
};

class AppSettings : public AppOptions, public SettingsRecord<AppSettings> {
public:
    static constexpr const char *programVersion = "1.8.8";

    // Chooses and opens the store; the options keep their defaults until load().
    AppSettings();
    explicit AppSettings(const QStringList &arguments);

    // These two are for the GUI thread. moveStore() replaces the object, so don't keep the reference.
    QSettings &settings() const { return *store; }
    // Another object on the same storage, for a group that stays open.
    std::unique_ptr<QSettings> openSettings() const;
    // Before a secret is stored: takes the right to read the file from everybody but its owner.
    static void restrictToOwner(QSettings &settings);
    int settingsMode() const { return mode; } // a Location; CustomFolder: named on the command line

    void load(QSettings &settings);
    void save(QSettings &settings) const;
    bool isVersionAtLeast(const QByteArray &wanted) const;

    // All folders end with "/".
    static QString appDataFolder();
    QString folderForLocation(int location, const QString &customFolder) const;
    QString catalogFolder() const;
    QString catalogFolderOf(const StoreLocations &places) const;
    QString thumbnailDbFolder() const;
    QString userDataFolder() const;
    QString userAddOnsFolder() const;
    QString userPlugInsFolder() const;
    QString settingsFolder() const;
    QString startFolder() const;

    // For the first start, before the instance exists. Later changes go through changeLocations() of the catalog.
    static void writeLocations(const StoreLocations &places);
    StoreLocations locations() const;
    // Takes the settings along; a place that can't be written gives way to the user's folder.
    void moveStore(int newMode);
    // Brings what the settings name by its place in the user's folder. Nothing that is there is replaced.
    void carryUserFiles(const QString &oldFolder) const;

    // A name, without the folder, that is free in the folder; the given one when that is free.
    QString makeCopyName(const QString &folder, const QString &baseName, const QString &extension) const;
    QString makeCopyName(const QString &baseName, const QString &extension,
        const std::function<bool(const QString &name)> &isTaken) const;
    QString copyNameFor(const QString &path) const;

    // The primary display's colour profile file, or empty. Asked for at the first call; any thread.
    static QString displayProfile();

    QMap<int, int> showAgainResults; // message number to remembered button

    // Facts of this run, never stored.
    double devicePixelRatio = 1.0;
    bool highDpi = false;
    QString language = "en";
    bool startedWithFile = false;
    bool testMode = false; // all data lie in the folder "test" beside the program

private:
    // A QSettings belongs to its thread.
    struct Store : std::unique_ptr<QSettings> {
        using unique_ptr::operator=;
        Store() = default;
        Store(const Store &)
            : unique_ptr()
        {
        }
    };

    void chooseStore(const QStringList &arguments);

    Store store;
    int mode = UserFolder;
};
