#include "tools/convert/window/hotfolders.h"

#include "core/appsettings.h"
#include "core/pathparts.h"
#include "disk/folderwalk.h"
#include "platform/lastslash.h"

#include <QDir>
#include <QFileInfo>
#include <QSettings>

static const int quietTime = 1000;     // since the last change, before a folder is looked through
static const int reportingTime = 3000; // and from then until the new files are reported

// Without links: one may lead to where the results go.
static QStringList subfoldersOf(const QString &folder)
{
    QStringList found;
    FolderWalk walk;
    walk.recursive = false;
    walk.read(folder, [&](const QString &path, const FolderWalk::Entries &entries) {
        for (const platform::FolderEntry &entry : entries) {
            if (entry.facts.isDir && !entry.facts.isSymLink)
                found.append(path + entry.name);
        }
        return true;
    });
    return found;
}

HotFolders::Files HotFolders::matchingFiles(const QString &folder) const
{
    Files found;
    FolderWalk walk;
    walk.recursive = false;
    walk.read(folder, [&](const QString &path, const FolderWalk::Entries &entries) {
        for (const platform::FolderEntry &entry : entries) {
            const QString suffix = QFileInfo(entry.name).suffix().toLower();
            if (entry.facts.isFile && (extensions.isEmpty() || extensions.contains(suffix)))
                found.insert(path + entry.name, { entry.facts.size, entry.facts.modified });
        }
        return true;
    });
    return found;
}

std::shared_ptr<HotFolders> HotFolders::shared()
{
    static std::weak_ptr<HotFolders> present;
    std::shared_ptr<HotFolders> folders = present.lock();
    if (!folders)
        present = folders = std::make_shared<HotFolders>();
    return folders;
}

HotFolders::HotFolders()
{
    directoryTimer.setSingleShot(true);
    processTimer.setSingleShot(true);
    connect(&watcher, &platform::FolderWatcher::directoryChanged, this, &HotFolders::onDirectoryChanged);
    connect(&directoryTimer, &QTimer::timeout, this, &HotFolders::onDirectoryTimer);
    connect(&processTimer, &QTimer::timeout, this, &HotFolders::onProcessTimer);
    QTimer::singleShot(0, this, &HotFolders::start);
}

void HotFolders::start()
{
    const QSettings &settings = AppSettings::instance()->settings();
    const QByteArray recursive = settings.value("HotFolder/recursive").toByteArray();
    extensions = settings.value("HotFolder/extensions").toStringList();
    watcher.removePaths(watcher.directories());
    folders.clear();

    int index = 0;
    for (const QString &stored : settings.value("HotFolder/folders").toStringList()) {
        const QString folder = platform::withoutLastSlash(QDir::fromNativeSeparators(stored));
        const bool withSubfolders = index >= recursive.size() || recursive.at(index) == 1;
        ++index;
        for (const QString &path : withSubfolders ? QStringList(folder) + subfoldersOf(folder) : QStringList(folder))
            watch(path, matchingFiles(path), withSubfolders && path == folder);
    }
}

void HotFolders::watch(const QString &path, const Files &knownFiles, bool withSubfolders)
{
    Folder &folder = folders[path];
    folder.knownFiles = knownFiles;
    folder.withSubfolders |= withSubfolders;
    if (QFileInfo(path).isDir())
        watcher.addPath(path);
}

void HotFolders::onDirectoryChanged(const QString &path)
{
    processTimer.stop();
    directoryTimer.start(quietTime);
    if (!changedFolders.contains(path))
        changedFolders.append(path);
}

void HotFolders::onDirectoryTimer()
{
    for (const QString &folder : std::exchange(changedFolders, {})) {
        if (folders.contains(folder))
            findNewFiles(folder);
    }
    processTimer.start(reportingTime);
}

void HotFolders::findNewFiles(const QString &path)
{
    const Files files = matchingFiles(path);
    Files known;
    QSet<QString> ownResults;
    for (auto file = files.begin(); file != files.end(); ++file) {
        const QString &name = file.key();
        if (results.value(path).contains(name))
            ownResults.insert(name);
        else if (folders[path].knownFiles.value(name) == *file)
            known.insert(name, *file);
        // The watcher reports the folder once more when the file has been written.
        else if (!newFiles.contains(name) && !platform::isBeingWritten(name))
            newFiles.append(name);
    }
    // A file that comes back after it was deleted is a new one.
    folders[path].knownFiles = known;
    results.insert(path, ownResults);
    if (!folders[path].withSubfolders)
        return;
    for (const QString &subfolder : subfoldersOf(path)) {
        if (!folders.contains(subfolder)) {
            watch(subfolder, {}, false);
            findNewFiles(subfolder);
        }
    }
}

void HotFolders::onProcessTimer()
{
    if (!newFiles.isEmpty())
        emit processNeeded();
}

void HotFolders::remind()
{
    if (!newFiles.isEmpty() && !directoryTimer.isActive())
        processTimer.start(reportingTime);
}

QStringList HotFolders::takeNewFiles()
{
    QStringList files;
    for (const QString &file : std::exchange(newFiles, {})) {
        // Some programs write under another name first, and during a run the files wait for long.
        const platform::FileFacts facts = platform::readFileFacts(file);
        if (!facts.exists)
            continue;
        files.append(file);
        const auto folder = folders.find(platform::withoutLastSlash(folderOfPath(file)));
        if (folder != folders.end())
            folder->knownFiles.insert(file, { facts.size, facts.modified });
    }
    return files;
}

void HotFolders::noteResult(const QString &path)
{
    results[platform::withoutLastSlash(folderOfPath(path))].insert(path);
    newFiles.removeAll(path);
}

#include "moc_hotfolders.cpp"
