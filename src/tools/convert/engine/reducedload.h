// Shrinking a photo is most of what batches do, and a JPEG's decoder can do most of that in a
// fraction of the time. Any thread.
#pragma once

#include "tools/actions/processbase.h"

#include <optional>

class LoadParams;
class ZovFileInfo;

// When the first step makes a JPEG much smaller, asks for a load of no less than 1.5 times its
// result, and answers the step to take instead of it: the result has the same size as without this.
std::optional<ProcessEntry> requestReducedLoad(
    const QList<ProcessEntry> &steps, const ZovFileInfo &file, LoadParams *params);
// An icon drawn with 24 pixels would only be blurred with 512. So a loaded drawing is drawn anew in the size that the
// first step gives it. Answers as above.
std::optional<ProcessEntry> drawInFinalSize(
    const QString &path, int page, const QList<ProcessEntry> &steps, ZOV_BITMAP *picture);
