/*
 * Renders a vector page again at a wanted size. SVG is drawn directly in that size; other drawings
 * are loaded with a higher resolution and then resized to fit exactly. The new bitmap replaces the
 * caller's only after each step has succeeded, so a failure leaves the old picture as it was.
 */
#include "image/drawings.h"

#include "core/filetypemanager.h"
#include "image/strangepictures.h"
#include "image/zovfrontend.h"

#include <cmath>

bool isDrawing(const QString &path)
{
    return FileTypeManager::instance()->is(path, FileTypeManager::Svg | FileTypeManager::PostScript);
}

static bool drawDocument(const QString &path, int page, const QSize &size, const ZOV_BITMAP &shown, ZOV_BITMAP *drawn)
{
    const double scale = qMax(double(size.width()) / shown.width, double(size.height()) / shown.height);
    // A page shown 800 x 600 at 72 dpi and wanted in 1600 x 1200 is loaded at 144. Rounding up and
    // taking the larger ratio leave the last resize to shrink rather than enlarge. An unknown
    // resolution of 0 ends below.
    const double dpi = std::ceil(shown.xDpi * scale);
    if (scale <= 1 || dpi < 1 || dpi > UINT16_MAX)
        return false;
    LoadParams params(path, -1, 0);
    params.zovParams.imageIndex = page;
    params.zovParams.pdfDpi = uint16_t(dpi);
    // Some of these files hold a picture with pixels, which comes in its own size.
    return !ZOV::load(path, drawn, params, nullptr) && drawn->width > shown.width
        && !zovResize(drawn, nullptr, size.width(), size.height(), ZOV_RESIZE_LANCZOS);
}

bool redrawInSize(const QString &path, int page, const QSize &size, ZOV_BITMAP *picture)
{
    if (!isDrawing(path) || size.isEmpty())
        return false;
    ZovScopedBitmap drawn;
    const bool isSvg = FileTypeManager::instance()->is(path, FileTypeManager::Svg);
    if (isSvg ? !ZOV::fromImage(drawSvg(path, size), &drawn) : !drawDocument(path, page, size, *picture, &drawn))
        return false;
    drawn.xDpi = picture->xDpi; // as after any change of the size
    drawn.yDpi = picture->yDpi;
    zovDeliverBitmap(&drawn, picture, nullptr);
    return true;
}
