#include "catalog/changelocations.h"

#include "catalog/cdb.h"
#include "core/appsettings.h"
#include "core/filenames.h"
#include "core/pathparts.h"
#include "widgets/cursorscope.h"

static const char catalogName[] = "Lumora.db", thumbnailsName[] = "Thumb.db";

static bool setAside(const QString &folder, const QString &name)
{
    const PathParts file(folder + name);
    const QString aside = numberedFileName(folder, file.baseName, file.extension);
    QFile::rename(folder + name + "-journal", aside + "-journal");
    return !QFile::exists(folder + name) || QFile::rename(folder + name, aside);
}

// Never replaces a database that is there.
static bool copyDatabase(const QString &name, const QString &oldFolder, const QString &newFolder)
{
    return QDir().mkpath(newFolder)
        && (QFile::exists(newFolder + name) || !QFile::exists(oldFolder + name)
            || QFile::copy(oldFolder + name, newFolder + name));
}

bool changeLocations(const StoreLocations &places, const CatalogQuestion &question)
{
    AppSettings *settings = AppSettings::instance();
    if (settings->testMode || places == settings->locations())
        return true;

    const QString newCatalog = settings->catalogFolderOf(places);
    const bool isTaken = newCatalog != settings->catalogFolder() && QFile::exists(newCatalog + catalogName)
        && QFile::exists(settings->catalogFolder() + catalogName);
    const CatalogChoice choice
        = isTaken && question ? question(newCatalog, settings->catalogFolder()) : CatalogChoice::UseTheOneThere;
    if (choice == CatalogChoice::ChangeNothing)
        return true;
    settings->moveStore(places.mode);

    const QString oldUserData = settings->userDataFolder();
    const QString oldCatalog = settings->catalogFolder();
    const QString oldThumbnails = settings->thumbnailDbFolder();
    const auto folders = [settings] {
        return std::tie(settings->otherFlag, settings->otherFolder, settings->dbFlag, settings->dbFolder,
            settings->dbThumbFlag, settings->dbThumbFolder);
    };
    const std::tuple<int, QString, int, QString, int, QString> before = folders();

    // Asked for before the folders change, or it might begin a new catalog in the new place.
    CDB *catalog = CDB::instance();
    const auto workersWait = catalog->lock();
    folders() = std::tie(
        places.otherFlag, places.otherFolder, places.dbFlag, places.dbFolder, places.dbThumbFlag, places.dbThumbFolder);

    bool copied = true;
    if (settings->catalogFolder() != oldCatalog || settings->thumbnailDbFolder() != oldThumbnails) {
        const CursorScope cursor(Qt::WaitCursor);
        CDB::closeGlobal(catalog);
        if (choice == CatalogChoice::BringTheOpenOne) {
            copied = setAside(settings->catalogFolder(), catalogName);
            if (settings->thumbnailDbFolder() != oldThumbnails)
                copied = copied && setAside(settings->thumbnailDbFolder(), thumbnailsName);
        }
        copied = copied && copyDatabase(thumbnailsName, oldThumbnails, settings->thumbnailDbFolder())
            && copyDatabase(catalogName, oldCatalog, settings->catalogFolder());
        if (!copied)
            folders() = before;
        catalog->open();
    }
    settings->carryUserFiles(oldUserData);
    return copied;
}
