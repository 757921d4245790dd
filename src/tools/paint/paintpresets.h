// The tool settings that the user has saved under names, in a file of the user's data folder. GUI thread.
#pragma once

#include "tools/paint/paintitem.h"

struct PaintPreset {
    QString name;
    QString tool; // "Line", "Rectangle" ...
    PaintProperties properties;

    bool operator==(const PaintPreset &other) const
    {
        return name == other.name && tool == other.tool && properties == other.properties;
    }
};

QList<PaintPreset> readPaintPresets();
// A file that could not be read to its end is kept beside the new one. False when the disk has not taken the list.
bool writePaintPresets(const QList<PaintPreset> &presets);
