#include "disk/archive/archivereader.h"

#include "core/filetypemanager.h"
#include "core/pathparts.h"
#include "disk/archive/libarchive.h"
#include "platform/filestamp.h"
#include "platform/lastslash.h"
#include "platform/text.h"
#include "platform/wholefile.h"
#include "widgets/diskanswer.h"

#include <QDir>
#include <QTemporaryFile>

static const LibArchive &library()
{
    return *LibArchive::instance();
}

// A name that could not be converted comes with a warning, and the entry is still good.
static bool isUsable(int result)
{
    return result == LibArchive::Ok || result == LibArchive::Warning;
}

static QString storedName(archive *handle, archive_entry *entry)
{
    if (const char *name = library().pathnameUtf8(entry))
        return QString::fromUtf8(name);
    if (const wchar_t *name = library().pathnameWide(entry))
        return QString::fromWCharArray(name);
    const QByteArray bytes = library().pathname(entry);
    if ((library().format(handle) & LibArchive::FormatFamily) == LibArchive::Zip)
        return unmarkedZipName(bytes);
    const QString text = QString::fromUtf8(bytes);
    return text.toUtf8() == bytes ? text : QString::fromLatin1(bytes);
}

// A folder's path must not look like one on the disk, so a leading "/" is not part of it.
static QString withoutOuterSlashes(QString path)
{
    while (path.startsWith('/'))
        path.remove(0, 1);
    return platform::withoutLastSlash(path);
}

static bool liesIn(const QString &path, const QString &filter)
{
    const QStringView folder = QStringView(path).left(path.lastIndexOf('/') + 1);
    return folder == filter || (filter == "/" && folder.isEmpty());
}

ArchivedFile ArchivedFile::fromPath(const QString &path)
{
    // The disk is asked only about what is named like an archive.
    for (int slash = path.indexOf('/', 1); slash > 0; slash = path.indexOf('/', slash + 1)) {
        const QString container = path.left(slash);
        const auto isFile = [container] { return QFileInfo(container).isFile(); };
        if (FileTypeManager::instance()->is(container, FileTypeManager::Archive)
            && (isGuiThread() ? askDiskBriefly(isFile).value_or(true) : isFile()))
            return { container, path.mid(slash + 1) };
    }
    return {};
}

bool isArchiveSupportAvailable()
{
    return LibArchive::instance();
}

ArchiveReader::ArchiveReader(const QString &archivePath, const std::atomic<bool> *stop)
    : path(archivePath)
    , stop(stop)
{
    // An empty name would mean the standard input.
    if (!isArchiveSupportAvailable() || path.isEmpty() || !(handle = library().readNew()))
        return;
    library().supportAllFilters(handle);
    library().supportAllFormats(handle);
    if (library().openFilename(handle, QFile::encodeName(path).constData(), 10240) != LibArchive::Ok)
        close();
}

ArchiveReader::~ArchiveReader()
{
    close();
}

void ArchiveReader::close()
{
    if (handle)
        library().readFree(std::exchange(handle, nullptr));
}

ArchiveEntryIterator ArchiveReader::begin(const QString &folderFilter)
{
    ArchiveEntryIterator iterator{ folderFilter, this, nullptr };
    nextEntry(iterator);
    return iterator;
}

void ArchiveReader::nextEntry(ArchiveEntryIterator &iterator)
{
    while (handle) {
        const int result = library().nextHeader(handle, &iterator.entry);
        if (!isUsable(result) || (stop && *stop)) {
            damaged |= result != LibArchive::EndOfData;
            break;
        }
        encrypted |= library().isDataEncrypted(iterator.entry) > 0;
        const QString name = platform::withoutLastSlash(currentPath(iterator));
        if (!name.isEmpty() && name != "." && (iterator.filter.isEmpty() || liesIn(name, iterator.filter)))
            return;
    }
    iterator = end();
}

QString ArchiveReader::currentPath(const ArchiveEntryIterator &iterator) const
{
    if (iterator.atEnd() || !handle)
        return {};
    QString name = storedName(handle, iterator.entry).replace('\\', '/');
    while (name.startsWith("./"))
        name.remove(0, 2);
    return name;
}

ArchiveEntry ArchiveReader::currentEntry(const ArchiveEntryIterator &iterator) const
{
    if (iterator.atEnd() || !handle)
        return {};
    // Most formats keep one time only.
    const time_t modified = library().mtime(iterator.entry), changed = library().ctime(iterator.entry);
    return { path, platform::withoutLastSlash(currentPath(iterator)), library().size(iterator.entry),
        QDateTime::fromSecsSinceEpoch(changed ? changed : modified), QDateTime::fromSecsSinceEpoch(modified),
        library().filetype(iterator.entry) == LibArchive::Directory };
}

QString ArchiveReader::innerPathOf(const QString &entryPath) const
{
    return entryPath.startsWith(path + '/') ? entryPath.mid(path.size() + 1) : entryPath;
}

ArchiveEntryIterator ArchiveReader::findEntry(const QString &entryPath)
{
    const QString innerPath = innerPathOf(entryPath);
    ArchiveEntryIterator iterator = begin();
    while (!iterator.atEnd() && currentPath(iterator) != innerPath)
        nextEntry(iterator);
    return iterator;
}

QVector<ArchiveEntry> ArchiveReader::listFolder(const QString &folder)
{
    const QString prefix = folder == "/" || folder.isEmpty() ? QString() : platform::withoutLastSlash(folder) + '/';
    QVector<ArchiveEntry> entries;
    QSet<QString> subfolders;
    for (ArchiveEntryIterator iterator = begin(); !iterator.atEnd(); nextEntry(iterator)) {
        const QString name = withoutOuterSlashes(currentPath(iterator));
        if (!name.startsWith(prefix) || name.size() == prefix.size())
            continue;

        ArchiveEntry entry = currentEntry(iterator);
        const int slash = name.indexOf('/', prefix.size());
        if (slash >= 0 || entry.isDir) {
            entry.path = slash >= 0 ? name.left(slash) : name;
            entry.isDir = true;
            entry.size = 0;
            if (subfolders.contains(entry.path))
                continue;
            subfolders.insert(entry.path);
        }
        entries.append(entry);
    }
    return entries;
}

bool ArchiveReader::copyData(QIODevice *target, qint64 mostBytes)
{
    QByteArray buffer(1 << 16, Qt::Uninitialized);
    ptrdiff_t count;
    while ((count = library().readData(handle, buffer.data(), buffer.size())) > 0) {
        mostBytes -= count;
        if (mostBytes < 0 || (stop && *stop) || target->write(buffer.constData(), count) != count)
            return false;
    }
    auto *file = qobject_cast<QFileDevice *>(target);
    return count == 0 && (!file || file->flush());
}

QString ArchiveReader::extractToTemporary(const QString &innerPath)
{
    return extractToTemporary(findEntry(innerPath), QDir::tempPath());
}

QString ArchiveReader::extractToTemporary(const ArchiveEntryIterator &entry, const QString &folder)
{
    QTemporaryFile file(folder + "/lumora_temp_XXXXXX." + QFileInfo(currentPath(entry)).suffix());
    // Most formats tell the size beforehand, though any may lie.
    if (entry.atEnd() || library().size(entry.entry) > largestGlance || !file.open() || !copyData(&file, largestGlance))
        return {};
    file.setAutoRemove(false);
    return file.fileName();
}

bool ArchiveReader::isPlainFile(const ArchiveEntryIterator &iterator) const
{
    return library().filetype(iterator.entry) == LibArchive::RegularFile && !library().hardlink(iterator.entry);
}

QString ArchiveReader::extractToFile(const ArchiveEntryIterator &iterator, const QString &folder)
{
    const ArchiveEntry entry = currentEntry(iterator);
    if (entry.path.isEmpty())
        return {};
    if (entry.isDir)
        return prepareExtractionPath(folder, entry.path + '/');
    if (!isPlainFile(iterator))
        return {};

    const QString target = prepareExtractionPath(folder, entry.path);
    platform::WholeFile file(target, platform::WriteAs::ownFile());
    return !target.isEmpty() && file.open(QIODevice::WriteOnly) && copyData(&file) && file.commit() ? target
                                                                                                    : QString();
}

// Links are passed over: they have no content to hand on.
bool ArchiveReader::extractAs(const ArchiveEntryIterator &iterator, const QString &folder, const QString &name)
{
    const ArchiveEntry entry = currentEntry(iterator);
    if (entry.isDir)
        return !prepareExtractionPath(folder, name + '/').isEmpty();
    if (!isPlainFile(iterator))
        return true;
    QFile file(prepareExtractionPath(folder, name));
    if (file.fileName().isEmpty() || !file.open(QIODevice::WriteOnly) || !copyData(&file))
        return false;
    file.close();
    if (entry.modified.toSecsSinceEpoch() > 0)
        platform::setFileTimes(file.fileName(), 0, platform::fileTime(entry.modified));
    return true;
}

QStringList ArchiveReader::extractEntries(const QStringList &innerPaths, const QString &folder)
{
    const QString first = withoutOuterSlashes(innerPathOf(innerPaths.value(0)));
    const QString prefix = folderOfPath(first);
    QStringList names;
    for (const QString &innerPath : innerPaths)
        names.append(withoutOuterSlashes(innerPathOf(innerPath)).mid(prefix.size()));

    QSet<QString> awaited(names.begin(), names.end()), whole;
    for (ArchiveEntryIterator iterator = begin(); !iterator.atEnd(); nextEntry(iterator)) {
        const QString innerPath = withoutOuterSlashes(currentPath(iterator));
        const QString name = innerPath.mid(prefix.size()), top = name.section('/', 0, 0);
        if (!innerPath.startsWith(prefix) || !awaited.contains(top))
            continue;
        const bool extracted = extractAs(iterator, folder, name);
        if (extracted)
            whole.insert(top);
        else
            whole.remove(top);
        // More of a folder may come at any place.
        if (!extracted || (name == top && isPlainFile(iterator)))
            awaited.remove(top);
        if (awaited.isEmpty())
            break;
    }
    if (damaged)
        whole -= awaited;

    QStringList paths;
    for (const QString &name : qAsConst(names)) {
        const QString target = QDir(folder).path() + '/' + name;
        paths.append(whole.contains(name) && QFileInfo::exists(target) ? target : QString());
    }
    return paths;
}

// Macs add a "._a.jpg" for each "a.jpg", which holds no picture.
static bool isPicture(const QString &path)
{
    return FileTypeManager::instance()->is(path, FileTypeManager::Image) && !fileNameOfPath(path).startsWith('.');
}

QString extractArchivePath(const QString &archivePath)
{
    QString first;
    const auto comesBefore = [&](const QString &path) {
        const bool picture = isPicture(path);
        return picture == isPicture(first) ? platform::compareNames(path, first) < 0 : picture;
    };
    ArchiveReader reader(archivePath);
    for (ArchiveEntryIterator iterator = reader.begin(); !iterator.atEnd(); reader.nextEntry(iterator)) {
        const ArchiveEntry entry = reader.currentEntry(iterator);
        if (!entry.isDir && (first.isEmpty() || comesBefore(entry.path)))
            first = entry.path;
    }
    return first.isEmpty() ? QString() : ArchiveReader(archivePath).extractToTemporary(first);
}
