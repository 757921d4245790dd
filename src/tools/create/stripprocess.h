// Joins pictures into one.
#pragma once

#include "image/bitmap.h"
#include "tools/create/creationprocess.h"
#include "tools/create/striplayout.h"

#include <QColor>

class StripProcess : public CreationProcess {
    Q_OBJECT

public:
    StripProcess(const QStringList &files, const StripLayout &layout, const QColor &background);

    bool startJob(QWidget *parent);

    // Null when nothing could be joined, or the user has stopped it.
    Bitmap result;
    bool impossibleSize = false;

protected:
    void run() override;

private:
    bool readSizes();

    QStringList files;
    const StripLayout layout;
    const QColor background;
    QVector<StripItem> items;
};
