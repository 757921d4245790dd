#include "tools/convert/window/hotfolders.h"

#include "core/appsettings.h"
#include "core/extensions.h"
#include "core/pathparts.h"
#include "disk/folderwalk.h"
#include "platform/lastslash.h"
#include "widgets/diskanswer.h"

#include <QDir>
#include <QFileInfo>
#include <QSettings>

static const int quietTime = 1000;     // since the last change, before a folder is looked through
static const int reportingTime = 3000; // and from then until the new files are reported
static const int patience = 200;       // that the window has with a disk
static const QPair<qint64, qint64> gone(-1, -1);

HotFolders::Content HotFolders::read(
    const QString &folder, const QStringList &extensions, bool withSubfolders, const Files *known)
{
    Content content{ folder, {}, {}, {} };
    FolderWalk walk;
    walk.recursive = false;
    walk.read(folder, [&](const QString &path, const FolderWalk::Entries &entries) {
        for (const platform::FolderEntry &entry : entries) {
            const QString name = path + entry.name, suffix = QFileInfo(entry.name).suffix().toLower();
            // Without links: one may lead to where the results go.
            if (withSubfolders && entry.facts.isDir && !entry.facts.isSymLink)
                content.subfolders.append(name);
            if (!entry.facts.isFile || !(extensions.isEmpty() || extensions.contains(suffix)))
                continue;
            const Version version(entry.facts.size, entry.facts.modified);
            content.files.insert(name, version);
            if (known && known->value(name) != version && platform::isBeingWritten(name))
                content.beingWritten.insert(name);
        }
        return true;
    });
    return content;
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
    extensions = typedExtensions(settings.value("HotFolder/extensions").toStringList().join(' '));
    watcher.removePaths(watcher.directories());
    folders.clear();
    reading = std::make_unique<QObject>();

    int index = 0;
    for (const QString &stored : settings.value("HotFolder/folders").toStringList()) {
        const QString folder = platform::withoutLastSlash(QDir::fromNativeSeparators(stored));
        const bool withSubfolders = index >= recursive.size() || recursive.at(index) == 1;
        ++index;
        const auto readAll = [folder, withSubfolders, wanted = extensions] {
            QVector<Content> contents{ read(folder, wanted, withSubfolders, nullptr) };
            for (const QString &subfolder : QStringList(contents.first().subfolders))
                contents.append(read(subfolder, wanted, false, nullptr));
            return contents;
        };
        const auto watchAll = [=](const QVector<Content> &contents, bool) {
            for (const Content &content : contents)
                watch(content.folder, content.files, withSubfolders && content.folder == folder);
        };
        askDiskAside(nullptr, reading.get(), patience, readAll, watchAll);
    }
}

void HotFolders::watch(const QString &path, const Files &knownFiles, bool withSubfolders)
{
    Folder &folder = folders[path];
    folder.knownFiles = knownFiles;
    folder.withSubfolders |= withSubfolders;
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
}

void HotFolders::findNewFiles(const QString &path)
{
    const auto read = [path, wanted = extensions, folder = folders[path]] {
        return HotFolders::read(path, wanted, folder.withSubfolders, &folder.knownFiles);
    };
    askDiskAside(nullptr, reading.get(), patience, read, [this](const Content &content, bool) {
        takeContent(content);
        processTimer.start(reportingTime);
    });
}

void HotFolders::takeContent(const Content &content)
{
    const QString &path = content.folder;
    Files known;
    std::map<QString, ShownVersion> &ownResults = results[path];
    // A file that comes back after it was deleted is a new one.
    for (auto result = ownResults.begin(); result != ownResults.end();)
        result = content.files.contains(result->first) ? std::next(result) : ownResults.erase(result);
    for (auto file = content.files.begin(); file != content.files.end(); ++file) {
        const QString &name = file.key();
        if (const auto result = ownResults.find(name); result != ownResults.end()) {
            const FileVersion own = result->second.noted();
            if (own == FileVersion() || Version(own.size, own.modified) == *file)
                continue;
            ownResults.erase(result);
        }
        if (folders[path].knownFiles.value(name) == *file)
            known.insert(name, *file);
        // The watcher reports the folder once more when the file has been written.
        else if (!newFiles.contains(name) && !content.beingWritten.contains(name))
            newFiles.insert(name, *file);
    }
    folders[path].knownFiles = known;
    for (const QString &subfolder : content.subfolders) {
        if (!folders.contains(subfolder)) {
            watch(subfolder, {}, false);
            findNewFiles(subfolder);
        }
    }
}

// A list of many files, or one on a slow share, takes its time.
void HotFolders::onProcessTimer()
{
    const auto readVersions = [paths = newFiles.keys()] {
        Files versions;
        for (const QString &path : paths) {
            const platform::FileFacts facts = platform::readFileFacts(path);
            versions.insert(path, facts.exists ? Version(facts.size, facts.modified) : gone);
        }
        return versions;
    };
    if (!newFiles.isEmpty())
        askDiskAside(nullptr, reading.get(), patience, readVersions,
            [this](const Files &versions, bool) { checkNewFiles(versions); });
}

void HotFolders::checkNewFiles(const Files &versions)
{
    wholeFiles.clear();
    bool growing = false;
    for (auto file = versions.begin(); file != versions.end(); ++file) {
        const auto known = newFiles.find(file.key());
        if (known == newFiles.end())
            continue;
        // Some programs write under another name first, and during a run the files wait for long.
        if (*file == gone) {
            newFiles.erase(known);
        } else if (*file == *known) {
            wholeFiles.append(file.key());
        } else {
            // Nobody tells whether another computer is still copying this file to a server.
            *known = *file;
            growing = true;
        }
    }
    if (growing)
        remind();
    if (!wholeFiles.isEmpty())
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
    for (const QString &file : std::exchange(wholeFiles, {})) {
        if (!newFiles.contains(file))
            continue;
        files.append(file);
        const Version version = newFiles.take(file);
        const auto folder = folders.find(platform::withoutLastSlash(folderOfPath(file)));
        if (folder != folders.end())
            folder->knownFiles.insert(file, version);
    }
    return files;
}

void HotFolders::noteResult(const QString &path)
{
    results[platform::withoutLastSlash(folderOfPath(path))][path].note(path);
    newFiles.remove(path);
}

#include "moc_hotfolders.cpp"
