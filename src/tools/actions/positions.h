// Places in a picture that several actions offer, by the numbers that scripts store.
#pragma once

#include <QPoint>
#include <QSize>
#include <QStringList>

struct ZOV_BITMAP;

// The nine anchors from top left to bottom right, for the user's eyes.
QStringList positionNames();
// The same as words of the command-line converter. Unknown numbers are the top left.
const char *positionArgument(int position);

// Where something of the size `own` begins at that anchor of a picture.
QPoint anchoredAt(int position, const QSize &image, const QSize &own);

// The four corners, whose colour may stand for the background.
QStringList cornerNames();
// Red, green, blue, alpha. Unknown numbers are the top left.
void cornerColor(const ZOV_BITMAP *image, int corner, uchar *rgba);
