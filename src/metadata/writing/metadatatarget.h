// The metadata that stand in one file: a picture, without its sidecar, or a sidecar. What counts for a photo tells
// photometadata.h. Camera raw files are never rewritten here. Any thread.
#pragma once

#include "core/metadataupdateoptions.h"
#include "core/myfileattribute.h"

#include <QString>

struct ZOV_METADATA_BLOCK;

// A block list that frees itself, and where it was read.
struct EditedMetadata {
    EditedMetadata() = default;
    explicit EditedMetadata(const ZOV_METADATA_BLOCK *copied);
    EditedMetadata(EditedMetadata &&other) noexcept;
    EditedMetadata &operator=(EditedMetadata &&other) noexcept;
    ~EditedMetadata();

    QByteArray blockData(int type) const; // null when there is none

    ZOV_METADATA_BLOCK *blocks = nullptr;
    bool fromSidecar = false;
    int formatIndex = -1; // also for a sidecar and for a file that can't be read
};

// Puts a file's attributes, and its times if asked to, back at the end of a scope.
class KeptFileStamp : public MyFileAttribute {
public:
    KeptFileStamp(const QString &path, bool keepTimes);
    ~KeptFileStamp();
    Q_DISABLE_COPY_MOVE(KeptFileStamp)

private:
    int flags;
};

// What the file itself holds, without any sidecar.
EditedMetadata readEmbeddedMetadata(const QString &path);
EditedMetadata readSidecarMetadata(const QString &sidecarPath);
bool isEmbeddedMetadataFormat(int formatIndex);     // for the import's choice between file and sidecar
bool storesMetadata(int formatIndex);               // also WebP
bool canWriteEmbeddedMetadata(const QString &path); // by its name

// These two answer the library's status, or -1 for a camera raw file. Null data stay as the file has them.
int writeIptcXmpToFile(const QString &path, const QByteArray &iptcBlock, const QByteArray &xmp);
int writeXmpToFile(const QString &path, const QByteArray &xmp);
