/*
 * Builds the record of one file, folder or archive entry and keeps its names, flags, marks and
 * catalog values in step. Names, sizes and dates come from an ItemInfo, states are bits of one
 * atomic word, and what only a loaded item has lies in a detail block that details() reads and
 * ownDetails() creates or detaches. Changes to the record mostly end in updateLabels(), which
 * marks the label texts as out of date. Ratings, labels, tags and categories go to the catalog by
 * id when the row still exists and otherwise by path, and the id that comes back is kept for the
 * next call.
 */
#include "items/model/itemdata.h"

#include "catalog/cdb.h"
#include "core/extensions.h"
#include "core/filetypemanager.h"
#include "core/mythumbsettings.h"
#include "disk/sidefiles/sidefile.h"
#include "disk/sidefiles/sortfile.h"
#include "image/documentpreview.h"
#include "items/model/itemdetails.h"
#include "items/operations/writtenfile.h"
#include "items/thumbnails/thumbloadresult.h"

// Read in both directions, by loadFlagsToItemFlags and catalogFlagsToLoadFlags, so a kind of
// metadata added here is known to both. HasGps has no row and has to be set separately.
static const struct {
    quint32 loadFlag, itemFlag;
} metadataFlags[] = {
    { ThumbLoadResult::Exif, ItemData::HasExif },
    { ThumbLoadResult::Iptc, ItemData::HasIptc },
    { ThumbLoadResult::Xmp, ItemData::HasXmp },
    { ThumbLoadResult::IccProfile, ItemData::HasIccProfile },
    { ThumbLoadResult::Regions, ItemData::HasFaceRegions },
};

// The search starts at the last character but one, so a slash at the end doesn't count: "C:/a/b/"
// gives "C:/a/". A path without an earlier slash, such as "C:/" or "/", is its own parent.
static QString parentFolderOf(const QString &path)
{
    const int slash = path.size() > 1 ? path.lastIndexOf('/', -2) : -1;
    return slash < 0 ? path : path.left(slash + 1);
}

// Makes "c:/x" and "C:/x" the same text. Paths without a drive letter, a colon and a slash at the
// start come back unchanged.
static QString withUpperCaseDrive(QString path)
{
    if (path.size() > 2 && path.at(1) == ':' && path.at(2) == '/')
        path[0] = path.at(0).toUpper();
    return path;
}

ItemData::ItemData(const QFileInfo &file)
    : itemInfo(new ItemFileInfo(file))
{
}

// archiveEntry and the type of itemInfo must agree for the whole life of the record, since
// archivePath(), refreshFrom() and takeWrittenFile() choose their static_cast by it or rely on it.
ItemData::ItemData(const ArchiveEntry &entry)
    : itemInfo(new ItemArchiveInfo(entry))
    , archiveEntry(true)
{
}

// The information of a parent entry is that of the parent folder itself, so filePath() leads
// there. Only fileName() answers "..", because of the flag.
ItemData::ItemData(const QString &path, bool parentEntry)
    : itemInfo(new ItemFileInfo(parentEntry ? parentFolderOf(path) : path))
    , flagWord(parentEntry ? quint32(ParentEntry) : 0)
{
}

ItemData::ItemData(const QString &folder, const platform::FolderEntry &entry)
    : itemInfo(new ItemFileInfo(folder, entry))
{
}

// The detail block is shared until one side writes to it, while the ItemInfo is cloned. The scan
// mark, withCompanions and labelsValid are not taken over, so the copy works out its label lines
// anew.
ItemData::ItemData(const ItemData &other)
    : itemInfo(other.itemInfo->clone())
    , detailBlock(other.detailBlock)
    , flagWord(other.flags())
    , datesOfSidecars(other.datesOfSidecars)
    , catalogId(other.catalogId)
    , ratingLabel(other.ratingLabel)
    , archiveEntry(other.archiveEntry)
    , companion(other.companion)
{
}

ItemData::~ItemData() = default;

// Readers of a record without a block get one empty block that is shared by all records and never
// freed, so reading costs no memory per item.
const ItemData::Details &ItemData::details() const
{
    static const auto *const none = new Details;
    const Details *const own = detailBlock.constData(); // any other way to it makes a copy
    return own ? *own : *none;
}

// The way to write to the block. Dereferencing the non-const pointer detaches it from copies, so a
// reference taken earlier through details() may then belong to another record's block.
ItemData::Details &ItemData::ownDetails() const
{
    if (!detailBlock)
        detailBlock = new Details;
    return *detailBlock;
}

// Loading and storing are two steps, so two threads writing at once could lose each other's bits.
// That is why only the GUI thread may call this, while the loader reads. Bits outside the mask
// stay: 0x3 with mask 0x2 off becomes 0x1.
void ItemData::setFlags(quint32 mask, bool on)
{
    flagWord.store(on ? flags() | mask : flags() & ~mask, std::memory_order_relaxed);
}

QString ItemData::fileName() const
{
    return isParentEntry() ? QStringLiteral("..") : itemInfo->fileName();
}

QString ItemData::filePath() const
{
    return archiveEntry ? itemInfo->filePath() : withUpperCaseDrive(itemInfo->filePath());
}

QString ItemData::folderPath() const
{
    return archiveEntry ? itemInfo->folderPath() : withUpperCaseDrive(itemInfo->folderPath());
}

QString ItemData::canonicalFilePath() const
{
    return itemInfo->canonicalFilePath();
}

QString ItemData::baseName() const
{
    return itemInfo->baseName();
}

// A folder has no suffix, even when its name contains a dot.
QString ItemData::suffix() const
{
    return isDir() ? QString() : itemInfo->suffix();
}

QString ItemData::archivePath() const
{
    return archiveEntry ? static_cast<const ItemArchiveInfo *>(info())->archivePath() : QString();
}

const QDateTime &ItemData::exifDateTaken() const
{
    return details().dateTaken;
}

const QDateTime &ItemData::exifDateModified() const
{
    return details().dateModified;
}

// A shortcut counts as what it points to, so a link to a picture has the type of the picture. For
// other files the name alone decides.
uint ItemData::fileTypeFlags() const
{
    const QString name = fileName();
    return FileTypeManager::instance()->typeOf(hasExtension(name, { "lnk" }) ? canonicalFilePath() : name);
}

bool ItemData::isArchive() const
{
    return !isDir() && (fileTypeFlags() & FileTypeManager::Archive);
}

// The icon may depend on the extension, so it is dropped and asked for again. The test keeps a
// record without an icon from getting a detail block of its own.
void ItemData::rename(const QString &newName)
{
    itemInfo->setFile(newName);
    if (!details().icon.isNull())
        ownDetails().icon = QIcon();
    updateLabels();
}

QString ItemData::description() const
{
    return details().description;
}

void ItemData::setDescriptionText(const QString &text)
{
    if (text != description())
        ownDetails().description = text;
    updateLabels();
}

quint32 ItemData::loadFlagsToItemFlags(quint32 loadFlags)
{
    quint32 itemFlags = 0;
    for (const auto &pair : metadataFlags)
        itemFlags |= loadFlags & pair.loadFlag ? pair.itemFlag : 0;
    return itemFlags;
}

quint32 ItemData::catalogFlagsToLoadFlags(quint32 itemFlags)
{
    quint32 loadFlags = 0;
    for (const auto &pair : metadataFlags)
        loadFlags |= itemFlags & pair.itemFlag ? pair.loadFlag : 0;
    return loadFlags;
}

// The tests run from the strongest rule to the weakest, and the first that applies decides. Moving
// one changes the meaning of the filter: folders, for instance, are settled before the tags are
// looked at.
bool ItemData::passesFilter(quint32 filter, bool byExtension) const
{
    using Type = FileTypeManager;
    const FileViewSettings &view = MyThumbSettings::instance()->view;
    const QString name = fileName();
    if (isParentEntry())
        return filter & ShowParentEntry;
    // Stands before the test for folders, so hidden folders are left out too.
    if (!view.showHiddenFiles && (itemInfo->isHidden() || name == sortFileName))
        return false;
    if (isDir())
        return filter & ShowFolders;

    const uint type = fileTypeFlags();
    // Compares the whole filter, not a bit: ShowVideo alone lets only videos through, while
    // together with other bits it is handled further down.
    if (filter == ShowVideo)
        return type & Type::Video;
    if (filter == ShowAudio)
        return type & Type::Audio;
    if ((type & Type::Video) && hasExtension(name, { "lmf" }))
        return true;
    // An extension in both custom lists is hidden, as the hiding list is asked first. One in the
    // second list passes without regard to the tests below.
    if (filter & (HideCustom1 | ShowCustom2)) {
        const QString extension = suffix();
        if ((filter & HideCustom1) && view.custom1Ext.contains(extension, Qt::CaseInsensitive))
            return false;
        if ((filter & ShowCustom2) && view.custom2Ext.contains(extension, Qt::CaseInsensitive))
            return true;
    }
    // With OnlyUntagged the right side is false, so the untagged files pass. Together with any
    // other bit neither value equals the filter, and tags play no part.
    if (filter == OnlyTagged || filter == OnlyUntagged)
        return isTagged() == (filter == OnlyTagged);

    if (type & Type::Video)
        return filter & ShowVideo;
    if (type & Type::Audio)
        return filter & ShowAudio;
    // Comic archives pass even without ShowArchives.
    if (type & Type::Archive)
        return isComicArchive(name) || (filter & ShowArchives);
    if (type & Type::PostScript)
        return filter & ShowDocuments;
    if (type & Type::Text)
        return filter & ShowText;

    if (isBackup(name))
        return filter & ShowOthers;
    if (byExtension) {
        if (type == Type::Image || type == Type::Svg)
            return filter & ShowImages;
        return !(filter & ShowImages) || (filter & ShowOthers);
    }
    if (ensureInfo() || (has(InfoRead) && mayHaveImage()))
        return filter & ShowImages;
    // An unread file passes, or the loader would never find out what it is.
    return !imageInfo().wasRead() || (filter & ShowOthers);
}

// Clears the flags even without a block, but returns before touching the pointer, as there is
// nothing to empty then. The Exif dates stay until new information replaces them.
void ItemData::dropImageInfo()
{
    setFlags(InfoRead | InfoValid, false);
    updateLabels();
    if (!detailBlock)
        return;
    detailBlock->image.clear();
    detailBlock->iptc.reset();
}

// The old picture stays in the detail block; only the flags tell that a new one has to be made,
// and from the file.
void ItemData::invalidateThumbnail()
{
    setFlags(ThumbnailLoaded, false);
    setFlags(ThumbnailStale, true);
}

void ItemData::invalidateInfo()
{
    setFlags(ThumbnailLoaded, false);
    setFlags(InfoStale, true);
    dropImageInfo();
}

// Unknown dates change nothing. The first known dates are only remembered, since there is nothing
// to compare them with: Unknown to 5 gives false, 5 to 5 false, 5 to 7 true. InfoValid stays set,
// which keeps the old information readable in the meantime.
bool ItemData::followSidecars(qint64 dates)
{
    if (dates == SidecarDates::Unknown)
        return false;
    const qint64 former = std::exchange(datesOfSidecars, dates);
    if (former == dates || former == SidecarDates::Unknown)
        return false;
    setFlags(ThumbnailLoaded | InfoRead, false);
    return true;
}

// The catalog id, rating and colour label survive this; the tag and the cached category names do
// not.
void ItemData::resetInfo()
{
    setFlags(ThumbnailLoaded | Tagged, false);
    dropImageInfo();
    forgetCatalogTagLabels();
    companion = false;
}

void ItemData::refreshFrom(const ItemData &other)
{
    // An archive entry gets a new ItemInfo, so pointers from info() are dead afterwards, while a
    // file's object stays and takes over the values. Between a file and an archive entry no names
    // or sizes are taken.
    if (archiveEntry && other.archiveEntry)
        itemInfo.reset(other.itemInfo->clone());
    else if (!archiveEntry && !other.archiveEntry)
        static_cast<ItemFileInfo *>(info())->assign(*static_cast<const ItemFileInfo *>(other.info()));
    datesOfSidecars = other.datesOfSidecars;
    resetInfo();
}

// Must not be called for an archive entry, because of the cast to ItemFileInfo.
void ItemData::takeWrittenFile(const WrittenFile &file)
{
    static_cast<ItemFileInfo *>(info())->setFacts(file.facts);
    datesOfSidecars = file.sidecarDates;
    updateLabels();
    if (file.change == Written::Picture) {
        invalidateThumbnail();
        invalidateInfo();
        return;
    }
    // Has to be asked before takeMetadata(), which may fill the image information and so change
    // the answer.
    const bool wasRead = imageInfo().wasRead();
    takeMetadata(file.info);
    // The loader reads the rest, and decides between the file's marks and the catalog's.
    setFlags(ThumbnailLoaded, has(ThumbnailLoaded) && file.change == Written::Marks);
    // The loader has not come to this file yet, or came while it was being written, and the catalog lacks what it says.
    if (!wasRead)
        setFlags(ThumbnailLoaded | InfoRead, false);
    if (file.change == Written::Metadata)
        setFlags(InfoStale, true);
}

// Another program may have cleaned the catalog, and what goes to an id that is gone is lost without a word.
bool ItemData::hasCatalogRow() const
{
    return catalogId > 0 && CDB::instance()->getFolderOfImage(catalogId) >= 0;
}

void ItemData::applyCatalogRow(const CatalogEntry &entry)
{
    applyCatalogRow(entry.imageId, entry.rating, entry.colorLabel, entry.tagged);
}

// Sets the tag but never clears it. A caller that wants it cleared must do so first, as
// takeCatalogMarks() does.
void ItemData::applyCatalogRow(int id, int rating, int colorLabel, bool tagged)
{
    catalogId = id;
    ratingLabel = packMarks(rating, colorLabel);
    if (tagged)
        setFlags(Tagged, true);
}

bool ItemData::takeCatalogMarks(const CatalogEntry &entry, bool hasCategories)
{
    const quint32 marks = (entry.tagged ? quint32(Tagged) : 0) | (hasCategories ? quint32(HasCategories) : 0);
    // The comparison has to come before the flags and marks are overwritten below. A change among
    // the categories that leaves HasCategories as it was is not reported, though the cached names
    // are dropped all the same.
    const bool isNew = ratingLabel != quint32(packMarks(entry.rating, entry.colorLabel))
        || (flags() & (Tagged | HasCategories)) != marks;
    setFlags(Tagged | HasCategories, false);
    setFlags(marks, true);
    applyCatalogRow(entry);
    forgetCatalogTagLabels();
    return isNew;
}

void ItemData::forgetCatalogTagLabels()
{
    if (details().tagLabels)
        ownDetails().tagLabels.reset();
    updateLabels();
}

void ItemData::updateCategoryFlag()
{
    if (catalogId > 0)
        setFlags(HasCategories, CDB::instance()->imageHasTag(catalogId));
}

// An empty answer is cached too, so a picture without categories is asked about once, until
// forgetCatalogTagLabels(). Without an id nothing is cached, and a row that comes later is still
// found.
QString ItemData::catalogTagLabels() const
{
    if (!details().tagLabels && catalogId >= 0)
        ownDetails().tagLabels = CDB::instance()->getImagesTagLabels({ catalogId }).join(':');
    return details().tagLabels.value_or(QString());
}

// The two member pointers let ratings and colour labels share the path: by id if the row still
// exists, else by path, keeping the id returned. Archive entries and ".." have no path of their
// own to store under, so without a row their mark stays in the record.
template <class ById, class ByName>
void ItemData::storeMark(int mark, bool alsoInFile, ById setById, ByName setByName)
{
    CDB *catalog = CDB::instance();
    if (alsoInFile && !catalog->isConnected())
        return; // the file has it
    if (hasCatalogRow())
        (catalog->*setById)(catalogId, mark, fileSize(), QDateTime());
    else if (isRenamable())
        catalogId = (catalog->*setByName)(filePath(), mark, fileSize(), lastModified());
}

void ItemData::setRating(int rating, bool alsoInFile)
{
    rating = qBound(0, rating, 5);
    storeMark(rating, alsoInFile, &CDB::setRatingById, &CDB::setRating);
    // Replaces the low byte and leaves the colour label above it: 0x302 with a rating of 5 becomes
    // 0x305.
    ratingLabel = (ratingLabel & ~0xFFu) | rating;
    updateLabels();
}

void ItemData::setColorLabel(int label, bool alsoInFile)
{
    label = qBound(0, label, 10);
    storeMark(label, alsoInFile, &CDB::setColorLabelById, &CDB::setColorLabel);
    // Keeps the low byte, the rating, and puts the label above it: 0x305 with label 10 becomes
    // 0xA05.
    ratingLabel = (ratingLabel & 0xFF) | label << 8;
    updateLabels();
}

// The record takes the tag in any case; the catalog gets it only on request and only for real
// files and folders.
void ItemData::setTagged(bool tagged, bool writeCatalog)
{
    setFlags(Tagged, tagged);
    if (!writeCatalog || !isRenamable())
        return;
    if (hasCatalogRow())
        CDB::instance()->setTaggedById(catalogId, tagged);
    else
        catalogId = CDB::instance()->setTagged(filePath(), tagged, fileSize(), lastModified());
}

void ItemData::assignCategory(int tagId)
{
    if (!isRenamable())
        return;
    if (hasCatalogRow())
        CDB::instance()->assignTagRaw(catalogId, tagId);
    else
        catalogId = CDB::instance()->assignTag(filePath(), tagId, lastModified(), fileSize());
    // Without a positive id the catalog has not stored the category, so the flag doesn't claim
    // one.
    setFlags(HasCategories, catalogId > 0);
    forgetCatalogTagLabels();
}

void ItemData::unassignCategory(int tagId)
{
    if (catalogId > 0)
        CDB::instance()->unassignTag(catalogId, tagId);
    forgetCatalogTagLabels();
}

void ItemData::clearCategories()
{
    if (catalogId > 0)
        CDB::instance()->clearImageTags(catalogId);
    forgetCatalogTagLabels();
}
