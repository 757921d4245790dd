// Writes one image on a thread of its own, and carries a file's attributes and dates over to it.
// A local object of the call that saves, which reads `status` when the thread has ended.
#pragma once

#include "image/bitmap.h"
#include "metadata/xmp/xmppackets.h"
#include "platform/writeas.h"
#include "widgets/threadprogress.h"

class MySaveProcess : public MyProgressThreadBase {
public:
    MySaveProcess(const QString &target, const platform::WriteAs &as, const Bitmap &bitmap,
        const ZOV_SAVE_PARAMS &saveParams, bool keepAttributes);

    QString sourcePath;       // whose attributes and dates count; empty: the target's own
    bool isLaterPage = false; // of that file, whose first one has the description
    ForgetOldPixels forgetOldPixels = nullptr;
    int status = ZOV_OK;

private:
    void run() override;
    static int progressCallback(int current, int total, void *process);

    const QString target;
    const platform::WriteAs as;
    const Bitmap bitmap;
    ZOV_SAVE_PARAMS params;
    const int keptFlags;
    int lastProgress = 0;
};
