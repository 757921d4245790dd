/*
 * Maps a file extension to its sidecar switch and reads XMP sidecars into memory.
 */
#include "image/sidecarfile.h"

#include "app/core/filetypemanager.h"
#include "app/core/knownformats.h"
#include "app/core/metadataupdateoptions.h"

#include <QFileInfo>

// 268,435,456 bytes; a file of exactly this size is still read.
static const qint64 largestSidecar = 256 << 20;

int sidecarFlagIndex(const QString &extension)
{
    // The type checks below take a file name, so "CR2" is passed on as "a.cr2". The extension
    // comes without its dot.
    const QString lower = extension.toLower(), name = "a." + lower;
    if (lower == "jpeg" || lower == "jpg" || lower == "jif")
        return MetadataUpdateOptions::SidecarJpeg;
    if (lower == "png")
        return MetadataUpdateOptions::SidecarPng;
    // The first match wins: raw is tested before video, and whatever fits nothing gets
    // SidecarOther.
    if (isCameraRawFile(name))
        return MetadataUpdateOptions::SidecarRaw;
    const bool video = FileTypeManager::instance()->is(name, FileTypeManager::Video);
    return video ? MetadataUpdateOptions::SidecarVideo : MetadataUpdateOptions::SidecarOther;
}

QByteArray readXmpSidecar(const QString &sidecarPath)
{
    QFile file(sidecarPath);
    // The size is checked before reading, so that a huge file is not loaded into memory.
    if (!QFileInfo(sidecarPath).isFile() || file.size() > largestSidecar || !file.open(QIODevice::ReadOnly))
        return {};
    const QByteArray text = file.readAll();
    // The mark takes three bytes in UTF-8.
    return text.startsWith("\xEF\xBB\xBF") ? text.mid(3) : text;
}
