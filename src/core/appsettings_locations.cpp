// Where the settings and the data folders lie, and moving them.
#include "core/appsettings.h"

#include "core/filenames.h"
#include "platform/lastslash.h"
#include "platform/paths.h"

#include <QDirIterator>
#include <QGuiApplication>
#include <QRegularExpression>
#include <QSettings>

static const char iniName[] = "lumora.ini";
// The native store counts as chosen once it holds this key.
static const char nativeMarker[] = "Start/startupType";

static QString programFolder()
{
    return QCoreApplication::applicationDirPath() + '/';
}

static std::unique_ptr<QSettings> openIni(const QString &path)
{
    return std::make_unique<QSettings>(path, QSettings::IniFormat);
}

static std::unique_ptr<QSettings> openStore(int mode)
{
    if (mode != AppSettings::NativeStore)
        return openIni((mode == AppSettings::ProgramFolder ? programFolder() : AppSettings::appDataFolder()) + iniName);
    auto native = std::make_unique<QSettings>("Lumora", "Vistoria");
    native->setFallbacksEnabled(false);
    return native;
}

void AppSettings::chooseStore(const QStringList &arguments)
{
    if (arguments.contains("-ini", Qt::CaseInsensitive)) {
        const int option = arguments.indexOf("-ini");
        const QFileInfo file(option < 0 ? QString() : arguments.value(option + 1));
        if (file.isFile()) {
            mode = CustomFolder;
            store = openIni(file.absoluteFilePath());
            return;
        }
    } else if (arguments.contains("-testnew", Qt::CaseInsensitive)) {
        mode = CustomFolder;
        testMode = true;
        QDir(programFolder()).mkdir("test");
        store = openIni(programFolder() + "test/" + iniName);
        return;
    }

    if (QFile::exists(programFolder() + iniName))
        mode = ProgramFolder;
    else
        mode = openStore(NativeStore)->contains(nativeMarker) ? NativeStore : UserFolder;
    store = openStore(mode);
}

std::unique_ptr<QSettings> AppSettings::openSettings() const
{
    return mode == NativeStore ? openStore(NativeStore) : openIni(store->fileName());
}

void AppSettings::restrictToOwner(QSettings &settings)
{
    // QSettings keeps the permissions of a file that exists.
    QFile file(settings.fileName());
    if (!file.exists() && QDir().mkpath(QFileInfo(file).path()) && file.open(QIODevice::NewOnly))
        file.close();
    file.setPermissions(file.permissions() & (QFile::ReadOwner | QFile::WriteOwner));
}

QString AppSettings::appDataFolder()
{
    const QString folder = platform::userDataRoot();
    QDir().mkpath(folder);
    return folder;
}

QString AppSettings::folderForLocation(int location, const QString &customFolder) const
{
    if (testMode)
        return programFolder() + "test/";
    switch (location) {
    case SameAsCatalog:
        return catalogFolder();
    case CustomFolder:
        if (customFolder.isEmpty())
            return appDataFolder();
        return platform::withLastSlash(customFolder);
    case NativeStore:
        return QString();
    case ProgramFolder:
        return programFolder();
    default:
        return appDataFolder();
    }
}

QString AppSettings::catalogFolder() const
{
    return folderForLocation(dbFlag == SameAsCatalog ? int(UserFolder) : dbFlag, dbFolder);
}

QString AppSettings::catalogFolderOf(const StoreLocations &places) const
{
    return folderForLocation(places.dbFlag == SameAsCatalog ? int(UserFolder) : places.dbFlag, places.dbFolder);
}

QString AppSettings::thumbnailDbFolder() const
{
    return folderForLocation(dbThumbFlag, dbThumbFolder);
}

QString AppSettings::userDataFolder() const
{
    return folderForLocation(otherFlag, otherFolder);
}

QString AppSettings::userAddOnsFolder() const
{
    return userDataFolder() + "AddOns/";
}

QString AppSettings::userPlugInsFolder() const
{
    return userDataFolder() + "PlugIns/";
}

QString AppSettings::settingsFolder() const
{
    return folderForLocation(mode == NativeStore ? int(UserFolder) : mode, QString());
}

static bool copyKeys(const QSettings &from, QSettings &to)
{
    if (from.contains("General/passwordKey"))
        AppSettings::restrictToOwner(to);
    for (const QString &key : from.allKeys())
        to.setValue(key, from.value(key));
    to.sync();
    return to.status() == QSettings::NoError;
}

void AppSettings::moveStore(int newMode)
{
    if (newMode == mode)
        return;
    if ((newMode != ProgramFolder && newMode != NativeStore) || !openStore(newMode)->isWritable())
        newMode = UserFolder;
    std::unique_ptr<QSettings> newStore = openStore(newMode);
    if (newMode == mode || !copyKeys(*store, *newStore))
        return;
    if (newMode == NativeStore)
        newStore->setValue(nativeMarker, startupType);

    // Either of these, left in place, would be chosen again at the next start.
    if (mode == NativeStore)
        store->clear();
    store = std::move(newStore);
    if (mode == ProgramFolder)
        QFile::rename(programFolder() + iniName, numberedFileName(programFolder(), iniName, "old"));
    mode = newMode;
}

void AppSettings::carryUserFiles(const QString &oldFolder) const
{
    const QString newFolder = userDataFolder();
    if (newFolder == oldFolder || !QDir().mkpath(newFolder))
        return;
    QFile::rename(oldFolder + "bookmark.ini", newFolder + "bookmark.ini");
    // The user may have chosen a folder that also holds his photos, or that of the program. So what is ours is known by
    // its kind: lists, templates, presets and layouts, but no settings, databases and logs. Nothing is overwritten.
    const QStringList names = QDir(oldFolder).entryList({ "*.ini", "*.txt", "*.json", "*.xml", "*.iptc", "*.xmp",
                                                            "*.lxmp", "*.dat", "*.keys", "*.bar", "*.cmenu", "*.qss" },
        QDir::Files);
    const QRegularExpression stays("^lumora.*\\.ini$|_log\\.txt$");
    for (const QString &name : names) {
        if (!name.contains(stays))
            QFile::copy(oldFolder + name, newFolder + name);
    }
    for (const QString &folder : { QString("AddOns/"), QString("PlugIns/") }) {
        for (QDirIterator files(oldFolder + folder, QDir::Files, QDirIterator::Subdirectories); files.hasNext();) {
            const QString path = files.next(), target = newFolder + path.mid(oldFolder.size());
            if (QDir().mkpath(QFileInfo(target).path()))
                QFile::copy(path, target);
        }
    }
}

StoreLocations AppSettings::locations() const
{
    return { mode, otherFlag, otherFolder, dbFlag, dbFolder, dbThumbFlag, dbThumbFolder };
}

void AppSettings::writeLocations(const StoreLocations &places)
{
    std::unique_ptr<QSettings> target = openStore(places.mode);
    if (!target->isWritable())
        target = openStore(UserFolder);
    else if (places.mode == NativeStore)
        target->setValue(nativeMarker, 1);

    target->beginGroup("Start");
    target->setValue("otherFlag", places.otherFlag);
    target->setValue("otherFolder", places.otherFolder);
    target->setValue("dbFlag", places.dbFlag);
    target->setValue("dbFolder", places.dbFolder);
    target->setValue("dbThumbFlag", places.dbThumbFlag);
    target->setValue("dbThumbFolder", places.dbThumbFolder);
}
