#include "items/operations/batchrename.h"

#include "catalog/cdb.h"
#include "core/filenames.h"
#include "core/knownformats.h"
#include "disk/sidefiles/descriptionfile.h"
#include "items/operations/renamefile.h"
#include "platform/filecopy.h"

#include <QFile>
#include <QRandomGenerator>

bool isValidFileName(const QString &name)
{
    return !name.isEmpty() && name != "." && name != ".." && !name.contains('/') && !name.contains(QChar(0));
}

void addCompanionRenames(QVector<BatchRenameEntry> &entries)
{
    QSet<QString> planned;
    for (const BatchRenameEntry &entry : qAsConst(entries))
        planned.insert(entry.folder + entry.oldName);

    CompanionRenames renames;
    renames.leavingPaths = planned;
    // A raw file and its JPEG may get different names. The sidecar belongs to the raw file then.
    QVector<BatchRenameEntry> owners = entries;
    std::stable_partition(
        owners.begin(), owners.end(), [](const BatchRenameEntry &entry) { return isCameraRawFile(entry.oldName); });
    for (const BatchRenameEntry &entry : qAsConst(owners)) {
        if (entry.isDir)
            continue;
        for (const CompanionRename &companion : renames.of(entry.folder, entry.oldName, entry.newName)) {
            const QString path = entry.folder + companion.oldName;
            if (planned.contains(path))
                continue;
            planned.insert(path);
            entries.append({ entry.folder, companion.oldName, companion.newName, -1, false, true, companion.shared });
        }
    }
    for (const BatchRenameEntry &entry : qAsConst(entries)) {
        if (entry.companion && !planned.contains(entry.folder + entry.newName))
            discardOrphanedSidecar(entry.folder + entry.newName, planned);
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

    bool giveNewName()
    {
        if (entry.copied && from == entry.oldName) {
            state = IsCopy;
            return platform::copyFile(entry.folder + from, entry.folder + to, platform::WriteAs::newFile());
        }
        state = HasBothNames;
        if (!entry.isDir && platform::addName(entry.folder + from, entry.folder + to, false))
            return true;
        state = IsRenamed;
        return renameOnDisk(entry.folder, from, to);
    }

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
        if (state != IsCopy)
            renameInCatalog(
                entry.folder, from, FileOperation::File(entry.folder + from, entry.isDir, entry.imageId), to);
    }

    void dropOldName(DescriptionFile &descriptions) const
    {
        if (state == HasBothNames && QFile::remove(entry.folder + from))
            descriptions.removeEntry(entry.folder + from);
    }

private:
    enum State { IsCopy, HasBothNames, IsRenamed };

    const BatchRenameEntry &entry;
    QString from, to;
    State state = IsRenamed;
};

} // namespace

static void takeBack(const std::vector<NameChange> &changes, DescriptionFile &descriptions)
{
    for (auto change = changes.rbegin(); change != changes.rend(); ++change)
        change->takeNewNameBack();
    for (const NameChange &change : changes)
        change.takeDescriptionBack(descriptions);
}

// With Always the names change even where the descriptions can't follow.
enum class Condition { DescriptionsFollow, Always };

static bool changeNames(std::vector<NameChange> &changes, const std::function<void()> &advance,
    Condition condition = Condition::DescriptionsFollow)
{
    for (size_t i = 0; i < changes.size(); ++i) {
        advance();
        if (changes[i].giveNewName())
            continue;
        while (i > 0)
            changes[--i].takeNewNameBack();
        return false;
    }
    DescriptionFile descriptions;
    for (const NameChange &change : changes)
        change.describe(descriptions);
    if (!descriptions.save() && condition == Condition::DescriptionsFollow) {
        takeBack(changes, descriptions);
        return false;
    }
    {
        const CatalogTransaction transaction(CDB::instance());
        for (const NameChange &change : changes)
            change.changeCatalog();
    }
    for (const NameChange &change : changes) {
        advance();
        change.dropOldName(descriptions);
    }
    return true;
}

// It shows the old name, in case the program never gets to the second step, and companions stay together by it.
static QString temporaryName(const QString &prefix, int number, const QString &oldName)
{
    const QString name = prefix + oldName;
    if (name.toUtf8().size() <= longestNameInBytes)
        return name;
    return shortenedName(oldName, [&](const QString &stem) { return prefix + QString::number(number) + '-' + stem; });
}

// Whether a name is wanted that another of the files still has. Memory cards ignore the case.
static bool isAnyNameInTheWay(const QVector<BatchRenameEntry> &entries)
{
    QHash<QString, int> owners;
    for (int i = 0; i < entries.size(); ++i)
        owners.insert((entries[i].folder + entries[i].oldName).toLower(), i);
    for (int i = 0; i < entries.size(); ++i) {
        if (owners.value((entries[i].folder + entries[i].newName).toLower(), i) != i)
            return true;
    }
    return false;
}

static QString oldPathOf(const BatchRenameEntry &entry)
{
    return entry.folder + entry.oldName;
}

bool renameAll(const QVector<BatchRenameEntry> &chosen, const std::function<void(int)> &progress)
{
    // Companions right behind their photos: not every file system lets a photo keep its old name until all is done.
    QVector<BatchRenameEntry> entries = chosen;
    std::sort(entries.begin(), entries.end(),
        [](const BatchRenameEntry &one, const BatchRenameEntry &other) { return oldPathOf(one) < oldPathOf(other); });

    const bool inTwoSteps = isAnyNameInTheWay(entries);
    int step = 0;
    const auto advance = [&] {
        if (progress)
            progress(inTwoSteps ? step / 2 : step);
        ++step;
    };
    // Names are swapped and shifted by way of others, which nobody has.
    const QString prefix = QStringLiteral("tmp-lumora-%1-").arg(QRandomGenerator::global()->bounded(1000000));
    std::vector<NameChange> toTemporary, toFinal, back;
    QStringList copies;
    for (int i = 0; i < entries.size(); ++i) {
        const BatchRenameEntry &entry = entries[i];
        if (!inTwoSteps && entry.oldName == entry.newName)
            continue;
        const QString between = inTwoSteps ? temporaryName(prefix, i, entry.oldName) : entry.oldName;
        if (inTwoSteps)
            toTemporary.emplace_back(entry, entry.oldName, between);
        toFinal.emplace_back(entry, between, entry.newName);
        if (!entry.copied)
            back.emplace_back(entry, between, entry.oldName);
        else if (inTwoSteps)
            copies.append(entry.folder + between);
    }
    if (!changeNames(toTemporary, advance))
        return false;
    if (changeNames(toFinal, advance))
        return true;
    if (inTwoSteps)
        changeNames(
            back, [] {}, Condition::Always);
    for (const QString &copy : qAsConst(copies))
        QFile::remove(copy);
    return false;
}
