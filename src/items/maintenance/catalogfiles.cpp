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

// False when the catalog does not answer: a list without categories would be taken for a whole one.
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
    QHash<int, QStringList> albums;
    for (const TextNumber &album : catalog->getAlbums()) {
        for (const CatalogFileEntry &file : catalog->getAlbumImages(album.number))
            albums[file.entry.imageId].append(album.text);
    }

    for (const auto &[storedPath, entry] : entries) {
        if (allFiles || categories.contains(entry.imageId) || albums.contains(entry.imageId))
            files.append({ catalogSettings().fromStoredPath(storedPath),
                storedPath.startsWith('@') ? storedPath : QString(), withRatingLabel ? entry.rating : 0,
                withRatingLabel ? entry.colorLabel : 0, categories.value(entry.imageId), albums.value(entry.imageId) });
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
        if (!file.pathBelowBase.isEmpty())
            xml.writeAttribute("stored", xmlPath(file.pathBelowBase));
        if (file.rating)
            xml.writeAttribute("rating", QString::number(file.rating));
        if (file.colorLabel)
            xml.writeAttribute("label", QString::number(file.colorLabel));
        for (const QString &category : file.categories)
            xml.writeTextElement("Keywords", xmlText(category));
        for (const QString &album : file.albums)
            xml.writeTextElement("Album", xmlText(album));
        xml.writeEndElement();
    }
    xml.writeEndDocument();
    return !xml.hasError();
}

static QString jsonList(const char *name, const QStringList &texts)
{
    QStringList lines;
    for (const QString &text : texts)
        lines.append(tabs(4) + jsonString(text));
    return lines.isEmpty() ? QString() : QString(",\n\t\t\t\"%1\":[\n").arg(name) + lines.join(",\n") + "\n\t\t\t]";
}

bool MyExportCatalogProcess::writeJson(QIODevice *device) const
{
    QTextStream out(device);
    out.setCodec("UTF-8");
    out.setGenerateByteOrderMark(true);
    out << "{\n\t\"filelist\":[\n";
    for (const File &file : files) {
        out << "\t\t{\n\t\t\t\"file\":" << jsonString(file.path);
        if (!file.pathBelowBase.isEmpty())
            out << ",\n\t\t\t\"stored\":" << jsonString(file.pathBelowBase);
        if (file.rating)
            out << ",\n\t\t\t\"rating\": " << file.rating;
        if (file.colorLabel)
            out << ",\n\t\t\t\"label\": " << file.colorLabel;
        out << jsonList("keywords", file.categories) << jsonList("albums", file.albums);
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

// On another computer the photos lie below another base path. Lists without the path below it are searched for the
// name of the folder that has become the base.
static QString existingPath(const QString &path, const QString &pathBelowBase)
{
    const CatalogSettings &settings = catalogSettings();
    if (!settings.hasBasePath() || QFileInfo::exists(path))
        return path;
    QString below = settings.fromStoredPath(pathBelowBase);
    if (below.isEmpty()) {
        const QString baseName = '/' + QString(settings.basePath).section('/', -2, -2) + '/';
        const int start = path.indexOf(baseName);
        if (start >= 0)
            below = QString(settings.basePath) + path.mid(start + baseName.size());
    }
    return QFileInfo::exists(below) ? below : path;
}

void MyImportCatalogProcess::readFileList(QXmlStreamReader &xml)
{
    CatalogTransaction transaction(CDB::instance());
    while (!cancelled && xml.readNextStartElement()) {
        if (xml.name() != "File") {
            xml.skipCurrentElement();
            continue;
        }
        const QXmlStreamAttributes attributes = xml.attributes();
        const QString path = pathFromXml(attributes.value("filename").toString());
        const QString pathBelowBase = pathFromXml(attributes.value("stored").toString());
        Marks marks;
        marks.rating = attributes.value("rating").toInt();
        marks.colorLabel = attributes.value("label").toInt();
        while (xml.readNextStartElement()) {
            // The last "|" makes a path of a top category too, which as a flat keyword would find any namesake.
            if (xml.name() == "Keywords")
                marks.categories.append(xml.readElementText() + '|');
            else if (xml.name() == "Album")
                marks.albums.append(xml.readElementText());
            else
                xml.skipCurrentElement();
        }
        if (!xml.hasError()) // the last text may be half a name
            importFile(existingPath(path, pathBelowBase), marks);
        transaction.commitWhenOld();
    }
}

// What the user has set since the export stays.
void MyImportCatalogProcess::importFile(const QString &filePath, const Marks &marks)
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
    if (imageId <= 0)
        return;
    database->addImageKeywords(imageId, marks.categories, barSeparator, false);
    for (const QString &album : marks.albums) {
        const int albumId = database->getAlbumId(album);
        database->addImagesToAlbum({ imageId }, albumId > 0 ? albumId : database->addAlbum(album));
    }
    if (marks.rating > 0 && database->getRating(imageId) == 0)
        database->setRatingById(imageId, qMin(marks.rating, 5));
    if (marks.colorLabel > 0 && database->getColorLabel(imageId) == 0)
        database->setColorLabelById(imageId, qMin(marks.colorLabel, 10));
}

#include "moc_catalogfiles.cpp"
