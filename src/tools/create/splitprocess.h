// Cuts pictures into tiles, each a file of its own with a free name: "photo_1.jpg", "photo_2.jpg" ...
#pragma once

#include "image/picturesource.h"
#include "image/savesettings.h"
#include "tools/create/creationprocess.h"

#include <QSize>

struct SplitParams {
    bool bySize = false;
    QSize tile;          // in pixels
    QSize count{ 1, 1 }; // columns and rows
    int formatIndex = -1;
    QString folder;

    QSize tileSize(const QSize &picture) const;
    // In columns and rows. Empty without a picture.
    QSize tileCount(const QSize &picture) const;
};

class SplitProcess : public CreationProcess {
    Q_OBJECT

public:
    SplitProcess(const PictureSources &pictures, const SplitParams &params, const SaveSettings &saveSettings);

protected:
    void run() override;

private:
    void split(const PictureSource &source);

    const PictureSources pictures;
    const SplitParams params;
    const SaveSettings saveSettings;
};
