/*
 * Hands out temporary folders, remembers for each where results belong, and rescues what other
 * programs have written there. create() adds an entry to `folders`, and find() leads from a file
 * path back to it. noteHandedOver() records file versions, and takeChangedFiles() later copies out
 * what is new or differs from them. removeAll() has to do that before it lets the folders go.
 */
#include "items/model/temporaryfilelist.h"

#include "core/filenames.h"
#include "core/pathparts.h"
#include "disk/archive/archivereader.h"

#include <QDirIterator>
#include <QStandardPaths>

TemporaryFileList *TemporaryFileList::instance()
{
    // This object is never destroyed, so at exit its folders are deleted only if removeAll() has
    // run.
    static auto *const list = new TemporaryFileList;
    return list;
}

// With the "/" in front, isTemporaryFolder() finds it only where a name in the path begins.
static const QLatin1String startOfNames("/lumora_temp_");

static QString picturesFolder()
{
    return QStandardPaths::writableLocation(QStandardPaths::PicturesLocation) + '/';
}

QString TemporaryFileList::create(const QString &archive, const QString &source)
{
    auto folder = std::make_unique<QTemporaryDir>(QDir::tempPath() + startOfNames + "XXXXXX");
    if (!folder->isValid())
        return {};
    // Results of something that comes from no archive go to the pictures folder.
    folders.push_back({ std::move(folder), archive.isEmpty() ? picturesFolder() : folderOfPath(archive), source });
    return folders.back().place->path();
}

QString TemporaryFileList::createLasting(const QString &picture)
{
    // create() takes the folder of this path as the place for results, so the copy's results go
    // where those of the picture belong.
    const QString folder = create(folderForResults(picture));
    // Without this, removeAll() would delete the folder as well.
    if (!folder.isEmpty())
        folders.back().place->setAutoRemove(false);
    return folder;
}

const TemporaryFileList::Folder *TemporaryFileList::find(const QString &filePath) const
{
    // The added "/" keeps a folder "x_ab" from claiming the files of "x_abc".
    const auto found = std::find_if(folders.begin(), folders.end(),
        [&](const Folder &folder) { return filePath.startsWith(folder.place->path() + '/'); });
    // This points into the vector, so it is good only until `folders` changes.
    return found == folders.end() ? nullptr : &*found;
}

QString TemporaryFileList::folderForResults(const QString &filePath) const
{
    if (const Folder *folder = find(filePath))
        return folder->results;
    const QString archive = ArchivedFile::fromPath(filePath).archive;
    return folderOfPath(archive.isEmpty() ? filePath : archive);
}

QString TemporaryFileList::originOf(const QString &filePath) const
{
    const Folder *folder = find(filePath);
    // With the folder "/tmp/t" and the source "sub/", "/tmp/t/a.jpg" becomes "sub/a.jpg". The 1
    // skips the "/" after the folder.
    return folder && !folder->source.isEmpty() ? folder->source + filePath.mid(folder->place->path().size() + 1)
                                               : filePath;
}

static QStringList filesIn(const QString &folder)
{
    QStringList files;
    for (QDirIterator found(folder, QDir::Files, QDirIterator::Subdirectories); found.hasNext();)
        files.append(found.next());
    return files;
}

void TemporaryFileList::noteHandedOver(const QStringList &files)
{
    for (const QString &file : files) {
        const Folder *folder = find(file);
        // The neighbours of a file are noted too, or they would look new later.
        for (const QString &path : folder ? filesIn(folder->place->path()) : QStringList()) {
            // The first version stays when a file is handed over again. A newer one would hide a
            // change made in between.
            if (!handedOver.contains(path))
                handedOver.insert(path, FileVersion(path));
        }
    }
}

QStringList TemporaryFileList::takeChangedFiles()
{
    QStringList taken;
    for (const Folder &folder : folders) {
        const QStringList files = filesIn(folder.place->path());
        // In a folder from which nothing was handed over, all files would look new.
        if (std::none_of(files.begin(), files.end(), [&](const QString &file) { return handedOver.contains(file); }))
            continue;
        for (const QString &file : files) {
            const auto known = handedOver.constFind(file);
            if (known != handedOver.constEnd() && *known == FileVersion(file))
                continue;
            const PathParts name(file);
            // The pictures folder is the second choice, for when the first can't be written to.
            // QFile::copy() doesn't overwrite, so the name has to be a free one.
            for (const QString &target : { folder.results, picturesFolder() }) {
                const QString path = numberedFileName(target, name.baseName, name.extension);
                if (QDir().mkpath(target) && QFile::copy(file, path)) {
                    taken.append(path);
                    break;
                }
            }
        }
    }
    handedOver.clear();
    return taken;
}

void TemporaryFileList::removeAll()
{
    takeChangedFiles();
    // Destroying a QTemporaryDir deletes its folder, except for those of createLasting().
    folders.clear();
}

bool TemporaryFileList::isTemporaryFolder(const QString &folder)
{
    return folder.contains(startOfNames);
}
