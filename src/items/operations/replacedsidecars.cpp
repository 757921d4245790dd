#include "items/operations/replacedsidecars.h"

#include "catalog/cdb.h"
#include "core/appsettings.h"
#include "core/catalogsettings.h"
#include "core/filenames.h"
#include "core/pathparts.h"
#include "disk/samecontent.h"
#include "disk/sidefiles/companionfiles.h"
#include "disk/sidefiles/descriptionfile.h"
#include "image/zovfrontend.h"
#include "items/model/itemmodelmanager.h"
#include "platform/filecopy.h"
#include "platform/paths.h"
#include "platform/shell.h"
#include "widgets/diskanswer.h"

static QDateTime dateTaken(const QString &path)
{
    ZovFileInfo info;
    tm taken = {};
    if (ZOV::readInfo(path, info) != ZOV_OK
        || !(zovExifGetDates(info.info.metadata, &taken, nullptr, nullptr) & ZOV_EXIF_DATE_TAKEN))
        return {};
    return { QDate(taken.tm_year + 1900, taken.tm_mon + 1, taken.tm_mday),
        QTime(taken.tm_hour, taken.tm_min, taken.tm_sec), Qt::UTC };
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

ReplacedPicture::ReplacedPicture(const QString &source, const QString &target)
    : target(target)
{
    assertMayWaitForDisk();
    if (!isNameTaken(target) || platform::samePath(source, target) || isSamePhoto(source, target))
        return;
    isOther = true;
    CompanionFinder finder;
    sidecars = sidecarsOfReplaced(source, target, { target }, finder);
}

void ReplacedPicture::discard() const
{
    if (!isOther)
        return;
    discardSidecars(sidecars);
    CDB::instance()->deleteImage(target);
    static QMutex mutex; // a batch writes several pictures of a folder at once
    const QMutexLocker locker(&mutex);
    DescriptionFile descriptions(folderOfPath(target));
    if (!descriptions.description(target).isEmpty()) {
        descriptions.removeEntry(target);
        descriptions.save();
    }
}

void ReplacedPicture::forget() const
{
    if (!isOther)
        return;
    runLongWork(QString(), [this](LongWork &) { discard(); });
    ItemModelManager::instance()->forgetMarks(target);
}
