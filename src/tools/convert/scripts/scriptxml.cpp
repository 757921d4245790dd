/*
 * Writes scripts as XML and reads them back: a root with version and name, an element for each
 * step with its parameters, and one for the output that holds the options and the formats. Reading
 * first builds a tree of XmlElement, then sorts the root's children into output, known actions and
 * unknown steps. The result is handed over after the document has been read to its end without an
 * error. A file that is not such a document is then tried as a text script.
 */
#include "tools/convert/scripts/scriptxml.h"

#include "core/pathparts.h"
#include "tools/actions/actionregistry.h"
#include "tools/convert/scripts/scripttext.h"

#include <QFile>
#include <QRegularExpression>
#include <QXmlStreamReader>

static const QLatin1String rootName("Lumora_script"), scriptVersion("1.0");
static const QLatin1String outputName("Output"), optionsName("Options"), listName("item"), listKey("list");
// The only step whose parameters are elements: its texts come in lists and have line breaks.
static const QLatin1String structuredAction("XMP");

namespace {

// Values are strings, except that several "item" texts make a string list under "list". The map
// sorts by key, so the order of the attributes in the file is lost.
struct XmlElement {
    QString name;
    QVariantMap attributes;
    QList<XmlElement> children;
    QString text;
};

} // namespace

// Pasted text may hold characters that no XML file can, and that would make the script unreadable.
static QString textOf(const QVariant &value)
{
    // Tab, line feed and carriage return are missing from the set because XML allows them.
    static const QRegularExpression forbidden("[\\x{0}-\\x{8}\\x{B}\\x{C}\\x{E}-\\x{1F}\\x{FFFE}\\x{FFFF}]");
    return value.toString().remove(forbidden);
}

static void writeAttributes(QXmlStreamWriter &xml, const ProcessParams &params)
{
    for (const ProcessParam &param : params.params)
        xml.writeAttribute(param.name, textOf(param.value));
}

static void writeElement(QXmlStreamWriter &xml, const QString &name, const ProcessParams &params)
{
    xml.writeStartElement(name);
    writeAttributes(xml, params);
    xml.writeEndElement();
}

static void writeStructured(QXmlStreamWriter &xml, const ScriptEntry &action)
{
    xml.writeStartElement(action.name);
    for (const ProcessParam &param : action.params.params) {
        // An element's name can't have spaces.
        xml.writeStartElement(QString(param.name).replace(' ', '_'));
        if (param.value.type() == QVariant::StringList) {
            for (const QString &text : param.value.toStringList())
                xml.writeTextElement(listName, textOf(text));
        } else {
            xml.writeCharacters(textOf(param.value));
        }
        xml.writeEndElement();
    }
    xml.writeEndElement();
}

bool writeScript(QIODevice *device, const QString &name, const QList<ScriptEntry> &actions, const ScriptOutput &output)
{
    // A device that is already open is used from its present position, and is not closed here in
    // either case.
    if (!device->isOpen() && !device->open(QIODevice::WriteOnly))
        return false;
    QXmlStreamWriter xml(device);
    xml.writeStartDocument();
    xml.writeStartElement(rootName);
    xml.writeAttribute("version", scriptVersion);
    xml.writeAttribute("name", name);
    xml.setAutoFormatting(true);

    // A copy, because the name is changed: neither "/" nor a space can be in an element's name, so
    // "Add noise" is written as "Add_noise".
    for (ScriptEntry action : actions) {
        action.name.replace('/', '_').replace(' ', '_');
        if (action.name == structuredAction)
            writeStructured(xml, action);
        else
            writeElement(xml, action.name, action.params);
    }

    xml.writeStartElement(outputName);
    // Attributes have to come before the first child, as the writer closes the start tag with it.
    // The options and formats are children of this element.
    writeAttributes(xml, output.output);
    writeElement(xml, optionsName, output.options);
    for (const ScriptEntry &format : output.formats)
        writeElement(xml, format.name.toUpper(), format.params);
    xml.writeEndElement();

    xml.writeEndElement();
    xml.writeEndDocument();
    return !xml.hasError();
}

// The first text is kept as a plain string, and the next one turns it into a list: "a", then "b",
// gives the list of both. A lone item stays a string, which toStringList() still reads as a list
// of one.
static void addToList(QVariantMap &attributes, const QString &text)
{
    const auto known = attributes.find(listKey);
    if (known == attributes.end())
        attributes.insert(listKey, text);
    else
        *known = known->toStringList() << text;
}

// The children of "XMP" stand for its attributes.
static void foldChildren(XmlElement &element)
{
    // A child without attributes gives its text, one with items the list that addToList() has made
    // of them.
    for (const XmlElement &child : qAsConst(element.children))
        element.attributes.insert(
            child.name, child.attributes.isEmpty() ? child.text : child.attributes.value(listKey));
    element.children.clear();
}

// The reader has to be on the start tag, and is left on the matching end tag. Inner end tags are
// used up by the recursive calls, so the one that ends this loop is the element's own.
static XmlElement readXmlElement(QXmlStreamReader &xml, int depth = 0)
{
    constexpr int deepest = 8;
    XmlElement element;
    element.name = xml.name().toString();
    const QXmlStreamAttributes attributes = xml.attributes();
    for (const QXmlStreamAttribute &attribute : attributes)
        element.attributes.insert(attribute.qualifiedName().toString(), attribute.value().toString());

    while (!xml.atEnd()) {
        const QXmlStreamReader::TokenType token = xml.readNext();
        if (token == QXmlStreamReader::EndElement)
            break;
        // Skips the line breaks and indents between elements. Text can come in several pieces, so
        // it is appended.
        if (token == QXmlStreamReader::Characters && !xml.isWhitespace()) {
            element.text += xml.text();
        } else if (token == QXmlStreamReader::StartElement && depth == deepest) {
            // Limits the recursion, with the root at depth 0. The error makes atEnd() true, which
            // ends the loops of all levels, and readScriptDevice() then rejects the script.
            xml.raiseError("nested too deeply");
        } else if (token == QXmlStreamReader::StartElement) {
            const XmlElement child = readXmlElement(xml, depth + 1);
            if (child.name == listName)
                addToList(element.attributes, child.text);
            else
                element.children.append(child);
        }
    }
    if (element.name == structuredAction)
        foldChildren(element);
    return element;
}

static ProcessParams paramsOf(const XmlElement &element)
{
    ProcessParams params;
    for (auto attribute = element.attributes.cbegin(); attribute != element.attributes.cend(); ++attribute)
        params.add(attribute.key(), attribute.value());
    return params;
}

static void readOutput(const XmlElement &element, ScriptOutput *output)
{
    output->output = paramsOf(element);
    for (const XmlElement &child : element.children) {
        if (child.name == optionsName)
            output->options = paramsOf(child);
        else if (!child.name.isEmpty())
            output->formats.append({ child.name, paramsOf(child) });
    }
}

static Script readScriptXml(QXmlStreamReader &xml, const ActionRegistry &registry)
{
    Script script;
    // Has to come before readXmlElement(), which moves the reader on from this start tag.
    script.name = xml.attributes().value("name").toString();
    const XmlElement root = readXmlElement(xml);
    for (const XmlElement &element : root.children) {
        if (element.name == outputName)
            readOutput(element, &script.output);
        else if (ProcessBase *action = registry.findByScriptName(element.name))
            script.actions.append({ action, paramsOf(element) });
        else
            script.unknownSteps.append(QString(element.name).replace('_', ' '));
    }
    return script;
}

bool readScriptDevice(QIODevice *device, const ActionRegistry &registry, Script *script)
{
    if (!device->isOpen() && !device->open(QIODevice::ReadOnly))
        return false;
    QXmlStreamReader xml(device);
    Script read;
    bool found = false;
    // Goes on after the script's end tag, so that an error behind it is noticed too. Another
    // version than the expected one counts as not found.
    while (!xml.atEnd()) {
        const bool starts = xml.readNext() == QXmlStreamReader::StartElement && xml.name() == rootName
            && xml.attributes().value("version") == scriptVersion;
        if (starts) {
            read = readScriptXml(xml, registry);
            found = true;
        }
    }
    // Half a script would convert without the steps of its other half.
    if (!found || xml.hasError())
        return false;
    *script = read;
    return true;
}

bool loadScript(const QString &path, const ActionRegistry &registry, Script *script)
{
    QFile file(path);
    // The second attempt opens the file anew by its path, so it doesn't matter how far the first
    // one has read.
    return readScriptDevice(&file, registry, script) || readTextScript(path, registry, script);
}
