// The files that the program puts beside a photo as a by-product of a change.
#pragma once

#include <QString>

inline const QLatin1String descriptionFileName("descript.ion");
// Of a lossless turn or crop.
inline const QLatin1String backupEnding(".lmbak.jpg");

inline bool isSideFile(const QString &name)
{
    return name == descriptionFileName || name.endsWith(backupEnding) || name.endsWith(".xmp", Qt::CaseInsensitive);
}
