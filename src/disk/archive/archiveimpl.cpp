#include "disk/archive/archiveimpl.h"

#include "disk/archive/archivedevice.h"
#include "disk/archive/archiveentry.h"
#include "disk/archive/zipimpl.h"
#include "platform/filestamp.h"
#include "platform/replacementfile.h"
#include "platform/trace.h"
#include "platform/wholefile.h"

#include <limits>

namespace packvault {

static const qint64 anySize = std::numeric_limits<qint64>::max();

static bool fail(const char *reason)
{
    platform::trace("%s\n", reason);
    return false;
}

const ArchiveCreatorRegistry &archiveCreators()
{
    static const ZipArchiveCreator zip;
    static const ArchiveCreatorRegistry creators{ { zip.type(), &zip } };
    return creators;
}

ArchiveStorage::ArchiveStorage(QFile *file)
    : original(file)
    , as(platform::WriteAs::thisFile(file->fileName()))
{
    if (!original->isOpen())
        original->open(QIODevice::ReadOnly);
}

ArchiveStorage::~ArchiveStorage()
{
    original->close();
}

bool ArchiveStorage::adopt(std::unique_ptr<platform::ReplacementFile> file)
{
    if (file->path().isEmpty())
        return false;
    copy.close();
    replacement = std::move(file);
    copy.setFileName(replacement->path());
    return copy.open(QIODevice::ReadWrite);
}

bool ArchiveStorage::startEmpty(const platform::WriteAs &as)
{
    return adopt(std::make_unique<platform::ReplacementFile>(fileName(), as));
}

bool ArchiveStorage::makeCopy()
{
    if (isCopy())
        return true;
    if (!original->isOpen())
        return !original->exists() && startEmpty(as);

    bool copied = startEmpty(as) && original->seek(0);
    while (copied && !original->atEnd()) {
        const QByteArray chunk = original->read(1 << 20);
        copied = !chunk.isEmpty() && copy.write(chunk) == chunk.size();
    }
    if (!copied)
        replacement.reset();
    return copied;
}

bool ArchiveStorage::commit()
{
    platform::trace("Size of data: %lld\n", copy.size());
    const bool flushed = copy.flush();
    copy.close();
    return flushed && replacement->commit() == platform::PendingFile::Done;
}

ArchiveImpl::~ArchiveImpl() = default;

bool ArchiveImpl::setIODevice(QFile *file)
{
    if (isOpen())
        return fail("setIODevice: close archive first before setting IO device!");
    if (!file)
        return fail("open: need to assign archive io device name before opening!");
    storage = std::make_unique<ArchiveStorage>(file);
    return true;
}

bool ArchiveImpl::close(bool keepChanges)
{
    if (!isOpen())
        return true;
    // Behind a damaged directory, nobody would find what has been added.
    if (keepChanges && changed && !spoiled) {
        const QStringList names = fileList();
        spoiled |= QSet<QString>(names.begin(), names.end()) != *knownNames;
    }
    changeMode(CLOSED);
    const bool done = !keepChanges || (!spoiled && (!changed || storage->commit()));
    storage.reset();
    knownNames.reset();
    changed = spoiled = false;
    return done;
}

bool ArchiveImpl::changeMode(Mode newMode)
{
    if (newMode == mode)
        return true;
    static const char *const names[] = { "CLOSED", "CREATE", "ADD", "REMOVE", "DECOMPRESSS" };
    platform::trace("Change mode to %s,\n", names[newMode]);
    const bool applied = applyMode(newMode);
    mode = applied ? newMode : CLOSED;
    return applied;
}

bool ArchiveImpl::startEmpty()
{
    knownNames = std::make_unique<QSet<QString>>();
    const auto asNew = platform::WriteAs::thisName(storage->fileName());
    changed = changeMode(CLOSED) && storage->startEmpty(asNew) && changeMode(ADD);
    return changed;
}

bool ArchiveImpl::copy(QIODevice *source, QIODevice *target, qint64 sizeLimit)
{
    qint64 count;
    while ((count = source->read(buffer.data(), buffer.size())) > 0) {
        sizeLimit -= count;
        if (sizeLimit < 0 || target->write(buffer.constData(), count) != count)
            return false;
    }
    return count == 0;
}

bool ArchiveImpl::addFile(const QString &name, QIODevice *source, const QDateTime &date)
{
    if (!source || name.isEmpty())
        return fail("addFile - cannot add NULL file");
    if (containsFile(name))
        return fail("File already exists in the archive!");
    if (!source->isOpen() && !source->open(QIODevice::ReadOnly))
        return fail("addFile: failed to open file!");
    ArchiveDevice entry(*this, name);
    entry.describe(date, source->size());
    if (!entry.open(QIODevice::WriteOnly))
        return fail("addFile: failed open device");

    changed = true;
    knownNames->insert(name);
    const bool copied = copy(source, &entry, anySize);
    source->close();
    if (entry.finish() && copied)
        return true;
    spoiled = true;
    return fail("addFile: failed writing to archive.");
}

bool ArchiveImpl::removeFiles(const QStringList &names)
{
    if (std::none_of(names.begin(), names.end(), [this](const QString &name) { return containsFile(name); }))
        return false;
    if (!changeMode(DECOMPRESSS))
        return fail("Couldn't change mode for removeFile");

    QSet<QString> remaining = *knownNames - QSet<QString>(names.begin(), names.end());
    auto rest = std::make_unique<platform::ReplacementFile>(storage->fileName(), storage->writesAs());
    QFile file(rest->path());
    if (!file.open(QIODevice::ReadWrite) || (!remaining.isEmpty() && !copyWithout(names, &file)) || !file.flush())
        return false;
    changeMode(REMOVE);
    *knownNames = remaining;
    changed = true;
    spoiled |= !storage->adopt(std::move(rest));
    return !spoiled;
}

bool ArchiveImpl::containsFile(const QString &name)
{
    if (!knownNames) {
        const QStringList names = fileList();
        knownNames = std::make_unique<QSet<QString>>(names.begin(), names.end());
    }
    return knownNames->contains(name);
}

QStringList ArchiveImpl::fileList()
{
    QStringList names;
    for (bool found = changeMode(DECOMPRESSS) && firstFile(); found; found = nextFile())
        names.append(entryName());
    return names;
}

bool ArchiveImpl::gotoFile(const QString &name)
{
    platform::trace("gotoFile: %s\n", qUtf8Printable(name));
    if (!changeMode(DECOMPRESSS))
        return fail("Couldn't change mode for extractFile");
    bool found = !name.isEmpty() && firstFile();
    while (found && entryName() != name)
        found = nextFile();
    return found || fail("extractFile: file is not a member of this archive");
}

bool ArchiveImpl::extractFile(const QString &name, QIODevice *target, qint64 sizeLimit)
{
    ArchiveDevice entry(*this, name);
    if (!entry.open(QIODevice::ReadOnly))
        return fail("extractFile: failed to open current file");
    if (!target->open(QIODevice::WriteOnly))
        return fail("extractFile: failed to open output device");
    return (copy(&entry, target, sizeLimit) && entry.finish()) || fail("extractFile: device read failed!");
}

bool ArchiveImpl::extractFileToFolder(const QString &name, const QString &folder)
{
    const QString target = containsFile(name) ? prepareExtractionPath(folder, name) : QString();
    if (target.isEmpty())
        return fail("extractFile: failed to get file name for output file.");
    if (name.endsWith('/'))
        return true;
    platform::WholeFile file(target, platform::WriteAs::ownFile());
    if (!extractFile(name, &file, anySize) || !file.commit())
        return false;
    if (const QDateTime date = entryDate(); date.isValid())
        platform::setFileTimes(target, 0, platform::fileTime(date));
    return true;
}

} // namespace packvault
