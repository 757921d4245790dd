#include "catalog/changelocations.h"

#include "catalog/cdb.h"
#include "core/appsettings.h"
#include "widgets/cursorscope.h"

// Never replaces a database that is there.
static bool copyDatabase(const QString &name, const QString &oldFolder, const QString &newFolder)
{
    return QDir().mkpath(newFolder)
        && (QFile::exists(newFolder + name) || !QFile::exists(oldFolder + name)
            || QFile::copy(oldFolder + name, newFolder + name));
}

bool changeLocations(const StoreLocations &places)
{
    AppSettings *settings = AppSettings::instance();
    if (settings->testMode)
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
    folders() = std::tie(places.otherFlag, places.otherFolder, places.dbFlag, places.dbFolder, places.dbThumbFlag,
        places.dbThumbFolder);

    bool copied = true;
    if (settings->catalogFolder() != oldCatalog || settings->thumbnailDbFolder() != oldThumbnails) {
        const CursorScope cursor(Qt::WaitCursor);
        CDB::closeGlobal(catalog);
        copied = copyDatabase("Thumb.db", oldThumbnails, settings->thumbnailDbFolder())
            && copyDatabase("Lumora.db", oldCatalog, settings->catalogFolder());
        if (!copied)
            folders() = before;
        catalog->open();
    }
    settings->carryUserFiles(oldUserData);
    return copied;
}
