/*
 * Writes ratings, labels, categories and albums of catalogued files to a list, and merges such a
 * list into the catalog. The export gathers everything in memory first, then writes the format
 * that the extension asks for, and commits the file only when both steps went well. The import
 * works in groups: it parses some entries, looks for their files on disk side by side, and then
 * stores them in one transaction, in the order of the list. Paths are adapted on the way, so that
 * a list from another computer can still find its files.
 */
#include "items/maintenance/catalogfiles.h"

#include "catalog/categorypath.h"
#include "catalog/cdb.h"
#include "core/catalogsettings.h"
#include "core/extensions.h"
#include "core/pathparts.h"
#include "items/maintenance/categoryfiles.h"
#include "items/maintenance/entryreader.h"
#include "items/operations/catalogmarks.h"
#include "platform/paths.h"
#include "platform/wholefile.h"
#include "widgets/longwork.h"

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
    const bool written = hasExtension(path, { "json" }) ? writeJson(&file) : writeXml(&file);
    // A cancelled export counts as succeeded, so that no error is shown, but it never reaches
    // commit().
    succeeded = cancelled || (written && file.commit());
}

// False when the catalog does not answer: a list without categories would be taken for a whole one.
bool MyExportCatalogProcess::readFiles()
{
    CDB *catalog = CDB::instance();
    bool hasTags, hasAssignments;
    const QHash<int, TagRow> tags = tagsById(catalog->getTagTree(false, &hasTags));
    QHash<int, QString> paths;
    // Many files share a category, so each path is put together once, not once for each file.
    for (const TagRow &tag : tags)
        paths.insert(tag.tagId, categoryPathFromRows(tag.tagId, tags));

    const QList<CatalogFileEntry> entries = catalog->getAllImages(CDB::WholeCatalog, {});
    QVector<int> imageIds;
    for (const CatalogFileEntry &file : entries)
        imageIds.append(file.entry.imageId);
    QHash<int, QStringList> categories;
    for (const auto &[imageId, tagId] : catalog->getImagesTags(imageIds, &hasAssignments))
        categories[imageId].append(paths.value(tagId));
    // The catalog answers by album but the list goes by file, so the relation is turned round
    // here.
    QHash<int, QStringList> albums;
    for (const TextNumber &album : catalog->getAlbums()) {
        for (const CatalogFileEntry &file : catalog->getAlbumImages(album.number))
            albums[file.entry.imageId].append(album.text);
    }

    for (const auto &[storedPath, entry] : entries) {
        // Without allFiles a rating alone is not enough: a file with five stars but no category or
        // album is left out. The shared marks are asked for only when there is a mark to write,
        // which spares a query for each unmarked file.
        if (allFiles || categories.contains(entry.imageId) || albums.contains(entry.imageId))
            files.append(
                { catalogSettings().fromStoredPath(storedPath), storedPath.startsWith('@') ? storedPath : QString(),
                    withRatingLabel ? entry.rating : 0, withRatingLabel ? entry.colorLabel : 0,
                    withRatingLabel && (entry.rating || entry.colorLabel) ? catalog->sharedMarks(entry.imageId) : 0,
                    categories.value(entry.imageId), albums.value(entry.imageId) });
    }
    return hasTags && hasAssignments;
}

// A name with a character that no XML may hold is written as the URL of its file.
static QString xmlPath(const QString &path)
{
    // xmlText() drops what XML cannot hold, so a difference means that the plain name would come
    // back changed. The URL keeps such a character as an escape: U+0001 becomes %01.
    return xmlText(path) == path ? path : QString::fromLatin1(QUrl::fromLocalFile(path).toEncoded());
}

static QString pathFromXml(const QString &text)
{
    // xmlPath() wrote the URL fully encoded, so it is parsed strictly; the tolerant mode would try
    // to repair stray percent signs.
    return text.startsWith("file:") ? QUrl(text, QUrl::StrictMode).toLocalFile() : platform::portablePath(text);
}

// Marks that are 0 and empty lists are left out. The import gets the same values back, since
// toInt() of a missing attribute is 0.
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
        if (file.sharedMarks)
            xml.writeAttribute("shared", QString::number(file.sharedMarks));
        for (const QString &category : file.categories)
            xml.writeTextElement("Keywords", xmlText(category));
        for (const QString &album : file.albums)
            xml.writeTextElement("Album", xmlText(album));
        xml.writeEndElement();
    }
    xml.writeEndDocument();
    return !xml.hasError();
}

// The text starts with the comma that ends the member before it, so an empty list leaves neither a
// name nor a stray comma.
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
        // Addresses are compared, not contents, to find the last entry, which must have no comma
        // after it. As files is const here, last() does not detach the list.
        out << (&file == &files.last() ? "\n\t\t}\n" : "\n\t\t},\n");
    }
    out << "\n]\n}\n";
    // Without the flush, the status would not cover text that is still in the stream's buffer.
    out.flush();
    return out.status() == QTextStream::Ok;
}

// On another computer the photos lie below another base path. Lists without the path below it are searched for the
// name of the folder that has become the base.
static QString existingPath(const QString &path, const QString &pathBelowBase)
{
    const CatalogSettings &settings = catalogSettings();
    // A path that exists is taken as it is, even when the list also gives one below the base.
    if (!settings.hasBasePath() || QFileInfo::exists(path))
        return path;
    QString below = settings.fromStoredPath(pathBelowBase);
    if (below.isEmpty()) {
        // With the base "D:/Photos/" the name searched for is "/Photos/". In
        // "C:/Users/Photos/2020/a.jpg" it starts at 8 and is 8 long, so "2020/a.jpg" remains and
        // "D:/Photos/2020/a.jpg" is tried. The slashes keep "MyPhotos" from matching, and the
        // first match counts.
        const QString baseName = '/' + QString(settings.basePath).section('/', -2, -2) + '/';
        const int start = path.indexOf(baseName);
        if (start >= 0)
            below = QString(settings.basePath) + path.mid(start + baseName.size());
    }
    // When the guess fails too, the listed path is kept, and the file is then counted as missing.
    return QFileInfo::exists(below) ? below : path;
}

namespace {

// One entry on its way through the import: readListedFile() fills it from the XML, lookFor()
// corrects the path and adds isThere and news, and importFile() stores it.
struct ListedFile {
    QString path;
    QString pathBelowBase;
    int rating = 0;
    int colorLabel = 0;
    int sharedMarks = 0;
    QStringList categories;
    QStringList albums;
    bool isThere = false;
    std::shared_ptr<ThumbJob> news; // when the catalog doesn't know it
};

} // namespace

static ListedFile readListedFile(QXmlStreamReader &xml)
{
    ListedFile file;
    const QXmlStreamAttributes attributes = xml.attributes();
    file.path = pathFromXml(attributes.value("filename").toString());
    file.pathBelowBase = pathFromXml(attributes.value("stored").toString());
    file.rating = attributes.value("rating").toInt();
    file.colorLabel = attributes.value("label").toInt();
    file.sharedMarks = attributes.value("shared").toInt();
    // The loop ends at the end tag of this entry, so the caller's next readNextStartElement()
    // finds the next one. Unknown elements must be skipped whole, or their children would be taken
    // for those of the entry.
    while (xml.readNextStartElement()) {
        // The last "|" makes a path of a top category too, which as a flat keyword would find any namesake.
        if (xml.name() == "Keywords")
            file.categories.append(xml.readElementText() + '|');
        else if (xml.name() == "Album")
            file.albums.append(xml.readElementText());
        else
            xml.skipCurrentElement();
    }
    return file;
}

// Does the slow work on the disk before the transaction begins. Calls run side by side, so each
// may change only its own entry.
static void lookFor(ListedFile &file, const EntryReader &reader)
{
    file.path = existingPath(file.path, file.pathBelowBase);
    const QFileInfo found(file.path);
    file.isThere = found.exists();
    if (file.isThere && CDB::instance()->getImageId(file.path) < 0)
        file.news = reader.read(found);
}

// What the user has set since the export stays, unless it is what the file says anyway.
static void importFile(const ListedFile &file)
{
    CDB *database = CDB::instance();
    int imageId = database->getImageId(file.path);
    // The id is asked for again because a file may be listed twice in one group. Both entries then
    // carry news, but the first has entered the file by now, and the second must not do so again.
    // After finish() the id is looked up once more, as only then can there be one.
    if (imageId < 0 && file.news) {
        file.news->finish();
        imageId = database->getImageId(file.path);
    }
    if (imageId <= 0)
        return;
    constexpr int barSeparator = 1;
    database->addImageKeywords(imageId, file.categories, barSeparator, false);
    for (const QString &album : file.albums) {
        const int albumId = database->getAlbumId(album);
        // An album that the catalog lacks is made for the first file that names it; later files
        // find it by its name.
        database->addImagesToAlbum({ imageId }, albumId > 0 ? albumId : database->addAlbum(album));
    }
    addMissingMarks(imageId, file.rating, file.colorLabel, file.sharedMarks);
}

// Answers how many files are missing.
static int importFileList(QXmlStreamReader &xml, const std::atomic<bool> &stop)
{
    const EntryReader reader(false, false);
    int missing = 0;
    for (bool more = true; more && !stop;) {
        std::vector<ListedFile> files;
        // The size is tested first. The other way round, a full group would already have read the
        // start tag of the next file, and that file would be lost.
        while (files.size() < EntryReader::filesAtOnce && (more = xml.readNextStartElement())) {
            if (xml.name() != "File") {
                xml.skipCurrentElement();
                continue;
            }
            files.push_back(readListedFile(xml));
            if (xml.hasError()) // the last text may be half a name
                files.pop_back();
        }
        EntryReader::sideBySide(int(files.size()), stop, [&](int i) { lookFor(files[i], reader); });
        // One transaction for each group spares a commit for each file. It begins after the
        // search, so a slow drive does not hold it open.
        const CatalogTransaction transaction(CDB::instance());
        for (const ListedFile &file : files) {
            // After a stop some entries may not have been looked for. Leaving here keeps them from
            // being counted as missing.
            if (stop)
                break;
            if (file.isThere)
                importFile(file);
            missing += !file.isThere;
        }
    }
    return missing;
}

MyImportCatalogProcess::Outcome MyImportCatalogProcess::operator()(LongWork &work) const
{
    Outcome outcome;
    QFile file(path);
    if (!file.open(QIODevice::ReadOnly))
        return outcome;
    QXmlStreamReader xml(&file);
    // Another kind of file or another version is refused before anything in the catalog is
    // changed.
    if (!xml.readNextStartElement() || xml.name() != "Lumora_Catalog" || xml.attributes().value("version") != "1.0")
        return outcome;
    while (!work.stop && xml.readNextStartElement()) {
        if (xml.name() == "FileList")
            outcome.missingFiles += importFileList(xml, work.stop);
        else
            xml.skipCurrentElement();
    }
    // readNextStartElement() answers false for broken XML as well as at the end, so only the
    // reader's error tells them apart. Groups stored before the error stay in the catalog.
    outcome.succeeded = !xml.hasError();
    return outcome;
}
