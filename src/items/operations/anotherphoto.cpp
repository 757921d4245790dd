#include "items/operations/anotherphoto.h"

#include "core/appsettings.h"
#include "core/calendarfields.h"
#include "libzov/core/zov.h"
#include "metadata/exif/exiftext.h"
#include "metadata/writing/metadatatarget.h"
#include "platform/filecopy.h"
#include "platform/shell.h"

QDateTime dateTaken(const QString &path)
{
    return exifDate(readEmbeddedMetadata(path).blocks, ZOV_EXIF_DATE_TAKEN);
}

bool isAnotherPhoto(const QString &newcomer, const QString &replaced)
{
    const QDateTime taken = dateTaken(newcomer), formerlyTaken = taken.isValid() ? dateTaken(replaced) : taken;
    return formerlyTaken.isValid() && !isClockChange(formerlyTaken.secsTo(taken));
}

void discardSidecars(const QStringList &paths)
{
    QVector<bool> done;
    if (paths.isEmpty() || platform::moveToTrash(paths, &done))
        return;
    for (int i = 0; i < paths.size(); ++i) {
        if (!done.value(i))
            platform::renameEntry(paths[i], AppSettings::instance()->copyNameFor(paths[i]), false);
    }
}
