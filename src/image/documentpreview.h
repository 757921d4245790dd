// The pictures that documents and other containers carry inside. Any thread.
#pragma once

#include "image/bitmap.h"

#include <QString>

// Empty when the file is no zip container or lacks the entry.
QByteArray readZipEntry(const QString &path, const QString &entry);
bool decodeEmbeddedImage(const QByteArray &data, ZOV_BITMAP *out);
// The preview of an office, drawing or CAD document, for a box of this size.
bool loadDocumentPreview(const QString &path, ZOV_BITMAP *out, int width, int height);
// The first picture of these stands for the whole archive.
bool isComicArchive(const QString &path);
