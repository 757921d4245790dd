// A picture with a ball whose named region lies on it, to see whether the two stay together.
#pragma once

#include "image/bitmap.h"
#include "metadata/xmp/xmpmetadata.h"

#include <QBitmap>
#include <QPainter>

namespace testing {

inline Bitmap pictureWithRegion()
{
    QImage beach(200, 120, QImage::Format_RGB32);
    beach.fill(Qt::white);
    // The temporary painter ends with this statement, before the image is converted.
    QPainter(&beach).fillRect(40, 30, 20, 12, Qt::red);
    Bitmap picture = Bitmap::fromImage(beach);
    XmpMetadata xmp(static_cast<const ZOV_METADATA_BLOCK *>(nullptr));
    xmp.applyEdits({ { "MP.RegionInfo/MPRI:Regions", XmpEdit::CreateArray, {} } });
    // Relative to the picture: 0.2 × 200 = 40, 0.25 × 120 = 30, 0.1 × 200 = 20 and 0.1 × 120 = 12,
    // just the red rectangle.
    xmp.setValue("MP.RegionInfo/MPRI.Regions[1]/MPReg.Rectangle", "0.2, 0.25, 0.1, 0.1");
    xmp.save(&picture.zovBitmap()->metadata);
    return picture;
}

inline bool regionIsOnItsPlace(const Bitmap &result)
{
    // A lost region gives an empty rectangle, which fails below.
    const QRectF region = XmpMetadata(result.metadata()).regions().value(0).rect;
    const QPointF center(region.center().x() * result.width(), region.center().y() * result.height());
    const QImage others = result.toImage().createMaskFromColor(QColor(Qt::red).rgb(), Qt::MaskOutColor);
    const QRect red = QRegion(QBitmap::fromImage(others)).boundingRect();
    // Centres are compared in pixels of the result, with some room for rounding.
    return !region.isEmpty() && !red.isEmpty() && (center - QRectF(red).center()).manhattanLength() < 3;
}

} // namespace testing
