#include "views/media/framefile.h"

#include "core/filenames.h"
#include "core/knownformats.h"
#include "core/pathparts.h"
#include "image/bitmap.h"
#include "image/zovfrontend.h"
#include "metadata/writing/metadatatarget.h"
#include "metadata/xmp/xmpmetadata.h"

QString frameFilePath(const QString &videoPath, qint64 positionMs)
{
    const PathParts video(videoPath);
    return video.folder + video.baseName + QString(".%1.lmf").arg(positionMs, 4, 10, QChar('0'));
}

// Taken before, and perhaps rated since
static bool holdsFrame(const QString &path, const QString &videoPath, qint64 positionMs)
{
    QString source;
    qint64 position = 0;
    return readFrameSource(readEmbeddedMetadata(path).blocks, &source, &position) && source == videoPath
        && position == positionMs;
}

bool writeFrameFile(const Bitmap &frame, const QString &videoPath, qint64 positionMs)
{
    if (frame.isNull())
        return false;
    const QString path = frameFilePath(videoPath, positionMs);
    if (holdsFrame(path, videoPath, positionMs))
        return true;
    XmpMetadata xmp(frame.metadata());
    xmp.setValue("qorix.version", "1");
    xmp.setValue("qorix.sourceFile", videoPath);
    xmp.setValue("qorix.frameindex", QString::number(positionMs));
    if (!xmp.save(&frame.zovBitmap()->metadata))
        return false;
    // Another film may differ in its extension alone.
    const PathParts parts(path);
    return ZOV::saveUnderFreeName([&] { return numberedFileName(parts.folder, parts.baseName, parts.extension); },
               [&](const QString &name) { return frame.save(name, knownFormatIndex(KnownFormat::Jpeg)); })
        == ZOV_OK;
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
