#include "items/operations/replacedsidecars.h"

#include "catalog/cdb.h"
#include "core/appsettings.h"
#include "core/pathparts.h"
#include "disk/samecontent.h"
#include "disk/sidefiles/companionfiles.h"
#include "image/zovfrontend.h"
#include "metadata/exif/exiftext.h"
#include "platform/filecopy.h"
#include "platform/shell.h"

static QDateTime dateTaken(const QString &path)
{
    ZovFileInfo info;
    return ZOV::readInfo(path, info) == ZOV_OK ? exifDate(info.info.metadata, ZOV_EXIF_DATE_TAKEN) : QDateTime();
}

bool isSamePhoto(const QString &first, const QString &second)
{
    const QDateTime taken = dateTaken(first);
    return (taken.isValid() && taken == dateTaken(second)) || sameContent(first, second, false);
}

QStringList sidecarsOfReplaced(
    const QString &newcomer, const QString &target, const QSet<QString> &leaving, CompanionFinder &finder)
{
    const QString folder = folderOfPath(target);
    QStringList paths;
    for (const QString &name : finder.leftSidecars(folder, fileNameOfPath(target), leaving)) {
        if (folder + name != newcomer)
            paths.append(folder + name);
    }
    return paths.isEmpty() || isSamePhoto(newcomer, target) ? QStringList() : paths;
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
