#include "items/operations/renamejournal.h"

#include "catalog/cdb.h"
#include "core/catalogsettings.h"
#include "core/filenames.h"
#include "core/recordstream.h"
#include "disk/sidefiles/descriptionfile.h"
#include "disk/sidefiles/sortfile.h"
#include "items/operations/catalogmarks.h"
#include "items/operations/renamefile.h"
#include "platform/paths.h"

static QDataStream &operator<<(QDataStream &out, const RenameJournal::Entry &entry)
{
    return out << entry.folder << entry.from << entry.to << entry.isDir;
}

static QDataStream &operator>>(QDataStream &in, RenameJournal::Entry &entry)
{
    return in >> entry.folder >> entry.from >> entry.to >> entry.isDir;
}

static const char kind[] = "renames";

void RenameJournal::write(Step step, const QVector<Entry> &entries)
{
    if (!journal)
        journal = std::make_unique<JobJournal>(kind);
    QByteArray content;
    RecordStream(&content) << int(step) << entries;
    journal->write(content);
}

// The browser may have seen both names by now, so both may have rows.
static void moveMarks(const RenameJournal::Entry &entry)
{
    if (entry.isDir) {
        CDB::instance()->renameFolder(-1, entry.folder, entry.from, entry.to);
    } else {
        giveMarksToCopy(entry.folder + entry.from, entry.folder + entry.to);
        CDB::instance()->deleteImage(entry.folder + entry.from);
    }
}

// False when the file keeps the name that was to go.
static bool finishRename(const RenameJournal::Entry &entry, RenameJournal::Step step, DescriptionFile &descriptions)
{
    const QString from = entry.folder + entry.from, to = entry.folder + entry.to;
    const bool hasFrom = isNameTaken(from), hasTo = isNameTaken(to);
    if (hasFrom && hasTo) {
        if (platform::sameEntry(from, to))
            return true;
        const bool isOneFile
            = !entry.isDir && platform::samePath(from, to) && QFileInfo(from).isSymLink() == QFileInfo(to).isSymLink();
        if (!isOneFile || !QFile::remove(from))
            return false;
    } else if (hasFrom && (step == RenameJournal::Direct || !renameOnDisk(entry.folder, entry.from, entry.to))) {
        return false;
    } else if (!hasFrom && !hasTo) {
        return true;
    }
    descriptions.load(entry.folder);
    if (descriptions.description(entry.to).isEmpty())
        descriptions.renameEntry(entry.from, entry.to);
    else
        descriptions.removeEntry(entry.from);
    return true;
}

BrokenRenames finishBrokenRenames()
{
    BrokenRenames result;
    for (const auto &journal : JobJournal::leftBehind(kind)) {
        int step = 0;
        QVector<RenameJournal::Entry> entries;
        RecordStream(journal->content()) >> step >> entries;
        result.found = true;
        // The old names go when all files have their new ones. Until then, going back keeps photos and sidecars
        // together.
        const auto keepsOldName = [](const RenameJournal::Entry &entry) {
            return isNameTaken(entry.folder + entry.from) && !isNameTaken(entry.folder + entry.to);
        };
        if (step == RenameJournal::Direct && std::any_of(entries.begin(), entries.end(), keepsOldName)) {
            for (RenameJournal::Entry &entry : entries)
                std::swap(entry.from, entry.to);
            step = RenameJournal::BackFromTemporary;
        }
        QVector<RenameJournal::Entry> finished;
        QHash<QString, QString> newPaths;
        {
            DescriptionFile descriptions;
            for (const RenameJournal::Entry &entry : qAsConst(entries)) {
                const bool isFinished = finishRename(entry, RenameJournal::Step(step), descriptions);
                if (isFinished) {
                    finished.append(entry);
                    newPaths.insert(entry.folder + entry.from, entry.folder + entry.to);
                }
                if (!isFinished || step == RenameJournal::BackFromTemporary)
                    result.leftFiles.append(entry.folder + (isFinished ? entry.to : entry.from));
            }
        }
        renameInSortFiles(newPaths);
        const CatalogTransaction transaction(CDB::instance());
        for (const RenameJournal::Entry &entry : qAsConst(finished))
            moveMarks(entry);
    }
    return result;
}
