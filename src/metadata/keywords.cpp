/*
 * Gathers the keywords of XMP and, on demand, IPTC into one list without repeats. XMP paths go
 * first, then flat XMP words, then IPTC; the order matters, because each step skips what the
 * earlier ones have made known.
 */
#include "metadata/keywords.h"

#include "core/metadataupdateoptions.h"
#include "metadata/iptc/iptcrecord.h"
#include "metadata/xmp/xmpmetadata.h"

#include <QSet>

QStringList iptcKeywordsOf(const ZOV_METADATA_BLOCK *blocks)
{
    IptcRecord record;
    readIptcRecord(blocks, &record, IptcUtf8);
    return iptcTexts(&record, IptcKeywords);
}

QString keywordPath(QString keyword, const MetadataUpdateOptions &options)
{
    static constexpr char separators[] = { '/', '\\', ':', '.' };
    for (int i = 0; i < int(sizeof separators) && options.readHierarchical; ++i) {
        // '/' has bit 2, '\' 4, ':' 8 and '.' 16. With 10, "a/b:c.d" becomes "a|b|c.d".
        if (options.characters & 2 << i)
            keyword.replace(QLatin1Char(separators[i]), QLatin1Char('|'));
    }
    return keyword;
}

// IPTC cuts a keyword after 64 bytes, and programs differ in how they count.
static bool isCutForm(const QString &keyword, const QSet<QString> &whole)
{
    constexpr int nearLimit = 60;
    // Measured in UTF-8 bytes, not characters. Shorter keywords are never taken for cut ones, even
    // if another begins with them.
    return keyword.toUtf8().size() >= nearLimit
        && std::any_of(whole.begin(), whole.end(), [&](const QString &text) { return text.startsWith(keyword); });
}

QStringList keywordsForCatalog(const ZOV_METADATA_BLOCK *blocks, bool withIptc, const MetadataUpdateOptions &options)
{
    QStringList flat, hierarchical, keywords;
    XmpMetadata::readKeywords(blocks, flat, hierarchical);

    // Files repeat the last level of each path as a flat keyword, which might find another category of that name.
    QSet<QString> known;
    const auto add = [&](const QString &keyword) {
        if (!keyword.isEmpty() && !known.contains(keyword))
            keywords.append(keyword);
        known.insert(keyword);
    };
    for (const QString &path : hierarchical) {
        add(path.contains('|') ? path : path + '|');
        known.insert(path);
        // After "Places|Paris" a flat "Paris" is known and adds nothing; skipping empty parts
        // makes "Family|" give "Family".
        known.insert(path.section('|', -1, -1, QString::SectionSkipEmpty));
    }
    for (const QString &keyword : flat)
        add(keyword);
    for (const QString &keyword : withIptc ? iptcKeywordsOf(blocks) : QStringList()) {
        if (!isCutForm(keyword, known))
            add(keywordPath(keyword, options));
    }
    return keywords;
}
