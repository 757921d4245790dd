#include "tools/search/faces/facedetection.h"

#include "core/appsettings.h"
#include "modules/entrypoint.h"
#include "modules/facetag.h"
#include "platform/components.h"
#include "platform/module.h"

#include <QPainter>

#include <cmath>

static constexpr int faceSide = 128;

static GetFaceInfo *detector(const QString &addOns)
{
    static platform::Module addOn; // never closed while it may run
    GetFaceInfo *find = nullptr;
    if (addOn.isOpen() || addOn.open(platform::findLibrary(addOns, "FaceTag.dll")))
        addOn.resolve(find, "getFaceInfo");
    return find ? find : moduleEntryPoint<GetFaceInfo>("facetag", "getFaceInfo");
}

// The part inside the picture; the numbers are the claim of a file or an add-on.
static QRectF insidePicture(const QRectF &rect)
{
    const bool isFinite = std::isfinite(rect.x()) && std::isfinite(rect.y()) && std::isfinite(rect.width())
        && std::isfinite(rect.height());
    return isFinite && rect.isValid() ? rect & QRectF(0, 0, 1, 1) : QRectF();
}

QList<FaceRegion> detectFaces(const Bitmap &image, double certainty)
{
    const QString addOns = AppSettings::instance()->userAddOnsFolder();
    GetFaceInfo *find = detector(addOns);
    const bool isPlain = image.type() == ZOV_RGB && image.bitsPerComponent() == 8;
    const Bitmap rgb = isPlain ? image : image.toRgb();
    if (!find || rgb.isNull())
        return {};

    const FaceTagImage picture{ rgb.width(), rgb.height(), rgb.bytesPerPixel(), rgb.bytesPerLine(), rgb.bits() };
    std::vector<FaceTagRecord> faces;
    find(QFile::encodeName(addOns + "centerface.onnx").constData(), &picture, &faces, 1280, 1024, float(certainty),
        0.3f);
    QList<FaceRegion> regions;
    for (const FaceTagRecord &face : faces) {
        FaceRegion region;
        region.rect = insidePicture({ double(face.left) / rgb.width(), double(face.top) / rgb.height(),
            (double(face.right) - face.left) / rgb.width(), (double(face.bottom) - face.top) / rgb.height() });
        if (region.rect.isValid())
            regions.append(region);
    }
    return regions;
}

QImage cropFace(const Bitmap &image, const QRectF &relative)
{
    const QRectF part = insidePicture(relative);
    const QRect area = QRect(int(part.x() * image.width()), int(part.y() * image.height()),
                           int(part.width() * image.width()), int(part.height() * image.height()))
        & image.rect();
    const QImage face = area.isEmpty() ? QImage() : image.toImage(area);
    if (face.isNull())
        return {};
    QImage picture(faceSide, faceSide, QImage::Format_RGB32);
    picture.fill(Qt::black);
    const QImage fitted = face.scaled(picture.size(), Qt::KeepAspectRatio, Qt::SmoothTransformation);
    QPainter(&picture).drawImage((faceSide - fitted.width()) / 2, (faceSide - fitted.height()) / 2, fitted);
    return picture;
}

QVector<TagEntry> findFaces(const Bitmap &image, double certainty)
{
    QVector<TagEntry> entries;
    for (const FaceRegion &region : detectFaces(image, certainty))
        entries.append({ region, cropFace(image, region.rect) });
    return entries;
}

TagFutureResult loadWithFaces(const QString &path, const LoadParams &params, double certainty)
{
    TagFutureResult result;
    if (result.image.load(path, params, &result.info))
        return result;
    // Loading has turned the regions together with the pixels.
    for (FaceRegion region : XmpMetadata(result.image.metadata()).regions()) {
        region.rect = insidePicture(region.rect);
        if (!region.rect.isValid())
            continue;
        result.entries.append({ region, cropFace(result.image, region.rect), result.stored.size() });
        result.stored.append(region);
    }
    if (result.stored.isEmpty())
        result.entries = findFaces(result.image, certainty);
    return result;
}
