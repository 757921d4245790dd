// What a caller knows of one file whose name, label or caption is built from a template.
// A cheap value, used by one thread. Plain pointers are borrowed and must outlive the expansion.
#pragma once

#include <QDateTime>
#include <QString>

#include <memory>

class ItemInfo;
class TemplateFileCache;
struct ZOV_BITMAP;
struct ZOV_FILEINFO;
struct ZOV_METADATA_BLOCK;

struct TemplateData {
    enum Flag : quint32 {
        HasFileSize = 0x1,
        HasDates = 0x2,
        HasAnnotation = 0x4,
        HasCommentText = 0x8,
        HasItemSource = 0x10,
        HasRatingAndLabel = 0x20,
        IsFolder = 0x800,
        IsTagged = 0x1000,
        NoCounter = 0x2000,
        EscapeHtml = 0x4000,
        UseMediaInfo = 0x20000,
        TemporaryCache = 0x100000,
        // The result names a file: "/" and control characters inside values become "-".
        ForFileName = 0x200000,
    };
    enum DateKind { Created, Modified, Accessed };

    TemplateData() = default;
    explicit TemplateData(const QString &filePath, const ZOV_BITMAP *sourceBitmap = nullptr);
    // For texts that go into the metadata of this file.
    static TemplateData forMetadataOf(const QString &filePath, const ZOV_FILEINFO *loadedImage = nullptr);

    // Both set HasItemSource: the first takes the object over, the second only points at it.
    void setItemSource(ItemInfo *info);
    void borrowItemSource(const ItemInfo *info);
    // Fills in the ImageID, rating, label and tag state of `path`.
    void readCatalogInfo();

    // Each answers from the first source that the record has.
    qint64 effectiveFileSize() const;
    QDateTime fileDate(DateKind kind) const;
    quint32 effectiveRatingAndLabel() const;
    const ZOV_METADATA_BLOCK *metadataList() const;
    const ZOV_FILEINFO *imageInfo() const;

    quint32 flags = 0;
    int counter = 0; // negative: "#" is an ordinary character
    std::shared_ptr<const ItemInfo> itemSource;
    const ZOV_FILEINFO *loadedImage = nullptr;
    const ZOV_BITMAP *bitmap = nullptr;
    const ZOV_METADATA_BLOCK *metadata = nullptr;
    const char *rawComment = nullptr;
    int listIndex = 0;
    int listCount = 0;
    int catalogImageId = -1;
    int zoom = 0;
    quint32 ratingAndLabel = 0; // label << 8 | rating
    int keepSlash = 0;          // not 0: the result is text to show, not a name
    bool gpsText = true;        // false: decimal degrees
    bool nativeSeparators = false;
    const ZOV_FILEINFO *destination = nullptr;
    qint64 fileSize = 0;
    QDateTime createdDate;
    QDateTime modifiedDate;
    QDateTime accessedDate;
    QString annotation;
    QString commentText;
    QString outputName;
    TemplateFileCache *fileCache = nullptr;
    QString path;
};
