#include "items/thumbnails/thumbjob.h"

#include "catalog/cdb.h"
#include "core/filetypemanager.h"
#include "core/knownformats.h"
#include "disk/archive/archivereader.h"
#include "disk/sidefiles/companionfiles.h"
#include "disk/sidefiles/sidefile.h"
#include "image/films/mediainfo.h"
#include "image/loadoptions.h"
#include "image/zovfrontend.h"
#include "items/categories/categorymanager.h"
#include "items/model/itemdata.h"
#include "items/operations/catalogmarks.h"
#include "metadata/writing/photometadata.h"
#include "platform/filenote.h"
#include "platform/trace.h"
#include "widgets/diskanswer.h"

ThumbJob::ThumbJob(const ItemData &item, std::shared_ptr<const ThumbnailSettings> thumbnailSettings, CDB *database,
    std::shared_ptr<CatalogPermission> permission)
    : settings(std::move(thumbnailSettings))
    , catalog(item.isArchiveEntry() ? nullptr : database)
    , archivePath(item.archivePath())
    , permission(catalog && !item.isParentEntry() ? std::move(permission) : nullptr)
    , path(item.filePath())
    , folder(item.folderPath())
    , storedFolder(catalog ? catalogSettings().toStoredPath(item.folderPath()) : QString())
    , fileName(item.fileName())
    , modified(item.lastModified())
    , fileSize(item.fileSize())
    , isFolder(item.isDir())
    , isLink(item.info()->isSymLink())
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
    int itemFlags = 0;
    inCatalog = catalog->readImageInfo(storedFolder, fileName, modified, fileSize, result->imageId, &result->info,
        itemFlags, result->rating, result->colorLabel, result->tagged);
    result->hasCategories = result->imageId >= 0 && catalog->imageHasTag(result->imageId);
    firstRead = !inCatalog && (result->imageId < 0 || !catalog->hasBeenRead(result->imageId));
    if (!inCatalog)
        return;
    if (result->info.valid != ZovFileInfo::Media && result->info.info.width <= 0)
        result->info.clear();
    result->metadataKinds = ItemData::catalogFlagsToLoadFlags(quint32(itemFlags));
    if (wantsThumbnail() && !thumbnailOutdated)
        storedThumbnail = catalog->readThumbnailText(result->imageId);
}

void ThumbJob::prepareToRead()
{
    mayStore = permission && permission->holdsFor(folder);
    // The sidecar of a link lies beside the file that it points to.
    const QString target = isLink ? QFileInfo(path).canonicalFilePath() : QString();
    if (!target.isEmpty())
        path = target;
}

void ThumbJob::read()
{
    if (cancelled) {
        failed = true;
        return;
    }
    prepareToRead();
    readContent();
    if (mayStore && firstRead && !isFolder && !failed)
        note = platform::readFileNote(path);
}

void ThumbJob::readContent()
{
    if (!wantsThumbnail())
        loadInformation();
    else if (readStoredThumbnail())
        result->readMetadataDetails();
    else if (isFolder)
        makeFolderThumbnail();
    else
        makeFileThumbnail();
}

bool ThumbJob::readStoredThumbnail()
{
    ZovScopedBitmap bitmap;
    if (storedThumbnail.isEmpty() || !CDB::decodeThumbnail(storedThumbnail, &bitmap))
        return false;
    present(&bitmap);
    return true;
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

void ThumbJob::keepForCatalog(const ZOV_BITMAP &bitmap)
{
    if (!mayStore)
        return;
    unturnedInfo = result->info;
    if (settings->storeThumbnails)
        encodedThumbnail = catalog->encodeThumbnail(bitmap);
}

void ThumbJob::makeFolderThumbnail()
{
    result->info.clear();
    ZovScopedBitmap bitmap;
    // A folder of an archive has no files on the disk to take samples from.
    const QString folder = archivePath.isEmpty() ? path : QString();
    failed = !ThumbnailMaker(*settings, loadSize, cancelled).makeFolderThumbnail(folder, &bitmap);
    if (failed)
        return;
    result->metadataKinds = 0;
    catalogWork = WriteRow;
    keepForCatalog(bitmap);
    present(&bitmap);
}

void ThumbJob::makeFileThumbnail()
{
    ZovFileInfo &info = result->info;
    info.clear();
    ZovScopedBitmap bitmap;
    if (!ThumbnailMaker(*settings, loadSize, cancelled).createThumbnail(path, archivePath, &bitmap, info)) {
        failed = cancelled;
        catalogWork = WriteRow;
        if (!failed && archivePath.isEmpty())
            readMarksOfUnshown();
        return;
    }
    platform::trace("LOADED & CREATED\n");
    // Some sources ignore the box: a vector image, a load at full size.
    if (bitmap.width > 4 * loadSize.width() || bitmap.height > 4 * loadSize.height())
        zovResizeFit(&bitmap, nullptr, loadSize.width(), loadSize.height(), ZOV_FIT_KEEP_RATIO, ZOV_RESIZE_TRIANGLE);
    info.setMetadata(std::exchange(bitmap.metadata, nullptr));
    free(std::exchange(info.info.comment, std::exchange(bitmap.comment, nullptr)));

    const bool isNews = !inCatalog || metadataRewritten;
    if (isNews)
        result->classifyMetadata();
    result->readMetadataDetails();
    if (isNews)
        noteFileRead();
    if (catalog)
        catalogWork = isNews ? WriteRow : WriteThumbnail;
    keepForCatalog(bitmap);
    present(&bitmap);
}

// A raw file of a new camera may have no picture for us, but it has a sidecar with the user's stars.
void ThumbJob::readMarksOfUnshown()
{
    ZovFileInfo &info = result->info;
    info.clear();
    if ((inCatalog && !metadataRewritten) || !isPictureOrFilm(fileName)
        || !joinSidecar(path, &info.info.metadata))
        return;
    result->classifyMetadata();
    noteFileRead();
}

// Called with the metadata kinds known.
void ThumbJob::noteFileRead()
{
    const MetadataUpdateOptions &options = settings->metadataOptions;
    marksInFile = Marks(ItemData::ratingLabelFromXmp(result->info, result->metadataKinds & ThumbLoadResult::Xmp));
    // Whoever asks for stars or a category wants each photo once, without the backups of earlier versions.
    const bool isPhoto = !isSideFile(fileName);
    if (!options.xmpRatingImport || !isPhoto)
        marksInFile->rating = 0;
    if (!options.xmpLabelImport || !isPhoto)
        marksInFile->colorLabel = 0;
    result->rewrittenHere = metadataRewritten && !thumbnailOutdated;
    result->keywordsImported = isPhoto
        && (metadataRewritten || result->readOnRequest || (!inCatalog && (firstRead || options.updateFileChanged)));
}

void ThumbJob::readFileInformation()
{
    ZovFileInfo &info = result->info;
    info.clear();
    if (isFolder)
        return;
    if (!archivePath.isEmpty()) {
        const QString temporaryFile = ArchiveReader(archivePath, &cancelled).extractToTemporary(path);
        if (!temporaryFile.isEmpty()) {
            ZOV::loadInfo(temporaryFile, info, true);
            QFile::remove(temporaryFile);
        }
        failed = temporaryFile.isEmpty() && cancelled;
        return;
    }
    ZOV::loadInfo(path, info, true);
    if (!info.isValid() && FileTypeManager::instance()->is(path, FileTypeManager::Audio))
        info.setMedia(MediaInfo(path).get(MediaInfo::Audio, "Duration").section('.', 0, 0).toLongLong());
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
    const bool reading = !inCatalog || thumbnailOutdated || metadataRewritten;
    if (reading) {
        readFileInformation();
        catalogWork = WriteRow;
        result->classifyMetadata();
    }
    result->readMetadataDetails();
    if (reading)
        noteFileRead();
    unturnedInfo = result->info;
    result->orientationApplied = turnSizeUpright();
}

void ThumbJob::reread(bool importKeywords, bool mayGo)
{
    ownMarksMayGo = mayGo;
    prepareToRead();
    readFileInformation();
    result->classifyMetadata();
    result->readMetadataDetails();
    result->readOnRequest = true;
    noteFileRead();
    importsKeywords = importKeywords;
    catalogWork = WriteRow;
}

// `shared` is what row and file last agreed on. Where the file is silent, the catalog's mark stays.
int ThumbJob::mergedMark(int inCatalog, int shared, int inFile, bool writtenToFiles) const
{
    // Rows of older catalogs don't know what they took from the file.
    const bool unknown = writtenToFiles && !firstRead && shared == 0;
    bool setByUser = inCatalog != shared && !unknown;
    if (result->readOnRequest)
        setByUser = inCatalog != shared && inCatalog > 0 && !ownMarksMayGo;
    return inFile > 0 && !setByUser ? inFile : inCatalog;
}

// Asks the catalog again: the user may have rated or tagged the file while it was being read.
void ThumbJob::mergeMarks()
{
    Marks present, shared;
    if (catalog) {
        const int imageId
            = catalog->getRatingColorTag(storedFolder, fileName, present.rating, present.colorLabel, result->tagged);
        if (marksInFile && imageId > 0)
            shared = Marks(catalog->sharedMarks(imageId));
    }
    const MetadataUpdateOptions &options = settings->metadataOptions;
    const Marks inFile = marksInFile.value_or(Marks());
    result->rating = mergedMark(present.rating, shared.rating, inFile.rating, options.xmpRating);
    result->colorLabel = mergedMark(present.colorLabel, shared.colorLabel, inFile.colorLabel, options.xmpLabel);
    ownMarksStayed = (inFile.rating > 0 && inFile.rating != result->rating)
        || (inFile.colorLabel > 0 && inFile.colorLabel != result->colorLabel);
}

void ThumbJob::writeToCatalog()
{
    const ZovFileInfo &info = unturnedInfo ? *unturnedInfo : result->info;
    const int itemFlags = int(ItemData::loadFlagsToItemFlags(result->metadataKinds));
    if (catalogWork == WriteThumbnail) {
        if (!encodedThumbnail.isEmpty())
            catalog->storeEncodedThumbnail(result->imageId, encodedThumbnail, &info, itemFlags);
        return;
    }
    platform::trace("ThumbLoaderThread - ADD into DB (%d)\n", result->imageId);
    result->imageId = catalog->writeEncodedImage(catalog->addFolder(storedFolder), fileName, result->imageId, modified,
        fileSize, encodedThumbnail, info, itemFlags, result->rating, result->colorLabel);
}

std::shared_ptr<ThumbLoadResult> ThumbJob::finish()
{
    if (failed)
        return nullptr;
    mergeMarks();
    if (mayStore && catalogWork != Nothing)
        writeToCatalog();
    if (!note.isEmpty() && result->imageId > 0) {
        receiveMarks(note, result->imageId);
        readAside([path = path] { platform::removeFileNote(path); });
        catalog->getRatingColorTag(storedFolder, fileName, result->rating, result->colorLabel, result->tagged);
        result->hasCategories = catalog->imageHasTag(result->imageId);
    }
    if (!mayStore || !marksInFile || isFolder)
        return result;

    catalog->noteFileMarks(result->imageId, packMarks(result->rating, result->colorLabel), marksInFile->packed());
    if (result->keywordsImported) {
        MetadataUpdateOptions options = settings->metadataOptions;
        options.importKeywords = importsKeywords;
        CategoryManager::instance()->importMetadataKeywords(*result, options);
        result->hasCategories = catalog->imageHasTag(result->imageId);
    }
    return result;
}
