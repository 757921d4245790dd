// Where an edit of a file's metadata starts from and where it goes: into the file, into an XMP
// sidecar beside it, or both. Camera raw files are never rewritten here. Any thread.
#pragma once

#include "core/metadataupdateoptions.h"
#include "core/myfileattribute.h"

#include <QStringList>

struct ZOV_METADATA_BLOCK;

// A block list that frees itself, and where it was read.
struct EditedMetadata {
    EditedMetadata() = default;
    EditedMetadata(EditedMetadata &&other) noexcept;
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
// Of the sidecar that counts for this file. It hides what the file says, also where no sidecars are to be written.
EditedMetadata readSidecarOf(const QString &path, const MetadataUpdateOptions &options);
// The sidecar's packet when sidecars are in use and it has one, else the file's own.
EditedMetadata readMetadataForWrite(const QString &path, const MetadataUpdateOptions &options);
bool writeMetadataBlocksToFile(
    const QString &path, const EditedMetadata &metadata, const MetadataUpdateOptions &options);
bool isEmbeddedMetadataFormat(int formatIndex);     // for the import's choice between file and sidecar
bool storesMetadata(int formatIndex);               // also WebP
bool canWriteEmbeddedMetadata(const QString &path); // by its name

// These two answer the library's status, or -1 for a camera raw file. Null data stay as the file has them.
int writeIptcXmpToFile(const QString &path, const QByteArray &iptcBlock, const QByteArray &xmp);
int writeXmpToFile(const QString &path, const QByteArray &xmp);

// Empty when this file is to have none: only pictures and films get them. A sidecar that exists keeps its spelling.
// "a.jpg" and "a.png" are two pictures, so each gets its own, "a.png.xmp", and "a.xmp" stays as it is.
QString xmpSidecarPath(const QString &path, const MetadataUpdateOptions &options);
// The one that there is, or empty: the file's own before the one that it shares with others.
QString xmpSidecarToRead(const QString &path, const MetadataUpdateOptions &options);
// The other pictures that read the same one, as the JPEG beside a raw file.
QStringList picturesOfSameSidecar(const QString &path, const MetadataUpdateOptions &options);
// Refuses to replace a sidecar that it can't read: raw developers keep their edits there.
bool writeXmpSidecar(const QString &sidecarPath, const QByteArray &xmp);
