#include "image/zovfrontend.h"

#include "core/mythumbsettings.h"
#include "core/pathparts.h"
#include "metadata/sidecarfile.h"

// Files that come from other systems may spell the name in another case.
static QString findSpelling(const QString &folder, const QString &stem)
{
    for (const QString &name : sidecarSpellings(folder, stem)) {
        if (QFileInfo(folder + name).isFile())
            return folder + name;
    }
    return QString();
}

QString ZOV::findXmpSidecar(const QString &path)
{
    const PathParts parts(path);
    if (!parts.extension.compare("xmp", Qt::CaseInsensitive))
        return QString();
    QStringList stems{ parts.baseName, parts.fileName() };
    // Of two, the one that the program writes.
    if (!MyThumbSettings::instance()->metadataOptions.useFilenameXmp)
        std::reverse(stems.begin(), stems.end());
    const QString sidecar = findSpelling(parts.folder, stems[0]);
    return sidecar.isEmpty() ? findSpelling(parts.folder, stems[1]) : sidecar;
}

static bool belongsToAnotherFile(const QByteArray &packet, const QString &fileName)
{
    const QByteArray attribute = "xmpMM:PreservedFileName=\"";
    const int position = packet.indexOf(attribute);
    const int start = position + attribute.size();
    const int end = position > 0 ? packet.indexOf('"', start) : -1;
    return end > 0 && QString::fromUtf8(packet.mid(start, end - start)).compare(fileName, Qt::CaseInsensitive);
}

bool ZOV::prependXmpSidecar(const QString &path, ZOV_METADATA_BLOCK **blocks)
{
    const QString sidecar = findXmpSidecar(path);
    const QByteArray packet = sidecar.isEmpty() ? QByteArray() : readXmpSidecar(sidecar);
    if (packet.isEmpty())
        return false;
    if (MyThumbSettings::instance()->metadataOptions.sidecarPreserved
        && belongsToAnotherFile(packet, PathParts(path).fileName()))
        return false;

    ZOV_METADATA_BLOCK *block = nullptr;
    if (!zovAppendMetadataBlock(&block, ZOV_BLOCK_XMP, packet.constData(), size_t(packet.size())))
        return false;
    block->next = std::exchange(*blocks, block);
    return true;
}

bool ZOV::mergeXmpSidecar(const QString &path, ZOV_METADATA_BLOCK **blocks, const QByteArray &sidecarSettings)
{
    const int kind = sidecarFlagIndex(PathParts(path).extension);
    return kind < sidecarSettings.size() && sidecarSettings.at(kind) && prependXmpSidecar(path, blocks);
}
