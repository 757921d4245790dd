// Writes one image on a thread of its own, and carries a file's attributes and dates over to it.
// A local object of the call that saves, which reads `status` when the thread has ended.
#pragma once

#include "image/bitmap.h"
#include "image/savesettings.h"
#include "widgets/threadprogress.h"

class MySaveProcess : public MyProgressThreadBase {
public:
    // `quality` is that of the JPEG which the image came from, or 0.
    MySaveProcess(const QString &target, const Bitmap &bitmap, int format, int quality, bool keepAttributes);

    QString sourcePath; // whose attributes and dates count; empty: the target's own
    int status = ZOV_OK;

private:
    void run() override;
    static int progressCallback(int current, int total, void *process);

    const QString target;
    const Bitmap bitmap;
    const int format;
    const int quality;
    const SaveSettings settings;
    const int keptFlags;
    int lastProgress = 0;
};
