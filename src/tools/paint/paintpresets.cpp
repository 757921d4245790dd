#include "tools/paint/paintpresets.h"

#include "core/appsettings.h"
#include "platform/wholefile.h"

#include <QFile>
#include <QXmlStreamReader>

static const char rootName[] = "Lumora_paint";

static QString presetsFile()
{
    return AppSettings::instance()->userDataFolder() + "paint_presets.xml";
}

static PaintPreset readPreset(const QXmlStreamReader &reader)
{
    PaintPreset preset;
    preset.tool = reader.name().toString();
    for (const QXmlStreamAttribute &attribute : reader.attributes()) {
        if (attribute.name() == "name")
            preset.name = attribute.value().toString();
        else
            preset.properties[attribute.name().toString()] = attribute.value().toString();
    }
    return preset;
}

// What stands before a fault counts.
static QList<PaintPreset> parse(QFile &file, bool *whole)
{
    QList<PaintPreset> presets;
    QXmlStreamReader reader(&file);
    bool inList = false;
    while (!reader.atEnd()) {
        if (reader.readNext() != QXmlStreamReader::StartElement)
            continue;
        if (inList)
            presets << readPreset(reader);
        else
            inList = reader.name() == rootName && reader.attributes().value("version") == "1.0";
    }
    *whole = inList && !reader.hasError();
    return presets;
}

QList<PaintPreset> readPaintPresets()
{
    QFile file(presetsFile());
    bool whole = false;
    return file.open(QIODevice::ReadOnly) ? parse(file, &whole) : QList<PaintPreset>();
}

static bool keepDamagedFile()
{
    QFile file(presetsFile());
    bool whole = true;
    if (file.open(QIODevice::ReadOnly))
        parse(file, &whole);
    if (whole)
        return true;
    file.seek(0);
    return platform::writeWholeFile(
        AppSettings::instance()->userDataFolder() + "paint_presets.bak", platform::WriteAs::ownFile(), file.readAll());
}

// A pasted text may hold characters that XML can't.
static QString writable(QString text)
{
    const auto isForbidden = [](QChar c) { return c < ' ' && c != '\n' && c != '\r' && c != '\t'; };
    text.resize(int(std::remove_if(text.begin(), text.end(), isForbidden) - text.begin()));
    return text;
}

bool writePaintPresets(const QList<PaintPreset> &presets)
{
    platform::WholeFile file(presetsFile(), platform::WriteAs::ownFile());
    if (!keepDamagedFile() || !file.open(QIODevice::WriteOnly))
        return false;
    QXmlStreamWriter writer(&file);
    writer.writeStartDocument();
    writer.writeStartElement(rootName);
    writer.writeAttribute("version", "1.0");
    writer.setAutoFormatting(true);
    for (const PaintPreset &preset : presets) {
        if (preset.tool.isEmpty())
            continue; // an element needs a name, or nothing after it could be read
        writer.writeStartElement(preset.tool);
        writer.writeAttribute("name", writable(preset.name));
        for (auto value = preset.properties.cbegin(); value != preset.properties.cend(); ++value)
            writer.writeAttribute(value.key(), writable(value->toString()));
        writer.writeEndElement();
    }
    writer.writeEndElement();
    writer.writeEndDocument();
    return !writer.hasError() && file.commit();
}
