// Puts an IPTC record into a list of metadata blocks, with XMP kept in step.
#pragma once

#include "metadata/iptc/iptcrecord.h"

#include <QSet>

// Replaces the list's IPTC data by a UTF-8 record; an empty record removes them. Other resources of the block stay.
// `xmpAgrees`: the XMP packet says the same, which other programs are told as well.
bool storeIptcRecord(ZOV_METADATA_BLOCK **head, const ZOV_IPTC *record, bool keepUtf8, bool xmpAgrees);
// The same where XMP stays behind. A digest of the former data then tells that these are newer, if all of them are.
bool storeIptcAlone(ZOV_METADATA_BLOCK **head, const ZOV_IPTC *record, bool keepUtf8);
// False, with the list unchanged, when the mode needs the XMP packet and that is damaged. `changed`: see
// iptcToXmpPacket().
bool writeIptcMetadata(ZOV_METADATA_BLOCK **head, const ZOV_IPTC *record, int mode, bool keepUtf8,
    bool withXmpKeywords = true, const QSet<int> &changed = {});
// For a page that becomes a file of its own: the texts, rating and label of the first page, which speak for all. One
// that has its own keeps them.
void takeDescription(ZOV_METADATA_BLOCK **page, const ZOV_METADATA_BLOCK *firstPage, bool keepUtf8);
