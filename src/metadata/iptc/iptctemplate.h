// IPTC template files and the date placeholders that templates and editors may hold.
#pragma once

#include <QString>

class IptcFields;
struct ZOV_IPTC;
struct ZOV_METADATA_BLOCK;

// False when the file could not be written; a former file of that name is then still whole.
bool saveIptcTemplate(const IptcFields &fields, const QString &path);
// The old binary ".ipt" form. Overwrites the record without freeing it; false when the file is no such template.
bool readIptcTemplateV1(const QString &path, ZOV_IPTC *record);
// Turns "{Creation Date}", "{EXIF:Date Taken}" and the like in the date dataset into that file's date and time.
void expandDatePlaceholder(
    const QString &path, const ZOV_METADATA_BLOCK *blocks, ZOV_IPTC *record, int dateDataset, int timeDataset);
