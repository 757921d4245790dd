// One preset of the crop tool.
#pragma once

#include <QString>

struct CropSize {
    enum Unit { Inch, Metric, Pixel, Ratio }; // metric sizes are kept in millimetres

    bool visible = true;
    float width = 0;
    float height = 0;
    float ratio = 0;
    int unit = Ratio;
    QString label; // shown instead of the numbers when not empty
};
