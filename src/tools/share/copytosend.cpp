#include "tools/share/copytosend.h"

#include "image/loadoptions.h"
#include "image/pictureload.h"
#include "image/zovfrontend.h"
#include "libzov/ops/zovops.h"

CopyResult writeCopyToSend(
    const PictureSource &source, const QSize &box, const char *formatName, bool withMetadata, QTemporaryFile &copy)
{
    ZOV_BITMAP loaded;
    ZovFileInfo info;
    if (loadPicture(source, { LoadColors::OfTheFile, box }, &loaded, &info))
        return CopyResult::NotLoaded;
    Bitmap picture(&loaded);
    if (!withMetadata)
        picture.cleanMetadata(Bitmap::CleanExif | Bitmap::CleanIptc | Bitmap::CleanXmp | Bitmap::CleanComment);
    ZOV_BITMAP *record = picture.zovBitmap();
    if (!box.isEmpty()
        && zovResizeFit(record, nullptr, box.width(), box.height(), ZOV_FIT_KEEP_RATIO, ZOV_RESIZE_LANCZOS) != ZOV_OK)
        return CopyResult::NotSaved;
    const bool becomesPng = !formatName && !zovFormatIsWritable(info.formatIndex());
    const int format
        = formatName || becomesPng ? zovGetFormatIndexByName(formatName ? formatName : "png") : info.formatIndex();
    const SaveSettings &settings = LoadOptions::instance()->saveSettings;
    const bool saved = copy.open()
        && ZOV::saveWithSettings(copy.fileName(), platform::WriteAs::ownFile(), record, format, settings) == ZOV_OK;
    return !saved ? CopyResult::NotSaved : becomesPng ? CopyResult::WrittenAsPng : CopyResult::Written;
}
