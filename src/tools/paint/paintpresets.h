// The tool settings that the user has saved under names, in a file of the user's data folder. GUI thread.
#pragma once

#include "tools/paint/paintitem.h"

struct PaintPreset {
    QString name;
    QString tool; // "Line", "Rectangle" ...
    PaintProperties properties;
};

// A missing file leaves the list as it is.
bool readPaintPresets(QList<PaintPreset> &presets);
// A file that could not be read to its end is kept beside the new one. False when the disk has not taken the list.
bool writePaintPresets(const QList<PaintPreset> &presets);
