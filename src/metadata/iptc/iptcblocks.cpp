#include "metadata/iptc/iptcblocks.h"

#include "metadata/xmp/iptcxmpmap.h"
#include "metadata/xmp/xmpmetadata.h"

static bool isAscii(const QByteArray &text)
{
    return std::all_of(text.begin(), text.end(), [](char byte) { return uchar(byte) < 0x80; });
}

// Many programs write the code page of their country and don't name it. What such texts say can only be guessed, so
// their bytes stay for as long as the new ones, in plain ASCII, fit beside them.
static bool keepStoredTexts(const ZOV_METADATA_BLOCK *blocks, IptcRecord *record)
{
    IptcRecord stored;
    zovIptcRead(blocks, &stored);
    if (stored.utf8)
        return false;
    IptcRecord shown, result(static_cast<const ZOV_IPTC &>(*record));
    readIptcRecord(blocks, &shown, IptcUtf8);
    bool keeps = false;
    for (int dataset = 0; dataset < IptcDatasetCount; ++dataset) {
        const QByteArrayList bytes = iptcValues(&stored, dataset), texts = iptcValues(&shown, dataset);
        QByteArrayList values = iptcValues(record, dataset);
        for (QByteArray &value : values) {
            if (isAscii(value))
                continue;
            const int place = texts.indexOf(value);
            if (place < 0)
                return false;
            keeps |= value != bytes[place];
            value = bytes[place];
        }
        setIptcValues(&result, dataset, values);
    }
    if (keeps) {
        result.utf8 = 0;
        std::swap<ZOV_IPTC>(*record, result);
    }
    return keeps;
}

bool storeIptcRecord(ZOV_METADATA_BLOCK **head, const ZOV_IPTC *record, bool keepUtf8, bool xmpAgrees)
{
    if (isIptcRecordEmpty(record)) {
        zovIptcRemove(head);
        return true;
    }
    IptcRecord copy(*record);
    if (!keepStoredTexts(*head, &copy) && !keepUtf8)
        convertIptcRecordCharset(&copy, IptcConfiguredCharset);
    if (zovIptcStoreBlock(head, &copy) != 0)
        return false;
    if (xmpAgrees)
        zovIptcRenewDigest(*head);
    return true;
}

bool storeIptcAlone(ZOV_METADATA_BLOCK **head, const ZOV_IPTC *record, bool keepUtf8)
{
    IptcRecord former, told;
    readIptcRecord(*head, &former, IptcUtf8);
    xmpToIptcRecord(*head, &told, false);
    // A digest that is there will be outdated, and tell that the IPTC data are newer. It speaks for all texts, so there
    // is no new one where a text that stays differs from XMP already: nobody knows which of these is newer.
    bool isNewer = false, isDisputed = false;
    for (int dataset = 0; dataset < IptcDatasetCount; ++dataset) {
        const QByteArrayList now = iptcValues(record, dataset), inXmp = iptcValues(&told, dataset);
        const auto isMissing = [&](const QByteArray &text) { return !now.contains(text); };
        if (!iptcHasXmpMapping(dataset) || std::none_of(inXmp.begin(), inXmp.end(), isMissing))
            continue;
        const bool isChanged = now != iptcValues(&former, dataset);
        isNewer |= isChanged;
        isDisputed |= !isChanged && !now.isEmpty();
    }
    if (isNewer && !isDisputed)
        zovIptcNoteDigest(head);
    return storeIptcRecord(head, record, keepUtf8, false);
}

bool writeIptcMetadata(ZOV_METADATA_BLOCK **head, const ZOV_IPTC *record, int mode, bool keepUtf8, bool withXmpKeywords,
    const QSet<int> &changed)
{
    IptcRecord stored(*record);
    if (mode == XmpAndIptc)
        keepIptcOnlyDatasets(*head, &stored);
    const bool withXmp = mode >= IptcAndXmp && mode <= XmpAndIptc;
    // Where another program has changed the IPTC data alone, the texts that stay are still newer than those in XMP.
    const bool agrees = mode == XmpAndIptc || !zovIptcHasBlock(*head) || zovIptcDigestIsCurrent(*head);
    const bool isWritten = withXmp ? iptcToXmpPacket(head, record, withXmpKeywords, mode, changed)
                                   : !withXmpKeywords || iptcKeywordsToXmpPacket(head, record);
    if (!isWritten || mode == XmpOnly)
        return isWritten;
    return withXmp ? storeIptcRecord(head, &stored, keepUtf8, agrees) : storeIptcAlone(head, &stored, keepUtf8);
}

void takeDescription(ZOV_METADATA_BLOCK **page, const ZOV_METADATA_BLOCK *firstPage, bool keepUtf8)
{
    if (zovIptcHasBlock(*page) || zovHasMetadataBlock(*page, ZOV_BLOCK_XMP))
        return;
    IptcRecord texts;
    if (readIptcByMode(firstPage, XmpAndIptc, &texts))
        keepIptcOnlyDatasets(firstPage, &texts);
    if (!isIptcRecordEmpty(&texts))
        writeIptcMetadata(page, &texts, IptcAndXmp, keepUtf8);
    const XmpMetadata marks(firstPage);
    const QString label = marks.value("xmp.Label");
    if (marks.rating() == 0 && label.isEmpty())
        return;
    XmpMetadata own(*page);
    own.setRating(marks.rating());
    own.setLabel(label);
    own.save(page);
}
