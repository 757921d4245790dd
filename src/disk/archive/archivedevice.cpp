#include "disk/archive/archivedevice.h"

#include "disk/archive/archiveimpl.h"

namespace packvault {

// The formats count in ints.
static const qint64 largestChunk = 1 << 30;

ArchiveDevice::ArchiveDevice(ArchiveImpl &archive, const QString &name)
    : archive(archive)
    , name(name)
{
}

ArchiveDevice::~ArchiveDevice()
{
    finish();
}

void ArchiveDevice::describe(const QDateTime &entryDate, qint64 entrySize)
{
    if (entryDate.isValid())
        date = entryDate;
    expectedSize = entrySize;
}

bool ArchiveDevice::open(OpenMode mode)
{
    const bool opened = mode & ReadOnly
        ? archive.gotoFile(name) && archive.openEntry()
        : archive.changeMode(ArchiveImpl::ADD) && archive.createEntry(name, date, expectedSize);
    return opened && QIODevice::open((mode & ReadOnly ? ReadOnly : WriteOnly) | Unbuffered);
}

bool ArchiveDevice::finish()
{
    if (!isOpen())
        return false;
    QIODevice::close();
    return archive.closeEntry();
}

qint64 ArchiveDevice::readData(char *data, qint64 maxSize)
{
    return qMax<qint64>(archive.readEntry(data, int(qMin(maxSize, largestChunk))), -1);
}

qint64 ArchiveDevice::writeData(const char *data, qint64 size)
{
    const int count = int(qMin(size, largestChunk));
    return archive.writeEntry(data, count) ? count : -1;
}

} // namespace packvault
