/*
 * Tells which volume a path lies on and what kind it is, by reading the kernel's table of mounts
 * anew for each question. mounts() parses the table, mountOf() picks the entry that holds the
 * path, and kindOf() judges it by file system, device and the disk's folder in sysfs. volumes()
 * lists those mounts that count as drives, and VolumeWatcher compares such lists when the kernel
 * reports a change. Roots carry a last slash throughout, since the comparisons by prefix depend on
 * it.
 */
#include "platform/volumes.h"

#include "platform/lastslash.h"
#include "platform/paths.h"

#include <QDir>
#include <QMap>
#include <QSocketNotifier>
#include <QStorageInfo>

#include <algorithm>

using platform::VolumeKind;

static const char mountTable[] = "/proc/self/mountinfo";

namespace {
struct Mount {
    QString root; // with its last "/"
    QString fileSystem, device;
};
} // namespace

// Blanks and the like stand in the table as a backslash and three octal digits.
static QString unescaped(const QByteArray &field)
{
    QByteArray bytes;
    for (int i = 0; i < field.size(); ++i) {
        const bool escape = field[i] == '\\' && i + 3 < field.size();
        // "My\040Card" becomes "My Card", as octal 040 is 32, the blank. The bytes are collected
        // first and decoded together, because one character may take several of them.
        bytes += escape ? char(field.mid(i + 1, 3).toInt(nullptr, 8)) : field[i];
        if (escape)
            i += 3;
    }
    return QFile::decodeName(bytes);
}

// QStorageInfo would ask each volume for its size, and wait for every server that has gone.
static QVector<Mount> mounts()
{
    QVector<Mount> result;
    QFile table(mountTable);
    if (!table.open(QIODevice::ReadOnly))
        return result;
    for (const QByteArray &line : table.readAll().split('\n')) {
        const QByteArrayList fields = line.split(' ');
        // The number of optional fields before the lone dash varies, so file system and device are
        // counted from the dash. The mount point has the fixed place 4.
        const int dash = fields.indexOf("-", 6);
        if (dash > 0 && dash + 2 < fields.size())
            result.append(
                { platform::withLastSlash(unescaped(fields[4])), fields[dash + 1], unescaped(fields[dash + 2]) });
    }
    return result;
}

static Mount mountOf(const QString &path)
{
    if (!path.startsWith('/'))
        return {};
    const QString resolved = QFileInfo(path).canonicalFilePath();
    // With the slash, "/media/disk2/" does not begin with "/media/disk/". A path that does not
    // exist can't be resolved and is taken as written.
    const QString folder = platform::withLastSlash(resolved.isEmpty() ? QDir::cleanPath(path) : resolved);
    Mount best;
    for (const Mount &mount : mounts()) {
        // The longest root wins: "/media/disk/a.jpg" fits both "/" with 1 character and
        // "/media/disk/" with 12. Of equal roots the later line wins, as a later mount covers the
        // earlier one.
        if (folder.startsWith(mount.root) && mount.root.size() >= best.root.size())
            best = mount;
    }
    return best;
}

// The kernel's folder of the whole disk, also for one of its partitions.
static QString diskFolder(const Mount &mount)
{
    if (!mount.device.startsWith("/dev/"))
        return {};
    const QString name = QFileInfo(QFileInfo(mount.device).canonicalFilePath()).fileName();
    const QString folder = name.isEmpty() ? name : QFileInfo("/sys/class/block/" + name).canonicalFilePath();
    // "/dev/sda1" leads to a folder like ".../block/sda/sda1". The file "partition" in it shows
    // that the disk is one level up, in ".../block/sda".
    return QFileInfo::exists(folder + "/partition") ? QFileInfo(folder).path() : folder;
}

static VolumeKind kindOf(const Mount &mount)
{
    static const QStringList remote = { "nfs", "nfs4", "cifs", "smb3", "smbfs", "afs", "ceph", "davfs", "fuse.sshfs",
        "fuse.rclone", "fuse.curlftpfs", "fuse.s3fs", "fuse.glusterfs", "fuse.gvfsd-fuse", "fuse.kio-fuse" };
    if (mount.root.isEmpty())
        return VolumeKind::unknown;
    if (remote.contains(mount.fileSystem))
        return VolumeKind::network;
    if (mount.fileSystem == "iso9660" || mount.fileSystem == "udf" || mount.device.startsWith("/dev/sr"))
        return VolumeKind::optical;
    const QString disk = diskFolder(mount);
    QFile flag(disk + "/removable");
    // A mount without a disk folder, or whose flag can't be read, counts as fixed.
    const bool removable = !disk.isEmpty() && flag.open(QIODevice::ReadOnly) && flag.read(1) == "1";
    return removable ? VolumeKind::removable : VolumeKind::fixed;
}

static bool isDrive(const Mount &mount)
{
    if (platform::isRootPath(mount.root))
        return true;
    // The last two are network volumes to kindOf(), but are turned away here before that test, so
    // volumes() does not list them.
    static const QStringList pseudo
        = { "tmpfs", "autofs", "proc", "sysfs", "devtmpfs", "fuse.gvfsd-fuse", "fuse.kio-fuse" };
    if (pseudo.contains(mount.fileSystem))
        return false;
    // Local disks count only below these folders. Network mounts count wherever they are.
    return mount.root.startsWith("/media/") || mount.root.startsWith("/run/media/") || mount.root.startsWith("/mnt/")
        || (!mount.device.startsWith("/dev/") && kindOf(mount) == VolumeKind::network);
}

VolumeKind platform::volumeKind(const QString &path)
{
    return kindOf(mountOf(path));
}

bool platform::isUsbVolume(const QString &path)
{
    // The resolved folder in sysfs names the buses on the way to the disk, so a USB disk is known
    // even when its own flag calls it not removable.
    return diskFolder(mountOf(path)).contains("/usb");
}

QString platform::volumeRoot(const QString &path)
{
    return mountOf(path).root;
}

// As far as they lead, which may be to a drive that is not there: then canonicalFilePath() knows nothing.
static QString withLinksFollowed(const QString &path)
{
    constexpr int mostLinks = 40; // as the system has it
    QString followed = QDir::cleanPath(path);
    // Tests each leading part in turn. If "/home/me/card" links to "/media/card", then
    // "/home/me/card/a" becomes "/media/card/a" and the walk starts again at the front, as the new
    // path may hold more links. At the last part end is -1, and left(-1) gives the whole path. The
    // limit ends a circle of links.
    for (int end = 0, links = 0; end >= 0;) {
        end = followed.indexOf('/', end + 1);
        const QFileInfo part(followed.left(end));
        if (part.isSymLink() && links++ < mostLinks) {
            followed = QDir::cleanPath(part.symLinkTarget() + (end < 0 ? QString() : followed.mid(end)));
            end = 0;
        }
    }
    return followed;
}

bool platform::isVolumeAbsent(const QString &location)
{
    const QString path = withLastSlash(withLinksFollowed(location));
    const QString present = mountOf(path).root;
    for (const char *place : { "/media/", "/run/media/", "/mnt/" }) {
        // With "/media/me/card" gone, the longest root that fits is usually "/", which does not
        // begin with "/media/", so the volume is absent.
        if (path.startsWith(place))
            return !present.startsWith(place);
    }
    QFile table("/etc/fstab");
    if (!table.open(QIODevice::ReadOnly))
        return false;
    const QList<QByteArray> lines = table.readAll().split('\n');
    return std::any_of(lines.begin(), lines.end(), [&](const QByteArray &line) {
        const QString root = withLastSlash(unescaped(line.simplified().split(' ').value(1)));
        // If the table lists "/data" and nothing is mounted there, "/data/x" lies on "/" and 1 < 6
        // means absent. Once it is mounted, 6 < 6 fails.
        return !line.startsWith('#') && root.startsWith('/') && path.startsWith(root) && present.size() < root.size();
    });
}

// -1 when nobody knows, as on some network shares.
qint64 platform::freeBytes(const QString &path)
{
    const QStorageInfo disk(path);
    return disk.bytesTotal() > 0 ? disk.bytesAvailable() : -1;
}

QVector<platform::Volume> platform::volumes()
{
    // The first entry makes sure of a root even when the table of mounts can't be read. The map
    // sorts by root, and a later mount at the same root replaces the earlier one.
    QMap<QString, Volume> byRoot = { { "/", { "/", "/", VolumeKind::fixed } } };
    for (const Mount &mount : mounts()) {
        if (!isDrive(mount))
            continue;
        // "/media/me/Card/" ends in an empty section after the last slash, so the name "Card" is
        // the second from the end.
        const QString name = isRootPath(mount.root) ? mount.root : mount.root.section('/', -2, -2);
        byRoot.insert(mount.root, { mount.root, name, kindOf(mount) });
    }
    return byRoot.values().toVector();
}

static QStringList volumeRoots()
{
    QStringList roots;
    for (const platform::Volume &volume : platform::volumes())
        roots.append(volume.root);
    return roots;
}

platform::VolumeWatcher::VolumeWatcher(QObject *parent)
    : QObject(parent)
    , roots(volumeRoots())
{
    auto *table = new QFile(mountTable, this);
    if (!table->open(QIODevice::ReadOnly))
        return;
    // The kernel reports a changed table as an exceptional condition on the open descriptor, not
    // as new data. The file must stay open for that, and so it is owned by the watcher and owns
    // the notifier.
    auto *notifier = new QSocketNotifier(table->handle(), QSocketNotifier::Exception, table);
    connect(notifier, &QSocketNotifier::activated, this, &VolumeWatcher::onMountsChanged);
}

void platform::VolumeWatcher::onMountsChanged()
{
    const QStringList before = std::exchange(roots, volumeRoots());
    for (const QString &root : before + roots) {
        // A root in only one of the lists has come or gone and is signalled once. Another device
        // at the same root gives no signal.
        if (before.contains(root) != roots.contains(root))
            emit changed(root);
    }
}

#include "platform/moc_volumes.cpp"
