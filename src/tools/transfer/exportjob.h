// Writes a picture as the export dialog is set. Any thread.
#pragma once

#include "image/picturesource.h"
#include "image/savesettings.h"
#include "metadata/xmp/xmppackets.h"

#include <QTemporaryDir>

#include <atomic>

enum ExportColorMode {
    BlackAndWhite,
    Colors8,
    Colors16,
    Colors32,
    Colors64,
    Colors128,
    Colors256,
    Greyscale,
    TrueColor,
};

struct ExportRecipe {
    int format = -1;
    int colorMode = TrueColor;
    int dithering = 0; // the position in the dialog's list
    SaveSettings options;
    BitmapPalette palette; // edited; for a picture that comes out with as many colours
};

// One encode and what became of it. Shared by the dialog and a worker, which may outlive it.
struct ExportJob {
    // Writes the file and reads it back.
    void run();

    Bitmap source;
    ForgetOldPixels forgetOldPixels = nullptr; // for an edited picture
    ExportRecipe recipe;
    QTemporaryDir folder;
    QString path;
    std::atomic<bool> stop{ false };
    std::atomic<int> percent{ 0 };

    int status = ZOV_ABORTED;
    Bitmap result;
    BitmapPalette palette; // that was written
};

ZOV_SAVE_PARAMS exportParams(const ExportRecipe &recipe);
