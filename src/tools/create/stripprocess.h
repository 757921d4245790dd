// Joins pictures into one.
#pragma once

#include "image/picturesource.h"
#include "tools/create/creationprocess.h"
#include "tools/create/striplayout.h"

#include <QColor>

class StripProcess : public CreationProcess {
    Q_OBJECT

public:
    StripProcess(const PictureSources &pictures, const StripLayout &layout, const QColor &background);

    bool startJob(QWidget *parent);

    // Null when nothing could be joined, or the user has stopped it.
    Bitmap result;
    bool impossibleSize = false;

protected:
    void run() override;

private:
    bool readSizes();

    PictureSources pictures;
    const StripLayout layout;
    const QColor background;
    QVector<StripItem> items;
    int document = -1; // the first of the items that is to be read on paper
    int documentDpi = 0;
};
