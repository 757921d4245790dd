/*
 * Keeps dataset values in a map of variants and carries them between IPTC records, editor texts
 * and XML templates. setList() settles whether a dataset is held as a list or as a single string;
 * setText() and fromRecord() go through it, while merging and template lists add to the map
 * directly. Bytes from a record are decoded on the way in, so the map holds Unicode only.
 */
#include "metadata/iptc/iptcfields.h"

#include "core/mythumbsettings.h"
#include "core/textcodecs.h"
#include "metadata/iptc/iptcrecord.h"
#include "platform/text.h"
#include "platform/wholefile.h"

#include <QTextCodec>
#include <QXmlStreamReader>

// Some programs mark a record as UTF-8 and fill it with their code page.
static QString decode(const char *text, QTextCodec *codec)
{
    return codec ? codec->toUnicode(text) : platform::textFromLocal(text);
}

QString IptcFields::text(int dataset, const QString &separator) const
{
    return list(dataset).join(separator);
}

QStringList IptcFields::allValues() const
{
    QStringList texts;
    for (const QVariant &value : fields)
        texts += value.toStringList();
    return texts;
}

void IptcFields::setText(int dataset, const QString &text)
{
    // A semicolon separates values just in list datasets and the by-line. "Ann; ;Bob" becomes
    // "Ann" and "Bob" in dataset 25, but stays one text in the caption, 120.
    if (!isIptcListDataset(dataset) && dataset != IptcByline)
        return setList(dataset, { text });
    QStringList values;
    for (const QString &value : text.split(';')) {
        if (const QString trimmed = value.trimmed(); !trimmed.isEmpty())
            values.append(trimmed);
    }
    setList(dataset, values);
}

void IptcFields::setList(int dataset, const QStringList &values)
{
    // A single author is kept as a string and several as a list, whereas a list dataset is a list
    // even with one value or none.
    const bool isList = isIptcListDataset(dataset) || (dataset == IptcByline && values.size() > 1);
    fields.insert(dataset, isList ? QVariant(values) : QVariant(values.value(0)));
}

void IptcFields::clear()
{
    fields.clear();
    loaded = 0;
}

// What stands there already is not repeated.
static void append(QVariant &list, const QStringList &values)
{
    // A missing entry gives an empty list here and a single string a list of one, so either can be
    // extended.
    QStringList all = list.toStringList();
    for (const QString &value : values) {
        if (!all.contains(value))
            all.append(value);
    }
    list = all;
}

void IptcFields::merge(const IptcFields &other, int mode)
{
    for (auto entry = other.fields.cbegin(); entry != other.fields.cend(); ++entry) {
        QVariant &value = fields[entry.key()];
        // With mode 1, keywords "a", "b" merged with "b", "c" become "a", "b", "c". The by-line is
        // no list dataset, so its authors are replaced in both modes.
        if (mode == 1 && isIptcListDataset(entry.key()))
            append(value, entry->toStringList());
        else
            value = *entry;
    }
}

QTextCodec *IptcFields::codec(bool utf8)
{
    return utf8 ? nullptr : codecByIndex(MyThumbSettings::instance()->defaultCodec);
}

void IptcFields::fromMetadata(const ZOV_METADATA_BLOCK *blocks)
{
    clear();
    IptcRecord record;
    if (zovIptcRead(blocks, &record))
        fromRecord(&record, record.utf8);
}

void IptcFields::fromRecord(const ZOV_IPTC *record, bool utf8)
{
    QTextCodec *textCodec = codec(utf8);
    for (int dataset = 0; dataset < IptcDatasetCount; ++dataset) {
        QStringList texts;
        for (const QByteArray &value : iptcValues(record, dataset))
            texts.append(decode(value, textCodec));
        // A dataset without values is passed over, so what the map held for it before remains.
        if (!texts.isEmpty())
            setList(dataset, texts);
    }
}

bool IptcFields::loadTemplate(const QString &path)
{
    // Set before the file is opened, so it is 1 after a failed load too.
    loaded = 1;
    QFile file(path);
    if (!file.open(QIODevice::ReadOnly))
        return false;

    QXmlStreamReader xml(&file);
    if (!xml.readNextStartElement() || xml.name() != QLatin1String("iptc_template")
        || xml.attributes().value("version") != QLatin1String("1.0"))
        return false;

    // Half a template would clear the other fields of every file that it is written to.
    IptcFields read = *this;
    while (xml.readNextStartElement()) {
        // The number follows the prefix: "tag_25" is dataset 25. Other elements are skipped whole,
        // which keeps the loop among the children of the root.
        if (xml.name().startsWith(QLatin1String("tag_")))
            read.readTemplateTag(xml, xml.name().mid(4).toInt());
        else
            xml.skipCurrentElement();
    }
    // The loops end in the same way at a closing tag and at broken XML; only this check tells them
    // apart.
    if (xml.hasError())
        return false;
    fields = read.fields;
    return true;
}

void IptcFields::readTemplateTag(QXmlStreamReader &xml, int dataset)
{
    while (xml.readNextStartElement()) {
        if (xml.name() == QLatin1String("list"))
            readTemplateList(xml, dataset);
        else if (xml.name() != QLatin1String("value"))
            xml.skipCurrentElement();
        else if (const QString value = xml.readElementText(); !value.isEmpty())
            setText(dataset, value);
    }
}

void IptcFields::readTemplateList(QXmlStreamReader &xml, int dataset)
{
    while (xml.readNextStartElement()) {
        if (xml.name() == QLatin1String("value"))
            append(fields[dataset], { xml.readElementText() });
        else
            xml.skipCurrentElement();
    }
}

bool IptcFields::saveTemplate(const QString &path) const
{
    platform::WholeFile file(path, platform::WriteAs::thisFile(path));
    if (!file.open(QIODevice::WriteOnly))
        return false;

    QXmlStreamWriter xml(&file);
    xml.writeStartDocument();
    xml.writeDTD("<!DOCTYPE iptc_template>");
    xml.writeStartElement("iptc_template");
    xml.writeAttribute("version", "1.0");
    xml.setAutoFormatting(true);
    for (auto entry = fields.cbegin(); entry != fields.cend(); ++entry) {
        xml.writeStartElement(QStringLiteral("tag_%1").arg(entry.key()));
        // Several authors go the other way, as one value "Ann; Bob", which setText() splits again
        // on loading.
        if (isIptcListDataset(entry.key())) {
            xml.writeStartElement("list");
            for (const QString &item : entry->toStringList())
                xml.writeTextElement("value", item);
            xml.writeEndElement();
        } else if (const QString value = text(entry.key(), "; "); !value.isEmpty()) {
            xml.writeTextElement("value", value);
        }
        // A field without text leaves an empty element, which changes nothing when the template is
        // loaded.
        xml.writeEndElement();
    }
    xml.writeEndDocument();
    return !xml.hasError() && file.commit();
}
