// Which XMP sidecar counts for a picture: one for each. Any thread.
#pragma once

#include "core/mythumbsettings.h"

namespace platform {
class XmpPacket;
}

struct Sidecar {
    bool exists() const { return !path.isEmpty(); }

    QString path;
    QByteArray packet;   // empty when the file can't be read
    QByteArray second;   // another sidecar's packet, which counts like what the picture itself says
    bool isKnown = true; // false when there seems to be none, but neither is the picture: its disk may have gone
};

// The one that speaks for this picture. None for a kind of file whose sidecars are switched off.
Sidecar sidecarOf(
    const QString &picture, const MetadataUpdateOptions &options = MyThumbSettings::instance()->metadataOptions);

// Whether it speaks for another picture, too.
bool isSharedSidecar(const QString &picture, const Sidecar &sidecar, const MetadataUpdateOptions &options);

// Where its next change goes. Empty when this file is to have none: only pictures and films get them. A sidecar that
// exists keeps its spelling. "a.xmp" belongs to the raw file of that name or to a picture that is alone; the JPEG
// beside the raw file has "a.jpg.xmp".
QString xmpSidecarPath(const QString &picture, const MetadataUpdateOptions &options);

// What names the picture that a sidecar belongs to says nothing about any other, nor about the picture itself. True
// when there was such a name.
bool forgetSidecarOwner(platform::XmpPacket &packet);
QByteArray packetWithoutOwner(const QByteArray &packet); // empty when it is damaged

// Others that have read the same sidecar so far get their own first, with what they have read.
bool writeSidecarOf(const QString &picture, QByteArray packet, const MetadataUpdateOptions &options);
// Refuses to replace a sidecar that it can't read: raw developers keep their edits there.
bool writeXmpSidecar(const QString &sidecarPath, const QByteArray &packet);
