// Colour look-up tables: pictures of 512 x 512 pixels that give a new colour for each of 64 x 64 x 64.
#pragma once

#include "views/edit/bitmapprocesses.h"

#include <vector>

class ColorTable {
public:
    // Tables whose path contains "lookup_" hold 8 x 8 tiles, one for each level of blue; the others hold the
    // colours row by row. False when the file is no such table.
    bool load(const QString &path);
    bool isNull() const { return colors.empty(); }

    // Answers an RGB picture that has `intensity` percent of the table's colours. Answers the library's status.
    int apply(ZOV_BITMAP *source, ZOV_BITMAP *target, int intensity) const;

private:
    std::vector<uchar> colors; // red, green, blue; the red level counts fastest, then green
};

// The viewer's way to use one.
class BitmapProcessClut : public LibraryProcess {
public:
    int intensity = 100;
    ColorTable table; // a null one leaves the colours alone

private:
    int run(ZOV_BITMAP *source, ZOV_BITMAP *target, const ZOV_RECT *area) override;
};

// The tables that come with the program.
QString colorTableFolder();
// The tables of a folder, by name.
QStringList colorTablesIn(const QString &folder);
QString colorTableName(const QString &path);
QString colorTablePreview(const QString &path);
