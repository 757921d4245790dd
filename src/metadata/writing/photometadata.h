// What a photo says, its texts, marks and faces, and how one of them is changed. Everybody reads and writes them here:
// they may stand in the file, in its sidecar or in both, and in a camera raw file only ExifTool may change them. Any
// thread.
#pragma once

#include "metadata/writing/metadatatarget.h"
#include "metadata/writing/sidecars.h"

#include <functional>
#include <memory>

// What counts: the file's blocks with the sidecar's packet laid over them, property by property. One XMP packet, and
// IPTC data that agree with it.
EditedMetadata readMetadata(const QString &path);
// The same for blocks that a load has just delivered. False, with the list unchanged, without a sidecar that can be
// understood.
bool joinSidecar(const QString &path, const Sidecar &sidecar, ZOV_METADATA_BLOCK **blocks);

// Gets what counts and changes its XMP and IPTC data. False when it can't.
using MetadataChange = std::function<bool(ZOV_METADATA_BLOCK **blocks)>;

enum MetadataWriteFlag {
    WriteWherePossible = 1,  // a file that can take no metadata, and has no sidecar, is no failure
    WriteAnyFormat = 2,      // ExifTool writes what the library can't; else it only gets camera raw files
    WriteSidecarOnly = 4,    // the file itself has been changed already
    WriteAlsoFile = 8,       // where the options want a sidecar; camera raw files are left alone then
    WriteAllowedBlocks = 16, // a file without IPTC or XMP data gets those that the options' exportFlags name
    WriteRepeated = 32,      // what repeats EXIF data: the file gets no more than it has, either
    WriteNoBackup = 64,      // the original has been replaced already
};

// Lays the change over what the file holds and over what its sidecar repeats, or over the sidecar alone where the
// options want one. Nothing else moves; a new sidecar begins with all that counts. What reads so already stays as it
// is. False also when IPTC data found no place and XMP doesn't tell them.
bool changeMetadata(
    const QString &path, const MetadataChange &change, const MetadataUpdateOptions &options, int flags = 0);

// For a picture that is saved in its own file: each text stays where it stood, in the file or in its sidecar, and what
// has been changed is changed in both.
class PictureTexts {
public:
    // Before the save. `read`: all that counted when the picture was read, `shown`: all that counts for the new one.
    // What others have written since is no change of ours.
    PictureTexts(const QString &path, const ZOV_METADATA_BLOCK *read, const ZOV_METADATA_BLOCK *shown);
    ~PictureTexts();

    EditedMetadata ofFile() const; // what it is to hold, without its sidecar's texts
    // After the save, when the file may have another name. False when the sidecar had to change and could not be
    // written.
    bool letSidecarFollow(const QString &path);

private:
    std::unique_ptr<class PhotoChange> change;
};
