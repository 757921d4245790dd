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

static QStringList matchingFiles(const QString &folder, const QStringList &extensions)
{
    QStringList found;
    FolderWalk walk;
    walk.recursive = false;
    walk.read(folder, [&](const QString &path, const FolderWalk::Entries &entries) {
        for (const platform::FolderEntry &entry : entries) {
            const QString suffix = QFileInfo(entry.name).suffix().toLower();
            if (entry.facts.isFile && (extensions.isEmpty() || extensions.contains(suffix)))
                found.append(path + entry.name);
        }
        return true;
    });
    return found;
}

HotFolders::HotFolders(QObject *parent)
    : QObject(parent)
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
        for (const QString &path : withSubfolders ? QStringList(folder) + subfoldersOf(folder) : QStringList(folder)) {
            const QStringList files = matchingFiles(path, extensions);
            watch(path, { files.begin(), files.end() }, withSubfolders && path == folder);
        }
    }
}

void HotFolders::watch(const QString &path, const QSet<QString> &knownFiles, bool withSubfolders)
{
    Folder &folder = folders[path];
    folder.knownFiles += knownFiles;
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
    const QStringList files = matchingFiles(path, extensions);
    // A file that comes back after it was deleted is a new one.
    folders[path].knownFiles &= QSet<QString>(files.begin(), files.end());
    const QSet<QString> known = folders[path].knownFiles;
    for (const QString &file : files) {
        // The watcher reports the folder once more when the file has been written.
        if (!known.contains(file) && !newFiles.contains(file) && !platform::isBeingWritten(file))
            newFiles.append(file);
    }
    if (!folders[path].withSubfolders)
        return;
    for (const QString &subfolder : subfoldersOf(path)) {
        if (!folders.contains(subfolder)) {
            watch(subfolder, resultsElsewhere, false);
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
    for (const QString &file : qAsConst(newFiles)) {
        const auto folder = folders.find(platform::withoutLastSlash(folderOfPath(file)));
        if (folder != folders.end())
            folder->knownFiles.insert(file);
    }
    // Some programs write under another name first, and during a run the files wait for long.
    QStringList files = std::exchange(newFiles, {});
    files.erase(std::remove_if(files.begin(), files.end(), [](const QString &file) { return !QFile::exists(file); }),
        files.end());
    return files;
}

void HotFolders::noteResult(const QString &path)
{
    const auto folder = folders.find(platform::withoutLastSlash(folderOfPath(path)));
    (folder != folders.end() ? folder->knownFiles : resultsElsewhere).insert(path);
    newFiles.removeAll(path);
}

#include "moc_hotfolders.cpp"
