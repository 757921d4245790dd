// The image value that the whole program passes around. Copies share one library record, so
// copying, queueing and caching cost a pointer. Any thread may hold and read a copy; whoever
// changes pixels detaches first.
#pragma once

#include "libzov/core/zov.h"

#include <QImage>
#include <QMetaType>
#include <QRect>
#include <memory>

class LoadParams;
class QPixmap;
class ZovFileInfo;

struct BitmapPalette {
    uchar red[256] = {};
    uchar green[256] = {};
    uchar blue[256] = {};
    uchar alpha[256] = {};
    uchar trailer[4] = {}; // the first byte tells whether the alpha plane counts
    int colorCount = 0;
    int transparentIndex = -1;
};

inline ZOV_RECT zovRect(const QRect &rect)
{
    return { rect.x(), rect.y(), rect.width(), rect.height() };
}

class Bitmap {
public:
    // Bits of cleanMetadata().
    enum CleanFlag {
        CleanExif = 0x1,
        CleanIptc = 0x2,
        CleanIcc = 0x4,
        CleanComment = 0x10,
        CleanXmp = 0x40,
        CleanGps = 0x100,
    };

    Bitmap() = default;
    Bitmap(const Bitmap &other) = default;
    // Shares the image and takes format index and image count from the information.
    Bitmap(const Bitmap &other, const ZovFileInfo *info);
    // Zeroed pixels in unpadded rows; null when memory runs out.
    Bitmap(int width, int height, int type);
    Bitmap(int width, int height, int type, int dpi, const QColor &fill);
    // Takes over the buffers of a record that the library filled and leaves it empty.
    explicit Bitmap(ZOV_BITMAP *adopted, const ZovFileInfo *info = nullptr);
    virtual ~Bitmap() = default;

    Bitmap &operator=(const Bitmap &other) = default;
    bool operator==(const Bitmap &other) const { return record == other.record; }
    bool operator!=(const Bitmap &other) const { return record != other.record; }
    // Whether both have one size and resolution, and the same colours in every pixel, however they are stored.
    bool looksLike(const Bitmap &other) const;

    static Bitmap fromImage(const QImage &image);

    void clear();
    // A shared image becomes a private copy.
    void detach();

    bool isNull() const { return !record; }
    // Writing through zovBitmap(), bits() and scanLine() does not detach.
    ZOV_BITMAP *zovBitmap() const { return record.get(); }
    uchar *bits() const { return fields().data; }
    uchar *scanLine(int y) const { return bits() + qint64(y) * bytesPerLine(); }

    // A null bitmap answers 0 to all of these.
    int width() const { return fields().width; }
    int height() const { return fields().height; }
    QSize size() const { return QSize(width(), height()); }
    QRect rect() const { return QRect(0, 0, width(), height()); }
    int bytesPerLine() const { return fields().bytesPerLine; }
    int bytesPerPixel() const { return fields().bytesPerPixel; }
    int bitsPerComponent() const { return fields().bitsPerComponent; }
    int componentCount() const { return fields().components; }
    int type() const { return fields().type; }
    int depth() const { return componentCount() * bitsPerComponent(); }
    bool hasAlpha() const { return componentCount() == 4; }
    int xDpi() const { return fields().xDpi; }
    int yDpi() const { return fields().yDpi; }
    int colorCount() const { return fields().colorsUsed; }
    ZOV_COLORMAP *paletteData() const { return fields().colorMap; }
    const char *comment() const { return fields().comment; }
    ZOV_METADATA_BLOCK *metadata() const { return fields().metadata; }

    int transparentIndex() const { return paletteData() ? fields().transparentIndex : -1; }
    BitmapPalette palette() const;
    quint32 crc() const;

    // About the file that the image was loaded from.
    int formatIndex() const { return fileFormat; }
    int imageCount() const { return fileImageCount; }
    int loadTransform() const { return transform; } // a ZovFileInfo::Transform

    void setPalette(const BitmapPalette &palette);
    // These two change the shared record: every holder sees it.
    void setDpi(int x, int y, bool updateMetadata);
    void cleanMetadata(int flags);
    int convertToRgba();
    Bitmap &shrink(int width, int height, int method);

    Bitmap copy(const QRect &area) const;
    Bitmap copy(int x, int y, int width, int height) const;
    // To exactly this size, but only when the image is larger in a direction.
    Bitmap shrunk(int width, int height, int method) const;
    // Into the box, keeping the aspect ratio.
    Bitmap shrunkSmooth(int width, int height, int method) const;
    Bitmap toRgb() const;
    Bitmap toSrgb() const;
    QImage toImage(const QRect &area = QRect(), bool colorManaged = false) const;
    QPixmap toPixmap() const;
    static Bitmap createThumbnail(const Bitmap &source, int maxWidth, int maxHeight, bool correctAspect);

    // All answer the library's status. A load turns the image upright; when it fails, the bitmap
    // is null and `info` untouched.
    int load(const QString &path, const LoadParams &params, ZovFileInfo *info, int imageIndex = 0);
    int load(const QString &path, ZovFileInfo *info = nullptr);
    int load(const QString &path, ZovFileInfo *info, int imageIndex);
    int save(const QString &path, int formatIndex) const;

private:
    const ZOV_BITMAP &fields() const
    {
        static const ZOV_BITMAP empty = {};
        return record ? *record : empty;
    }
    void takeFileNumbers(const ZovFileInfo *info);

    std::shared_ptr<ZOV_BITMAP> record;
    int fileFormat = -1;
    int fileImageCount = 0;
    int transform = 0;
};

Q_DECLARE_METATYPE(Bitmap)
