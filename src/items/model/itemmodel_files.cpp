// The commands of an ItemModel that make, rename and delete files.
#include "items/model/itemmodel.h"

#include "catalog/cdb.h"
#include "core/catalogsettings.h"
#include "core/filenames.h"
#include "core/fileviewsettings.h"
#include "core/pathparts.h"
#include "disk/sidefiles/companionfiles.h"
#include "disk/sidefiles/descriptionfile.h"
#include "items/model/itemmodelmanager.h"
#include "items/operations/anotherphoto.h"
#include "items/operations/batchrename.h"
#include "items/operations/catalogmarks.h"
#include "items/operations/markwriter.h"
#include "items/operations/renamefile.h"
#include "platform/lastslash.h"
#include "platform/paths.h"
#include "platform/trace.h"
#include "widgets/notice.h"
#include "widgets/readerthread.h"

#include <QApplication>
#include <QMessageBox>
#include <QUuid>

static bool renameAndTellOfRest(const FileOperation::File &file, const QString &newName)
{
    QStringList leftBehind;
    const bool renamed = renameItemFileWithCompanions(file.folderPath(), file, newName, &leftBehind);
    if (!leftBehind.isEmpty()) {
        showNotice(QApplication::activeWindow(), QCoreApplication::translate("Rename", "Error"),
            QCoreApplication::translate("Rename", "The file has been renamed, but these could not follow:") + "\n\n"
                + leftBehind.join('\n'));
    }
    return renamed;
}

// The file that is in the way, what describes it, and those of its companions whose place is taken.
static QStringList replacedNames(const FileOperation::File &file, const QString &newName, bool isOther)
{
    // On a memory card it may have another spelling, by which the catalog knows it.
    CompanionFinder finder;
    const QString folder = file.folderPath(), present = finder.find(folder, newName);
    QStringList arriving;
    for (const CompanionRename &companion : CompanionRenames().of(folder, file.fileName(), newName))
        arriving.append(companion.newName);
    const QSet<QString> leaving{ folder + present };
    const QStringList wrong = isOther ? finder.leftSidecars(folder + present, leaving) : QStringList();
    QStringList names{ present };
    for (const QString &name : finder.companions(folder, present)) {
        const bool isNeeded = !isPictureOrFilm(name) && finder.isShared(folder + name, leaving);
        if (name != file.fileName() && (wrong.contains(folder + name) || (arriving.contains(name) && !isNeeded)))
            names.append(name);
    }
    return names;
}

// What is replaced goes only when the other file has its name.
static bool renameOver(const FileOperation::File &file, const QString &newName)
{
    const QString folder = file.folderPath(), target = folder + newName;
    const QString aside = "tmp-lumora-" + QUuid::createUuid().toString(QUuid::Id128) + '-';
    // A link in the place of the file that it leads to would lead nowhere.
    if (QFileInfo(file.filePath()).isSymLink() && platform::samePath(file.filePath(), target))
        return false;
    const bool isOther = isAnotherPhoto(file.filePath(), target);
    const auto move = [&](const QString &from, const QString &to) {
        if (!QDir().rename(folder + from, folder + to))
            return false;
        renameInCatalog(folder, from, FileOperation::File(folder + from), to);
        return true;
    };
    QStringList moved;
    bool renamed = true;
    for (const QString &name : replacedNames(file, newName, isOther)) {
        renamed = renamed && move(name, aside + name);
        if (renamed)
            moved.append(name);
    }
    const bool isDescribed = !DescriptionFile(folder).description(file.fileName()).isEmpty();
    renamed = renamed && renameAndTellOfRest(file, newName);
    if (renamed && !isOther)
        giveMarksToCopy(folder + aside + moved.first(), target);
    else if (renamed && !isDescribed)
        DescriptionFile(folder).removeEntry(newName);
    for (const QString &name : qAsConst(moved)) {
        if (!renamed)
            move(aside + name, name);
        else if (QFile::remove(folder + aside + name))
            CDB::instance()->deleteImage(folder + aside + name);
    }
    return renamed;
}

// Answers the name that the file got, or an empty text.
static QString renameAskingUser(const FileOperation::File &file, QString newName, const ReplaceQuestion &ask)
{
    QString target = file.folderPath() + newName;
    bool renamed = renameAndTellOfRest(file, newName);
    if (!renamed && isNameTaken(target)) {
        if (file.isDir() || QFileInfo(target).isDir())
            return {};
        const ReplaceAnswer::Answer answer = ask ? ask(file.filePath(), target) : ReplaceAnswer::CancelAll;
        if (answer == ReplaceAnswer::Rename)
            newName = fileNameOfPath(target);
        else if (answer != ReplaceAnswer::Overwrite && answer != ReplaceAnswer::OverwriteAll)
            return {};
        // The dialog lets the user delete either file.
        const bool replace = answer != ReplaceAnswer::Rename && isNameTaken(target);
        renamed = replace ? renameOver(file, newName) : isValidFileName(newName) && renameAndTellOfRest(file, newName);
    }
    if (renamed)
        return newName;
    showMessage(QApplication::activeWindow(), QCoreApplication::translate("Rename", "Error"),
        QCoreApplication::translate("Rename", "An error has occurred during renaming!"), QMessageBox::Critical);
    return {};
}

static void reportUndeleted(const QStringList &files, bool toRecycleBin)
{
    const int namesShown = 10;
    const QString text = toRecycleBin
        ? ItemModel::tr("%n item(s) could not be moved to the trash:", nullptr, files.size())
        : ItemModel::tr("%n item(s) could not be deleted:", nullptr, files.size());
    // Not waited for: the caller still has to pick the next current file.
    showNotice(
        QApplication::activeWindow(), ItemModel::tr("Error"), text + "\n\n" + files.mid(0, namesShown).join('\n'));
}

void ItemModel::beginOperation(bool unwatch)
{
    stopLoading(unwatch);
    MarkWriter::instance()->finish();
    emit beginFileOperation();
}

void ItemModel::endOperation()
{
    emit endFileOperation();
    startLoading();
}

QModelIndex ItemModel::newFolder()
{
    if (!showsFolder())
        return {};
    const auto findFreeName = [stem = path, pattern = tr("New Folder %1")] {
        QString name;
        for (int number = 1; number <= 999 && (name.isEmpty() || isNameTaken(name)); ++number)
            name = stem + pattern.arg(number);
        return name;
    };
    const QString folder = askDisk(findFreeName).value_or(QString());
    if (folder.isEmpty() || !QDir().mkdir(folder))
        return {};

    checkContent(path);
    sortList();
    startLoading();
    emit folderContentHasChanged(folder);
    return indexOfFilePath(folder);
}

// A new name may bring the marks of what had it before. On a memory card, others may stand in the file alone, and stay.
static void addCatalogMarks(ItemData *item)
{
    int rating = 0, label = 0;
    bool tagged = false;
    const int id = CDB::instance()->getRatingColorTag(item->filePath(), rating, label, tagged);
    if (id > 0)
        item->applyCatalogRow(id, rating ? rating : item->rating(), label ? label : item->colorLabel(), tagged);
}

// Answers the records that were renamed.
ItemModel::Items ItemModel::followRenames(const QHash<QString, QString> &newNameByPath)
{
    QStringList replaced;
    for (auto entry = newNameByPath.begin(); entry != newNameByPath.end(); ++entry) {
        const QString newPath = folderOfPath(entry.key()) + entry.value();
        if (!newNameByPath.contains(newPath) && !recordsOfPath(entry.key()).isEmpty())
            replaced.append(newPath);
    }
    dropFiles(replaced);

    // All are found before any is renamed: two files may have swapped their names.
    Items records;
    for (auto entry = newNameByPath.begin(); entry != newNameByPath.end(); ++entry)
        records += recordsOfPath(entry.key());
    if (records.isEmpty())
        return records;
    stopLoading();
    for (ItemData *item : qAsConst(records)) {
        item->rename(newNameByPath.value(item->filePath()));
        addCatalogMarks(item);
    }
    itemsByName.clear();

    Rows rows;
    for (const ItemData *item : qAsConst(records))
        rows.append(indexOfItem(item).row());
    refreshRange(rows);
    return records;
}

void ItemModel::finishRenames(const QHash<QString, QString> &newNameByPath, const QStringList &chosen)
{
    Items records;
    for (const QString &oldPath : chosen)
        records.append(recordsOfPath(oldPath).value(0));
    followRenames(newNameByPath);
    ItemModelManager::instance()->onItemsRenamed(this, newNameByPath);
    for (int i = 0; i < chosen.size(); ++i) {
        if (const int row = indexOfItem(records[i]).row(); row >= 0)
            emit itemRenamed(row, chosen[i]);
    }
}

bool ItemModel::rename(const QModelIndex &index, const QString &newName)
{
    const ItemData *item = itemAt(index.row());
    const QString wanted = newName.trimmed().remove("\r\n").remove('\n');
    if (!item || !item->isRenamable() || borrowsItems || !isValidFileName(wanted) || wanted == item->fileName())
        return false;
    // Without a name in front, the extension alone would make a hidden file.
    if (wanted == '.' + PathParts(item->fileName()).extension)
        return false;

    // From here on by name: the record may go while a question is open.
    const FileOperation::File file(item->filePath(), item->isDir(), item->imageId());
    const QPointer<ItemModel> self(this);
    if (!askForFacts(file.filePath()) || !self)
        return false;
    emit beginFileOperation();
    if (file.isDir())
        emit folderAboutToBeRenamed(file.filePath());
    ItemModelManager::instance()->stopAll(this);
    const QString name = renameAskingUser(file, wanted, askBeforeReplacing);
    if (!self) {
        ItemModelManager::instance()->resumeAll(nullptr);
        return !name.isEmpty();
    }
    if (!name.isEmpty())
        finishRenames({ { file.filePath(), name } }, { file.filePath() });
    if (!name.isEmpty() && file.isDir())
        ItemModelManager::instance()->onFolderRenamed(this, file.filePath() + '/', file.folderPath() + name + '/');
    ItemModelManager::instance()->resumeAll(this);
    emit endFileOperation();
    if (!name.isEmpty() && file.isDir())
        emit folderContentHasChanged(file.folderPath() + name);
    return !name.isEmpty();
}

bool ItemModel::renameRow(int row, const QString &newName)
{
    return rename(index(row), newName);
}

bool ItemModel::batchRename(
    const QList<QPair<int, QString>> &renames, const std::function<void(int)> &progress, QString *stuck)
{
    const auto onOwnThread = [this](const std::function<void()> &step) {
        QMetaObject::invokeMethod(
            this, step, QThread::currentThread() == thread() ? Qt::DirectConnection : Qt::BlockingQueuedConnection);
    };
    if (!std::all_of(renames.begin(), renames.end(), [](const auto &pair) { return isValidFileName(pair.second); }))
        return false;

    QVector<BatchRenameEntry> entries;
    onOwnThread([&] {
        ItemModelManager::instance()->stopAll(this);
        for (const auto &[row, newName] : renames) {
            const ItemData *item = itemAt(row);
            if (item && item->isRenamable())
                entries.append(
                    { item->folderPath(), item->fileName(), newName, item->imageId(), item->isDir(), false });
        }
        runLongReading(QString(), [&](LongWork &) { addCompanionRenames(entries); });
    });

    const QString inTheWay = renameAll(entries, progress);
    const bool renamed = inTheWay.isEmpty();
    if (stuck)
        *stuck = inTheWay;

    onOwnThread([&] {
        QHash<QString, QString> newNameByPath;
        QStringList chosen;
        for (const BatchRenameEntry &entry : qAsConst(entries)) {
            newNameByPath.insert(entry.folder + entry.oldName, entry.newName);
            if (!entry.companion)
                chosen.append(entry.folder + entry.oldName);
        }
        if (renamed)
            finishRenames(newNameByPath, chosen);
        ItemModelManager::instance()->resumeAll(this);
    });
    return renamed;
}

bool ItemModel::deleteIndexes(const ItemSelection &selection, bool toRecycleBin)
{
    std::vector<FileOperation::File> files;
    for (const ItemSelection::Item &entry : selection) {
        const ItemData *item
            = entry.kind == ItemSelection::Item::Row ? entry.itemData() : recordsOfPath(entry.path).value(0);
        if (item && item->isRenamable())
            files.emplace_back(item->filePath(), item->isDir(), item->imageId());
        else if (!item && entry.kind == ItemSelection::Item::Path && !entry.path.isEmpty()
            && currentMode != ArchiveMode)
            files.emplace_back(entry.path);
    }

    beginOperation(true);
    QList<FileOperation::FileBase *> list;
    for (FileOperation::File &file : files) {
        list.append(&file);
        if (file.isDir())
            emit folderAboutToBeRemoved(file.filePath());
    }
    QStringList deleted, kept;
    if (!list.isEmpty())
        FileOperation::deleteFiles(list, toRecycleBin, &deleted);

    for (const FileOperation::File &file : files) {
        if (file.done || file.failed)
            (file.done ? deleted : kept).append(file.filePath());
    }
    dropFiles(deleted);
    const auto isCompanion = [](const ItemData *item) { return item->isCompanion(); };
    if (!showsFolder())
        announceRemovedFiles(deleted);
    else if (std::any_of(all.begin(), all.end(), isCompanion))
        onFolderChanged(path); // some may have been hidden only beside what has gone
    endOperation();
    if (!kept.isEmpty())
        reportUndeleted(kept, toRecycleBin);
    platform::trace("deleteIndexes 5 \n");
    return true;
}

void ItemModel::followFolderRename(const QString &oldFolder, const QString &newFolder)
{
    if (currentMode == CatalogMode)
        return checkContentOfCurrent();
    if (currentMode == FileListMode) {
        QStringList files;
        for (const ItemData *item : qAsConst(all))
            files.append(item->filePath());
        const QStringList before = files;
        for (QString &file : files) {
            if (file.startsWith(oldFolder))
                file.replace(0, oldFolder.size(), newFolder);
        }
        if (files != before)
            setFileList(files, pathname());
        return;
    }
    const QString shown = currentMode == ArchiveMode ? archive : showsFolder() ? path : QString();
    if (!shown.startsWith(oldFolder))
        return;
    path = newFolder + shown.mid(oldFolder.size()); // an order not yet saved goes there
    setPathname(path, currentMode == SubfoldersMode);
}

void ItemModel::folderAboutToBeRenamed(const QString &, const QString &, const QString &)
{
    stopLoading(true);
}

void ItemModel::folderIsRenamed(const QString &pathname, const QString &old_name, const QString &new_name)
{
    stopLoading(true);
    const QString parent = platform::withLastSlash(pathname);
    CDB::instance()->renameFolder(-1, parent, old_name, new_name);
    const QString oldFolder = parent + old_name + '/', newFolder = parent + new_name + '/';
    followFolderRename(oldFolder, newFolder);
    ItemModelManager::instance()->onFolderRenamed(this, oldFolder, newFolder);
    startLoading();
}
