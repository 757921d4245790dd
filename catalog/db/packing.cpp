/*
 * Packs values for binary records: little-endian integers and zlib streams.
 */
#include "catalog/db/packing.h"

#include <QtEndian>

#include <zlib.h>

// Keeps the low 32 bits: 258 becomes the bytes 02 01 00 00, and -1 becomes four bytes FF.
void appendInt32(QByteArray &record, qint64 value)
{
    const quint32 bytes = qToLittleEndian(quint32(value));
    record.append(reinterpret_cast<const char *>(&bytes), sizeof bytes);
}

QByteArray compressBuffer(const void *data, size_t size)
{
    // Holds the room available before the call and the bytes used after it. Even empty input gives
    // a non-empty stream, so an empty result means failure.
    uLongf length = compressBound(size);
    QByteArray stream(int(length), Qt::Uninitialized);
    if (compress(reinterpret_cast<Bytef *>(stream.data()), &length, static_cast<const Bytef *>(data), size) != Z_OK)
        return {};
    stream.truncate(int(length));
    return stream;
}

// The stream does not tell its unpacked size, so the caller must know it. Data that is shorter or
// longer than targetSize gives false, and target may then be partly written.
bool uncompressBuffer(const void *stream, size_t streamSize, void *target, size_t targetSize)
{
    uLongf length = targetSize;
    return uncompress(static_cast<Bytef *>(target), &length, static_cast<const Bytef *>(stream), streamSize) == Z_OK
        && length == targetSize;
}
