// Makes the thumbnail of one file or folder from the disk, by the way that suits its kind. Any
// thread: it works from its own copy of the settings.
#pragma once

#include "core/jobsettings.h"
#include "core/metadataupdateoptions.h"
#include "image/loadparams.h"
#include "image/zovfileinfo.h"

#include <QColor>
#include <QSize>

#include <atomic>

class ArchiveFeed;

struct FolderIconColors {
    QColor bodyTop;
    QColor bodyBottom;
    QColor outline;
    QColor tab;
    QColor bodyEdge;
    QColor background;
};

// How the user wants small pictures to be made. GUI thread.
ThumbLoadParams makePreviewLoadParams();

// All settings that thumbnails depend on, as they were at construction.
struct ThumbnailSettings {
    ThumbnailSettings();

    ThumbLoadParams params;
    int videoFramePercent;
    bool fourVideoFrames;
    bool fourFolderPictures;
    FolderIconColors folderColors;
    uint thumbnailFilter;
    bool storeThumbnails;
    MetadataUpdateOptions metadataOptions;
    JobSettings allSettings; // for what else reads a file or asks the catalog
};

class ThumbnailMaker {
public:
    // Once `cancelled` is set, loads are cut short and fail.
    ThumbnailMaker(const ThumbnailSettings &settings, const QSize &box, const std::atomic<bool> &cancelled);

    // With an archive, `path` names an entry of it. Not yet turned upright. The information is what ZOV::loadInfo()
    // tells, also when there is no thumbnail.
    bool createThumbnail(const QString &path, ArchiveFeed *archive, ZOV_BITMAP *out, ZovFileInfo &info) const;
    // The beginning of a file that the user's settings call a text. It is drawn anew each time: the catalog would keep
    // it when they say otherwise.
    bool drawText(const QString &path, ZOV_BITMAP *out) const;
    // The folder icon, with "folder.jpg" or the folder's first pictures on it.
    bool makeFolderThumbnail(const QString &path, ZOV_BITMAP *out) const;

private:
    bool loadAny(const QString &path, ZOV_BITMAP *out, ZovFileInfo &info) const;
    bool loadAndRemove(const QString &temporaryFile, ZOV_BITMAP *out, ZovFileInfo &info) const;
    bool loadVideo(const QString &path, ZOV_BITMAP *out, ZovFileInfo &info) const;
    bool loadSample(const QString &path, const QSize &size, ZOV_BITMAP *out) const;
    bool loadFolderPicture(const QString &path, ZOV_BITMAP *canvas) const;
    void placeSamples(const QString &folder, const QStringList &names, ZOV_BITMAP *canvas) const;

    const ThumbnailSettings &settings;
    const QSize box;
    const std::atomic<bool> &cancelled;
    ThumbLoadParams params;
};

// Paints all of an RGB canvas that is at least 32 pixels wide.
void drawFolderIcon(ZOV_BITMAP *canvas, const FolderIconColors &colors);
// By the orientation in the bitmap's own metadata, else in the information's; true when it turned.
bool turnThumbnailUpright(ZOV_BITMAP *bitmap, ZovFileInfo &info, const QSize &box, int *transform = nullptr);
