/*
 * Loads a picture with the user's settings, shrinks it into the box and saves it to the temporary
 * file, reporting whether loading or a later step failed.
 */
#include "tools/share/fittedcopy.h"

#include "image/bitmap.h"
#include "image/loadoptions.h"
#include "image/zovfrontend.h"

CopyResult writeFittedCopy(const QString &path, const QSize &box, const char *formatName, QTemporaryFile &copy)
{
    ZovScopedBitmap bitmap;
    ZovFileInfo info;
    const LoadOptions &options = *LoadOptions::instance();
    if (ZOV::loadWithSettings(path, &bitmap, options, &info) != ZOV_OK)
        return CopyResult::NotLoaded;
    if (!box.isEmpty()
        && zovResizeFit(&bitmap, nullptr, box.width(), box.height(), ZOV_FIT_KEEP_RATIO, ZOV_RESIZE_TRIANGLE) != ZOV_OK)
        return CopyResult::NotSaved;
    // A given name wins. Otherwise a picture in a format that can be read but not written becomes
    // a PNG.
    int format = info.formatIndex();
    if (formatName || !zovFormatIsWritable(format))
        format = zovGetFormatIndexByName(formatName ? formatName : "png");
    // The temporary file has no name until it is opened.
    const bool saved = copy.open()
        && ZOV::saveWithSettings(copy.fileName(), platform::WriteAs::ownFile(), &bitmap, format, options.saveSettings)
            == ZOV_OK;
    return saved ? CopyResult::Written : CopyResult::NotSaved;
}
