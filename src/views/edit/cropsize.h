// The presets of the crop tool, and the file "CropSize.xml" that holds the user's own list.
#pragma once

#include <QList>
#include <QSize>
#include <QString>

class QIODevice;

struct CropSize {
    enum Unit { Inch, Metric, Pixel, Ratio }; // metric sizes are kept in millimetres

    QString displayText() const;
    // A ratio gives its two numbers. Of the size of a print, an image whose resolution says nothing gets the largest
    // frame of that shape, turned like the image.
    QSize sizeInPixels(const QSize &image, int xDpi, int yDpi) const;

    bool visible = true;
    float width = 0;
    float height = 0;
    float ratio = 0;
    int unit = Ratio;
    QString label = {}; // shown instead of the numbers when not empty
};

// False when the document holds no preset.
bool readCropSizeXml(QIODevice *device, QList<CropSize> &presets);
// After a failure the file is as it was.
bool saveCropSizes(const QString &path, const QList<CropSize> &presets);

QString cropSizePath();
QList<CropSize> defaultCropSizes();
// The user's list, else the defaults.
QList<CropSize> loadCropSizes();
