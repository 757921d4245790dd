#include "items/operations/renamefile.h"

#include "catalog/cdb.h"
#include "core/catalogsettings.h"
#include "core/filenames.h"
#include "core/pathparts.h"
#include "disk/sidefiles/descriptionfile.h"
#include "disk/sidefiles/sortfile.h"
#include "items/operations/anotherphoto.h"
#include "items/operations/catalogmarks.h"
#include "platform/filecopy.h"
#include "platform/paths.h"
#include "platform/shell.h"

// On a memory card a name that differs in case alone is taken, by the file itself.
bool renameOnDisk(const QString &folder, const QString &oldName, const QString &newName)
{
    const auto rename = [](const QString &from, const QString &to) { return platform::renameEntry(from, to, false); };
    if (newName.contains('/'))
        return false;
    if (!isNameTaken(folder + newName))
        return rename(folder + oldName, folder + newName);

    const QString detour = folder + newName + "_tmp";
    const bool isItself = oldName != newName && platform::sameEntry(folder + oldName, folder + newName);
    if (!isItself || !rename(folder + oldName, detour))
        return false;
    if (rename(detour, folder + newName))
        return true;
    rename(detour, folder + oldName);
    return false;
}

bool renameItemFile(const QString &folder, const QString &oldName, const FileOperation::FileBase &file,
    const QString &newName, QStringList *leftBehind)
{
    if (!renameOnDisk(folder, oldName, newName))
        return false;
    DescriptionFile descriptions(folder);
    const bool isDescribed = !descriptions.description(oldName).isEmpty();
    if (!isDescribed && !file.isDir() && isRowOfAnother(folder + newName, folder + newName))
        descriptions.removeEntry(newName);
    descriptions.renameEntry(oldName, newName);
    if (!descriptions.save() && leftBehind && !leftBehind->contains(descriptions.path()))
        leftBehind->append(descriptions.path());
    renameInSortFiles({ { folder + oldName, folder + newName } });

    renameInCatalog(folder, oldName, file, newName);
    return true;
}

// What others have moved away or deleted must not give its marks to what has got the name.
static void forgetGoneFiles(const QString &path, bool isFolder)
{
    CDB *catalog = CDB::instance();
    const QStringList paths = isFolder ? catalog->getFolderImages(path, true).keys() : QStringList(path);
    for (const QString &known : paths) {
        if (QFileInfo(known).isFile() && isRowOfAnother(known, known))
            catalog->deleteImage(known);
    }
}

void renameInCatalog(
    const QString &folder, const QString &oldName, const FileOperation::FileBase &file, const QString &newName)
{
    CDB *catalog = CDB::instance();
    forgetGoneFiles(folder + newName, file.isDir());
    // A list that has not been loaded that far knows no id yet, though the row is there.
    if (file.isDir())
        catalog->renameFolder(file.imageId(), folder, oldName, newName);
    else if (const int id = file.imageId() > 0 ? file.imageId() : catalog->getImageId(folder + oldName); id > 0)
        catalog->renameImage(id, newName);
}

bool renameItemFileWithCompanions(
    const QString &folder, const FileOperation::FileBase &file, const QString &newName, QStringList *leftBehind)
{
    // Looked up by the old name. Afterwards "A.jpg" would seem to be another owner of the sidecar of "a.jpg".
    CompanionRenames renames;
    QVector<CompanionRename> companions;
    QStringList orphans;
    if (!file.isDir()) {
        companions = renames.of(folder, file.fileName(), newName);
        makeRoomForRawFile(folder + file.fileName(), folder + newName, renames.leavingPaths, renames.finder);
    }
    for (CompanionRename &companion : companions)
        orphans.append(renames.makeRoom(folder, newName, &companion));
    if (!renameItemFile(folder, file.fileName(), file, newName, leftBehind))
        return false;

    orphans.removeAll(QString());
    if (!orphans.isEmpty())
        platform::moveToTrash(orphans, nullptr); // they may hold work
    for (const CompanionRename &companion : qAsConst(companions)) {
        if (companion.newName == companion.oldName)
            continue;
        const bool followed = companion.shared
            ? platform::copyFile(folder + companion.oldName, folder + companion.newName, platform::WriteAs::newFile())
            : renameItemFile(folder, companion.oldName, FileOperation::File(folder + companion.oldName),
                companion.newName, leftBehind);
        if (!followed && leftBehind)
            leftBehind->append(folder + companion.oldName);
    }
    return true;
}

QVector<CompanionRename> CompanionRenames::of(const QString &folder, const QString &oldName, const QString &newName)
{
    leavingPaths.insert(folder + oldName);
    const QStringList names = finder.followers(folder, oldName, leavingPaths) + finder.backups(folder, oldName);
    for (const QString &name : names)
        leavingPaths.insert(folder + name);
    QVector<CompanionRename> renames;
    for (const QString &name : names) {
        const QString wanted = companionNameFor(name, oldName, newName);
        if (wanted != name && name != newName)
            renames.append({ name, wanted, finder.isShared(folder + name, leavingPaths) });
    }
    return renames;
}

QString CompanionRenames::makeRoom(const QString &folder, const QString &newPhotoName, CompanionRename *companion)
{
    const QString wholeName = newPhotoName + '.' + PathParts(companion->newName).extension;
    for (;;) {
        // The disk's own spelling: on a memory card the name may be that of the companion itself.
        const QString present
            = isNameTaken(folder + companion->newName) ? finder.find(folder, companion->newName) : QString();
        if (present == companion->oldName && companion->shared)
            companion->newName = present;
        if (present.isEmpty() || leavingPaths.contains(folder + present) || !accompaniesPictures(present))
            return {};
        if (!finder.isShared(folder + present, leavingPaths))
            return folder + present;
        if (companion->newName == wholeName)
            return {};
        companion->newName = wholeName;
    }
}
