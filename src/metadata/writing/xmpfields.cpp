#include "metadata/writing/xmpfields.h"

#include "core/metadataupdateoptions.h"
#include "metadata/iptc/iptcblocks.h"
#include "metadata/keywords.h"
#include "metadata/writing/colorlabels.h"
#include "metadata/writing/photometadata.h"
#include "metadata/xmp/iptcxmpmap.h"
#include "metadata/xmp/xmpmetadata.h"
#include "metadata/xmp/xmpsupport.h"

#include <QSet>

// Empty when EXIF has none: a scan was not made at the minute in which its caption is written.
static QString dateTakenText(const ZOV_METADATA_BLOCK *blocks)
{
    tm taken, modified;
    const int found = zovExifGetDates(blocks, &taken, nullptr, &modified);
    if (!(found & (ZOV_EXIF_DATE_TAKEN | ZOV_EXIF_DATE_MODIFIED)))
        return QString();
    const tm &date = found & ZOV_EXIF_DATE_TAKEN ? taken : modified;
    return QString::asprintf("%04d-%02d-%02dT%02d:%02d:%02d", date.tm_year + 1900, date.tm_mon + 1, date.tm_mday,
        date.tm_hour, date.tm_min, date.tm_sec);
}

namespace {

struct KeywordChange {
    bool isEmpty() const { return added.isEmpty() && removed.isEmpty(); }

    QStringList added, removed;
};

} // namespace

static QStringList without(QStringList list, const QStringList &others)
{
    for (const QString &text : others)
        list.removeAll(text);
    list.removeAll(QString());
    list.removeDuplicates();
    return list;
}

static KeywordChange keywordChange(const XmpMetadata &xmp, const QVariantMap &fields, int flags)
{
    KeywordChange change{ fields.value(addedKeywordsKey).toStringList(),
        fields.value(removedKeywordsKey).toStringList() };
    if (fields.contains(allKeywordsKey)) {
        const QStringList wanted = fields.value(allKeywordsKey).toStringList();
        QStringList flat, hierarchical;
        xmp.keywords(flat, hierarchical);
        const QStringList present = combinedKeywords(flat, hierarchical);
        if (present.isEmpty() || !(flags & XmpOnlyWhereEmpty))
            change.added += without(wanted, present);
        if (!(flags & (XmpOnlyWhereEmpty | XmpAddKeywords))) {
            change.removed += without(present, wanted);
            // An editor doesn't show the upper levels, which files repeat as keywords of their own.
            for (const QString &level : xmp::levelsOf(change.removed) - xmp::levelsOf(wanted))
                change.removed.append(level);
        }
    }
    change.added = without(change.added, {});
    change.removed = without(change.removed, change.added);
    return change;
}

static void changeXmpKeywords(XmpMetadata &xmp, const KeywordChange &change, const QStringList &iptcKeywords)
{
    QStringList flat, hierarchical;
    xmp.keywords(flat, hierarchical);
    // Programs that find keywords in XMP don't look further.
    if (flat.isEmpty() && hierarchical.isEmpty()) {
        for (const QString &keyword : iptcKeywords) {
            flat.append(xmp::leafOf(keyword));
            if (keyword.contains('|'))
                hierarchical.append(keyword);
        }
    }
    hierarchical = without(hierarchical, change.removed);
    for (const QString &path : change.removed) {
        const QString leaf = xmp::leafOf(path);
        const auto isItsLeaf = [&](const QString &other) { return xmp::leafOf(other) == leaf; };
        if (std::none_of(hierarchical.begin(), hierarchical.end(), isItsLeaf))
            flat = without(flat, { path, leaf });
    }
    for (const QString &path : change.added) {
        if (flat.contains(path))
            continue; // a word that stands there already needs no path of one level
        flat.append(xmp::leafOf(path));
        hierarchical.append(path);
    }
    xmp.setKeywords(without(flat, {}), without(hierarchical, {}));
}

// `all` are the packet's keywords, in the form that IPTC is to have.
static QStringList changedIptcKeywords(const QStringList &present, const KeywordChange &change, const QStringList &all,
    const MetadataUpdateOptions &options)
{
    if (present.isEmpty())
        return all;
    QStringList keywords;
    for (const QString &keyword : present) {
        const QString path = keywordPath(keyword, options);
        const auto names = [&](const QString &removed) { return path == removed || path == xmp::leafOf(removed); };
        if (all.contains(keyword) || std::none_of(change.removed.begin(), change.removed.end(), names))
            keywords.append(keyword);
    }
    for (const QString &path : change.added) {
        if (!keywords.contains(path) && !keywords.contains(xmp::leafOf(path)))
            keywords.append(options.writeHierarchical ? path : xmp::leafOf(path));
    }
    return keywords;
}

// The records are what the packet said before and after the change. A file without IPTC data gets all of it;
// else what the packet doesn't share, or says in other words, stays.
static bool changeIptc(ZOV_METADATA_BLOCK **blocks, const ZOV_IPTC &before, const ZOV_IPTC &after,
    KeywordChange keywords, const MetadataUpdateOptions &options)
{
    const bool isNew = !zovIptcHasBlock(*blocks);
    const QStringList former = iptcTexts(&before, IptcKeywords), present = iptcTexts(&after, IptcKeywords);
    keywords.added += without(present, former);
    keywords.removed += without(former, present);
    IptcRecord record;
    readIptcRecord(*blocks, &record, IptcUtf8);
    bool changed = false;
    for (int dataset = 0; dataset < IptcDatasetCount; ++dataset) {
        QStringList texts = iptcTexts(&after, dataset);
        if (!isNew && (dataset == IptcKeywords ? keywords.isEmpty() : texts == iptcTexts(&before, dataset)))
            continue;
        if (dataset == IptcKeywords)
            texts = changedIptcKeywords(iptcTexts(&record, dataset), keywords, present, options);
        if (texts == iptcTexts(&record, dataset))
            continue;
        setIptcTexts(&record, dataset, texts);
        changed = true;
    }
    return !changed || storeIptcRecord(blocks, &record, options.utf8Save, zovIptcDigestIsCurrent(*blocks));
}

static void applyField(XmpMetadata &xmp, const QString &key, const QVariant &value, int flags,
    const MetadataUpdateOptions &options, const ZOV_METADATA_BLOCK *blocks)
{
    if (key == colorLabelKey) {
        if (value.toInt() != colorLabelOf(xmp, options))
            setColorLabel(xmp, value.toInt(), options);
    } else if (key == renamedFacesKey) {
        const QStringList names = value.toStringList();
        for (int i = 0; i + 1 < names.size(); i += 2)
            xmp.renameFaces(names[i], names[i + 1]);
    } else if ((flags & XmpOnlyWhereEmpty) && !xmp.value(key.toUtf8()).isEmpty()) {
        return;
    } else if (value.toStringList().size() > 1) {
        xmp.setList(key, value.toStringList());
    } else if (key == "xmp.Rating") {
        // Other programs also write -1 and "4.0".
        if (value.toInt() != xmp.rating())
            xmp.setRating(value.toInt());
    } else if (value.toString() != dateTakenPlaceholder) {
        xmp.setValue(key, value.toString());
    } else if (const QString date = dateTakenText(blocks); !date.isEmpty()) {
        xmp.setValue(key, date);
    }
}

static bool changePacket(ZOV_METADATA_BLOCK **blocks, int flags, const MetadataUpdateOptions &options,
    const KeywordChange &keywords, const std::function<void(XmpMetadata &)> &change)
{
    XmpMetadata xmp(*blocks);
    if (!xmp.isValid())
        return false;
    const bool hierarchical = options.writeHierarchical;
    IptcRecord before, after;
    xmp.toIptcRecord(&before, hierarchical, false);
    const auto properties = xmp.properties();
    change(xmp);
    xmp.toIptcRecord(&after, hierarchical, false);
    EditedMetadata unchanged;
    return xmp.save(xmp.properties() == properties ? &unchanged.blocks : blocks)
        && (!(flags & XmpAlsoIptc) || changeIptc(blocks, before, after, keywords, options));
}

bool applyXmpFields(
    ZOV_METADATA_BLOCK **blocks, const QVariantMap &fields, int flags, const MetadataUpdateOptions &options)
{
    const KeywordChange keywords = keywordChange(XmpMetadata(*blocks), fields, flags);
    return changePacket(blocks, flags, options, keywords, [&](XmpMetadata &xmp) {
        for (auto field = fields.begin(); field != fields.end(); ++field) {
            if (field.key() != allKeywordsKey && field.key() != addedKeywordsKey && field.key() != removedKeywordsKey)
                applyField(xmp, field.key(), field.value(), flags, options, *blocks);
        }
        const bool isWholeList = fields.contains(allKeywordsKey) && !(flags & (XmpAddKeywords | XmpOnlyWhereEmpty));
        if (!keywords.isEmpty())
            changeXmpKeywords(xmp, keywords, isWholeList ? QStringList() : iptcKeywordsOf(*blocks));
    });
}

bool applyXmpChange(ZOV_METADATA_BLOCK **blocks, const std::function<void(XmpMetadata &)> &change, int flags,
    const MetadataUpdateOptions &options)
{
    return changePacket(blocks, flags, options, {}, change);
}

bool writeXmpFieldsToFile(
    const QString &path, const QVariantMap &fields, int flags, const MetadataUpdateOptions &options)
{
    const auto change = [&](ZOV_METADATA_BLOCK **blocks) { return applyXmpFields(blocks, fields, flags, options); };
    int writing = WriteAllowedBlocks;
    if (flags & XmpWherePossible)
        writing |= WriteWherePossible;
    if (flags & XmpAlsoFile)
        writing |= WriteAlsoFile;
    if (flags & XmpAnyFormat)
        writing |= WriteAnyFormat;
    return changeMetadata(path, change, options, writing);
}
