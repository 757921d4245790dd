// Writes IPTC and XMP values into camera raw files, which only ExifTool may rewrite. Any thread;
// the calls block. They are true only when ExifTool has confirmed the file.
#pragma once

#include <QVariantMap>

struct ZOV_IPTC;

bool writeIptcWithExifTool(const QString &path, const ZOV_IPTC *record);
// False, with the file unchanged, when ExifTool has no tag for one of the values.
bool writeXmpFieldsWithExifTool(const QString &path, const QVariantMap &fields);
