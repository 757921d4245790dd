/*
 * Switches the settings to newly chosen folders and brings the catalog and thumbnail databases
 * along as copies, so the old files stay where they are. The caller's question comes first,
 * because the answer can end the whole change. After that the catalog is locked and closed, the
 * copies are written under a temporary name and renamed, and the catalog is opened again whether
 * that worked or not. A failed copy puts the former folders back into the settings.
 */
#include "catalog/changelocations.h"

#include "catalog/catalogschema.h"
#include "catalog/cdb.h"
#include "core/appsettings.h"
#include "core/filenames.h"
#include "core/pathparts.h"
#include "platform/folderwatcher.h"
#include "widgets/cursorscope.h"

static const char catalogName[] = "Lumora.db", thumbnailsName[] = "Thumb.db";

// Frees a name by renaming its file to a numbered one. The journal goes along under the matching
// name, since SQLite finds it by the name of its database. A missing journal is no failure, nor is
// a missing file.
static bool setAside(const QString &folder, const QString &name)
{
    const PathParts file(folder + name);
    const QString aside = numberedFileName(folder, file.baseName, file.extension);
    QFile::rename(folder + name + "-journal", aside + "-journal");
    return !QFile::exists(folder + name) || QFile::rename(folder + name, aside);
}

namespace {

struct DatabaseCopy {
    QString name, oldFolder, newFolder;
    bool replaces = false;

    QString source() const { return oldFolder + name; }
    QString target() const { return newFolder + name; }
    QString unfinished() const { return target() + ".part"; }
    // Without a source there is nothing to bring, and write() and takePlace() then both count as
    // done.
    bool isNeeded() const { return QFile::exists(source()) && (replaces || !QFile::exists(target())); }
    bool write() const
    {
        // QFile::copy() refuses to overwrite, so a remainder of an interrupted run would block it.
        QFile::remove(unfinished());
        // A damaged file can only be copied as it lies.
        return !isNeeded() || schema::copyDatabase(source(), unfinished()) || QFile::copy(source(), unfinished());
    }
    bool takePlace() const
    {
        // QFile::rename() doesn't replace a file either, so the old target has to be out of the
        // way first.
        return !isNeeded() || (setAside(newFolder, name) && QFile::rename(unfinished(), target()));
    }
};

} // namespace

// A catalog in the new place gives way only when all copies are whole.
static bool copyDatabases(const QVector<DatabaseCopy> &copies)
{
    const auto allDo = [&](auto step) { return std::all_of(copies.begin(), copies.end(), step); };
    // Two passes: if the second file can't be written, the first has not yet displaced anything.
    const bool copied = allDo([](const DatabaseCopy &copy) { return QDir().mkpath(copy.newFolder) && copy.write(); })
        && allDo([](const DatabaseCopy &copy) { return copy.takePlace(); });
    for (const DatabaseCopy &copy : copies)
        QFile::remove(copy.unfinished());
    return copied;
}

bool changeLocations(const StoreLocations &places, const CatalogQuestion &question, bool *isOpenElsewhere)
{
    AppSettings *settings = AppSettings::instance();
    if (settings->testMode || places == settings->locations())
        return true;

    const QString newCatalog = settings->catalogFolderOf(places);
    // There is a choice to make only when both folders hold a catalog.
    const bool isTaken = newCatalog != settings->catalogFolder() && QFile::exists(newCatalog + catalogName)
        && QFile::exists(settings->catalogFolder() + catalogName);
    const CatalogChoice choice
        = isTaken && question ? question(newCatalog, settings->catalogFolder()) : CatalogChoice::UseTheOneThere;
    if (choice == CatalogChoice::ChangeNothing)
        return true;
    // The old folders are read after this call, so the comparison below sees just what the
    // assignment to folders() changes.
    settings->moveStore(places.mode);

    const QString oldUserData = settings->userDataFolder();
    const QString oldCatalog = settings->catalogFolder();
    const QString oldThumbnails = settings->thumbnailDbFolder();
    // A tuple of references: assigning to it writes into the settings, while `before` holds copies
    // of the values.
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
    // Compares the resulting folders, as different flags may lead to the same place.
    if (settings->catalogFolder() != oldCatalog || settings->thumbnailDbFolder() != oldThumbnails) {
        const CursorScope cursor(Qt::WaitCursor);
        CDB::closeGlobal(catalog);
        const bool replaces = choice == CatalogChoice::BringTheOpenOne;
        const QString newCatalogFile = settings->catalogFolder() + catalogName;
        // The file in the new place matters only if it is to be replaced.
        const QString newThumbnails = settings->thumbnailDbFolder();
        // Another instance would go on writing into the file that is left behind, where nobody looks again.
        const bool inUse = newCatalogFile != oldCatalog + catalogName
            && (platform::isBeingWritten(oldCatalog + catalogName)
                || (replaces && platform::isBeingWritten(newCatalogFile)));
        if (isOpenElsewhere)
            *isOpenElsewhere = inUse;
        // The catalog comes last, so thumbnails that can't take their place leave the new catalog
        // untouched.
        copied = !inUse
            && copyDatabases(
                { { thumbnailsName, oldThumbnails, newThumbnails, replaces && newThumbnails != oldThumbnails },
                    { catalogName, oldCatalog, settings->catalogFolder(), replaces } });
        if (!copied)
            folders() = before;
        catalog->open();
    }
    settings->carryUserFiles(oldUserData);
    return copied;
}
