#include "items/thumbnails/thumbjob.h"

#include "catalog/cdb.h"
#include "core/knownformats.h"
#include "core/pathparts.h"
#include "disk/archive/archivefeed.h"
#include "disk/sidefiles/sidefile.h"
#include "image/loadoptions.h"
#include "image/zovfrontend.h"
#include "items/categories/categorymanager.h"
#include "items/model/itemdata.h"
#include "items/operations/catalogmarks.h"
#include "items/operations/marksoffile.h"
#include "items/operations/markwriter.h"
#include "libzov/ops/zovops.h"
#include "platform/filenote.h"
#include "platform/trace.h"
#include "widgets/diskanswer.h"

ThumbJob::ThumbJob(const ItemData &item, std::shared_ptr<const ThumbnailSettings> thumbnailSettings, CDB *database,
    std::shared_ptr<CatalogPermission> permission, std::shared_ptr<ArchiveFeed> archive)
    : settings(std::move(thumbnailSettings))
    , catalog(item.isArchiveEntry() ? nullptr : database)
    , archive(std::move(archive))
    , permission(catalog && !item.isParentEntry() ? std::move(permission) : nullptr)
    , path(item.filePath())
    , modified(item.lastModified())
    , fileSize(item.fileSize())
    , sidecarDates(item.sidecarDates())
    , isFolder(item.isDir())
    , thumbnailOutdated(item.flags() & ItemData::ThumbnailStale)
    , metadataRewritten(item.flags() & ItemData::InfoStale)
    , importsKeywords(settings->metadataOptions.importKeywords)
{
}

void ThumbJob::requestThumbnail(const QSize &display, const QSize &store)
{
    result->hasThumbnail = true;
    displaySize = display;
    loadSize = settings->storeThumbnails && !store.isEmpty() ? store : display;
}

void ThumbJob::lookupCatalog()
{
    if (!catalog)
        return;
    row = catalog->readRow(path, modified, fileSize, sidecarDates);
    result->imageId = row.imageId;
    result->hasCategories = row.imageId >= 0 && catalog->imageHasTag(row.imageId);
    tookOldInformation = row.state == FileRow::OfEarlierVersion && !isShown;
    mustRead = metadataRewritten || (row.state != FileRow::Current && !tookOldInformation);
    if (mustRead)
        sharedBefore = sharedWithFile();
    thumbnailStays = row.matches && !thumbnailOutdated;
    if (wantsThumbnail() && thumbnailStays)
        storedThumbnail = catalog->readThumbnailText(row.imageId);
}

void ThumbJob::prepareToRead()
{
    mayStore = permission && permission->holdsFor(folderOfPath(path));
}

void ThumbJob::read()
{
    if (cancelled) {
        failed = true;
        return;
    }
    prepareToRead();
    readContent();
    if (mayStore && row.state == FileRow::NeverRead && !isFolder && !failed)
        note = platform::readFileNote(path);
}

void ThumbJob::readContent()
{
    ZovScopedBitmap ready;
    const bool isText = wantsThumbnail() && !isFolder && !archive
        && ThumbnailMaker(*settings, loadSize, cancelled).drawText(path, &ready);
    const bool isReady = isText || (!storedThumbnail.isEmpty() && CDB::decodeThumbnail(storedThumbnail, &ready));
    if (isFolder && wantsThumbnail() && !isReady)
        return makeFolderThumbnail();
    if (!isFolder && wantsThumbnail() && !isReady)
        return makeFileThumbnail();
    loadInformation();
    if (isReady)
        present(&ready);
    else
        result->orientationApplied = turnSizeUpright();
}

void ThumbJob::present(ZOV_BITMAP *bitmap)
{
    int transform = ZovFileInfo::NoTransform;
    const bool turned = turnThumbnailUpright(bitmap, result->info, loadSize, &transform);
    result->orientationApplied = turned && transform != ZovFileInfo::Rotated180;
    // A catalog job that only wants the thumbnails stored may have no display size.
    if (displaySize.isEmpty())
        return;
    QImage image = ZOV::toImage(bitmap);
    if (image.width() > displaySize.width() || image.height() > displaySize.height()) {
        const QSize size = image.size().scaled(displaySize, Qt::KeepAspectRatio).expandedTo(QSize(1, 1));
        image = image.scaled(size, Qt::IgnoreAspectRatio, Qt::SmoothTransformation);
    }
    result->thumbnail = image;
}

// Nothing of a file that could not be read to its end.
void ThumbJob::keepForCatalog(const ZOV_BITMAP *thumbnail)
{
    if (!mayStore || !result->info.wasRead())
        return;
    unturnedInfo = result->info;
    if (thumbnail && settings->storeThumbnails)
        encodedThumbnail = catalog->encodeThumbnail(*thumbnail);
    else if (thumbnail || !thumbnailStays)
        encodedThumbnail = QByteArray();
}

void ThumbJob::makeFolderThumbnail()
{
    ZovScopedBitmap bitmap;
    // A folder of an archive has no files on the disk to take samples from.
    const QString folder = archive ? QString() : path;
    failed = !ThumbnailMaker(*settings, loadSize, cancelled).makeFolderThumbnail(folder, &bitmap);
    if (failed)
        return;
    readFileInformation();
    keepForCatalog(&bitmap);
    present(&bitmap);
}

void ThumbJob::makeFileThumbnail()
{
    ZovFileInfo &info = result->info;
    info.clear();
    ZovScopedBitmap bitmap;
    const bool made
        = ThumbnailMaker(*settings, loadSize, cancelled).createThumbnail(path, archive.get(), &bitmap, info);
    failed = !made && cancelled;
    if (failed)
        return;
    platform::trace("LOADED & CREATED\n");
    noteLateChange();
    // Some sources ignore the box: a vector image, a load at full size.
    if (bitmap.width > 4 * loadSize.width() || bitmap.height > 4 * loadSize.height())
        zovResizeFit(&bitmap, nullptr, loadSize.width(), loadSize.height(), ZOV_FIT_KEEP_RATIO, ZOV_RESIZE_TRIANGLE);
    takeInformation();
    keepForCatalog(&bitmap);
    if (made)
        present(&bitmap);
}

// Another program may still be writing the file. What it holds so far says nothing.
void ThumbJob::noteLateChange()
{
    if (archive)
        return;
    const platform::FileFacts facts = platform::readFileFacts(path);
    if (facts.size != fileSize || (modified.isValid() && facts.modified != modified.toMSecsSinceEpoch()))
        result->info.info.flags |= ZOV_INFO_UNREAD;
}

// From the file, which has just been read.
void ThumbJob::takeInformation()
{
    result->classifyMetadata();
    result->readMetadataDetails();
    if (mustRead && !isFolder && result->info.wasRead())
        noteFileRead();
}

void ThumbJob::noteFileRead()
{
    const MetadataUpdateOptions &options = settings->metadataOptions;
    const auto onRequest = ownMarksMayGo ? FileMarks::ReadOverOwn : FileMarks::ReadOnRequest;
    marksInFile = marksOfFile({ path, modified, sidecarDates, result->info }, row, sharedBefore.value(0).toInt(),
        result->readOnRequest ? onRequest : FileMarks::Read, options);
    result->rewrittenHere = metadataRewritten && !thumbnailOutdated;
    // Whoever asks for a category wants each photo once, without the backups of earlier versions.
    result->keywordsImported = !isSideFile(fileNameOfPath(path))
        && (metadataRewritten || result->readOnRequest || row.state == FileRow::NeverRead
            || (row.state == FileRow::Outdated && options.updateFileChanged)
            // Earlier versions have missed some, but the user may also have removed some there.
            || (row.state == FileRow::OfEarlierVersion && !result->hasCategories));
}

void ThumbJob::readFileInformation()
{
    ZovFileInfo &info = result->info;
    info.clear();
    if (isFolder) {
        info.content = ZovFileInfo::NoPicture;
        return;
    }
    if (archive) {
        const QString temporaryFile = archive->take(path, cancelled);
        if (!temporaryFile.isEmpty()) {
            ZOV::loadInfo(temporaryFile, info, true);
            QFile::remove(temporaryFile);
        }
        failed = temporaryFile.isEmpty() && cancelled;
        return;
    }
    ZOV::loadInfo(path, info, true);
    noteLateChange();
}

// As the thumbnail would lie. The size of a camera raw file is that of the developed picture.
bool ThumbJob::turnSizeUpright()
{
    ZOV_FILEINFO &record = result->info.info;
    if (!LoadOptions::instance()->useEXIFRotation || (record.flags & ZOV_INFO_ORIENTATION_APPLIED)
        || isCameraRawFile(path) || ZOV::orientationTag(record.metadata) < 5)
        return false;
    std::swap(record.width, record.height);
    return true;
}

void ThumbJob::loadInformation()
{
    if (mustRead || thumbnailOutdated)
        readFileInformation();
    if (result->info.content != ZovFileInfo::Unread) {
        takeInformation();
        keepForCatalog(nullptr);
        return;
    }
    result->info = std::move(row.info);
    result->metadataKinds = ItemData::catalogFlagsToLoadFlags(quint32(row.itemFlags));
    result->readMetadataDetails();
}

void ThumbJob::reread(bool importKeywords, bool mayGo)
{
    ownMarksMayGo = mayGo;
    sharedBefore = sharedWithFile();
    thumbnailStays = false;
    prepareToRead();
    readFileInformation();
    mustRead = result->readOnRequest = true;
    takeInformation();
    importsKeywords = importKeywords;
    keepForCatalog(nullptr);
}

// The marks, and then the keywords, that the catalog and the file agreed on. They change when marks are written into
// the file.
QStringList ThumbJob::sharedWithFile() const
{
    // The same as for a new row without marks, which another list may bring in meanwhile.
    if (row.imageId <= 0)
        return { "0" };
    return QStringList(QString::number(catalog->sharedMarks(row.imageId)))
        + catalog->getImageProp(row.imageId, CDB::fileKeywords);
}

// Asks the catalog again: the user may have rated or tagged the file while it was being read.
void ThumbJob::settleMarks()
{
    int marks = 0;
    if (catalog) {
        const int id = catalog->getRatingColorTag(path, result->rating, result->colorLabel, result->tagged);
        result->imageId = id > 0 ? id : -1;
        marks = packMarks(result->rating, result->colorLabel);
    }
    if (!marksInFile)
        return;
    if (mayStore && result->imageId > 0)
        marks = catalog->takeFileMarks(result->imageId, *marksInFile);
    else
        marks = marksInFile->mergedInto(marks, result->imageId > 0 ? catalog->sharedMarks(result->imageId) : 0);
    result->rating = marks & 0xFF;
    result->colorLabel = marks >> 8;
    for (const int part : { 0xFF, 0xFF00 }) {
        const int inFile = marksInFile->marks & marksInFile->imported & part;
        ownMarksStayed |= inFile && inFile != (marks & part);
    }
}

std::shared_ptr<ThumbLoadResult> ThumbJob::finish()
{
    if (failed)
        return nullptr;
    // Another list may have brought a new photo into the catalog since.
    if (catalog && row.imageId <= 0)
        row.imageId = catalog->getImageId(path);
    // What was read before our own writer came would take the user's marks back. The list has it read again.
    if (catalog && mustRead && marksInFile && sharedWithFile() != sharedBefore) {
        result->info.info.flags |= ZOV_INFO_UNREAD;
        marksInFile.reset();
        unturnedInfo.reset();
        result->hasCategories = catalog->imageHasTag(row.imageId);
    }
    if (unturnedInfo)
        catalog->storeFile(path, modified, fileSize, encodedThumbnail ? &*encodedThumbnail : nullptr, *unturnedInfo,
            int(ItemData::loadFlagsToItemFlags(result->metadataKinds)),
            sidecarDates == SidecarDates::Unknown ? row.sidecarDates : sidecarDates);
    settleMarks();
    if (!note.isEmpty() && result->imageId > 0) {
        if (const QString description = receiveMarks(note, result->imageId); !description.isEmpty())
            MarkWriter::instance()->add(path, { result->imageId, {}, settings->metadataOptions, {}, {}, description });
        readAside([path = path] { platform::removeFileNote(path); });
        catalog->getRatingColorTag(path, result->rating, result->colorLabel, result->tagged);
        result->hasCategories = catalog->imageHasTag(result->imageId);
    }
    if (!mayStore || !marksInFile)
        return result;

    if (result->keywordsImported) {
        MetadataUpdateOptions options = settings->metadataOptions;
        options.importKeywords = importsKeywords;
        CategoryManager::instance()->importMetadataKeywords(*result, options);
        result->hasCategories = catalog->imageHasTag(result->imageId);
    }
    return result;
}
