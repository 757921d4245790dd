// Files with preset XMP values, as the XMP field panel gives them. A name ending in ".xmp" holds an XMP packet,
// any other (".lxmp") an XML list of keys and values. Any thread.
#pragma once

#include <QVariantMap>

// False when the file can't be read to its end or is no template.
bool readXmpTemplate(const QString &path, QVariantMap &values);
// False when it could not be written; a former file of that name is then still whole.
bool saveXmpTemplate(const QString &path, const QVariantMap &values);

// The keywords under allKeywordsKey, or what a packet holds in its place.
QStringList keywordsOfValues(const QVariantMap &values);
