// Keeps IPTC-IIM datasets and their XMP twins in step, in both directions. Any thread.
#pragma once

#include "metadata/iptc/iptcrecord.h"

#include <QStringList>

class IptcFields;

// Carries the record's values into the list's XMP packet, which is made when missing. Only what differs from
// the file's former values is touched. Those are read from the list by `mode` (IptcWriteMode), so call this
// before the list's IPTC block is replaced. False, with the list unchanged, when the packet is damaged.
bool iptcToXmpPacket(ZOV_METADATA_BLOCK **head, const ZOV_IPTC *record, bool withKeywords, int mode = IptcAndXmp);
// For the packet of a sidecar: only what the second record changes of the first one.
bool iptcChangesToXmpPacket(
    ZOV_METADATA_BLOCK **head, const ZOV_IPTC *former, const ZOV_IPTC *record, bool withKeywords);
// The same for the keywords alone, and only when the list has a packet.
bool iptcKeywordsToXmpPacket(ZOV_METADATA_BLOCK **head, const ZOV_IPTC *record);
// For a file that has no room for an IPTC block: what stands in there alone goes into the packet. False when XMP has no
// place for some of it.
bool moveIptcIntoXmpPacket(ZOV_METADATA_BLOCK **head);

// Overwrites the record without freeing it.
void xmpToIptcRecord(const ZOV_METADATA_BLOCK *blocks, ZOV_IPTC *record, bool hierarchicalKeywords);
// The values that an editor shows in this IptcWriteMode. True when they come from the XMP packet: without one, the IPTC
// block serves every mode. Overwrites the record, too.
bool readIptcByMode(const ZOV_METADATA_BLOCK *blocks, int mode, ZOV_IPTC *record);
void xmpToIptcFields(const ZOV_METADATA_BLOCK *blocks, IptcFields &fields, bool hierarchicalKeywords);
bool iptcHasXmpMapping(int dataset);

// For a UTF-8 record that was built from the list's XMP and is to replace its IPTC block: a dataset that XMP
// did not hold and that is still empty takes the value of that block.
void keepIptcOnlyDatasets(const ZOV_METADATA_BLOCK *blocks, ZOV_IPTC *record);
