// The key of a place or a volume is its path; below them it is the folder's name.
#include "platform/folderitems.h"

#include "platform/lastslash.h"
#include "platform/text.h"
#include "platform/volumes.h"

#include <QCoreApplication>
#include <QDir>
#include <QFileIconProvider>
#include <QSet>
#include <QStandardPaths>

#include <dirent.h>
#include <fcntl.h>
#include <sys/stat.h>
#include <unistd.h>

#include <algorithm>
#include <memory>

using platform::FolderItem;
using Items = QVector<FolderItem>;

// Has no leading slash, so it can't be mistaken for the key of a place or a volume.
static const char computerKey[] = "computer";

// The desktop lists the places in this order.
static const struct {
    QStandardPaths::StandardLocation location;
    const char *icon;
} places[] = {
    { QStandardPaths::DocumentsLocation, "folder-documents" },
    { QStandardPaths::MusicLocation, "folder-music" },
    { QStandardPaths::PicturesLocation, "folder-pictures" },
    { QStandardPaths::MoviesLocation, "folder-videos" },
    { QStandardPaths::DownloadLocation, "folder-download" },
};

static QString pathOf(QStandardPaths::StandardLocation location)
{
    return platform::withLastSlash(QStandardPaths::writableLocation(location));
}

// Calls visit(name, isLink) for each subfolder until it answers false. Only links and entries of unknown
// type are looked at one by one; false when there were more of them than maxLookups.
template <class Visit>
static bool visitSubfolders(const QString &path, bool withHidden, int maxLookups, Visit visit)
{
    // A folder that can't be opened gives no stream: nothing is visited, and the answer is still
    // true.
    const std::unique_ptr<DIR, int (*)(DIR *)> stream(opendir(QFile::encodeName(path).constData()), closedir);
    while (const dirent *entry = stream ? readdir(stream.get()) : nullptr) {
        const char *name = entry->d_name;
        // "." and ".." are left out even when hidden folders are wanted; they would lead the tree
        // in circles.
        if (name[0] == '.' && (!withHidden || !qstrcmp(name, ".") || !qstrcmp(name, "..")))
            continue;
        bool isFolder = entry->d_type == DT_DIR;
        if (entry->d_type == DT_LNK || entry->d_type == DT_UNKNOWN) {
            // With a limit of 500, the 501st entry of this sort ends the visit.
            if (maxLookups-- == 0)
                return false;
            struct stat status;
            // This follows links, so a link to a folder counts as one and a broken link doesn't.
            // The flag keeps a mere look from mounting a volume.
            isFolder = fstatat(dirfd(stream.get()), name, &status, AT_NO_AUTOMOUNT) == 0 && S_ISDIR(status.st_mode);
        }
        if (isFolder && !visit(QFile::decodeName(name), entry->d_type == DT_LNK))
            break;
    }
    return true;
}

static int slowFlag(const platform::Volume &volume)
{
    return volume.kind == platform::VolumeKind::fixed ? 0 : platform::isRemovable;
}

static Items foldersOnDisk(const QString &path, bool withHidden)
{
    // For a subfolder where a volume is mounted, the volume's flags replace the rights below, so
    // it isn't offered for moving, deleting or renaming.
    QHash<QString, int> flagsOfVolume;
    for (const platform::Volume &volume : platform::volumes())
        flagsOfVolume.insert(volume.root, slowFlag(volume));
    // Moving, deleting or renaming a folder changes the one that holds it, so one look at the
    // parent settles it for all children.
    const bool writable = access(QFile::encodeName(path).constData(), W_OK) == 0;
    const int rights = writable ? platform::canMove | platform::canDelete | platform::canRename : 0;

    Items items;
    visitSubfolders(path, withHidden, INT_MAX, [&](const QString &name, bool link) {
        const QString folder = path + name + '/';
        const int flags = platform::inFileSystem | flagsOfVolume.value(folder, rights) | (link ? platform::isLink : 0);
        items.append({ name, name, folder, flags });
        return true;
    });
    std::sort(items.begin(), items.end(), [](auto &a, auto &b) { return platform::compareFolders(a, b) < 0; });
    return items;
}

static Items desktopChildren(bool withHidden)
{
    Items items;
    QSet<QString> listed;
    // The first to bring a path gives it its name. A place that is set to the home folder, or lies
    // on the desktop, is thus listed once.
    const auto add = [&](const QString &path, const QString &name) {
        if (!listed.contains(path))
            items.append({ path, name, path, platform::inFileSystem });
        listed.insert(path);
    };

    const QString home = platform::withLastSlash(QDir::homePath()), desktop = pathOf(QStandardPaths::DesktopLocation);
    add(home, QCoreApplication::translate("MyDirModel", "Home"));
    // If the desktop is the home folder itself, its subfolders aren't repeated beside it.
    for (const FolderItem &item : desktop == home ? Items() : foldersOnDisk(desktop, withHidden))
        add(item.path, item.name);
    for (const auto &place : places) {
        if (const QDir folder(pathOf(place.location)); folder.exists())
            add(pathOf(place.location), folder.dirName());
    }
    // The empty path is what marks this item: hasSubfolders and folderIcon know it by that.
    items.append({ computerKey, QCoreApplication::translate("MyDirModel", "Computer"), QString(), 0 });
    return items;
}

static Items computerChildren()
{
    Items items;
    for (const platform::Volume &volume : platform::volumes()) {
        const QString name
            = volume.root == "/" ? QCoreApplication::translate("MyDirModel", "File System") : volume.name;
        items.append({ volume.root, name, volume.root, platform::inFileSystem | slowFlag(volume) });
    }
    return items;
}

Items platform::childFolders(const QStringList &id, bool withHidden)
{
    // A key with a leading slash starts the path afresh and the later ones extend it: "computer",
    // "/", "usr" gives "/usr/". "computer" itself adds nothing, as no path has begun yet.
    QString path;
    for (const QString &key : id) {
        if (key.startsWith('/'))
            path = key;
        else if (!path.isEmpty())
            path += key + '/';
    }
    // No id at all stands for the desktop, and an id that yields no path for the computer.
    return id.isEmpty()  ? desktopChildren(withHidden)
        : path.isEmpty() ? computerChildren()
                         : foldersOnDisk(path, withHidden);
}

bool platform::hasSubfolders(const FolderItem &item, bool withHidden)
{
    // Past this many links it is cheaper to offer an expander that may come to nothing.
    const int maxLookups = 500;
    bool found = false;
    // Notes the find and answers false in one, so that the visit ends at the first subfolder.
    const auto stop = [&found](const QString &, bool) { return !(found = true); };
    // The visit has to run before `found` is read. Giving up at the limit counts as a yes.
    return item.path.isEmpty() || !visitSubfolders(item.path, withHidden, maxLookups, stop) || found;
}

int platform::compareFolders(const FolderItem &a, const FolderItem &b)
{
    // Where compareNames sees no difference, the plain comparison decides, so that only identical
    // names count as equal and the order stays settled.
    const int order = compareNames(a.name, b.name);
    return order ? order : a.name.compare(b.name);
}

// The reverse of childFolders: finds the keys that lead to a path. The longest entry of the top
// level that contains the folder comes first, then one name for each step. If /home/user/Music/ is
// a place, /home/user/Music/a/b becomes "/home/user/Music/", "a", "b".
QStringList platform::folderId(const QString &path)
{
    if (!path.startsWith('/'))
        return {};
    const QString folder = platform::withLastSlash(QDir::cleanPath(path));
    QString top;
    // Both sides end in a slash, so /home/user2/ isn't taken to lie in /home/user/.
    const auto consider = [&](const QString &entry) {
        if (folder.startsWith(entry) && entry.size() > top.size())
            top = entry;
    };

    const QString home = platform::withLastSlash(QDir::homePath()), desktop = pathOf(QStandardPaths::DesktopLocation);
    consider(home);
    // Each folder on the desktop is an entry of its own: with the desktop at /home/user/Desktop/,
    // the folder /home/user/Desktop/a/b/ puts forward /home/user/Desktop/a/. The desktop's own
    // folder is no such entry and is reached through the home folder.
    if (desktop != home && folder.startsWith(desktop) && folder != desktop)
        consider(folder.left(folder.indexOf('/', desktop.size()) + 1));
    for (const auto &place : places)
        consider(pathOf(place.location));
    QStringList id;
    if (top.isEmpty()) {
        // Volumes count only when no entry of the desktop fits, since they hang below "computer".
        for (const Volume &volume : volumes())
            consider(volume.root);
        id.append(computerKey);
    }
    return id << top << folder.mid(top.size()).split('/', Qt::SkipEmptyParts);
}

// Each is made once: file icons may choose a theme later, and one tree should not mix two.
static QIcon themed(const QByteArray &name, QFileIconProvider::IconType fallback)
{
    static auto *const icons = new QHash<QByteArray, QIcon>; // kept: pixmaps can't be freed after the application
    // Makes an empty icon at the first request, which the last line fills through this reference.
    QIcon &icon = (*icons)[name];
    if (!icon.isNull())
        return icon;
    // The small sizes of a theme are often line drawings for its own background, which need not be ours.
    constexpr int colouredSize = 32;
    const QIcon found = QIcon::hasThemeIcon(name) ? QIcon::fromTheme(name) : QFileIconProvider().icon(fallback);
    return icon = found.pixmap(colouredSize);
}

QIcon platform::folderIcon(const FolderItem &item)
{
    // The order of these tests matters: an empty key is the desktop, and only after that does an
    // empty path mean the computer.
    if (item.key.isEmpty())
        return themed("user-desktop", QFileIconProvider::Desktop);
    if (item.path.isEmpty())
        return themed("computer", QFileIconProvider::Computer);
    if (item.flags & isRemovable)
        return themed("drive-removable-media", QFileIconProvider::Drive);
    if (item.key == "/")
        return themed("drive-harddisk", QFileIconProvider::Drive);
    if (item.key == platform::withLastSlash(QDir::homePath()))
        return themed("user-home", QFileIconProvider::Folder);
    for (const auto &place : places) {
        // Only a top entry has its path as its key. The same folder reached through its parent has
        // its name there and gets the plain icon.
        if (item.key == item.path && item.path == pathOf(place.location))
            return themed(place.icon, QFileIconProvider::Folder);
    }
    return themed("folder", QFileIconProvider::Folder);
}
