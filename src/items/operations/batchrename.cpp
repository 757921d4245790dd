/*
 * Renames a batch of files along with their companions, and puts the old names back where one
 * can't be changed. impossibleRenames() finds the entries that have to keep their names,
 * addCompanionRenames() appends sidecars, and renameAll() sorts the list and carries it out
 * through NameChange objects. changeNames() takes these through the disk, the descriptions, the
 * catalog and the sort files, in this order, and drops old names last. Where an entry wants a name
 * that another still has, all this runs twice, by way of temporary names. The journal is written
 * before each run.
 */
#include "items/operations/batchrename.h"

#include "catalog/cdb.h"
#include "core/filenames.h"
#include "core/knownformats.h"
#include "core/pathparts.h"
#include "disk/sidefiles/descriptionfile.h"
#include "disk/sidefiles/sortfile.h"
#include "items/operations/anotherphoto.h"
#include "items/operations/renamefile.h"
#include "items/operations/renamejournal.h"
#include "platform/entrynames.h"
#include "platform/filecopy.h"
#include "platform/paths.h"
#include "platform/shell.h"

#include <QFile>
#include <QRandomGenerator>

bool isValidFileName(const QString &name)
{
    // Length isn't checked here; impossibleRenames() adds that, counted in UTF-8 bytes and not in
    // characters.
    return !name.isEmpty() && name != "." && name != ".." && !name.contains('/') && !name.contains(QChar(0));
}

namespace {

// The names in a folder, as the disk tells them apart.
class FolderNames {
public:
    explicit FolderNames(const QString &folder)
    {
        const QStringList names = platform::entryNames(folder);
        // The disk is tested with a name that it has: for "a.jpg", whether "A.JPG" is the same
        // entry. "123" is no use for this, as it reads alike in both cases. A folder without a
        // suitable name counts as one that tells the cases apart.
        const auto hasCase = [](const QString &name) { return name.toLower() != name.toUpper(); };
        const auto name = std::find_if(names.begin(), names.end(), hasCase);
        const QString other = name == names.end() ? QString()
            : name->toLower() == *name            ? name->toUpper()
                                                  : name->toLower();
        ignoresCase = !other.isEmpty() && platform::sameEntry(folder + *name, folder + other);
        // keyOf() depends on ignoresCase, so that has to be settled before the first name goes in.
        for (const QString &entry : names)
            taken.insert(keyOf(entry));
    }

    QString keyOf(const QString &name) const { return ignoresCase ? name.toLower() : name; }
    bool has(const QString &name) const { return taken.contains(keyOf(name)); }

private:
    bool ignoresCase = false;
    QSet<QString> taken;
};

} // namespace

// Works in three passes: note who has and who wants each name, find the entries that are blocked
// at once, then spread this to those that depend on them. Answers indexes into the entries. The
// disk is only read, once per folder.
QSet<int> impossibleRenames(const QVector<BatchRenameEntry> &entries)
{
    QHash<QString, FolderNames> folders;
    QStringList oldKeys, shots;
    QHash<QString, int> owners;                  // by the old name
    QMultiHash<QString, int> claimants, members; // by the new name, by shot
    QVector<int> kept;
    const auto canBeNamed = [](const BatchRenameEntry &entry) {
        return isValidFileName(entry.newName) && entry.newName.toUtf8().size() <= longestNameInBytes;
    };
    for (int i = 0; i < entries.size(); ++i) {
        const BatchRenameEntry &entry = entries[i];
        if (!folders.contains(entry.folder))
            folders.insert(entry.folder, FolderNames(entry.folder));
        const FolderNames &names = *folders.constFind(entry.folder);
        const QString newKey = entry.folder + names.keyOf(entry.newName);
        oldKeys.append(entry.folder + names.keyOf(entry.oldName));
        // The extension and the case don't count here: "A.CR2" and "a.jpg" in one folder are one
        // shot, and stay together if one of them can't be renamed.
        shots.append((entry.folder + PathParts('/' + entry.oldName).baseName).toLower());
        owners.insert(oldKeys.last(), i);
        // An entry that keeps its name by choice is known as an owner, so it can block others, but
        // it claims nothing and is never reported itself.
        if (entry.newName == entry.oldName)
            continue;
        // Of two entries that want the same name, the first may have it and the later one is kept.
        if (!names.has(entry.oldName) || !canBeNamed(entry) || claimants.contains(newKey))
            kept.append(i);
        claimants.insert(newKey, i);
        members.insert(shots.last(), i);
    }
    for (auto claimant = claimants.cbegin(); claimant != claimants.cend(); ++claimant) {
        const BatchRenameEntry &entry = entries[*claimant];
        const int owner = owners.value(claimant.key(), -1);
        // A name that no entry owns is taken if the folder has it. One that an entry owns becomes
        // free, unless that entry stays as it is. With "a.jpg" to "A.jpg" on a disk that ignores
        // case, the entry owns the name it wants, so it isn't in its own way.
        const bool isTaken = owner < 0 ? folders.constFind(entry.folder)->has(entry.newName)
                                       : entries[owner].newName == entries[owner].oldName;
        if (isTaken)
            kept.append(*claimant);
    }

    // One that keeps its name is in the way of the next.
    QSet<int> all;
    // With a to b, b to c, and c taken by a file outside the batch, b is kept first; then a, which
    // wants the name that b doesn't give up. The check against what has been found already ends
    // this for circles such as a to b and b to a.
    while (!kept.isEmpty()) {
        const int i = kept.takeLast();
        if (all.contains(i))
            continue;
        all.insert(i);
        for (int next : claimants.values(oldKeys[i]) + members.values(shots[i]))
            kept.append(next);
    }
    return all;
}

static QString wholeNameFor(const QString &companion, const QString &photo)
{
    // Keeps the photo's own extension in the name: "b.xmp" for "b.jpg" becomes "b.jpg.xmp".
    return photo + '.' + PathParts(companion).extension;
}

// Plans first and appends at the end, when all claims on a companion are known. The loops go over
// a copy of the entries, since appending to the list may move it in memory.
void addCompanionRenames(QVector<BatchRenameEntry> &entries)
{
    CompanionRenames renames;
    QSet<QString> newPaths;
    for (const BatchRenameEntry &entry : qAsConst(entries)) {
        renames.leavingPaths.insert(entry.folder + entry.oldName);
        // In lower case, so that names that differ in case alone count as a collision on every
        // disk.
        newPaths.insert((entry.folder + entry.newName).toLower());
    }
    const QSet<QString> chosen = renames.leavingPaths;

    // A raw file and its JPEG may get different names. The sidecar goes with the raw file then, and a copy with the
    // JPEG.
    QVector<BatchRenameEntry> owners = entries;
    std::stable_partition(
        owners.begin(), owners.end(), [](const BatchRenameEntry &entry) { return isCameraRawFile(entry.oldName); });
    struct Follower {
        QString folder, photo;
        CompanionRename names;
    };
    QVector<Follower> followers;
    QMultiHash<QString, QString> planned;
    for (const BatchRenameEntry &entry : qAsConst(owners)) {
        if (entry.isDir)
            continue;
        for (CompanionRename companion : renames.of(entry.folder, entry.oldName, entry.newName)) {
            const QString path = entry.folder + companion.oldName;
            // A companion that is itself in the batch gets the name it was given there. The same
            // pair of names is planned just once, though both files of a shot may bring it.
            if (chosen.contains(path) || planned.contains(path, companion.newName))
                continue;
            // Has to be asked before the insert, or each companion would find itself. The first
            // plan for a path moves the file and further ones, under other names, become copies;
            // raw files come first in the list, so theirs is the one that moves.
            companion.shared |= planned.contains(path);
            planned.insert(path, companion.newName);
            followers.append({ entry.folder, entry.newName, companion });
        }
    }
    for (const BatchRenameEntry &entry : qAsConst(owners)) {
        if (!entry.isDir)
            makeRoomForRawFile(
                entry.folder + entry.oldName, entry.folder + entry.newName, renames.leavingPaths, renames.finder);
    }
    for (Follower &follower : followers) {
        // May change the follower's new name, so the names are compared only after it. What it
        // returns, if not empty, is the path of a sidecar that has to get out of the way.
        const QString orphan = renames.makeRoom(follower.folder, follower.photo, &follower.names);
        CompanionRename &names = follower.names;
        if (names.newName == names.oldName)
            continue;
        // Two followers may end up with one name. The later one gets the photo's whole name, and
        // the result is noted for those that come after it.
        if (newPaths.contains((follower.folder + names.newName).toLower()))
            names.newName = wholeNameFor(names.newName, follower.photo);
        newPaths.insert((follower.folder + names.newName).toLower());
        entries.append({ follower.folder, names.oldName, names.newName, -1, false, true, names.shared });
        if (!orphan.isEmpty()) {
            // The orphan takes part in the batch under a free "_old" name, so it comes back with
            // the others if the batch fails. renameAll() moves it to the trash only after success.
            entries.append({ follower.folder, fileNameOfPath(orphan),
                fileNameOfPath(uniqueOutputName(PathParts(orphan), "_old")), -1, false, true, false, true });
        }
    }
}

namespace {

// The files get their new names beside the old ones, the descriptions and the catalog follow, and only then the old
// names go. So each photo is whole under one of them whenever the program ends. Where files can't have two names,
// and for folders, the first step renames.
class NameChange {
public:
    NameChange(const BatchRenameEntry &entry, const QString &from, const QString &to)
        : entry(entry)
        , from(from)
        , to(to)
    {
    }

    RenameJournal::Entry names() const { return { entry.folder, from, to, entry.isDir }; }
    bool isForCopy() const { return entry.copied; }
    QString oldPath() const { return entry.folder + entry.oldName; }

    // The way that worked is kept in `state`, and the later steps and the way back go by it. On
    // failure there is nothing of this change to take back.
    bool giveNewName()
    {
        // Only the step that starts from the original name copies. In a second step the copy has a
        // temporary name of its own, and is renamed like any other file.
        if (entry.copied && from == entry.oldName) {
            state = IsCopy;
            return platform::copyFile(entry.folder + from, entry.folder + to, platform::WriteAs::newFile());
        }
        state = HasBothNames;
        named = platform::WriteAs::thisFile(entry.folder + from);
        if (!entry.isDir && platform::addName(entry.folder + from, entry.folder + to, false))
            return true;
        state = IsRenamed;
        return renameOnDisk(entry.folder, from, to);
    }

    // Only for a change whose giveNewName() succeeded. With a copy or a second name the old one is
    // still there, so removing the new one is enough.
    void takeNewNameBack() const
    {
        if (state == IsRenamed)
            renameOnDisk(entry.folder, to, from);
        else
            QFile::remove(entry.folder + to);
    }

    void describe(DescriptionFile &descriptions) const
    {
        descriptions.load(entry.folder);
        if (state == IsRenamed)
            descriptions.renameEntry(from, to);
        else if (const QString text = descriptions.description(from); !text.isEmpty())
            descriptions.setDescription(to, text);
    }

    void takeDescriptionBack(DescriptionFile &descriptions) const
    {
        descriptions.load(entry.folder);
        if (state == IsRenamed)
            descriptions.renameEntry(to, from);
        else if (!descriptions.description(from).isEmpty())
            descriptions.removeEntry(to);
    }

    void changeCatalog() const
    {
        // The row stays with the file that moves; a copy must not take it away.
        if (state != IsCopy)
            renameInCatalog(
                entry.folder, from, FileOperation::File(entry.folder + from, entry.isDir, entry.imageId), to);
    }

    void dropOldName(DescriptionFile &descriptions) const
    {
        const QString path = entry.folder + from;
        // The old name stays if the file no longer matches what was noted in giveNewName(), and
        // its description stays too if removing it fails.
        if (state == HasBothNames && !platform::isOutdated(entry.folder + to, path, named) && QFile::remove(path))
            descriptions.removeEntry(entry.folder + from);
    }

private:
    enum State { IsCopy, HasBothNames, IsRenamed };

    // Refers to an element of the list in renameAll(), which must not grow or be sorted while
    // changes exist.
    const BatchRenameEntry &entry;
    QString from, to;
    State state = IsRenamed;
    platform::WriteAs named = platform::WriteAs::newFile(); // the file that has both names
};

} // namespace

static void takeBack(const std::vector<NameChange> &changes, DescriptionFile &descriptions)
{
    // Last change first, so each name is given back in the state in which it was taken.
    for (auto change = changes.rbegin(); change != changes.rend(); ++change)
        change->takeNewNameBack();
    for (const NameChange &change : changes)
        change.takeDescriptionBack(descriptions);
}

static QVector<RenameJournal::Entry> namesForJournal(const std::vector<NameChange> &changes, RenameJournal::Step step)
{
    QVector<RenameJournal::Entry> entries;
    for (const NameChange &change : changes) {
        // In a direct rename the old name of a copy is that of the original, which isn't the
        // copy's to move. With temporary names each copy has its own, so it can be listed.
        if (step != RenameJournal::Direct || !change.isForCopy())
            entries.append(change.names());
    }
    return entries;
}

// With Always the names change even where the descriptions can't follow.
enum class Condition { DescriptionsFollow, Always };

// Answers what is in the way: a file that can't be renamed, or descriptions that can't follow.
static QString changeNames(std::vector<NameChange> &changes, const std::function<void()> &advance,
    Condition condition = Condition::DescriptionsFollow)
{
    for (size_t i = 0; i < changes.size(); ++i) {
        advance();
        if (changes[i].giveNewName())
            continue;
        // The entry's original name, even if the file has a temporary one at the moment: this is
        // what the caller gets to see. The change that failed is skipped on the way back, which
        // starts at the one before it.
        const QString stuck = changes[i].oldPath();
        while (i > 0)
            changes[--i].takeNewNameBack();
        return stuck;
    }
    DescriptionFile descriptions;
    for (const NameChange &change : changes)
        change.describe(descriptions);
    // Nothing but the disk and the descriptions has changed up to here, so these two are all that
    // has to be undone. After this point changeNames() no longer gives up.
    if (!descriptions.save() && condition == Condition::DescriptionsFollow) {
        takeBack(changes, descriptions);
        return descriptions.path();
    }
    QHash<QString, QString> newPaths;
    {
        // One transaction for all rows. The block ends it before the sort files are changed.
        const CatalogTransaction transaction(CDB::instance());
        for (const NameChange &change : changes) {
            change.changeCatalog();
            if (const RenameJournal::Entry names = change.names(); !change.isForCopy())
                newPaths.insert(names.folder + names.from, names.folder + names.to);
        }
    }
    renameInSortFiles(newPaths);
    for (const NameChange &change : changes) {
        advance();
        change.dropOldName(descriptions);
    }
    return {};
}

// Shows the old name, in case the program never gets to the second step, and companions stay together by it.
static QString temporaryName(const QString &prefix, int number, const QString &oldName)
{
    const QString name = prefix + oldName;
    if (name.toUtf8().size() <= longestNameInBytes)
        return name;
    // Two long names may become equal when they are cut, so the number of the entry keeps them
    // apart.
    return shortenedName(oldName, [&](const QString &stem) { return prefix + QString::number(number) + '-' + stem; });
}

// Whether a name is wanted that another of the files still has. Memory cards ignore the case.
static bool isAnyNameInTheWay(const QVector<BatchRenameEntry> &entries)
{
    QHash<QString, int> owners;
    for (int i = 0; i < entries.size(); ++i)
        owners.insert((entries[i].folder + entries[i].oldName).toLower(), i);
    for (int i = 0; i < entries.size(); ++i) {
        // With a to b and b to c, the owner of b is entry 1 and not 0, so temporary names are
        // needed. A name without an owner yields i itself, and so does a mere change of case.
        if (owners.value((entries[i].folder + entries[i].newName).toLower(), i) != i)
            return true;
    }
    return false;
}

// Where a copy and a renamed file come from one name, the copy goes first.
static bool comesBefore(const BatchRenameEntry &one, const BatchRenameEntry &other)
{
    // False sorts before true, hence the negation. Once the file has been renamed, there would be
    // nothing left under the old name to copy from.
    return std::make_tuple(one.folder + one.oldName, !one.copied)
        < std::make_tuple(other.folder + other.oldName, !other.copied);
}

static void discardOrphans(const QVector<BatchRenameEntry> &entries)
{
    QStringList paths;
    for (const BatchRenameEntry &entry : entries) {
        // By the new name, since the orphans have been renamed with the rest by now.
        if (entry.discarded)
            paths.append(entry.folder + entry.newName);
    }
    if (!paths.isEmpty())
        platform::moveToTrash(paths, nullptr);
}

QString renameAll(const QVector<BatchRenameEntry> &chosen, const std::function<void(int)> &progress)
{
    // Companions right behind their photos: not every file system lets a photo keep its old name until all is done.
    QVector<BatchRenameEntry> entries = chosen;
    std::sort(entries.begin(), entries.end(), comesBefore);

    const bool inTwoSteps = isAnyNameInTheWay(entries);
    int step = 0;
    const auto advance = [&] {
        // changeNames() advances twice per change. Ten entries make 20 calls directly and 40 by
        // way of temporary names; halved, both run from 0 to 19.
        if (progress)
            progress(inTwoSteps ? step / 2 : step);
        ++step;
    };
    // Names are swapped and shifted by way of others, which nobody has.
    const QString prefix = QStringLiteral("tmp-lumora-%1-").arg(QRandomGenerator::global()->bounded(1000000));
    // From the old name to the one between, from there to the new one, and from there back to the
    // old one. Copies aren't in `back`: their originals have the old names, so the copies are
    // deleted instead.
    std::vector<NameChange> toTemporary, toFinal, back;
    QStringList copies;
    for (int i = 0; i < entries.size(); ++i) {
        const BatchRenameEntry &entry = entries[i];
        // In two steps even an entry that keeps its name goes through a temporary one.
        if (!inTwoSteps && entry.oldName == entry.newName)
            continue;
        // Several copies may come from one old name. With the index in it, entry 3 gets
        // "…-3-a.xmp", while the file that moves gets "…-a.xmp".
        const QString place = entry.copied ? prefix + QString::number(i) + '-' : prefix;
        const QString between = inTwoSteps ? temporaryName(place, i, entry.oldName) : entry.oldName;
        if (inTwoSteps)
            toTemporary.emplace_back(entry, entry.oldName, between);
        toFinal.emplace_back(entry, between, entry.newName);
        if (!entry.copied)
            back.emplace_back(entry, between, entry.oldName);
        else if (inTwoSteps)
            copies.append(entry.folder + between);
    }
    RenameJournal journal;
    const auto note = [&](RenameJournal::Step step, const std::vector<NameChange> &changes) {
        journal.write(step, namesForJournal(changes, step));
    };
    if (inTwoSteps) {
        note(RenameJournal::BackFromTemporary, back);
        // If this fails, changeNames() has put the old names back already, and removed the copies
        // it made.
        if (const QString stuck = changeNames(toTemporary, advance); !stuck.isEmpty())
            return stuck;
    }
    note(inTwoSteps ? RenameJournal::FromTemporary : RenameJournal::Direct, toFinal);
    const QString stuck = changeNames(toFinal, advance);
    if (stuck.isEmpty()) {
        discardOrphans(entries);
        return {};
    }
    // The failed second step has left the files under their temporary names, so they still have to
    // go back. They do so even if the descriptions can't be saved, as a temporary name would be
    // worse.
    if (inTwoSteps) {
        note(RenameJournal::BackFromTemporary, back);
        changeNames(
            back, [] {}, Condition::Always);
    }
    for (const QString &copy : qAsConst(copies))
        QFile::remove(copy);
    return stuck;
}
