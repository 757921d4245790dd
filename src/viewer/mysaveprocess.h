// Writes one image on a thread of its own, and carries a file's attributes and dates over to it. Then all that goes
// with the file follows: sidecar, description and marks. A local object of the call that saves, which reads `status`
// when the thread has ended.
#pragma once

#include "image/bitmap.h"
#include "image/metadataedits.h"
#include "items/operations/exporttarget.h"
#include "metadata/writing/metadatatarget.h"
#include "metadata/xmp/xmppackets.h"
#include "platform/writeas.h"
#include "widgets/threadprogress.h"

class MySaveProcess : public MyProgressThreadBase {
public:
    MySaveProcess(const QString &target, const platform::WriteAs &as, const ExportTarget &replaced,
        const Bitmap &bitmap, const ZOV_SAVE_PARAMS &saveParams, bool keepAttributes);

    platform::WriteAs as;
    QString sourcePath;       // whose attributes and dates count; empty: the target's own
    bool isLaterPage = false; // not the source's first page, which has the description
    bool isInPlace = false;   // the target is the shown file
    bool isPart = false;      // of the shown picture, whose marks don't go along
    MetadataEdits edits;      // which the shown file doesn't have yet
    EditedMetadata read;      // the shown file's metadata, without these edits
    ForgetOldPixels forgetOldPixels = nullptr;
    int status = ZOV_OK;
    bool sidecarFollows = true; // else it had to and could not be written

private:
    void run() override;
    static int progressCallback(int current, int total, void *process);

    const QString target;
    const ExportTarget replaced;
    const Bitmap bitmap;
    ZOV_SAVE_PARAMS params;
    const int keptFlags;
    int lastProgress = 0;
};
