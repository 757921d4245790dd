// The program's door to the image library: loading, probing, thumbnails, conversion and saving,
// with all that the library leaves out (SVG, documents, sidecars, orientation). Any thread may
// call these. They show nothing, answer the library's status or a bool, and leave no buffers in
// an out record when they fail. A path is a whole one: a bare name, such as an archive's entry has, would lead to what
// lies where the program was started, so it is refused.
#pragma once

#include "image/loadparams.h"
#include "image/zovfileinfo.h"
#include "libzov/core/savefile.h"

#include <QImage>

#include <functional>
#include <optional>

class SaveSettings;

namespace ZOV {

// Loading and probing

int load(const QString &path, ZOV_BITMAP *out, const LoadParams &params, ZovFileInfo *info);
int loadDefault(const QString &path, ZOV_BITMAP *out, ZovFileInfo *info);
// The one description of a file, which loads and thumbnails give, too. True when it is a picture or a film.
bool loadInfo(const QString &path, ZovFileInfo &info, bool fill);
// What the file itself says, without its sidecar. Answers a status.
int readInfo(const QString &path, ZovFileInfo &info);
// From the file's header alone; invalid when it is not recognised.
QSize probeImageSize(const QString &path);
// The image that the library picks of a file with several; -1 on error.
int probeImageIndex(const QString &path);
bool loadSvg(const QString &path, ZOV_BITMAP *out, ZovFileInfo *info, int checkerboard);
// False only for PostScript and PDF while Ghostscript is missing.
bool isLoadable(const QString &path);
bool isGhostscriptAvailable();

// Thumbnails; width and height are the box to fit

// Upright and ready to paint; null on failure.
QImage thumbnailImage(const QString &path, int width, int height, const ThumbLoadParams &params, ZovFileInfo *info);
// Images, SVG, comics and the previews inside documents; not yet turned upright. The information tells of the file as
// loadInfo() does, and has its metadata; the bitmap has none.
bool loadThumbnailAny(
    const QString &path, ZOV_BITMAP *out, int width, int height, const ThumbLoadParams &params, ZovFileInfo &info);
// Only what the library reads.
bool LoadThumbnail(
    const QString &path, ZOV_BITMAP *out, int width, int height, const ThumbLoadParams &params, ZovFileInfo &info);
// The gamma and sharpening that the parameters ask for.
void enhanceThumbnail(ZOV_BITMAP *bitmap, const ThumbLoadParams &params);
bool loadVideoThumbnail(const QString &path, ZOV_BITMAP *out, qint64 *duration, int width, int height, int percent,
    bool fourFrames, const ThumbLoadParams &params);
bool renderMetafile(const QByteArray &data, QImage &image, int width, int height);

// Conversion

// Bits stay bits if they are black and white, and bytes stay bytes. A premultiplied image comes without its alpha.
bool fromImage(const QImage &image, ZOV_BITMAP *out);
// An empty area, or one outside the bitmap, means all of it.
QImage toImage(const ZOV_BITMAP *bitmap, const QRect &area = QRect(), bool colorManaged = false);

// Saving; the bitmap and its metadata stay untouched

// ZOV_NAME_TAKEN when something has the name that may not go.
int save(const QString &path, const platform::WriteAs &as, const ZOV_BITMAP *bitmap, const ZOV_SAVE_PARAMS *params);
int saveWithSettings(const QString &path, const platform::WriteAs &as, const ZOV_BITMAP *bitmap, int formatIndex,
    const SaveSettings &settings);
// The library's handle, or null.
void *beginMultiPage(const QString &path, const platform::WriteAs &as, int pages, const ZOV_SAVE_PARAMS *params);
// To be followed by zovMultiPageEnd(), or after a failure by zovMultiPageCancel().
int addPage(void *handle, const ZOV_BITMAP *bitmap, const ZOV_SAVE_PARAMS *params);
// For a new file with a name of our making: somebody may take that while the file is written, and then the next is
// asked for. `write` answers a status; an empty name gives up.
int saveUnderFreeName(const std::function<QString()> &freeName, const std::function<int(const QString &path)> &write);
bool hasWriteOptions(int formatIndex);

// Profiles and orientation

QString adobeRgbProfilePath();
QString defaultCmykProfilePath();
void applyInteropProfile(ZOV_BITMAP *bitmap, const LoadParams &params);

// True when the image was turned or mirrored. A bitmap without metadata goes by those of the information.
bool applyExifOrientation(ZOV_BITMAP *bitmap, ZovFileInfo *info, bool resetTag = false, int *transform = nullptr);
// As the value 1 to 8 of an orientation tag asks for; the tag stays. False when nothing was done.
bool turnUpright(ZOV_BITMAP *bitmap, int orientation);
// A quick look at the XMP packet's text, which spares parsing most packets.
bool xmpMentions(const ZOV_METADATA_BLOCK *blocks, const char *word);
// From EXIF, else from XMP; 0 when neither has one.
int orientationTag(ZOV_METADATA_BLOCK *blocks);
void setOrientationTag(ZOV_METADATA_BLOCK *blocks, int orientation);
// Named regions follow the pixels; see XmpMetadata::moveRegions(). Clipping paths go. The second is for pixels that
// were changed as the EXIF value says.
void moveRegions(ZOV_METADATA_BLOCK **blocks, const QSize &before, const QSize &after,
    const std::function<std::optional<QRectF>(const QRectF &)> &move);
void turnRegions(ZOV_METADATA_BLOCK **blocks, const QSize &after, int orientation);
inline void setOrientation(ZOV_METADATA_BLOCK *blocks, int orientation)
{
    setOrientationTag(blocks, orientation);
}

} // namespace ZOV
