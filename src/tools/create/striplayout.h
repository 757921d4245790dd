// Where joined pictures go: side by side, below each other, in rows, or as a collage of rows of one width.
#pragma once

#include <QSize>
#include <QVector>

struct StripItem {
    int width = 0; // as shown; 0 for a file that can't be read
    int height = 0;
    int drawWidth = 0; // the box that the picture is scaled into
    int drawHeight = 0;
    int x = 0;
    int y = 0;
};

struct StripLayout {
    enum Mode { Horizontal, Vertical, Mosaic, Collage };
    enum Alignment { LeftOrTop, Center, RightOrBottom };

    int mode = Horizontal;
    int alignment = LeftOrTop;
    int spacing = 0;
    int perRow = 1;
    bool fit = false;    // strips: enlarge the smaller pictures
    bool resize = false; // strips: all get the given width or height
    int width = 0;       // 0: as the pictures need it
    int height = 0;

    // Places the items. Answers the size of the result, which is empty when there is none, or none that
    // a picture can have.
    QSize arrange(QVector<StripItem> &items) const;

private:
    QSize arrangeStrip(QVector<StripItem> &items, int height) const;
    QSize arrangeMosaic(QVector<StripItem> &items) const;
};

// `width` is that of the result.
void layoutCollage(QVector<StripItem> &items, int *width, int *height, int perRow, int spacing);
