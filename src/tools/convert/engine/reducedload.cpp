/*
 * Lets a batch start from a smaller or redrawn picture when its first step resizes it anyway. Both
 * functions work out the size which that step would give, and answer a copy of the step that is
 * pinned to this size. The caller has to run the copy in place of the first step; an empty answer
 * leaves the steps as they are.
 */
#include "tools/convert/engine/reducedload.h"

#include "image/drawings.h"
#include "image/loadparams.h"
#include "image/pictureload.h"

#include <QSize>

#include <cmath>

// Nearest neighbour is chosen for its hard pixels, and linear light has to begin at the full size.
static bool mayStartSmaller(const ProcessEntry &step)
{
    enum Unit { Pixels, Percent };
    return !qstrcmp(step.process->name(), "Resize") && step.params.value("resample").toInt() != 0
        && !step.params.value("gamma_correct").toBool() && step.params.value("unit").toInt() <= Percent;
}

// The size that the first step gives the picture, and the step that gives it that size from any other.
static std::optional<std::pair<QSize, ProcessEntry>> sizeAfterFirstStep(
    const QList<ProcessEntry> &steps, const QSize &size, const ZovFileInfo &file)
{
    if (steps.isEmpty() || size.isEmpty() || !mayStartSmaller(steps.first()))
        return std::nullopt;
    ProcessEntry step = steps.first();
    ZOV_FILEINFO result = file.info;
    result.width = size.width();
    result.height = size.height();
    step.process->updateSize(&result, step.params);
    if (result.width < 1 || result.height < 1)
        return std::nullopt;
    // A percentage or ratio would now be taken from the reduced picture, so the result is fixed in
    // pixels: 25% of 4000 x 3000 becomes 1000 x 750.
    const QList<QPair<const char *, QVariant>> exactly = { { "mode", 0 }, { "unit", 0 }, { "ratio", false },
        { "orientation", false }, { "enlarge", 0 }, { "width", result.width }, { "height", result.height } };
    for (const auto &[name, value] : exactly)
        step.params[name] = value;
    return std::make_pair(QSize(result.width, result.height), step);
}

std::optional<ProcessEntry> requestReducedLoad(
    const QList<ProcessEntry> &steps, const ZovFileInfo &file, LoadParams *params)
{
    const QSize size = uprightSize(file);
    const auto first = sizeAfterFirstStep(steps, size, file);
    if (!first || file.formatIndex() != zovGetFormatIndexByName("jpeg"))
        return std::nullopt;
    const QSize result = first->first;
    // The side that shrinks less decides. 4000 x 3000 to 1000 x 750 gives 1.5 * 0.25 = 0.375 and a
    // request for 1500 x 1125; to 2000 x 1500 it gives 0.75, and nothing is requested.
    const double scale = 1.5 * qMax(double(result.width()) / size.width(), double(result.height()) / size.height());
    if (scale > 0.5)
        return std::nullopt;

    params->zovParams.flags |= ZOV_LOAD_REDUCED;
    params->zovParams.scaleMethod |= ZOV_SCALE_QUICK;
    // These are the file's own sides, not the upright ones. One scale for both fits either way
    // round.
    params->zovParams.requestedWidth = int(std::ceil(file.info.width * scale));
    params->zovParams.requestedHeight = int(std::ceil(file.info.height * scale));
    return first->second;
}

std::optional<ProcessEntry> drawInFinalSize(
    const QString &path, int page, const QList<ProcessEntry> &steps, ZOV_BITMAP *picture)
{
    if (!isDrawing(path))
        return std::nullopt;
    const auto first = sizeAfterFirstStep(steps, QSize(picture->width, picture->height), ZovFileInfo());
    if (!first || !redrawInSize(path, page, first->first, picture))
        return std::nullopt;
    return first->second;
}
