#include "items/operations/batchrename.h"

#include "catalog/cdb.h"
#include "items/operations/renamefile.h"
#include "platform/filecopy.h"

#include <QFile>

static const int longestNameInBytes = 255;

bool isValidFileName(const QString &name)
{
    return !name.isEmpty() && name != "." && name != ".." && !name.contains('/') && !name.contains(QChar(0));
}

void addCompanionRenames(QVector<BatchRenameEntry> &entries)
{
    QSet<QString> planned;
    for (const BatchRenameEntry &entry : qAsConst(entries))
        planned.insert(entry.folder + entry.oldName);

    for (const BatchRenameEntry &entry : QVector<BatchRenameEntry>(entries)) {
        if (entry.isDir)
            continue;
        for (const CompanionRename &companion : companionRenames(entry.folder, entry.oldName, entry.newName, planned)) {
            const QString path = entry.folder + companion.oldName;
            if (planned.contains(path))
                continue;
            planned.insert(path);
            entries.append({ entry.folder, companion.oldName, companion.newName, -1, false, true, companion.shared });
        }
    }
}

// It shows the old name, in case the program never gets to the second step.
static QString temporaryName(int number, const QString &oldName)
{
    QString name = QStringLiteral("tmp-lumora-%1-%2").arg(QString::number(number), oldName);
    while (name.toUtf8().size() > longestNameInBytes)
        name.chop(name.at(name.size() - 1).isLowSurrogate() ? 2 : 1);
    return name;
}

bool renameAll(const QVector<BatchRenameEntry> &entries, const std::function<void(int)> &progress)
{
    // Every file goes to a temporary name first, so that names can be swapped or shifted.
    const int count = entries.size();
    const auto move = [&](int step, bool back) {
        const BatchRenameEntry &entry = entries[step % count];
        const QString temporary = temporaryName(step % count, entry.oldName);
        QString from = step < count ? entry.oldName : temporary, to = step < count ? temporary : entry.newName;
        if (entry.copied && step < count) {
            const QString copy = entry.folder + to;
            return back ? QFile::remove(copy) : platform::copyFile(entry.folder + from, copy, false);
        }
        if (back)
            from.swap(to);
        return renameItemFile(
            entry.folder, from, FileOperation::File(entry.folder + from, entry.isDir, entry.imageId), to);
    };

    const CatalogTransaction transaction(CDB::instance());
    for (int step = 0; step < 2 * count; ++step) {
        if (progress)
            progress(step);
        if (move(step, false))
            continue;
        while (--step >= 0)
            move(step, true);
        return false;
    }
    return true;
}
