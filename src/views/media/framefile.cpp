#include "views/media/framefile.h"

#include "core/knownformats.h"
#include "core/pathparts.h"
#include "image/bitmap.h"
#include "image/zovfrontend.h"
#include "metadata/xmp/xmpmetadata.h"

QString frameFilePath(const QString &videoPath, qint64 positionMs)
{
    const PathParts video(videoPath);
    return video.folder + video.baseName + QString(".%1.lmf").arg(positionMs, 4, 10, QChar('0'));
}

bool writeFrameFile(const Bitmap &frame, const QString &videoPath, qint64 positionMs)
{
    if (frame.isNull())
        return false;
    XmpMetadata xmp(frame.metadata());
    xmp.setValue("qorix.version", "1");
    xmp.setValue("qorix.sourceFile", videoPath);
    xmp.setValue("qorix.frameindex", QString::number(positionMs));
    return xmp.save(&frame.zovBitmap()->metadata)
        && frame.save(frameFilePath(videoPath, positionMs), knownFormatIndex(KnownFormat::Jpeg)) == 0;
}

bool readFrameSource(ZOV_METADATA_BLOCK *blocks, QString *videoPath, qint64 *positionMs)
{
    if (!ZOV::xmpMentions(blocks, "sourceFile"))
        return false;
    const XmpMetadata xmp(blocks);
    // The text comes out of a picture, and a player would also open an address.
    const QString path = xmp.value("qorix.sourceFile");
    if (!path.startsWith('/') || !QFileInfo(path).isFile())
        return false;
    *videoPath = path;
    *positionMs = qMax<qint64>(0, xmp.value("qorix.frameindex").toLongLong());
    return true;
}
