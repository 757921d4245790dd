/*
 * Writes 32-bit numbers and zlib streams for binary records, with libdeflate working on whole
 * buffers in memory.
 */
#include "catalog/packing.h"

#include <QtEndian>

#include <libdeflate.h>

void appendInt32(QByteArray &record, qint64 value)
{
    // Keeps the low 32 bits, lowest byte first on any machine: 258 becomes the bytes 2, 1, 0, 0.
    const quint32 bytes = qToLittleEndian(quint32(value));
    record.append(reinterpret_cast<const char *>(&bytes), sizeof bytes);
}

// Packing is most of the work on a new thumbnail, and libdeflate takes a third of zlib's time for it.
QByteArray compressBuffer(const void *data, size_t size)
{
    constexpr int defaultLevel = 6;
    // One for each thread, since two threads may not use a compressor at the same time.
    thread_local const std::unique_ptr<libdeflate_compressor, void (*)(libdeflate_compressor *)> compressor(
        libdeflate_alloc_compressor(defaultLevel), libdeflate_free_compressor);
    if (!compressor)
        return {};
    QByteArray stream(int(libdeflate_zlib_compress_bound(compressor.get(), size)), Qt::Uninitialized);
    // The bound covers the worst case. On failure libdeflate returns 0, which leaves the array
    // empty.
    stream.truncate(int(libdeflate_zlib_compress(compressor.get(), data, size, stream.data(), stream.size())));
    return stream;
}

bool uncompressBuffer(const void *stream, size_t streamSize, void *target, size_t targetSize)
{
    const std::unique_ptr<libdeflate_decompressor, void (*)(libdeflate_decompressor *)> decompressor(
        libdeflate_alloc_decompressor(), libdeflate_free_decompressor);
    // Without a place for the actual length, libdeflate also rejects a stream that yields too few
    // bytes.
    return decompressor
        && libdeflate_zlib_decompress(decompressor.get(), stream, streamSize, target, targetSize, nullptr)
        == LIBDEFLATE_SUCCESS;
}
