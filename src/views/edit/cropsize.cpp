#include "views/edit/cropsize.h"

#include "core/appsettings.h"
#include "image/pictureload.h"
#include "platform/wholefile.h"

#include <QXmlStreamReader>

// In the order of CropSize::Unit.
static const QStringList unitWords = { "inch", "mm", "pixel", "ratio" };

QString CropSize::displayText() const
{
    if (!label.isEmpty())
        return label;
    if (unit == Ratio)
        return QString("%3 (%1:%2)").arg(width).arg(height).arg(width / height, 0, 'f', 2);
    return QString("%1x%2 %3").arg(width).arg(height).arg(unitWords.value(unit)).trimmed();
}

QSize CropSize::sizeInPixels(const QSize &image, int xDpi, int yDpi) const
{
    QSizeF size(width, height);
    const bool isPrint = unit == Inch || unit == Metric;
    const bool upright = image.width() < image.height();
    if (isPrint && tellsPrintSize(std::min(xDpi, yDpi))) {
        const double inch = unit == Metric ? 25.4 : 1;
        // Prints are called "152x102" in either direction, but a face is upright on a wide photo, too.
        if (upright && width > height)
            size.transpose();
        size = QSizeF(size.width() * xDpi / inch, size.height() * yDpi / inch);
    } else if (isPrint) {
        if ((width < height) != upright)
            size.transpose();
        size.scale(image, Qt::KeepAspectRatio);
    }
    const auto pixels = [](double length) { return int(qBound(1.0, length, 1e9)); };
    return QSize(pixels(size.width()), pixels(size.height()));
}

static CropSize presetFrom(const QXmlStreamAttributes &item)
{
    CropSize preset;
    preset.label = item.value("label").toString();
    preset.width = item.value("width").toFloat();
    preset.height = item.value("height").toFloat();
    if (preset.height == 0)
        preset.height = 1;
    preset.ratio = item.value("ratio").toFloat();
    preset.visible = !item.hasAttribute("visible") || item.value("visible") == "yes";
    // Files that say "cm" hold millimetres too.
    const QString word = item.value("unit").toString();
    if (const int unit = unitWords.indexOf(word == "cm" ? "mm" : word); unit >= 0)
        preset.unit = unit;
    return preset;
}

static QList<CropSize> readArray(QXmlStreamReader &xml)
{
    QList<CropSize> presets;
    while (xml.readNextStartElement()) {
        if (xml.name() == "item")
            presets.append(presetFrom(xml.attributes()));
        xml.skipCurrentElement();
    }
    return presets;
}

bool readCropSizeXml(QIODevice *device, QList<CropSize> &presets)
{
    presets.clear();
    QXmlStreamReader xml(device);
    if (!xml.readNextStartElement() || xml.name() != "crop_size" || xml.attributes().value("version") != "1.0")
        return false;
    while (xml.readNextStartElement()) {
        if (xml.name().startsWith(QLatin1String("array")))
            presets = readArray(xml);
        else
            xml.skipCurrentElement();
    }
    return !presets.isEmpty();
}

bool saveCropSizes(const QString &path, const QList<CropSize> &presets)
{
    platform::WholeFile file(path, platform::WriteAs::ownFile());
    if (!file.open(QIODevice::WriteOnly))
        return false;
    QXmlStreamWriter xml(&file);
    xml.writeStartDocument();
    xml.writeDTD("<!DOCTYPE crop_size>");
    xml.writeStartElement("crop_size");
    xml.writeAttribute("version", "1.0");
    xml.setAutoFormatting(true);
    xml.writeStartElement("array");
    for (const CropSize &preset : presets) {
        xml.writeEmptyElement("item");
        xml.writeAttribute("label", preset.label);
        xml.writeAttribute("width", QString::number(preset.width));
        xml.writeAttribute("height", QString::number(preset.height));
        if (const QString word = unitWords.value(preset.unit); !word.isEmpty())
            xml.writeAttribute("unit", word);
        xml.writeAttribute("ratio", QString::number(preset.ratio));
        xml.writeAttribute("visible", preset.visible ? "yes" : "no");
    }
    xml.writeEndDocument();
    return !xml.hasError() && file.commit();
}

QString cropSizePath()
{
    return AppSettings::instance()->settingsFolder() + "CropSize.xml";
}

static QList<CropSize> readFile(const QString &path)
{
    QList<CropSize> presets;
    if (QFile file(path); file.open(QIODevice::ReadOnly))
        readCropSizeXml(&file, presets);
    return presets;
}

QList<CropSize> defaultCropSizes()
{
    return readFile(":/lumora/Resources/CropSize.xml");
}

QList<CropSize> loadCropSizes()
{
    const QList<CropSize> own = readFile(cropSizePath());
    return own.isEmpty() ? defaultCropSizes() : own;
}
