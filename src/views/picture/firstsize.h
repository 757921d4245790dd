// A line, a letter or a frame that is put on a picture is first seen with the whole picture in a window. So the sizes
// that a tool starts with grow with large pictures.
#pragma once

#include <QSize>

inline int firstSize(int usual, const QSize &picture)
{
    const int usualPicture = 1200; // pixels on its longer side, of which a window shows about each
    return qMax(usual, usual * qMax(picture.width(), picture.height()) / usualPicture);
}
