#include "items/operations/batchrename.h"

#include "catalog/cdb.h"
#include "core/pathparts.h"
#include "disk/sidefiles/companionfiles.h"
#include "items/operations/renamefile.h"

#include <QSet>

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

    CompanionFinder finder;
    for (const BatchRenameEntry &entry : QVector<BatchRenameEntry>(entries)) {
        if (entry.isDir)
            continue;
        const PathParts before(entry.folder + entry.oldName), after(entry.folder + entry.newName);
        for (const auto &[oldSuffix, newSuffix] :
            CompanionFiles::instance()->companionsOf(before.extension, after.extension)) {
            const QString name = finder.find(entry.folder, before.baseName + '.' + oldSuffix);
            if (name.isEmpty() || planned.contains(entry.folder + name))
                continue;
            planned.insert(entry.folder + name);
            const QString suffix = oldSuffix == newSuffix ? name.right(oldSuffix.size()) : newSuffix;
            entries.append({ entry.folder, name, after.baseName + '.' + suffix, -1, false, true });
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
