#include "metadata/writing/xmpfields.h"

#include "core/knownformats.h"
#include "core/mythumbsettings.h"
#include "metadata/iptc/iptcblocks.h"
#include "metadata/writing/exiftooljson.h"
#include "metadata/writing/metadatatarget.h"
#include "metadata/xmp/iptcxmpmap.h"
#include "metadata/xmp/xmpmetadata.h"

static QString dateTakenText(const ZOV_METADATA_BLOCK *blocks)
{
    tm taken, modified;
    const int found = zovExifGetDates(blocks, &taken, nullptr, &modified);
    if (!(found & (ZOV_EXIF_DATE_TAKEN | ZOV_EXIF_DATE_MODIFIED)))
        return QDateTime::currentDateTime().toString(Qt::ISODate);
    const tm &date = found & ZOV_EXIF_DATE_TAKEN ? taken : modified;
    return QString::asprintf("%04d-%02d-%02dT%02d:%02d:%02d", date.tm_year + 1900, date.tm_mon + 1, date.tm_mday,
        date.tm_hour, date.tm_min, date.tm_sec);
}

static void applyKeywords(XmpMetadata &xmp, QStringList paths, int flags)
{
    QStringList flat, hierarchical;
    xmp.keywords(flat, hierarchical);
    const QStringList existing = combinedKeywords(flat, hierarchical);
    if ((flags & XmpOnlyWhereEmpty) && !existing.isEmpty())
        return;
    if (flags & XmpAddKeywords)
        paths = existing + paths;
    paths.removeAll(QString());
    paths.removeDuplicates();
    xmp.setCategoryPaths(paths);
}

static void applyField(
    XmpMetadata &xmp, const QString &key, const QVariant &value, int flags, const ZOV_METADATA_BLOCK *blocks)
{
    const QStringList texts = value.toStringList();
    if (key == "HierarchicalKeyword") {
        applyKeywords(xmp, texts, flags);
    } else if ((flags & XmpOnlyWhereEmpty) && !xmp.value(key.toUtf8()).isEmpty()) {
        return;
    } else if (texts.size() > 1) {
        xmp.setList(key, texts);
    } else if (key == "xmp.Rating") {
        if (value.toInt() != 0 || xmp.rating() != 0)
            xmp.setRating(value.toInt());
    } else {
        xmp.setValue(key, value.toString() == dateTakenPlaceholder ? dateTakenText(blocks) : value.toString());
    }
}

bool applyXmpFields(ZOV_METADATA_BLOCK **blocks, const QVariantMap &fields, int flags)
{
    const MyThumbSettings *settings = MyThumbSettings::instance();
    const bool hierarchical = settings->metadataOptions.writeHierarchical;
    XmpMetadata xmp(*blocks);
    if (!xmp.isValid())
        return false;

    IptcRecord before, after, record;
    if (flags & XmpAlsoIptc)
        xmp.toIptcRecord(&before, hierarchical, false);
    for (auto field = fields.begin(); field != fields.end(); ++field)
        applyField(xmp, field.key(), field.value(), flags, *blocks);
    if (flags & XmpAlsoIptc) {
        xmp.toIptcRecord(&after, hierarchical, false);
        readIptcRecord(*blocks, &record, IptcUtf8);
        xmp.toIptcRecord(&record, hierarchical, true);
        clearRemovedDatasets(&record, &before, &after);
    }
    return xmp.save(blocks) && (!(flags & XmpAlsoIptc) || storeIptcRecord(blocks, &record, settings->utf8Save));
}

bool writeXmpFieldsToFile(
    const QString &path, const QVariantMap &fields, int flags, const MetadataUpdateOptions &options)
{
    const bool bySettings = options.updateFlags == -1;
    if (bySettings && !options.updateSidecar && isCameraRawFile(path))
        return writeXmpFieldsWithExifTool(path, fields);

    EditedMetadata metadata = readMetadataForWrite(path, options);
    const bool hadIptc = zovHasMetadataBlock(metadata.blocks, ZOV_BLOCK_PHOTOSHOP);
    const bool hadXmp = zovHasMetadataBlock(metadata.blocks, ZOV_BLOCK_XMP);
    if (!applyXmpFields(&metadata.blocks, fields, flags))
        return false;
    if (bySettings && !metadata.fromSidecar) {
        if (!hadIptc && !(options.exportFlags & MetadataUpdateOptions::ExportIptc))
            zovRemoveMetadataBlocks(&metadata.blocks, ZOV_BLOCK_PHOTOSHOP);
        if (!hadXmp && !(options.exportFlags & MetadataUpdateOptions::ExportXmp))
            zovRemoveMetadataBlocks(&metadata.blocks, ZOV_BLOCK_XMP);
    }
    return writeMetadataBlocksToFile(path, metadata, options);
}
