#include "metadata/iptc/iptcblocks.h"

#include "metadata/xmp/iptcxmpmap.h"

bool storeIptcRecord(ZOV_METADATA_BLOCK **head, const ZOV_IPTC *record, bool keepUtf8, bool xmpAgrees)
{
    if (isIptcRecordEmpty(record)) {
        zovIptcRemove(head);
        return true;
    }
    IptcRecord copy(*record);
    if (!keepUtf8)
        convertIptcRecordCharset(&copy, IptcConfiguredCharset);
    if (zovIptcStoreBlock(head, &copy) != 0)
        return false;
    if (xmpAgrees)
        zovIptcRenewDigest(*head);
    return true;
}

bool writeIptcMetadata(ZOV_METADATA_BLOCK **head, const ZOV_IPTC *record, int mode, bool keepUtf8)
{
    IptcRecord stored(*record);
    if (mode == XmpAndIptc)
        keepIptcOnlyDatasets(*head, &stored);
    const bool withXmp = mode >= IptcAndXmp && mode <= XmpAndIptc;
    if (!(withXmp ? iptcToXmpPacket(head, record, true, mode) : iptcKeywordsToXmpPacket(head, record)))
        return false;
    return mode == XmpOnly || storeIptcRecord(head, &stored, keepUtf8, withXmp);
}
