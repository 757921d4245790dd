#include "items/maintenance/catalogfiles.h"

#include "catalog/categorypath.h"
#include "catalog/cdb.h"
#include "core/catalogsettings.h"
#include "items/maintenance/categoryfiles.h"
#include "platform/paths.h"
#include "platform/wholefile.h"

#include <QTextStream>
#include <QUrl>
#include <QXmlStreamReader>

MyExportCatalogProcess::MyExportCatalogProcess(const QString &path, bool withRatingLabel, bool allFiles)
    : path(path)
    , as(platform::WriteAs::thisFile(path))
    , withRatingLabel(withRatingLabel)
    , allFiles(allFiles)
{
}

void MyExportCatalogProcess::run()
{
    platform::WholeFile file(path, as);
    if (!file.open(QIODevice::WriteOnly) || !readFiles())
        return;
    const bool written = path.endsWith(".json") ? writeJson(&file) : writeXml(&file);
    succeeded = cancelled || (written && file.commit());
}

// False when the catalog does not answer: a list without categories would erase them when it is imported.
bool MyExportCatalogProcess::readFiles()
{
    CDB *catalog = CDB::instance();
    bool hasTags, hasAssignments;
    const QHash<int, TagRow> tags = tagsById(catalog->getTagTree(false, &hasTags));
    QHash<int, QString> paths;
    for (const TagRow &tag : tags)
        paths.insert(tag.tagId, categoryPathFromRows(tag.tagId, tags));

    const QList<CatalogFileEntry> entries = catalog->getAllImages(CDB::WholeCatalog, {});
    QVector<int> imageIds;
    for (const CatalogFileEntry &file : entries)
        imageIds.append(file.entry.imageId);
    QHash<int, QStringList> categories;
    for (const auto &[imageId, tagId] : catalog->getImagesTags(imageIds, &hasAssignments))
        categories[imageId].append(paths.value(tagId));

    for (const auto &[storedPath, entry] : entries) {
        if (allFiles || categories.contains(entry.imageId))
            files.append({ catalogSettings().fromStoredPath(storedPath), withRatingLabel ? entry.rating : 0,
                withRatingLabel ? entry.colorLabel : 0, categories.value(entry.imageId) });
    }
    return hasTags && hasAssignments;
}

// A name with a character that no XML may hold is written as the URL of its file.
static QString xmlPath(const QString &path)
{
    return xmlText(path) == path ? path : QString::fromLatin1(QUrl::fromLocalFile(path).toEncoded());
}

static QString pathFromXml(const QString &text)
{
    return text.startsWith("file:") ? QUrl(text, QUrl::StrictMode).toLocalFile() : platform::portablePath(text);
}

bool MyExportCatalogProcess::writeXml(QIODevice *device) const
{
    QXmlStreamWriter xml(device);
    xml.writeStartDocument();
    xml.writeStartElement("Lumora_Catalog");
    xml.writeAttribute("version", "1.0");
    xml.setAutoFormatting(true);
    xml.writeStartElement("FileList");
    for (const File &file : files) {
        xml.writeStartElement("File");
        xml.writeAttribute("filename", xmlPath(file.path));
        if (file.rating)
            xml.writeAttribute("rating", QString::number(file.rating));
        if (file.colorLabel)
            xml.writeAttribute("label", QString::number(file.colorLabel));
        for (const QString &category : file.categories)
            xml.writeTextElement("Keywords", xmlText(category));
        xml.writeEndElement();
    }
    xml.writeEndDocument();
    return !xml.hasError();
}

bool MyExportCatalogProcess::writeJson(QIODevice *device) const
{
    QTextStream out(device);
    out.setCodec("UTF-8");
    out.setGenerateByteOrderMark(true);
    out << "{\n\t\"filelist\":[\n";
    for (const File &file : files) {
        out << "\t\t{\n\t\t\t\"file\":" << jsonString(file.path);
        if (file.rating)
            out << ",\n\t\t\t\"rating\": " << file.rating;
        if (file.colorLabel)
            out << ",\n\t\t\t\"label\": " << file.colorLabel;
        if (!file.categories.isEmpty()) {
            QStringList lines;
            for (const QString &category : file.categories)
                lines.append(tabs(4) + jsonString(category));
            out << ",\n\t\t\t\"keywords\":[\n" << lines.join(",\n") << "\n\t\t\t]";
        }
        out << (&file == &files.last() ? "\n\t\t}\n" : "\n\t\t},\n");
    }
    out << "\n]\n}\n";
    out.flush();
    return out.status() == QTextStream::Ok;
}

MyImportCatalogProcess::MyImportCatalogProcess(const QString &path)
    : path(path)
{
    setCatalog(CDB::instance());
}

void MyImportCatalogProcess::run()
{
    QFile file(path);
    if (!file.open(QIODevice::ReadOnly))
        return;
    QXmlStreamReader xml(&file);
    if (!xml.readNextStartElement() || xml.name() != "Lumora_Catalog" || xml.attributes().value("version") != "1.0")
        return;
    while (!cancelled && xml.readNextStartElement()) {
        if (xml.name() == "FileList")
            readFileList(xml);
        else
            xml.skipCurrentElement();
    }
    succeeded = cancelled || !xml.hasError();
}

void MyImportCatalogProcess::readFileList(QXmlStreamReader &xml)
{
    CatalogTransaction transaction(CDB::instance());
    while (!cancelled && xml.readNextStartElement()) {
        if (xml.name() != "File") {
            xml.skipCurrentElement();
            continue;
        }
        const QString filePath = pathFromXml(xml.attributes().value("filename").toString());
        const int rating = xml.attributes().value("rating").toInt();
        const int colorLabel = xml.attributes().value("label").toInt();
        QStringList categories;
        while (xml.readNextStartElement()) {
            // The last "|" makes a path of a top category too, which as a flat keyword would find any namesake.
            if (xml.name() == "Keywords")
                categories.append(xml.readElementText() + '|');
            else
                xml.skipCurrentElement();
        }
        if (!xml.hasError()) // half an entry would take categories away
            importFile(filePath, categories, rating, colorLabel);
        transaction.commitWhenOld();
    }
}

void MyImportCatalogProcess::importFile(
    const QString &filePath, const QStringList &categories, int rating, int colorLabel)
{
    const QFileInfo file(filePath);
    if (!file.exists()) {
        ++missingFiles;
        return;
    }
    CDB *database = CDB::instance();
    const QString name = file.fileName();
    const QString folder = catalogSettings().toStoredPath(filePath.chopped(name.size()));
    if (database->getImageId(folder, name) < 0)
        updateCatalogEntry(file, false);

    constexpr int barSeparator = 1;
    const int imageId = database->getImageId(folder, name);
    if (imageId > 0) {
        // Keywords that come from a picture may get lost unnoticed, and are read again. These are the user's own.
        database->clearImageTags(imageId);
        database->setImageKeywords(imageId, categories, barSeparator, false);
        database->deleteImageProp(imageId, CDB::fileKeywords); // they come from no picture
        // What was rated since the export counts more.
        if (rating > 0 && database->getRating(imageId) == 0)
            database->setRatingById(imageId, qMin(rating, 5));
        if (colorLabel > 0 && database->getColorLabel(imageId) == 0)
            database->setColorLabelById(imageId, qMin(colorLabel, 10));
    }
}

#include "moc_catalogfiles.cpp"
