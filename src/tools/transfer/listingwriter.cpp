/*
 * Builds the whole listing in memory and writes it at the end, so that a stopped run leaves the
 * file on disk as it was. write() calls listing(), which sends folders through writeFolder() and
 * files to writeFile(); that fills in the templates and passes a row to writeRow(). The members
 * `text` and `xml` point to streams local to listing(), one of them set according to the format,
 * so the row methods work only during that call and an object can make one listing at a time.
 */
#include "tools/transfer/listingwriter.h"

#include "core/pathparts.h"
#include "disk/folderwalk.h"
#include "disk/sidefiles/descriptionfile.h"
#include "image/zovfrontend.h"
#include "items/model/iteminfo.h"
#include "items/templates/templateengine.h"
#include "platform/lastslash.h"
#include "platform/wholefile.h"

#include <QBuffer>
#include <QTextStream>
#include <QXmlStreamWriter>

// joinDocuments() looks for these bytes in finished documents, so they must match what the XML
// writer puts out. The list element may therefore get no attributes; without items it is written
// in the short form.
static const QByteArray listStart = "<ItemList>", listEnd = "</ItemList>", emptyList = "<ItemList/>";

// "{EXIF: F-Number}" becomes "EXIF__F-Number": braces, dots and square brackets go, and other
// characters that don't fit turn into "_" one by one. A name can't begin with a digit or hyphen,
// so "2nd" becomes "_2nd", and an empty one "_".
QString listingElementName(QString column)
{
    column.remove(QRegularExpression("[{}.\\[\\]]"));
    column.replace(QRegularExpression("[^\\w-]", QRegularExpression::UseUnicodePropertiesOption), "_");
    const bool startsWell = !column.isEmpty() && (column[0].isLetter() || column[0] == '_');
    return startsWell ? column : '_' + column;
}

void ListingWriter::writeHeader(const QStringList &columns)
{
    QStringList names = columns;
    names.replaceInStrings(QRegularExpression("[{}]"), QString());
    // Through writeRow(), so that the names are quoted like the values.
    if (format == Csv)
        return writeRow(columns, names);
    for (const QString &name : qAsConst(names))
        *text << name << '\t';
    *text << '\n';
}

QByteArray ListingWriter::listing(const QStringList &items, const QStringList &columns)
{
    QBuffer buffer;
    buffer.open(QIODevice::WriteOnly);
    QTextStream textStream(&buffer);
    textStream.setCodec("UTF-8");
    QXmlStreamWriter xmlWriter(&buffer);
    if (format == Xml) {
        xml = &xmlWriter;
        xml->writeStartDocument();
        xml->writeStartElement("Lumora_FileListing");
        xml->writeAttribute("version", "1.0");
        xml->setAutoFormatting(true);
        xml->writeStartElement("ItemList");
    } else {
        text = &textStream;
        writeHeader(columns);
    }

    // Shared by the single files of the list; a folder walk uses its own.
    DescriptionFile descriptions;
    for (const QString &item : items) {
        if (QFileInfo(item).isDir())
            writeFolder(item, columns);
        else
            writeFile(item, descriptions, columns);
    }
    // Closes the elements that are still open, too.
    if (xml)
        xml->writeEndDocument();
    // The stream holds back text of its own, which would be lacking in the buffer without this.
    textStream.flush();
    // Both point to locals that end with this method.
    xml = nullptr;
    text = nullptr;
    return buffer.data();
}

// The new items go behind those of the old document's list. Empty when it has none.
static QByteArray joinDocuments(const QByteArray &before, const QByteArray &added)
{
    // When nothing was listed, `added` has the short form and neither tag is found: `from` is -1 +
    // 10 = 9 and `to` is -1, so there are no items to take over.
    const int from = added.indexOf(listStart) + listStart.size(), to = added.lastIndexOf(listEnd);
    const QByteArray items = to > from ? added.mid(from, to - from) : QByteArray();
    if (const int end = before.lastIndexOf(listEnd); end >= 0)
        return before.left(end).trimmed() + items + before.mid(end);
    // An old list in the short form has no end tag to insert before, so it is replaced by a pair
    // of tags around the items.
    const int empty = before.lastIndexOf(emptyList);
    return empty < 0 ? QByteArray()
                     : before.left(empty) + listStart + items + listEnd + before.mid(empty + emptyList.size());
}

bool ListingWriter::write(const QString &path, const QStringList &items, const QStringList &columns)
{
    QByteArray content = listing(items, columns);
    // A stop was asked for and is no failure, hence true.
    if (isStopped())
        return true;
    const auto as = append ? platform::WriteAs::thisFile(path) : platform::WriteAs::thisName(path);
    QFile old(path);
    if (append && old.exists()) {
        // An old file that can't be read in full is left alone; writing now would lose its
        // content.
        if (!old.open(QIODevice::ReadOnly))
            return false;
        const QByteArray before = old.readAll();
        if (old.error() != QFile::NoError)
            return false;
        if (!before.isEmpty())
            content = format == Xml ? joinDocuments(before, content) : before + content;
        // The old document has no list to add to, and stays as it is.
        if (content.isEmpty())
            return false;
    }
    return platform::writeWholeFile(path, as, content);
}

void ListingWriter::writeFolder(const QString &folder, const QStringList &columns)
{
    FolderWalk walk;
    walk.recursive = recursive;
    DescriptionFile descriptions;
    walk.read(platform::withLastSlash(folder), [&](const QString &path, const FolderWalk::Entries &entries) {
        for (const platform::FolderEntry &entry : entries) {
            if (!entry.facts.isDir)
                writeFile(path + entry.name, descriptions, columns);
        }
        // False ends the walk.
        return !isStopped();
    });
}

void ListingWriter::writeFile(const QString &path, DescriptionFile &descriptions, const QStringList &columns)
{
    ZovFileInfo info;
    if (isStopped())
        return;
    // Counted before the filter, so files that are then left out as no pictures are included.
    if (done)
        ++*done;
    const bool isImage = ZOV::loadInfo(path, info, true);
    if (imageOnly && !isImage)
        return;

    // Borrows from `info`, which must therefore be declared first and live longer.
    TemplateData data;
    data.path = QDir::toNativeSeparators(path);
    data.setItemSource(new ItemFileInfo(path));
    if (isImage) {
        data.loadedImage = &info.info;
        data.metadata = info.info.metadata;
        data.rawComment = info.info.comment;
    }
    data.annotation = descriptions.description(path);
    data.flags |= TemplateData::HasAnnotation;
    data.readCatalogInfo();
    data.nativeSeparators = true;
    data.keepSlash = 1;

    // Gets one value for each column in the same order; writeRow() pairs them by index.
    QStringList values;
    for (const QString &column : columns) {
        QString value;
        expandTemplate(value, column, folderOfPath(path), fileNameOfPath(path), data);
        // One row for each file, whatever its texts hold; XML allows no control characters at all.
        values.append(value.replace(QRegularExpression("[\\x00-\\x1f]"), " "));
    }
    writeRow(columns, values);
}

void ListingWriter::writeRow(const QStringList &columns, const QStringList &values)
{
    if (xml) {
        xml->writeStartElement("Item");
        for (int i = 0; i < values.size(); ++i)
            xml->writeTextElement(listingElementName(columns[i]), values[i]);
        xml->writeEndElement();
        return;
    }
    if (format == Text) {
        *text << values.join('\t') << '\n';
        return;
    }
    QStringList quoted = values;
    // The value 5" lens becomes "5"" lens". As all values are quoted, a colon in a path doesn't
    // split the row.
    for (QString &value : quoted)
        value = '"' + value.replace('"', "\"\"") + '"';
    *text << quoted.join(':') << '\n';
}
