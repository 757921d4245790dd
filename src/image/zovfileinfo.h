// Owns the library's information about one file, which travels beside a Bitmap through signals,
// caches and item records. A plain value for any thread: copies are deep, moves are cheap.
#pragma once

#include "libzov/core/zov.h"

#include <QMetaType>

class Bitmap;

class ZovFileInfo {
public:
    // What a reading has found. The catalog stores these numbers.
    enum Content {
        Unread = 0, // or the disk refused the file or broke off, or somebody stopped it: nothing follows from that
        Image = 1,
        Media = 2,
        NoPicture = 3, // or none that we can read
    };

    // How the front end turned an image while loading. A mere mirror counts as NoTransform.
    enum Transform {
        NoTransform = 0,
        Rotated90 = 1,
        Rotated270 = 16,
        Rotated180 = 17,
        FlippedRotated90 = 128,
        FlippedRotated270 = 145,
    };

    ZovFileInfo();
    ZovFileInfo(const ZovFileInfo &other);
    ZovFileInfo(ZovFileInfo &&other) noexcept;
    ZovFileInfo &operator=(const ZovFileInfo &other);
    ZovFileInfo &operator=(ZovFileInfo &&other) noexcept;
    ~ZovFileInfo();

    void clear();
    // Takes over a record that the library filled and leaves it empty.
    void assign(ZOV_FILEINFO &record);
    // Takes over the list and frees the one held before.
    void setMetadata(ZOV_METADATA_BLOCK *blocks);
    // Size, resolution and depth; nothing else.
    void setFromBitmap(const Bitmap &bitmap);
    // For pictures that the library did not read: valid, one image of three 8-bit components.
    void setPlainImage(int width, int height, int formatIndex, uint32_t holds = 0);
    void setMedia(qint64 milliseconds);

    // To its end. Only then the catalog may keep what stands here.
    bool wasRead() const;
    bool isValid() const { return content == Image || content == Media; }
    int formatIndex() const { return content == Image ? info.formatIndex : -1; }

    int content = Unread;
    bool reduced = false;   // the Bitmap beside it is a reduced preview of the file
    qint64 duration = 0;    // of a media file, in milliseconds
    ZOV_FILEINFO info = {}; // its comment, texts and blocks are always owned, whatever `content` says
    int loadTransform = NoTransform;
};

Q_DECLARE_METATYPE(ZovFileInfo)
