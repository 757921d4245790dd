#include "items/operations/renamefile.h"

#include "catalog/cdb.h"
#include "core/catalogsettings.h"
#include "core/filenames.h"
#include "core/pathparts.h"
#include "disk/sidefiles/companionfiles.h"
#include "disk/sidefiles/descriptionfile.h"
#include "platform/filecopy.h"

// On a memory card a name that differs in case alone is taken, by the file itself.
static bool renameOnDisk(const QString &folder, const QString &oldName, const QString &newName)
{
    const auto rename = [](const QString &from, const QString &to) { return platform::renameEntry(from, to, false); };
    if (newName.contains('/'))
        return false;
    if (!isNameTaken(folder + newName))
        return rename(folder + oldName, folder + newName);

    const QString detour = folder + newName + "_tmp";
    const bool caseOnly = oldName != newName && oldName.compare(newName, Qt::CaseInsensitive) == 0;
    if (!caseOnly || !rename(folder + oldName, detour))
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
    descriptions.renameEntry(oldName, newName);
    if (!descriptions.save() && leftBehind && !leftBehind->contains(descriptions.path()))
        leftBehind->append(descriptions.path());

    // A list that has not been loaded that far knows no id yet, though the row is there.
    CDB *catalog = CDB::instance();
    const QString stored = catalogSettings().toStoredPath(folder);
    if (file.isDir())
        catalog->renameFolder(file.imageId(), stored, oldName, newName);
    else if (const int id = file.imageId() > 0 ? file.imageId() : catalog->getImageId(stored, oldName); id > 0)
        catalog->renameImage(id, newName);
    return true;
}

bool renameItemFileWithCompanions(
    const QString &folder, const FileOperation::FileBase &file, const QString &newName, QStringList *leftBehind)
{
    if (!renameItemFile(folder, file.fileName(), file, newName, leftBehind))
        return false;
    const PathParts before(folder + file.fileName()), after(folder + newName);
    if (!CompanionFiles::instance()->useForOther || file.isDir() || before.extension.isEmpty())
        return true;

    CompanionFinder finder;
    QStringList seen = { newName };
    for (const QString &suffix : CompanionFiles::instance()->companionSuffixes(before.extension)) {
        const QString name = finder.find(folder, before.baseName + '.' + suffix);
        // Several rules may lead to one file.
        if (name.isEmpty() || seen.contains(name))
            continue;
        seen.append(name);
        QString ending = name.mid(before.baseName.size());
        // "a.jpg.xmp" belongs to "a.jpeg" only as "a.jpeg.xmp".
        if (before.extension != after.extension && suffix.startsWith(before.extension + '.', Qt::CaseInsensitive))
            ending.replace(1, before.extension.size(), after.extension);
        const QString wanted = after.baseName + ending;
        if (wanted != name && !renameItemFile(folder, name, FileOperation::File(folder + name), wanted, leftBehind)
            && leftBehind)
            leftBehind->append(folder + name);
    }
    return true;
}
