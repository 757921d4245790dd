/*
 * Carries the options between AppOptions and a QSettings, and answers a few questions about them.
 * One list per group names the keys for both directions, so loading and saving can't drift apart.
 * load() starts from the defaults and reads "Start", "Policy", "General" and the remembered
 * answers; save() works from a copy and leaves the policy out. The constructor only picks the
 * store and looks at the screen.
 */
#include "core/appsettings.h"

#include "core/settingsfields.h"
#include "platform/screen.h"
#include "platform/trace.h"

#include <QGuiApplication>
#include <QScreen>
#include <QStandardPaths>

// The direction decides whether the store or the options are the target, hence the reference that
// isn't const.
static void listStartFields(QSettings &settings, SettingsFields::Direction direction, AppOptions &o)
{
    SettingsFields f(settings, direction, "Start");
    f.readOnly("fixFlicker", o.fixFlicker);
    f.field("startupType", o.startupType);
    f.field("customPath", o.customPath);
    f.field("startInFull", o.startInFull);
    f.field("startBrowser", o.startBrowser);
    f.field("restoreLastFilename", o.restoreLastFilename);
    f.field("singleView", o.singleView);
    f.field("oneInstance", o.oneInstance);
    f.field("debug", o.debug);
    f.field("classicSaveDialog", o.classicSaveDialog);
    f.field("scanClose", o.scanClose);
    f.field("otherFlag", o.otherFlag);
    f.field("otherFolder", o.otherFolder);
    f.field("dbFlag", o.dbFlag);
    f.field("dbFolder", o.dbFolder);
    f.field("dbThumbFlag", o.dbThumbFlag);
    f.field("dbThumbFolder", o.dbThumbFolder);
}

static void listGeneralFields(QSettings &settings, SettingsFields::Direction direction, AppOptions &o)
{
    SettingsFields f(settings, direction, "General");
    f.field("m_copyTemplate", o.copyTemplate);
    f.field("version", o.version);
    f.field("allFormats", o.allFormats);
    f.field("useRecycleBin", o.useRecycleBin);
    f.field("confirmDel", o.confirmDel);
    f.field("selectNewFiles", o.selectNewFiles);
    f.field("savingKeepDate", o.savingKeepDate);
    f.field("copyingKeepDate", o.copyingKeepDate);
    f.field("metaKeepDate", o.metaKeepDate);
    f.field("savingChanges", o.savingChanges);
    f.field("renameDialog", o.renameDialog);
    f.field("lrotateBackup", o.lrotateBackup);
    f.field("lcropBackup", o.lcropBackup);
    f.field("lotherBackup", o.lotherBackup);
    f.field("pasteIntoSubfolder", o.pasteIntoSubfolder);
    f.field("useTabs", o.useTabs);
    f.field("tabsOnBottom", o.tabsOnBottom);
    f.field("tabWidthMax", o.tabWidthMax);
    f.field("tabMax", o.tabMax);
    f.field("tabClose", o.tabClose);
    f.field("tabThumb", o.tabThumb);
    f.field("tabDoubleClick", o.tabDoubleClick);
    f.field("tabIconify", o.tabIconify);
    f.field("showWriteSettings", o.showWriteSettings);
    f.field("showMostUsedFormat", o.showMostUsedFormat);
    f.field("sync", o.sync);
    f.field("maxRecent", o.maxRecent);
    f.field("purgeRecent", o.purgeRecent);
    f.field("dblMode", o.dblMode);
    f.field("midMode", o.midMode);
    f.field("enterMode", o.enterMode);
    f.field("escKeyMode2", o.escKeyMode2);
    f.field("positiveRatio", o.positiveRatio);
    f.field("lastTab", o.lastTab);
    f.field("showAgain", o.showAgain);
    f.field("useInternalVideoPlayer", o.useInternalVideoPlayer);
    f.field("useAnonymousLogs", o.useAnonymousLogs);
    f.field("dropLink", o.dropLink);
    f.field("importPathname", o.importPathname);

    f.readOnly("undoMax", o.undoMax);
    f.readOnly("forceIccConvert", o.forceIccConvert);
    f.readOnly("localizedSortCategory", o.localizedSortCategory);
    f.readOnly("iconProviderBug", o.iconProviderBug);
    f.readOnly("mapService", o.mapService);
    f.readOnly("allInTab", o.allInTab);
    f.readOnly("hideMenuBar", o.hideMenuBar);
    f.readOnly("expandUNC", o.expandUNC);
    // From here on the keys lack the "Template" of their members; another key would leave stored
    // values unread.
    f.readOnly("webName", o.webNameTemplate);
    f.readOnly("scanName", o.scanNameTemplate);
    f.readOnly("screenshotName", o.screenshotNameTemplate);
    f.readOnly("wallpaperName", o.wallpaperNameTemplate);
}

static uint readPolicy(const QSettings &settings)
{
    // Keys that begin with "No" forbid when true, the others when false, so each row names the
    // value that restricts.
    static const struct {
        const char *key;
        bool restrictingValue;
        AppOptions::Policy bit;
    } policies[] = {
        { "Policy/NoMenuAllCategories", true, AppOptions::NoRemoveAllCategories },
        { "Policy/setCategory", false, AppOptions::NoSetCategory },
        { "Policy/settings", false, AppOptions::NoSettings },
        { "Policy/settingsCatalog", false, AppOptions::NoCatalogSettings },
        { "Policy/settingsBaseFolder", false, AppOptions::NoBaseFolderSetting },
        { "Policy/menuHelp", false, AppOptions::NoHelpMenu },
    };
    uint mask = 0;
    for (const auto &policy : policies) {
        // The default is the value that doesn't restrict, so a missing key sets no bit.
        // "Policy/settings" stored as false sets 0x10; with "Policy/NoMenuAllCategories" true as
        // well the mask is 0x11.
        if (settings.value(policy.key, !policy.restrictingValue).toBool() == policy.restrictingValue)
            mask |= policy.bit;
    }
    return mask;
}

AppSettings::AppSettings()
    : AppSettings(QCoreApplication::arguments())
{
}

AppSettings::AppSettings(const QStringList &arguments)
{
    chooseStore(arguments);
    // Without a screen the ratio stays 1 and highDpi false. A ratio of 1.5 sets highDpi.
    if (const QScreen *screen = QGuiApplication::primaryScreen()) {
        devicePixelRatio = screen->devicePixelRatio();
        highDpi = devicePixelRatio > 1;
        platform::trace("==> %f  %f  %f  %f  (%d)\n", devicePixelRatio, qGuiApp->devicePixelRatio(),
            screen->physicalDotsPerInch(), screen->logicalDotsPerInch(), highDpi);
    }
}

void AppSettings::load(QSettings &settings)
{
    // Resets the options alone, so that no value from an earlier load survives. The store, its
    // mode and the facts of this run lie outside AppOptions and stay.
    static_cast<AppOptions &>(*this) = AppOptions();
    // After the reset, which makes it true, and before "General" is read, which may hold the
    // user's answer.
    useAnonymousLogs = false; // until the user agrees
    listStartFields(settings, SettingsFields::Load, *this);
    policy = readPolicy(settings);
    listGeneralFields(settings, SettingsFields::Load, *this);

    // A QVariantMap has text keys, so the answer to message 7 is stored under "7"; save() does the
    // reverse.
    const QVariantMap answers = settings.value("General/showAgainResults").toMap();
    for (auto answer = answers.begin(); answer != answers.end(); ++answer)
        showAgainResults.insert(answer.key().toInt(), answer.value().toInt());
}

void AppSettings::save(QSettings &settings) const
{
    // Only the copy gets the new version. This object keeps the one it loaded, which
    // isVersionAtLeast() goes on comparing.
    AppOptions options = *this;
    options.version = programVersion;
    listStartFields(settings, SettingsFields::Save, options);
    listGeneralFields(settings, SettingsFields::Save, options);

    QVariantMap answers;
    for (auto answer = showAgainResults.begin(); answer != showAgainResults.end(); ++answer)
        answers.insert(QString::number(answer.key()), answer.value());
    settings.setValue("General/showAgainResults", answers);
}

// Compares the version in the loaded settings, not programVersion, number by number: "1.8.8" is at
// least "1.7" but not "1.10.0", as 8 is less than 10. Fewer than two numbers on either side give
// false, as does the empty version of settings that were never saved.
bool AppSettings::isVersionAtLeast(const QByteArray &wanted) const
{
    const QList<QByteArray> have = version.split('.');
    const QList<QByteArray> want = wanted.split('.');
    if (have.size() < 2 || want.size() < 2)
        return false;
    for (int i = 0; i < 2; ++i) {
        if (have[i].toInt() != want[i].toInt())
            return have[i].toInt() > want[i].toInt();
    }
    // Reached when the first two numbers are equal; a third must then stand on both sides.
    return have.size() > 2 && want.size() > 2 && have[2].toInt() >= want[2].toInt();
}

QString AppSettings::startFolder() const
{
    if (startupType == 0)
        return QString();
    if (startupType == 2)
        return customPath;
    // Read from the store directly, as no option holds it; a copy for a job, which has no store,
    // mustn't come this far.
    if (const QString last = store->value("Start/PathBrowser").toString(); !last.isEmpty())
        return last;

    // The desktop names these folders whether they exist or not.
    for (auto location : { QStandardPaths::PicturesLocation, QStandardPaths::DocumentsLocation }) {
        const QString folder = QStandardPaths::writableLocation(location);
        if (QFileInfo(folder).isDir())
            return folder;
    }
    return QDir::homePath();
}

QString AppSettings::displayProfile()
{
    // C++ initialises a static local once, even when several threads arrive together. A later
    // change of the primary display isn't noticed in this run.
    static const QString file = platform::displayProfile(QGuiApplication::primaryScreen());
    return file;
}
