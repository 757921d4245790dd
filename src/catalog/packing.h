// What the catalog's binary records are put together with.
#pragma once

#include <QByteArray>

void appendInt32(QByteArray &record, qint64 value);

// A zlib stream; empty on failure.
QByteArray compressBuffer(const void *data, size_t size);

// True when the stream fills the target exactly.
bool uncompressBuffer(const void *stream, size_t streamSize, void *target, size_t targetSize);
