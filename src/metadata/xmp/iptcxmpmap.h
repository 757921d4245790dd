// Keeps IPTC-IIM datasets and their XMP twins in step, in both directions. Any thread.
#pragma once

#include "metadata/iptc/iptcrecord.h"
#include "metadata/xmp/xmpchange.h"

#include <QSet>
#include <QStringList>

namespace platform {
class XmpPacket;
}

// Carries the record's values into the list's XMP packet, which is made when missing. Only what differs from
// the file's former values is touched. Those are read from the list by `mode` (IptcWriteMode), so call this
// before the list's IPTC block is replaced. The `changed` datasets differ from what XMP says, whatever the IPTC block
// says. False, with the list unchanged, when the packet is damaged.
bool iptcToXmpPacket(ZOV_METADATA_BLOCK **head, const ZOV_IPTC *record, bool withKeywords, int mode = IptcAndXmp,
    const QSet<int> &changed = {});
// The same for the keywords alone, and only when the list has a packet.
bool iptcKeywordsToXmpPacket(ZOV_METADATA_BLOCK **head, const ZOV_IPTC *record);
// For a file that has no room for an IPTC block: what stands in there alone goes into the packet. False when XMP has no
// place for some of it.
bool moveIptcIntoXmpPacket(ZOV_METADATA_BLOCK **head);
// The same for a copy of the packet. Answers what it still lacks, since the text's code page is unknown.
std::vector<xmp::Property> addIptcTexts(platform::XmpPacket &packet, const ZOV_METADATA_BLOCK *blocks);

// Overwrites the record without freeing it.
void xmpToIptcRecord(const ZOV_METADATA_BLOCK *blocks, ZOV_IPTC *record, bool hierarchicalKeywords);
// The values that an editor shows in this IptcWriteMode. True when they come from the XMP packet. Where only the packet
// or only the IPTC block is there, it serves every mode but IptcOnly. Overwrites the record, too.
bool readIptcByMode(const ZOV_METADATA_BLOCK *blocks, int mode, ZOV_IPTC *record);
// For an editor, where the user goes on from what he sees. Other programs change a text in XMP alone, or cut the IPTC
// one to the length that its standard allows. So XMP's takes its place in the record, unless a digest tells that the
// IPTC one is newer. Lists stay, as only the items that come and go are written.
void takeXmpTexts(const ZOV_METADATA_BLOCK *blocks, ZOV_IPTC *record);
// What counts for a reader: HEIF files and some raw files have no room for IPTC data, and XMP says the same.
QStringList shownIptcTexts(const ZOV_METADATA_BLOCK *blocks, int dataset);
bool iptcHasXmpMapping(int dataset);
// The IPTC data that count beside a sidecar: what its packet tells in other words than the file's own, or has cleared.
// False when that is nothing.
bool overlayIptc(
    const platform::XmpPacket &own, const platform::XmpPacket &sidecar, bool hierarchicalKeywords, ZOV_IPTC *record);
// For new IPTC texts that XMP doesn't tell. A sidecar hides them where its XMP text differs from the file's own, so
// that one becomes what is `shown`. False when nothing had to change.
bool letNewIptcShow(
    const ZOV_IPTC *former, const ZOV_IPTC *now, const platform::XmpPacket &shown, platform::XmpPacket *own);

// For a UTF-8 record that was built from the list's XMP and is to replace its IPTC block: a dataset that XMP
// did not hold and that is still empty takes the value of that block.
void keepIptcOnlyDatasets(const ZOV_METADATA_BLOCK *blocks, ZOV_IPTC *record);
