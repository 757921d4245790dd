/*
 * Passes on what the catalog holds for a file: to the rows of copies and saved versions, to
 * albums, and to a note that goes with a file into the trash. MarksToSend collects rating, label,
 * categories, albums and description as text before the files go, and give() attaches it to them;
 * receiveMarks() reads the same format back into a row. Its first line has rating and label, the
 * next ones a category or an album each, and the last one the description. Both sides have to
 * change together if the format does.
 */
#include "items/operations/catalogmarks.h"

#include "catalog/categorypath.h"
#include "catalog/cdb.h"
#include "catalog/filemarks.h"
#include "catalog/filerow.h"
#include "catalog/imagemarks.h"
#include "core/catalogsettings.h"
#include "core/metadataupdateoptions.h"
#include "core/pathparts.h"
#include "disk/sidefiles/descriptionfile.h"
#include "image/zovfileinfo.h"
#include "items/model/itemdata.h"
#include "items/operations/anotherphoto.h"
#include "items/operations/fileoperation.h"
#include "metadata/exif/exiftext.h"
#include "metadata/keywords.h"
#include "platform/filenote.h"
#include "platform/folderlisting.h"
#include "platform/lastslash.h"

#include <QDateTime>
#include <QFileInfo>

void giveMarksToCopy(const QString &path, const QString &copy)
{
    CDB *catalog = CDB::instance();
    const int imageId = catalog->getImageId(path);
    // Without a row there is nothing to pass on, and the copy gets none either.
    if (imageId <= 0)
        return;
    const QFileInfo file(copy);
    catalog->giveMarksToCopy(imageId, copy, file.lastModified(), file.size());
}

void giveMarksToVersion(const QString &path, const QString &version)
{
    CDB *catalog = CDB::instance();
    // Date and size are read from the disk here, so the version has to be completely written
    // before the call.
    const QFileInfo file(version);
    catalog->giveMarksToVersion(catalog->getImageId(path), version, file.lastModified(), file.size());
}

// Two tests in turn: the same size with nearly the same date proves that the row is the file's
// own; otherwise the date taken decides. Where that can't be compared, the row counts as
// another's.
bool isRowOfAnother(const QString &path, const QString &file)
{
    CDB *catalog = CDB::instance();
    const int imageId = catalog->getImageId(path);
    if (imageId <= 0)
        return false;
    const platform::FileFacts facts = platform::readFileFacts(file);
    const QDateTime modified = QDateTime::fromMSecsSinceEpoch(facts.modified);
    const FileRow row = catalog->readRow(path, modified, facts.size);
    // In seconds: of memory cards, and what a file gets that was rewritten and kept its size
    constexpr int rounding = 2, later = 3;
    // Covers dates from 5 seconds before the file's to 2 after it: for a file of 12:00:10, a row
    // of 12:00:05 to 12:00:12 fits. Sizes are compared in their lower 32 bits on both sides, so
    // large files are cut alike. If they differ, the loop doesn't start.
    for (int seconds = -rounding - later; qint32(row.size) == qint32(facts.size) && seconds <= rounding; ++seconds) {
        if (catalog->isStoredDate(row.modifiedDate, modified.addSecs(seconds)))
            return false;
    }
    // Another program may have changed it meanwhile.
    QString folder, name;
    ZovFileInfo known;
    const QDateTime taken = dateTaken(file);
    // An invalid date must not be compared: a file and a row that both lack one would seem to
    // match.
    return !taken.isValid() || !catalog->getImageMeta(imageId, folder, name, known)
        || taken != exifDate(known.info.metadata, ZOV_EXIF_DATE_TAKEN);
}

void addMissingMarks(int imageId, int rating, int colorLabel, int sharedMarks)
{
    CDB *catalog = CDB::instance();
    const int before = packMarks(catalog->getRating(imageId), catalog->getColorLabel(imageId));
    // Packed marks have the rating in the lowest byte and the label above it. If 3 becomes 0x203,
    // the difference is 0x200: the rating isn't written, and the label is set to 2. Only what has
    // changed reaches the catalog.
    const int after = joinedMarks(before, packMarks(qMin(rating, 5), qMin(colorLabel, 10)), sharedMarks);
    if ((after ^ before) & 0xFF)
        catalog->setRatingById(imageId, after & 0xFF);
    if ((after ^ before) >> 8)
        catalog->setColorLabelById(imageId, after >> 8);
}

void addToAlbum(const QStringList &paths, int albumId)
{
    CDB *catalog = CDB::instance();
    const CatalogTransaction transaction(catalog);
    QVector<int> imageIds;
    for (const QString &path : paths) {
        const QFileInfo file(path);
        int imageId = catalog->getImageId(path);
        // A path that has a row is added even if the file can't be found just now. One with
        // neither row nor file is left out silently.
        if (imageId <= 0 && file.exists())
            imageId = catalog->getOrCreateImageId(path, file.lastModified(), file.size());
        if (imageId > 0)
            imageIds.append(imageId);
    }
    catalog->addImagesToAlbum(imageIds, albumId);
}

void noteMarksInFile(
    int imageId, const ZovFileInfo &file, const QStringList &exportedCategories, const MetadataUpdateOptions &options)
{
    if (imageId <= 0 || !file.isValid())
        return;
    CDB *catalog = CDB::instance();
    // Rating with label, and keywords, are noted as the file has them, so `file` must have been
    // read after the marks were written.
    catalog->noteFileMarks(imageId, ItemData::ratingLabelFromXmp(file, true));
    catalog->noteFileKeywords(imageId, keywordsForCatalog(file.info.metadata, true, options), exportedCategories);
}

void readCatalogMarks(ItemData *item)
{
    int rating = 0, label = 0;
    bool tagged = false;
    // Without a row the item keeps the values it has.
    if (const int id = CDB::instance()->getRatingColorTag(item->filePath(), rating, label, tagged); id > 0)
        item->applyCatalogRow(id, rating, label, tagged);
}

// Before the name of an album; no path of a category begins with it.
static const QChar albumSign = '|';
// Before the description, in the last line; no album begins with it.
static const QLatin1String descriptionSign("|\t");

// By image, of those that have marks: "4 2", then one category or album a line.
static QHash<int, QStringList> describeMarks(CDB *catalog, const QVector<int> &imageIds)
{
    const QHash<int, ImageMarks> marks = marksOfImages(catalog, imageIds);
    const QList<QPair<int, int>> assignments = catalog->getImagesTags(imageIds);
    // The tree of all tags is read only if one of the images has a tag.
    const QHash<int, TagRow> tags = assignments.isEmpty() ? QHash<int, TagRow>() : tagsById(catalog->getTagTree(false));
    QHash<int, QStringList> lines;
    for (const auto &[imageId, tagId] : assignments)
        lines[imageId].append(categoryPathFromRows(tagId, tags));
    for (auto image = marks.cbegin(); image != marks.cend(); ++image) {
        // Creates the list even for an image without albums, so that one with nothing but a rating
        // gets its first line below.
        QStringList &own = lines[image.key()];
        for (const QString &album : image->albums)
            own.append(albumSign + album);
    }
    for (auto image = lines.begin(); image != lines.end(); ++image) {
        // An image that has categories but no entry in `marks` gets the values of an empty
        // ImageMarks.
        const ImageMarks given = marks.value(image.key());
        image->prepend(QString("%1 %2").arg(given.rating).arg(given.colorLabel));
    }
    return lines;
}

// Has to run while the rows still exist under the old paths. A folder stands for the images that
// the catalog lists in it; their notes are kept under the folder's own object, so give() needs the
// same pointers that were passed here.
MarksToSend::MarksToSend(const QList<FileOperation::FileBase *> &files)
{
    CDB *catalog = CDB::instance();
    struct Image {
        const FileOperation::FileBase *file;
        QString path;
        int imageId;
    };
    std::vector<Image> images;
    for (const FileOperation::FileBase *file : files) {
        const QString path = file->filePath();
        if (!file->isDir()) {
            const int imageId = file->imageId();
            // Falls back on the path where the item doesn't know its row. An image without one
            // stays in the list, as it may still have a description.
            images.push_back({ file, path, imageId > 0 ? imageId : catalog->getImageId(path) });
            continue;
        }
        const auto entries = catalog->getFolderImages(path, true);
        for (auto entry = entries.cbegin(); entry != entries.cend(); ++entry)
            images.push_back({ file, entry.key(), entry->imageId });
    }
    QVector<int> imageIds;
    for (const Image &image : images)
        imageIds.append(image.imageId);
    const QHash<int, QStringList> marks = describeMarks(catalog, imageIds);
    DescriptionFile descriptions;
    for (const Image &image : images) {
        QStringList lines = marks.value(image.imageId);
        // The descriptions of a folder's files lie in the folder.
        QString text = image.file->isDir() ? QString() : descriptions.description(image.path);
        // receiveMarks() takes the first line for rating and label, so a description alone needs
        // zeros before it.
        if (lines.isEmpty() && !text.isEmpty())
            lines.append("0 0");
        // Line breaks become separators, or the text would be read as categories; receiveMarks()
        // turns them back. It has to be the last line, because give() cuts the note there if it is
        // too long.
        if (!text.isEmpty())
            lines.append(descriptionSign + text.replace('\n', QChar::LineSeparator));
        if (!lines.isEmpty())
            notes[image.file].append({ image.path, lines.join('\n').toUtf8() });
    }
}

void MarksToSend::give(const FileOperation::FileBase *file) const
{
    for (const Note &note : notes.value(file)) {
        // Most disks keep no more than 4 KB with a file.
        if (!platform::setFileNote(note.path, note.text))
            platform::setFileNote(note.path, note.text.left(note.text.indexOf("\n|\t")));
    }
}

// Marks are only added: a zero, or a first line that isn't a number, leaves rating and label in
// the row as they are. Values above 5 and 10 are cut to these.
QString receiveMarks(const QByteArray &note, int imageId)
{
    QStringList lines = QString::fromUtf8(note).split('\n'), categories;
    const QStringList marks = lines.takeFirst().split(' ');
    CDB *catalog = CDB::instance();
    if (const int rating = marks.value(0).toInt(); rating > 0)
        catalog->setRatingById(imageId, qMin(rating, 5));
    if (const int colorLabel = marks.value(1).toInt(); colorLabel > 0)
        catalog->setColorLabelById(imageId, qMin(colorLabel, 10));
    QString description;
    for (const QString &line : qAsConst(lines)) {
        // Has to be tested before the album sign, with which this sign begins too.
        if (line.startsWith(descriptionSign))
            description = line.mid(descriptionSign.size()).replace(QChar::LineSeparator, '\n');
        else if (!line.startsWith(albumSign))
            categories.append(line.contains('|') ? line : line + '|'); // the path of a top category
        else if (const int albumId = catalog->getAlbumId(line.mid(1)); albumId > 0)
            catalog->addImagesToAlbum({ imageId }, albumId);
    }
    if (!categories.isEmpty()) {
        catalog->importImageKeywords(imageId, categories, false, true);
        catalog->deleteImageProp(imageId, CDB::fileKeywords); // they come from no picture
    }
    return description;
}
