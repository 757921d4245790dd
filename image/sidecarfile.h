// What loading a picture and writing its metadata both know of XMP sidecars. Any thread.
#pragma once

#include <QString>

// The place of such a file's switch in MetadataUpdateOptions::sidecarFlags.
int sidecarFlagIndex(const QString &extension);

// The packet without a byte order mark. Empty when the file is missing, unreadable or absurdly large.
QByteArray readXmpSidecar(const QString &sidecarPath);
