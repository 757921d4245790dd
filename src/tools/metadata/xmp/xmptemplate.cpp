#include "tools/metadata/xmp/xmptemplate.h"

#include "core/extensions.h"
#include "metadata/metadatablocks.h"
#include "metadata/writing/metadatatarget.h"
#include "metadata/writing/xmpfields.h"
#include "metadata/xmp/xmpmetadata.h"
#include "metadata/xmp/xmpsupport.h"
#include "platform/wholefile.h"

#include <QFile>
#include <QRegularExpression>
#include <QXmlStreamReader>

static QStringList readList(QXmlStreamReader &xml)
{
    QStringList items;
    while (xml.readNextStartElement())
        items.append(xml.readElementText());
    return items;
}

static bool readFields(const QByteArray &file, QVariantMap &values)
{
    QXmlStreamReader xml(file);
    if (!xml.readNextStartElement() || xml.name() != QLatin1String("xmp_template")
        || xml.attributes().value("version") != QLatin1String("1.0"))
        return false;
    while (xml.readNextStartElement()) {
        const QString key = xml.name().toString().replace('_', '/');
        if (xml.attributes().value("list") == QLatin1String("true"))
            values[key] = readList(xml);
        else if (const QString text = xml.readElementText(); !text.isEmpty())
            values[key] = text;
    }
    if (values.contains("dc.Subject"))
        values["dc.subject"] = values.take("dc.Subject");
    return !xml.hasError();
}

static bool readPacket(const QByteArray &packet, QVariantMap &values)
{
    EditedMetadata metadata;
    zovSetMetadataBlock(&metadata.blocks, ZOV_BLOCK_XMP, packet.constData(), packet.size());
    const XmpMetadata xmp(metadata.blocks);
    values = xmp.propertyMap();
    // The list comes once as a whole, and then item by item.
    for (const QString &key : values.keys()) {
        if (key.contains('['))
            values.remove(key);
    }
    return xmp.isValid();
}

bool readXmpTemplate(const QString &path, QVariantMap &values)
{
    QFile file(path);
    if (!file.open(QIODevice::ReadOnly))
        return false;
    const QByteArray content = file.readAll();
    const QByteArray start = content.left(1000).trimmed();
    QVariantMap read;
    const bool isPacket = start.startsWith("<x:xmpmeta") || start.startsWith("<?xpacket");
    if (file.error() != QFile::NoError || !(isPacket ? readPacket(content, read) : readFields(content, read)))
        return false;
    values = read;
    return true;
}

// Captions from other programs hold characters that no XML can.
static QString storable(QString text)
{
    static const QRegularExpression forbidden("[\\x{1}-\\x{8}\\x{b}\\x{c}\\x{e}-\\x{1f}\\x{fffe}\\x{ffff}]");
    return text.remove(QChar()).remove(forbidden);
}

static QByteArray fieldsDocument(const QVariantMap &values)
{
    QByteArray document;
    QXmlStreamWriter xml(&document);
    xml.writeStartDocument();
    xml.writeDTD("<!DOCTYPE xmp_template>");
    xml.writeStartElement("xmp_template");
    xml.writeAttribute("version", "1.0");
    xml.setAutoFormatting(true);
    for (auto entry = values.begin(); entry != values.end(); ++entry) {
        const QStringList texts = entry->toStringList();
        xml.writeStartElement(QString(entry.key()).replace('/', '_'));
        if (texts.size() > 1) {
            xml.writeAttribute("list", "true");
            for (const QString &text : texts)
                xml.writeTextElement("value", storable(text));
        } else {
            xml.writeCharacters(storable(texts.value(0)));
        }
        xml.writeEndElement();
    }
    xml.writeEndDocument();
    return document;
}

// Without the wrapper, whose blank space is for edits in place.
static QByteArray packetDocument(const QVariantMap &values)
{
    XmpMetadata xmp;
    xmp.load(nullptr);
    xmp.setValues(values);
    xmp.setCategoryPaths(keywordsOfValues(values));
    EditedMetadata metadata;
    if (!xmp.save(&metadata.blocks))
        return {};
    return xmp::withoutFrame(metadata.blockData(ZOV_BLOCK_XMP)) + '\n';
}

bool saveXmpTemplate(const QString &path, const QVariantMap &values)
{
    QVariantMap stored;
    for (auto entry = values.begin(); entry != values.end(); ++entry) {
        const bool isUnrated = entry.key() == "xmp.Rating" && entry->toInt() == 0;
        if (!isUnrated && !entry->toStringList().join(QString()).isEmpty())
            stored.insert(entry.key(), *entry);
    }
    const bool asPacket = hasExtension(path, { "xmp" });
    const QByteArray document = asPacket ? packetDocument(stored) : fieldsDocument(stored);
    return !document.isEmpty() && platform::writeWholeFile(path, platform::WriteAs::thisFile(path), document);
}

QStringList keywordsOfValues(const QVariantMap &values)
{
    const QVariant paths = values.value(allKeywordsKey, values.value("lr.hierarchicalSubject"));
    return combinedKeywords(values.value("dc.subject").toStringList(), paths.toStringList());
}
