// The fields that tell the size, the resolution and the coding of a picture.
#include "items/templates/templatefields.h"

#include "core/displaytext.h"
#include "core/filetypemanager.h"
#include "image/filedescription.h"
#include "image/films/mediainfo.h"
#include "libzov/core/zov.h"

#include <optional>

namespace {

constexpr int noResolution = -1;
constexpr double cmPerInch = 30.479 / 12;

struct Geometry {
    int width, height, xDpi, yDpi, depth;
};

// A bitmap and a file's information name these alike.
template <class Record>
std::optional<Geometry> geometryOf(const Record *record)
{
    if (!record || record->width <= 0 || record->height <= 0)
        return std::nullopt;
    return Geometry{ record->width, record->height, record->xDpi, record->yDpi,
        record->bitsPerComponent * record->components };
}

std::optional<Geometry> shownGeometry(const TemplateData &data)
{
    const auto ofBitmap = geometryOf(data.bitmap);
    return ofBitmap ? ofBitmap : geometryOf(data.imageInfo());
}

// The depth of a bitmap is not that of its file.
std::optional<Geometry> storedGeometry(const TemplateData &data)
{
    const auto ofFile = geometryOf(data.imageInfo());
    return ofFile ? ofFile : geometryOf(data.bitmap);
}

int usableDpi(int dpi)
{
    return dpi > 0 ? dpi : 72;
}

QString dpiText(int dpi)
{
    return dpi == noResolution ? QString() : QString::number(usableDpi(dpi));
}

QString twoDecimals(double number)
{
    return QString::number(number, 'f', 2);
}

QString geometryField(int id, const std::optional<Geometry> &geometry)
{
    if (!geometry)
        return QString();
    const auto [width, height, xDpi, yDpi, depth] = *geometry;
    const double widthCm = cmPerInch * width / usableDpi(xDpi), heightCm = cmPerInch * height / usableDpi(yDpi);
    switch (id) {
    case FieldWidth:
    case FieldDstWidth:
        return QString::number(width);
    case FieldHeight:
    case FieldDstHeight:
        return QString::number(height);
    case FieldBpp:
    case FieldDstBpp:
        return QString::number(depth);
    case FieldRatio:
        return aspectRatioText(width, height);
    case FieldRatioD:
        return twoDecimals(double(qMax(width, height)) / qMin(width, height));
    case FieldRatioWH:
        return twoDecimals(double(width) / height);
    case FieldRatioHW:
        return twoDecimals(double(height) / width);
    case FieldDpi:
    case FieldDpiX:
    case FieldDstDpi:
        return dpiText(xDpi);
    case FieldDpiY:
        return dpiText(yDpi);
    case FieldWidthInch:
    case FieldDstWidthInch:
        return QString::number(width / usableDpi(xDpi));
    case FieldHeightInch:
    case FieldDstHeightInch:
        return QString::number(height / usableDpi(yDpi));
    case FieldWidthCm:
    case FieldDstWidthCm:
        return twoDecimals(widthCm);
    case FieldHeightCm:
    case FieldDstHeightCm:
        return twoDecimals(heightCm);
    case FieldWidthMm:
        return twoDecimals(widthCm * 10);
    case FieldHeightMm:
        return twoDecimals(heightCm * 10);
    case FieldMPixels:
        return twoDecimals(double(width) * height / 1e6);
    default:
        return QString();
    }
}

QString codingField(int id, const ZOV_FILEINFO *info)
{
    if (!info || info->width <= 0)
        return QString();
    if (id == FieldColorModel)
        return info->bitsPerComponent * info->components == 1 ? "Black&White" : zovGetColorModelName(info->colorModel);
    char text[256] = {};
    zovCopyCompressionName(text, sizeof text, info->compression, info->compressionText);
    return QString::fromLatin1(text);
}

} // namespace

QString templateImageField(int id, const TemplateData &data)
{
    if (id == FieldFormat || id == FieldFormatName) {
        const ZOV_FILEINFO *info = data.imageInfo();
        return data.flags & TemplateData::IsFolder ? QString() : formatText(info ? info->formatName : nullptr, data.path);
    }
    if (id == FieldColorModel || id == FieldCompression)
        return codingField(id, data.imageInfo());
    if (id == FieldImageProperties)
        return templateImageProperties(data);
    if (id == FieldDstBpp && data.destination && !geometryOf(data.destination))
        return QStringLiteral("0");
    if (id >= FieldDstWidth && id <= FieldDstHeightCm)
        return geometryField(id, geometryOf(data.destination));
    if (id >= FieldWidth && id <= FieldMPixels)
        return geometryField(id, id == FieldBpp ? storedGeometry(data) : shownGeometry(data));
    return QString();
}

QString templateImageProperties(const TemplateData &data)
{
    if (data.flags & TemplateData::UseMediaInfo && FileTypeManager::instance()->is(data.path, FileTypeManager::Video)) {
        MediaInfo media(data.path);
        const QString width = media.get(MediaInfo::Video, "Width");
        if (!width.isEmpty()) {
            return QStringLiteral("%1x%2 - %3")
                .arg(width, media.get(MediaInfo::Video, "Height"), media.get(MediaInfo::Video, "Duration/String1"));
        }
    }
    const auto geometry = storedGeometry(data);
    if (!geometry)
        return QString();
    return QStringLiteral("%1x%2x%3").arg(geometry->width).arg(geometry->height).arg(geometry->depth);
}
