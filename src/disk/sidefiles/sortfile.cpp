#include "disk/sidefiles/sortfile.h"

#include "core/pathparts.h"
#include "platform/wholefile.h"

#include <QFileInfo>
#include <QSet>
#include <QTextStream>

static const char heading[] = "Lumora sort";

QStringList readSortFile(const QString &folder)
{
    QFile file(folder + sortFileName);
    if (!QFileInfo(file).isFile() || !file.open(QIODevice::ReadOnly))
        return {};
    QTextStream in(&file);
    in.setCodec("UTF-8");
    QStringList names;
    if (in.readLine() != heading)
        return names;
    while (!in.atEnd())
        names.append(in.readLine());
    return names;
}

bool saveSortFile(const QString &folder, const QStringList &names)
{
    QByteArray text = QByteArray(heading) + '\n';
    for (const QString &name : names) {
        if (!name.contains('\n'))
            text += name.toUtf8() + '\n';
    }
    // A link that came with the folder must not lead the write elsewhere.
    const QString path = folder + sortFileName;
    return !QFileInfo(path).isSymLink() && platform::writeWholeFile(path, platform::WriteAs::ownFile(), text);
}

// What lies in a renamed folder goes along with it.
static QString newPathOf(const QString &path, const QHash<QString, QString> &newPaths)
{
    for (int end = path.size(); end > 0; end = path.lastIndexOf('/', end - 1)) {
        if (const auto renamed = newPaths.constFind(path.left(end)); renamed != newPaths.cend())
            return *renamed + path.mid(end);
    }
    return path;
}

void renameInSortFiles(const QHash<QString, QString> &newPaths)
{
    // Each folder above may have an order, too: that of its view with subfolders.
    QSet<QString> folders;
    QSet<QString> taken;
    for (auto entry = newPaths.cbegin(); entry != newPaths.cend(); ++entry) {
        taken.insert(*entry);
        for (QString folder = folderOfPath(entry.key()); !folder.isEmpty() && !folders.contains(folder);
             folder = folderOfPath(folder.chopped(1)))
            folders.insert(folder);
    }
    for (const QString &folder : qAsConst(folders)) {
        const QStringList names = readSortFile(folder);
        QStringList renamed;
        for (const QString &name : names) {
            const QString path = folder + name, newPath = newPathOf(path, newPaths);
            if (newPath != path || !taken.contains(path)) // else the file has been replaced
                renamed.append(newPath.mid(folder.size()));
        }
        if (renamed != names)
            saveSortFile(folder, renamed);
    }
}
