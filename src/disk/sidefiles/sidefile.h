// The files that the program puts beside a photo as a by-product of a change.
#pragma once

#include <QString>

inline const QLatin1String descriptionFileName("descript.ion");
// Of a lossless turn or crop.
inline const QLatin1String backupEnding(".lmbak.jpg");

// Behind the whole name: ExifTool's backup of a file that it has changed.
inline const QLatin1String exifToolBackupEnding("_original");

// A photo as it was before a change.
inline bool isBackup(const QString &name)
{
    return name.endsWith(backupEnding) || (name.endsWith(exifToolBackupEnding) && name.contains('.'));
}

inline bool isSideFile(const QString &name)
{
    return name == descriptionFileName || isBackup(name) || name.endsWith(".xmp", Qt::CaseInsensitive);
}
