/*
 * Finds the XMP sidecar that goes with a picture and puts its packet in front of the metadata
 * blocks read from the picture itself. mergeXmpSidecar does so only where the setting for the
 * file's kind is on.
 */
#include "image/zovfrontend.h"

#include "core/mythumbsettings.h"
#include "core/pathparts.h"
#include "metadata/sidecarfile.h"
#include "metadata/writing/metadatatarget.h"

QString ZOV::findXmpSidecar(const QString &path)
{
    return xmpSidecarToRead(path, MyThumbSettings::instance()->metadataOptions);
}

bool ZOV::prependXmpSidecar(const QString &path, ZOV_METADATA_BLOCK **blocks)
{
    const QString sidecar = findXmpSidecar(path);
    const QByteArray packet = sidecar.isEmpty() ? QByteArray() : readXmpSidecar(sidecar);
    if (packet.isEmpty())
        return false;
    // With sidecarPreserved on, a packet that belongs to another file is left out.
    if (MyThumbSettings::instance()->metadataOptions.sidecarPreserved
        && isSidecarOfAnother(packet, PathParts(path).fileName()))
        return false;

    ZOV_METADATA_BLOCK *block = nullptr;
    if (!zovAppendMetadataBlock(&block, ZOV_BLOCK_XMP, packet.constData(), size_t(packet.size())))
        return false;
    // The new block becomes the head, and the old list hangs on behind it.
    block->next = std::exchange(*blocks, block);
    return true;
}

bool ZOV::mergeXmpSidecar(const QString &path, ZOV_METADATA_BLOCK **blocks, const QByteArray &sidecarSettings)
{
    const int kind = sidecarFlagIndex(PathParts(path).extension);
    // Settings too short to reach this kind count as off.
    return kind < sidecarSettings.size() && sidecarSettings.at(kind) && prependXmpSidecar(path, blocks);
}
