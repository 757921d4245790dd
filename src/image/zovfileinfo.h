// Owns the library's information about one file, which travels beside a Bitmap through signals,
// caches and item records. A plain value for any thread: copies are deep, moves are cheap.
#pragma once

#include "libzov/core/zov.h"

#include <QMetaType>

class Bitmap;

class ZovFileInfo {
public:
    enum Validity { Invalid = 0, Image = 1, Media = 2 };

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

    bool isValid() const { return valid != Invalid; }
    int formatIndex() const { return valid == Image ? info.formatIndex : -1; }

    int valid = Invalid;
    bool reduced = false;   // the Bitmap beside it is a reduced preview of the file
    qint64 duration = 0;    // of a media file, in milliseconds
    ZOV_FILEINFO info = {}; // its comment, texts and blocks are always owned, whatever `valid` says
    int loadTransform = NoTransform;
};

Q_DECLARE_METATYPE(ZovFileInfo)
