// The files that the program puts beside a photo as a by-product of a change.
#pragma once

#include "core/extensions.h"

#include <QStringList>

inline const QLatin1String descriptionFileName("descript.ion");
// The backup that a lossless turn or crop makes.
inline const QLatin1String backupEnding(".lmbak.jpg");

// How the names "a.lmbak.jpg" and "a_1.lmbak.jpg" begin for "a.jpg". Empty for what is never turned without loss.
inline QString backupStem(const QString &path)
{
    const bool isJpeg = hasExtension(path, { "jpg", "jpeg" });
    return isJpeg ? path.left(path.lastIndexOf('.')) : QString();
}

// Behind the whole name: ExifTool's backup of a file that it has changed.
inline const QLatin1String exifToolBackupEnding("_original");

// Whether it is an earlier version of a photo, with that one's metadata.
inline bool isBackup(const QString &name)
{
    return name.endsWith(backupEnding) || (name.endsWith(exifToolBackupEnding) && name.contains('.'));
}

// Whose earlier version it is, by its name: "a_1.lmbak.jpg" may be the second one of "a.jpg".
inline QStringList originalsOf(const QString &backup)
{
    if (backup.endsWith(exifToolBackupEnding))
        return { backup.chopped(exifToolBackupEnding.size()) };
    const QString stem = backup.chopped(backupEnding.size());
    const int underscore = stem.lastIndexOf('_');
    const QString first = stem.mid(underscore + 1).toInt() > 0 ? stem.left(underscore) : stem;
    return { stem + ".jpg", stem + ".jpeg", first + ".jpg", first + ".jpeg" };
}

inline bool isSideFile(const QString &name)
{
    return name == descriptionFileName || isBackup(name) || hasExtension(name, { "xmp" });
}
