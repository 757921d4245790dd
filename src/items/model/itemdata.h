// The record of one file, folder or archive entry in a file list. An ItemModel owns its records
// and hands out pointers; jobs also make records of their own. It belongs to the GUI thread. The
// thumbnail loader may read names, dates and flags of records that their model keeps alive.
//
// A folder may hold tens of thousands, so all that only a loaded or painted item needs lies in a
// second block. It is made when it is first written, and copies share it until one of them changes it.
#pragma once

#include "items/model/iteminfo.h"
#include "metadata/sidecarfile.h"

#include <QIcon>
#include <QImage>
#include <QSharedDataPointer>
#include <QStringList>
#include <QVariantMap>
#include <QVector>

#include <atomic>
#include <functional>
#include <memory>

class QFileIconProvider;
class TypedPattern;
class TemplateFileCache;
class XmpMetadata;
struct CatalogEntry;
struct TemplateData;
struct ThumbLoadResult;
struct WrittenFile;
struct FaceRegion;
struct ZOV_IPTC;
struct ZOV_METADATA_BLOCK;
class ZovFileInfo;

class ItemData {
public:
    // The catalog stores its metadata mask with these values.
    enum Flag : quint32 {
        ThumbnailLoaded = 0x1,
        InfoRead = 0x2, // successfully or not
        InfoValid = 0x4,
        ThumbnailStale = 0x8, // make it from the file, not from the catalog
        ParentEntry = 0x10,
        HasIptc = 0x20,
        HasExif = 0x40,
        HasXmp = 0x80,
        HasGps = 0x100,
        HasIccProfile = 0x200,
        EmbeddedThumbnail = 0x400,
        AutoRotated = 0x800,
        Tagged = 0x4000,
        HasCategories = 0x8000,
        HasFaceRegions = 0x10000,
        InfoStale = 0x20000, // read the file again and refresh its catalog row
        ReducedThumbnail = 0x40000,
        SidecarMerged = 0x80000,
    };

    // The list filter. Alone, ShowAudio and ShowVideo mean "nothing else"; OnlyTagged and
    // OnlyUntagged count only alone.
    enum Filter : quint32 {
        ShowImages = 0x1,
        ShowAudio = 0x2,
        ShowVideo = 0x4,
        ShowText = 0x10,
        ShowArchives = 0x20,
        ShowDocuments = 0x40,
        ShowFolders = 0x80,
        ShowParentEntry = 0x100,
        ShowOthers = 0x200,
        HideCustom1 = 0x400,
        ShowCustom2 = 0x800,
        OnlyTagged = 0x1000,
        OnlyUntagged = 0x2000,
    };

    explicit ItemData(const QFileInfo &file);
    explicit ItemData(const ArchiveEntry &entry);
    // With parentEntry: the ".." of the folder at path.
    explicit ItemData(const QString &path, bool parentEntry = false);
    ItemData(const QString &folder, const platform::FolderEntry &entry);
    ItemData(const ItemData &other);
    ItemData &operator=(const ItemData &) = delete;
    virtual ~ItemData();

    // Names, size and dates
    ItemInfo *info() const { return itemInfo.get(); }
    QString fileName() const;
    QString filePath() const;
    QString folderPath() const; // ends with "/"
    QString canonicalFilePath() const;
    QString baseName() const;
    QString suffix() const;
    QString archivePath() const; // the archive file that holds the entry
    qint64 fileSize() const { return itemInfo->size(); }
    QDateTime lastModified() const { return itemInfo->lastModified(); }
    QDateTime created() const { return itemInfo->birthTime(); }
    // As SidecarDates tells them. Only the listing of a folder knows them.
    qint64 sidecarDates() const { return datesOfSidecars; }
    void setSidecarDates(qint64 dates) { datesOfSidecars = dates; }
    // Takes the dates of a new listing. True when a sidecar has changed: the loader reads the file again, and until
    // then the record shows what it has.
    bool followSidecars(qint64 dates);
    const QDateTime &exifDateTaken() const;
    const QDateTime &exifDateModified() const;
    bool isDir() const { return itemInfo->isDir(); }
    bool isParentEntry() const { return has(ParentEntry); }
    bool isArchiveEntry() const { return archiveEntry; }
    bool isRenamable() const { return !archiveEntry && !isParentEntry(); }
    bool isFileOnDisk() const { return isRenamable() && !isDir(); }
    uint fileTypeFlags() const;
    bool isArchive() const;
    void rename(const QString &newName); // the record only, not the file
    QString description() const;
    void setDescriptionText(const QString &text); // the record only

    // Flags and marks
    quint32 flags() const { return flagWord.load(std::memory_order_relaxed); }
    bool isTagged() const { return has(Tagged); }
    bool hasCatalogCategories() const { return has(HasCategories); }
    bool hasExif() const { return has(HasExif); }
    bool hasIptc() const { return has(HasIptc); }
    bool hasXmp() const { return has(HasXmp); }
    bool hasGps() const { return has(HasGps); }
    bool hasIccProfile() const { return has(HasIccProfile); }
    bool hasFaceRegions() const { return has(HasFaceRegions); }
    bool showsEmbeddedThumbnail() const { return has(EmbeddedThumbnail); }
    bool isAutoRotated() const { return has(AutoRotated); }
    bool hasReducedThumbnail() const { return has(ReducedThumbnail); }
    bool hasMergedSidecar() const { return has(SidecarMerged); }
    bool isThumbnailLoaded() const { return has(ThumbnailLoaded); }
    bool isLoaded(bool thumbnail) const { return has(thumbnail ? ThumbnailLoaded : InfoRead); }
    bool isCompanion() const { return companion; }
    void setIsCompanion(bool on) { companion = on; }
    bool hasCompanions() const { return withCompanions; }
    void setHasCompanions(bool on) { withCompanions = on; }
    int scanMark() const { return mark; }
    void setScanMark(int value) { mark = value; }
    static quint32 loadFlagsToItemFlags(quint32 loadFlags);
    static quint32 catalogFlagsToLoadFlags(quint32 itemFlags);

    bool passesFilter(quint32 filter, bool byExtension) const;

    void invalidateThumbnail();
    void invalidateInfo();
    void resetInfo();
    void refreshFrom(const ItemData &other);
    void takeWrittenFile(const WrittenFile &file);

    // Catalog
    int imageId() const { return catalogId; }
    void setImageId(int id) { catalogId = id; }
    quint32 ratingAndLabel() const { return ratingLabel; }
    int rating() const { return qMin<int>(ratingLabel & 0xFF, 5); }
    int colorLabel() const { return qMin<int>(ratingLabel >> 8, 10); }
    bool hasRating() const { return ratingLabel & 0xFF; }
    bool hasColorLabel() const { return ratingLabel >= 0x100; }
    void applyCatalogRow(const CatalogEntry &entry);
    void applyCatalogRow(int id, int rating, int colorLabel, bool tagged);
    // Another process may have changed them since. False when they are the same.
    bool takeCatalogMarks(const CatalogEntry &entry, bool hasCategories);
    void updateCategoryFlag();
    QString catalogTagLabels() const;
    // In record and catalog. What goes into the file too needs no catalog.
    void setRating(int rating, bool alsoInFile);
    void setColorLabel(int label, bool alsoInFile);
    void setTagged(bool tagged, bool writeCatalog);
    void assignCategory(int tagId);
    void unassignCategory(int tagId);
    void clearCategories();
    // With what a reading of the file has just given.
    void updateCatalogImageInfo(const ZovFileInfo &file);

    // Image information. Without it the readers answer an empty text, 0 or false.
    const QImage *thumbnail() const; // null when there is none
    const ZovFileInfo &imageInfo() const;
    ZOV_METADATA_BLOCK *metadata() const; // stays the record's
    int formatIndex() const;              // -1 unknown
    void loadInfo();
    bool ensureInfo(bool probe = false) const;
    void setImageInfo(ThumbLoadResult &result); // moves the information out of the result
    void setInfoValue(const ZovFileInfo &other);
    void updateMetadataFlags();
    void refreshInfoFlags(int extraFlags);
    bool imageSize(int &width, int &height, int &bitsPerPixel) const;
    int imageCount() const;
    QString typeText() const;
    QString comment() const;
    bool isGif() const;
    bool isJpeg() const;
    bool isIco() const;
    bool canEditIptc() const;
    bool canEditXmp() const;
    bool mayHaveImage() const;

    // Metadata
    unsigned exifIso() const;
    QString exifMaker() const;
    QString exifModel() const;
    QString exifShutterSpeed() const;
    QString exifAperture() const;
    QString exifExposureTime() const;
    QString exifFocalLength() const;
    double gpsLatitude() const;
    double gpsLongitude() const;
    double gpsAltitude() const;
    QStringList iptcKeywords() const;
    QStringList iptcSupplementalCategories() const;
    QString iptcValue(int dataset) const;
    bool iptcMatches(const TypedPattern &pattern) const;
    bool xmpMatches(const TypedPattern &pattern) const; // reads the file
    QList<FaceRegion> faceRegions() const;
    // rating | label << 8. Any thread.
    static int ratingLabelFromXmp(const ZovFileInfo &info, bool hasXmp);

    // Presentation
    QIcon icon(QFileIconProvider *provider, int width = -1, int height = -1) const;
    QPixmap systemIcon(int width, int height) const;
    // All that a label, tool tip or title may name. The record borrows from this one.
    void fillTemplateData(TemplateData &data) const;
    QString tooltipText(const QString &tooltipTemplate, int row, int count, TemplateFileCache *cache) const;
    // The texts under the thumbnail and their template field ids, by the appearance settings.
    // They are worked out when asked for; updateLabels only says that they are out of date.
    const QVector<QString> &labelLines() const;
    const QVector<int> &labelFields() const;
    void updateLabels() { labelsValid = false; }

private:
    struct Details;

    bool has(quint32 mask) const { return flags() & mask; }
    void setFlags(quint32 mask, bool on);
    template <class ById, class ByName>
    void storeMark(int mark, bool alsoInFile, ById setById, ByName setByName);
    const Details &details() const;
    Details &ownDetails() const;
    void dropImageInfo();
    void takeMetadata(ZovFileInfo fresh);
    void forgetCatalogTagLabels();
    bool hasFormat(std::initializer_list<int> knownFormats) const;
    QString exifText(int tag) const;
    bool gpsPosition(double *latitude, double *longitude) const;
    const ZOV_IPTC *iptcRecord() const;
    void buildLabels() const;
    bool hasCatalogRow() const;

    std::unique_ptr<ItemInfo> itemInfo;
    mutable QSharedDataPointer<Details> detailBlock;
    std::atomic<quint32> flagWord{ 0 };
    qint64 datesOfSidecars = SidecarDates::Unknown;
    int catalogId = -1;
    quint32 ratingLabel = 0;
    int mark = 0;
    bool archiveEntry = false;
    bool companion = false;
    bool withCompanions = false;
    mutable bool labelsValid = false;
};
