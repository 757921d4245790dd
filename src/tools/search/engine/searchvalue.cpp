// Where the value of each field comes from.
#include "tools/search/engine/searchfieldtable.h"
#include "tools/search/engine/searchfilevalues.h"
#include "tools/search/engine/searchitem.h"

#include "catalog/cdb.h"
#include "core/mythumbsettings.h"
#include "core/pathparts.h"
#include "disk/sidefiles/companionfiles.h"
#include "disk/sidefiles/sidefile.h"
#include "image/zovfrontend.h"
#include "metadata/exif/exiftext.h"
#include "metadata/keywords.h"
#include "metadata/metadatablocks.h"
#include "metadata/writing/colorlabels.h"

#include <QDateTime>
#include <QtEndian>

QString SearchContext::description(const QString &path)
{
    std::lock_guard guard(mutex);
    return file.description(path);
}

std::optional<SearchContext::Marks> SearchContext::marks(const QString &path)
{
    const std::lock_guard guard(mutex);
    if (const QString folder = folderOfPath(path); folder != folderOfMarks) {
        folderOfMarks = folder;
        marksByName.clear();
        const QHash<QString, CatalogEntry> rows = CDB::instance()->getFolderImages(folder, false);
        QHash<int, QSet<int>> categories;
        QVector<int> imageIds;
        for (const CatalogEntry &row : rows)
            imageIds.append(row.imageId);
        for (const auto &[imageId, tagId] : CDB::instance()->getImagesTags(imageIds))
            categories[imageId].insert(tagId);
        for (auto row = rows.begin(); row != rows.end(); ++row)
            marksByName.insert(row.key(), { row->rating, row->colorLabel, categories.value(row->imageId) });
    }
    const auto known = marksByName.constFind(fileNameOfPath(path));
    return known == marksByName.constEnd() ? std::nullopt : std::optional(*known);
}

// ---- The file ----

const platform::FileFacts &SearchFileValues::facts()
{
    if (!fileFacts)
        fileFacts = platform::readFileFacts(path);
    return *fileFacts;
}

const ZovFileInfo &SearchFileValues::information()
{
    if (!info) {
        info.emplace();
        QString folder, name;
        if (!imageId)
            ZOV::loadInfo(path, *info, true);
        else if (!CDB::instance()->getImageMeta(imageId, folder, name, *info))
            info->clear();
    }
    return *info;
}

const ZOV_TAG_LIST *SearchFileValues::exifTags()
{
    if (!tags)
        tags.emplace(zovExifGetTagList(information().info.metadata, 0), zovExifFreeTagList);
    return tags->get();
}

const IptcFields &SearchFileValues::iptc()
{
    if (!iptcFields) {
        iptcFields.emplace();
        iptcFields->fromMetadata(information().info.metadata);
    }
    return *iptcFields;
}

// Read from the file also for the catalog, which does not learn of a sidecar that was changed later.
const XmpMetadata &SearchFileValues::xmp()
{
    if (xmpPacket)
        return *xmpPacket;
    xmpPacket.emplace();
    ZovFileInfo file;
    if (imageId)
        ZOV::loadInfo(path, file, true);
    xmpPacket->load(imageId ? file.info.metadata : information().info.metadata);
    return *xmpPacket;
}

// ---- Marks ----

// A backup has those of an earlier version, and would show its photo twice. What we can't read may have a sidecar.
bool SearchFileValues::mayGiveMarks()
{
    return !isSideFile(fileNameOfPath(path)) && (isPictureOrFilm(path) || information().isValid());
}

QVariant SearchFileValues::rating()
{
    if (const auto known = context.marks(path))
        return known->rating;
    return mayGiveMarks() ? xmp().rating() : QVariant();
}

QVariant SearchFileValues::colorLabel()
{
    if (const auto known = context.marks(path))
        return known->colorLabel;
    return mayGiveMarks() ? colorLabelOf(xmp(), MyThumbSettings::instance()->metadataOptions) : QVariant();
}

std::optional<QSet<int>> SearchFileValues::categories()
{
    if (const auto known = context.marks(path))
        return known->categories;
    if (!mayGiveMarks())
        return std::nullopt;
    const MetadataUpdateOptions &options = MyThumbSettings::instance()->metadataOptions;
    if (!options.importKeywords)
        return QSet<int>();
    const ZOV_FILEINFO &file = information().info;
    return CDB::instance()->getTagsOfKeywords(
        keywordsForCatalog(file.metadata, !(file.flags & ZOV_INFO_SIDECAR_MERGED), options), options.useOther);
}

// ---- EXIF ----

static quint32 unsigned32(const ZOV_TAG_LIST &tags, const uint8_t *bytes)
{
    return tags.bigEndian ? qFromBigEndian<quint32>(bytes) : qFromLittleEndian<quint32>(bytes);
}

static QVariant integerValue(const ZOV_TAG_LIST &tags, const ZOV_TAG &item)
{
    const bool isShort = item.type == ZOV_TAG_SHORT || item.type == ZOV_TAG_SSHORT;
    quint32 value = item.value;
    if (isShort && item.count == 2) { // some cameras store the ISO value twice
        const auto *bytes = reinterpret_cast<const uint8_t *>(&item.value);
        value = tags.bigEndian ? qFromBigEndian<quint16>(bytes) : qFromLittleEndian<quint16>(bytes);
    }
    if (item.type == ZOV_TAG_SSHORT)
        return int(qint16(value));
    return item.type == ZOV_TAG_SLONG ? QVariant(int(value)) : QVariant(value);
}

static QVariant valueOf(const ZOV_TAG_LIST &tags, const ZOV_TAG &item)
{
    const uint8_t *bytes = item.data ? item.data : reinterpret_cast<const uint8_t *>(&item.value);
    const QByteArray raw = QByteArray::fromRawData(reinterpret_cast<const char *>(bytes), int(item.size));
    if (exifTagNeedsRawValue(item.tag))
        return exifTagValueText(item.tag, QByteArray(raw.constData(), raw.size())).trimmed();
    switch (item.type) {
    case ZOV_TAG_SHORT:
    case ZOV_TAG_LONG:
    case ZOV_TAG_SSHORT:
    case ZOV_TAG_SLONG:
        return item.data ? QVariant() : integerValue(tags, item);
    case ZOV_TAG_ASCII:
        return exifTagValueText(item.tag, raw.left(raw.indexOf('\0'))).trimmed();
    case ZOV_TAG_RATIONAL:
        if (item.data && item.size == 8) {
            const quint32 divisor = unsigned32(tags, item.data + 4);
            return divisor ? QVariant(double(unsigned32(tags, item.data)) / divisor) : QVariant();
        }
        return {};
    default:
        return {};
    }
}

// From the picture's own directories. Without a tag, the texts of all.
static QVariant exifTagValue(const ZOV_TAG_LIST *tags, int tag)
{
    QStringList texts;
    for (int i = 0; tags && i < tags->count; ++i) {
        const ZOV_TAG &item = tags->items[i];
        if (!(item.ifd & (ZOV_IFD_MAIN | ZOV_IFD_EXIF)) || (tag && item.tag != tag))
            continue;
        const QVariant value = valueOf(*tags, item);
        if (tag && value.isValid())
            return value;
        if (value.isValid())
            texts.append(
                value.userType() == QMetaType::Double ? QString::number(value.toDouble(), 'f', 3) : value.toString());
    }
    return tag ? QVariant() : texts;
}

static QVariant exifDay(const ZOV_METADATA_BLOCK *blocks, int kind)
{
    const QDateTime date = exifDate(blocks,
        kind == FieldExifDateTaken           ? ZOV_EXIF_DATE_TAKEN
            : kind == FieldExifDateDigitized ? ZOV_EXIF_DATE_DIGITIZED
                                             : ZOV_EXIF_DATE_MODIFIED);
    return date.isValid() ? date.date() : QVariant();
}

// ---- The fields ----

static QVariant dateOf(qint64 milliseconds)
{
    return milliseconds == platform::FileFacts::noTime ? QVariant() : QDateTime::fromMSecsSinceEpoch(milliseconds);
}

// Films and sounds have none.
static QVariant sideOf(int side)
{
    return side > 0 ? QVariant(side) : QVariant();
}

static QVariant metadataValue(const SearchFieldTableRow &row, SearchFileValues &file)
{
    using Row = SearchFieldTableRow;
    switch (row.kind) {
    case FieldExifDate:
    case FieldExifDateTaken:
    case FieldExifDateDigitized:
        return exifDay(file.information().info.metadata, row.kind);
    case FieldIptcKeywords:
    case FieldIptcSupplementalCategories:
        return file.iptc().list(row.field()->tag);
    case Row::AllIptc:
        return file.iptc().allValues();
    case Row::AllExif:
        return exifTagValue(file.exifTags(), 0);
    case Row::AllXmp:
    case Row::AllXmpNumbers:
        return file.xmp().allValues();
    }
    if (isExifField(row.kind))
        return exifTagValue(file.exifTags(), row.field()->tag);
    if (isIptcField(row.kind))
        return file.iptc().text(row.field()->tag, ", ");
    if (isXmpField(row.kind))
        return file.xmp().value(row.field()->xmpPath);
    return {};
}

QVariant SearchItem::fieldValue(const QString &key, SearchFileValues &file)
{
    using Row = SearchFieldTableRow;
    const SearchFieldTableRow *row = searchFieldRow(key);
    if (!row)
        return {};
    switch (row->kind) {
    case FieldAccessedDate:
        return dateOf(file.facts().accessed);
    case FieldCreationDate:
        return dateOf(file.facts().created);
    case FieldModifiedDate:
        return dateOf(file.facts().modified);
    case FieldAnnotation:
        return file.description();
    case FieldRating:
        return file.rating();
    case FieldColorLabel:
        return file.colorLabel();
    case FieldWidth:
        return sideOf(file.information().info.width);
    case FieldHeight:
        return sideOf(file.information().info.height);
    case FieldComment:
        return file.information().info.comment ? QVariant(QString::fromUtf8(file.information().info.comment))
                                               : QVariant();
    case Row::Pathname:
        return file.path.left(file.path.lastIndexOf('/'));
    default:
        return metadataValue(*row, file);
    }
}
