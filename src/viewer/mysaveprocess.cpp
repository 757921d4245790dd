#include "viewer/mysaveprocess.h"

#include "core/appsettings.h"
#include "core/myfileattribute.h"
#include "core/mythumbsettings.h"
#include "image/sidecarplaces.h"
#include "image/zovfrontend.h"
#include "metadata/iptc/iptcblocks.h"
#include "metadata/writing/photometadata.h"

MySaveProcess::MySaveProcess(const QString &target, const platform::WriteAs &as, const ExportTarget &replaced,
    const Bitmap &bitmap, const ZOV_SAVE_PARAMS &saveParams, bool keepAttributes)
    : as(as)
    , target(target)
    , replaced(replaced)
    , bitmap(bitmap)
    , params(saveParams)
    , keptFlags((keepAttributes ? MyFileAttribute::Attributes : 0)
          | (AppSettings::instance()->savingKeepDate ? MyFileAttribute::Times | MyFileAttribute::CreationTime : 0))
{
}

void MySaveProcess::run()
{
    emit progressStarted(100);
    const MyFileAttribute stamp(sourcePath.isEmpty() ? target : sourcePath);
    params.progress = progressCallback;
    params.progressData = this;
    ZOV_BITMAP picture = *bitmap.zovBitmap(); // borrows its pixels
    EditedMetadata metadata;
    metadata.blocks = zovCopyMetadataBlocks(picture.metadata);
    if (ZovFileInfo first; isLaterPage && ZOV::loadInfo(sourcePath, first, true))
        takeDescription(&metadata.blocks, first.info.metadata, MyThumbSettings::instance()->metadataOptions.utf8Save);
    if (forgetOldPixels)
        forgetOldPixels(&metadata.blocks);
    std::unique_ptr<PictureTexts> texts;
    if (isInPlace && !edits.cleaned()) { // which its sidecar isn't
        texts = textsOfShown(target, read.blocks, metadata.blocks);
        metadata = texts->ofFile();
        if (forgetOldPixels)
            forgetOldPixels(&metadata.blocks);
    }
    picture.metadata = metadata.blocks;
    status = ZOV::save(target, as, &picture, &params);
    if (status != ZOV_OK)
        return;
    if (stamp.isValid())
        stamp.applyTo(target, keptFlags);
    if (isInPlace) {
        sidecarFollows = texts ? texts->letSidecarFollow(target)
                               : letSidecarFollow(target, bitmap.metadata(), edits, forgetOldPixels);
        return;
    }
    replaced.forgetReplaced();
    if (!isPart)
        replaced.takeMarksOfSource();
    sidecarFollows = letSidecarFollowCopy(target, replaced.exists ? forgetOldPixels : nullptr);
}

int MySaveProcess::progressCallback(int current, int total, void *process)
{
    auto *self = static_cast<MySaveProcess *>(process);
    const int percent = total > 0 ? int(qint64(current) * 100 / total) : 0;
    if (std::exchange(self->lastProgress, percent) != percent)
        emit self->progressChanged(percent);
    return 0;
}
