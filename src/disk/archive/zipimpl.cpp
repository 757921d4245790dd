/*
 * Reads and writes zip archives through minizip, which is made to work on a QIODevice instead of a
 * file name. applyMode opens either a reader or a writer, and the other methods work on that
 * handle. For reading, firstFile and nextFile choose the entry that entryName, entryDate and
 * openEntry then refer to; for writing, createEntry, writeEntry and closeEntry follow each other.
 * Entries are removed by copying all others, still compressed, to another device.
 */
#include "disk/archive/zipimpl.h"

#include "disk/archive/archive.h"
#include "disk/archive/archiveentry.h"

#include <minizip/unzip.h>
#include <minizip/zip.h>

namespace packvault {

// Bit 11 of an entry's flags says that its name is in UTF-8.
static const uLong utf8NameFlag = 1 << 11;
// Entries of other systems have their names taken for an old code page by "unzip", whatever the flag says.
static const uLong madeByUnix = 3 << 8 | 20;
// Data that doesn't compress grows a little, so the large header is used before the limit of 4 GiB.
static const quint64 largeEntrySize = 0xF0000000;

namespace {

// An entry's record in the central directory, with the three fields whose lengths are only known
// from info.
struct EntryHeader {
    unz_file_info64 info = {};
    QByteArray name, extra, comment;
};

} // namespace

static QIODevice *deviceOf(voidpf stream)
{
    // The stream is the device itself, as zopen64_file returns what it was given as opaque.
    return static_cast<QIODevice *>(stream);
}

// The device is open already and stays open.
static zlib_filefunc64_def fileFunctions(QIODevice *device)
{
    zlib_filefunc64_def functions = {};
    functions.opaque = device;
    // The name is ignored. The device may stand anywhere, so it is wound back first; null makes
    // minizip give up.
    functions.zopen64_file = [](voidpf opaque, const void *, int) -> voidpf {
        return deviceOf(opaque)->isOpen() && deviceOf(opaque)->seek(0) ? opaque : nullptr;
    };
    // Qt reports an error as -1, which would be a huge count as uLong. As 0 it is a short read,
    // and minizip fails on that.
    functions.zread_file = [](voidpf, voidpf stream, void *data, uLong size) -> uLong {
        return qMax<qint64>(0, deviceOf(stream)->read(static_cast<char *>(data), size));
    };
    functions.zwrite_file = [](voidpf, voidpf stream, const void *data, uLong size) -> uLong {
        return qMax<qint64>(0, deviceOf(stream)->write(static_cast<const char *>(data), size));
    };
    functions.ztell64_file = [](voidpf, voidpf stream) -> ZPOS64_T { return deviceOf(stream)->pos(); };
    // The offset is unsigned, so a negative one wraps round in the sum: at position 100, -4 leads
    // to 96. A result that is negative as qint64 is refused.
    functions.zseek64_file = [](voidpf, voidpf stream, ZPOS64_T offset, int origin) -> long {
        QIODevice *file = deviceOf(stream);
        if (origin != ZLIB_FILEFUNC_SEEK_SET)
            offset += origin == ZLIB_FILEFUNC_SEEK_CUR ? file->pos() : file->size();
        return qint64(offset) >= 0 && file->seek(qint64(offset)) ? 0 : -1;
    };
    functions.zclose_file = [](voidpf, voidpf) { return 0; };
    functions.zerror_file = [](voidpf, voidpf) { return 0; };
    return functions;
}

static unzFile openZipReader(QIODevice *device)
{
    // minizip copies the table into its handle, so a local one is enough.
    zlib_filefunc64_def functions = fileFunctions(device);
    return unzOpen2_64("", &functions);
}

static zipFile openZipWriter(QIODevice *device)
{
    // minizip would take a damaged archive for an empty one.
    const bool empty = device->size() == 0;
    // unzClose refuses null, so this one comparison covers a failed opening too.
    if (!empty && unzClose(openZipReader(device)) != UNZ_OK)
        return nullptr;
    zlib_filefunc64_def functions = fileFunctions(device);
    // When adding, new entries overwrite the old central directory, and zipClose writes a complete
    // one after them. Until then the device holds no valid zip.
    return zipOpen2_64("", empty ? APPEND_STATUS_CREATE : APPEND_STATUS_ADDINZIP, nullptr, &functions);
}

static bool readHeader(unzFile reader, EntryHeader &header)
{
    // The first call only gets the lengths, the second fills buffers of just that size. minizip
    // then adds no final null to the name, but QByteArray keeps one of its own, which copyRawEntry
    // relies on.
    if (unzGetCurrentFileInfo64(reader, &header.info, nullptr, 0, nullptr, 0, nullptr, 0) != UNZ_OK)
        return false;
    header.name.resize(int(header.info.size_filename));
    header.extra.resize(int(header.info.size_file_extra));
    header.comment.resize(int(header.info.size_file_comment));
    return unzGetCurrentFileInfo64(reader, nullptr, header.name.data(), header.name.size(), header.extra.data(),
               header.extra.size(), header.comment.data(), header.comment.size())
        == UNZ_OK;
}

// Copies the current entry without unpacking it.
static bool copyRawEntry(unzFile reader, zipFile writer)
{
    EntryHeader header;
    int method = 0, level = 0;
    // The last argument asks for raw data: reading then gives the compressed bytes as they are
    // stored, and method and level tell the writer how they were made.
    if (!readHeader(reader, header) || unzOpenCurrentFile2(reader, &method, &level, 1) != UNZ_OK)
        return false;
    // Without a buffer the call returns the size of the local extra field, which may differ from
    // the one in the central directory. An error becomes size 0 here and shows again in the next
    // call.
    QByteArray localExtra(qMax(0, unzGetLocalExtrafield(reader, nullptr, 0)), 0);
    if (unzGetLocalExtrafield(reader, localExtra.data(), localExtra.size()) < 0)
        return false;

    zip_fileinfo info = {};
    info.dosDate = header.info.dosDate;
    info.internal_fa = header.info.internal_fa;
    info.external_fa = header.info.external_fa;
    // Without this flag, encrypted data would be taken for plain data in the copy. Flags other
    // than these two are dropped, since minizip writes the sizes and the checksum into the new
    // header itself.
    const uLong encryptedFlag = 1;
    if (zipOpenNewFileInZip4_64(writer, header.name.constData(), &info, localExtra.constData(), localExtra.size(),
            header.extra.constData(), header.extra.size(), header.comment.constData(), method, level, 1, -MAX_WBITS, 8,
            Z_DEFAULT_STRATEGY, nullptr, 0, header.info.version, header.info.flag & (utf8NameFlag | encryptedFlag),
            header.info.uncompressed_size >= largeEntrySize)
        != ZIP_OK)
        return false;

    QByteArray buffer(1 << 16, Qt::Uninitialized);
    int count;
    while ((count = unzReadCurrentFile(reader, buffer.data(), buffer.size())) > 0) {
        if (zipWriteInFileInZip(writer, buffer.constData(), count) != ZIP_OK)
            return false;
    }
    // The writer has only seen compressed bytes, so the original size and checksum must be handed
    // to it. A negative count is a read error.
    return count == 0 && zipCloseFileInZipRaw64(writer, header.info.uncompressed_size, header.info.crc) == ZIP_OK
        && unzCloseCurrentFile(reader) == UNZ_OK;
}

ZipImpl::~ZipImpl()
{
    // Done here because a base destructor could no longer reach the overrides of this class.
    close(false);
}

bool ZipImpl::applyMode(Mode newMode)
{
    // Both handles are cleared before a new one is opened, so a failure below leaves none behind.
    if (reader)
        unzClose(std::exchange(reader, nullptr));
    // zipClose writes the central directory; when that fails the written copy is unusable, which
    // spoiled records.
    if (writer && zipClose(std::exchange(writer, nullptr), nullptr) != ZIP_OK)
        spoiled = true;

    // The copy has to exist before the writer is opened on the storage's device.
    if (newMode == CREATE || newMode == ADD)
        return storage->makeCopy() && (writer = openZipWriter(storage->device()));
    if (newMode == DECOMPRESSS)
        return (reader = openZipReader(storage->device()));
    return true;
}

bool ZipImpl::firstFile()
{
    return unzGoToFirstFile(reader) == UNZ_OK;
}

bool ZipImpl::nextFile()
{
    // The end of the list and a damaged record both give false.
    return unzGoToNextFile(reader) == UNZ_OK;
}

QString ZipImpl::entryName()
{
    EntryHeader header;
    if (!readHeader(reader, header))
        return {};
    return header.info.flag & utf8NameFlag ? QString::fromUtf8(header.name) : unmarkedZipName(header.name);
}

QDateTime ZipImpl::entryDate()
{
    EntryHeader header;
    if (!readHeader(reader, header))
        return {};
    // minizip counts months from 0 but gives the full year: December 2023 comes as 11 and 2023.
    const tm_unz &date = header.info.tmu_date;
    return QDateTime(QDate(date.tm_year, date.tm_mon + 1, date.tm_mday), QTime(date.tm_hour, date.tm_min, date.tm_sec));
}

bool ZipImpl::openEntry()
{
    return unzOpenCurrentFile(reader) == UNZ_OK;
}

qint64 ZipImpl::readEntry(char *data, int size)
{
    return unzReadCurrentFile(reader, data, size);
}

bool ZipImpl::createEntry(const QString &name, const QDateTime &date, qint64 size)
{
    const QByteArray bytes = name.toUtf8();
    // A zip keeps the length of a name in 16 bits. The limit is in bytes, and "ä" takes two.
    if (bytes.size() > 0xFFFF)
        return false;
    zip_fileinfo info = {};
    info.tmz_date.tm_sec = date.time().second();
    info.tmz_date.tm_min = date.time().minute();
    info.tmz_date.tm_hour = date.time().hour();
    info.tmz_date.tm_mday = date.date().day();
    info.tmz_date.tm_mon = date.date().month() - 1;
    // A zip date has 7 bits for the years since 1980, so 2107 is the last one.
    info.tmz_date.tm_year = qBound(1980, date.date().year(), 2107);
    // The upper 16 bits hold the Unix mode, here a folder with 755 or a regular file with 644.
    info.external_fa = uLong(name.endsWith('/') ? 040755 : 0100644) << 16;
    // Only pure ASCII has as many UTF-8 bytes as UTF-16 units: "a.jpg" has 5 and 5, "ä.jpg" 6 and
    // 5.
    const bool ascii = bytes.size() == name.size();
    return zipOpenNewFileInZip4_64(writer, bytes.constData(), &info, nullptr, 0, nullptr, 0, nullptr, Z_DEFLATED,
               Z_DEFAULT_COMPRESSION, 0, -MAX_WBITS, 8, Z_DEFAULT_STRATEGY, nullptr, 0, madeByUnix,
               ascii ? 0 : utf8NameFlag, quint64(size) >= largeEntrySize)
        == ZIP_OK;
}

bool ZipImpl::writeEntry(const char *data, int size)
{
    return zipWriteInFileInZip(writer, data, size) == ZIP_OK;
}

bool ZipImpl::closeEntry()
{
    // For an entry that was read to its end, minizip compares the checksum here, so damage may
    // show only now.
    return writer ? zipCloseFileInZip(writer) == ZIP_OK : unzCloseCurrentFile(reader) == UNZ_OK;
}

bool ZipImpl::copyWithout(const QStringList &names, QIODevice *target)
{
    unz_global_info64 archiveInfo;
    if (unzGetGlobalInfo64(reader, &archiveInfo) != UNZ_OK)
        return false;
    QByteArray comment(int(archiveInfo.size_comment), 0);
    if (unzGetGlobalComment(reader, comment.data(), comment.size()) < 0)
        return false;
    const zipFile rest = openZipWriter(target);
    if (!rest)
        return false;

    // When a copy fails the loop ends with step still UNZ_OK, so only a walk that reached the end
    // of the list counts as success. zipClose comes first in the result because it must run in
    // either case to free the handle.
    int step = unzGoToFirstFile(reader);
    while (step == UNZ_OK && (names.contains(entryName()) || copyRawEntry(reader, rest)))
        step = unzGoToNextFile(reader);
    return zipClose(rest, comment.constData()) == ZIP_OK && step == UNZ_END_OF_LIST_OF_FILE;
}

int ZipArchiveCreator::type() const
{
    return Archive::ZIP;
}

std::unique_ptr<ArchiveImpl> ZipArchiveCreator::create() const
{
    return std::make_unique<ZipImpl>();
}

// An open device is looked at where it stands: some drawings put a header before their zip.
bool ZipArchiveCreator::canHandle(QIODevice *device) const
{
    // peek leaves the position alone, but the device is closed afterwards even if the caller had
    // opened it.
    const bool zip = (device->isOpen() || device->open(QIODevice::ReadOnly)) && device->peek(2) == "PK";
    device->close();
    return zip;
}

} // namespace packvault
