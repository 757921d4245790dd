// Drawings have no pixels of their own, so they are as sharp in any size: SVG, and what Ghostscript reads.
#pragma once

#include "libzov/core/zov.h"

#include <QSize>
#include <QString>

// By the name alone.
bool isDrawing(const QString &path);
// Draws a page anew, in the place of `picture`, which was loaded from it. False when that would be no sharper than
// `picture` resampled. Waits for the disk; any thread.
bool redrawInSize(const QString &path, int page, const QSize &size, ZOV_BITMAP *picture);
