/*
 * Records what lies at a name before a picture is saved there, and acts on that record afterwards.
 * The constructor asks the disk and fills the fields; losses() and question() then work from them
 * for the user's answer. After the save forgetReplaced() has to run before takeMarksOfSource(),
 * since it deletes the catalog row to which the other gives marks.
 */
#include "items/operations/exporttarget.h"

#include "catalog/cdb.h"
#include "core/filenames.h"
#include "core/pathparts.h"
#include "disk/sidefiles/companionfiles.h"
#include "disk/sidefiles/descriptionfile.h"
#include "image/losses.h"
#include "image/zovfrontend.h"
#include "items/model/itemmodelmanager.h"
#include "items/operations/anotherphoto.h"
#include "items/operations/catalogmarks.h"
#include "platform/paths.h"
#include "widgets/diskanswer.h"

#include <QCoreApplication>
#include <QMutex>

bool isNameOfSource(const QString &path, const QString &source)
{
    return QFileInfo(path).isSymLink() ? platform::sameEntry(path, source) : platform::samePath(path, source);
}

ExportTarget::ExportTarget(const QString &source, const QString &path)
    : path(path)
    , as(platform::WriteAs::thisName(path))
    , exists(isNameTaken(path))
    , isSource(exists && isNameOfSource(path, source))
    , source(source)
{
    assertMayWaitForDisk();
    if (!exists) {
        // Marks and a description may be there still. Those of the source itself wait for it.
        isOther = path != source && isRowOfAnother(path, source);
        return;
    }
    if (isSource)
        as = platform::WriteAs::thisFile(path);
    // What lies behind a link loses nothing.
    if (isSource || !QFileInfo(path).isSymLink())
        ZOV::readInfo(path, replaced);
    // A file that is only another version of the source isn't "other", so its sidecars,
    // description and marks stay.
    isOther = !isSource && isAnotherPhoto(source, path);
    if (isOther)
        sidecars = leftSidecars({ path });
}

uint ExportTarget::losses(const ZOV_BITMAP *picture, const ZOV_SAVE_PARAMS &params, uint known) const
{
    constexpr uint ofAll = Loss::Original | Loss::Pictures,
                   ofSource
        = Loss::Channels | Loss::Depth | Loss::ColorModel | Loss::Colors | Loss::Transparency | Loss::Quality;
    if (!replaced.isValid())
        return 0;
    // If depth and further pages would go, the source reports both and another file only the
    // pages. `known` counts for the source alone.
    return isSource ? (Loss::of(replaced, picture, params) | known) & (ofAll | ofSource)
                    : Loss::of(replaced, picture, params) & ofAll;
}

QString ExportTarget::question(uint losses) const
{
    const QString text = QCoreApplication::translate("QFileDialog", "%1 already exists.\nDo you want to replace it?")
                             .arg(fileNameOfPath(path));
    return losses ? text + "\n\n" + QCoreApplication::translate("Loss", "It would lose %1.").arg(Loss::names(losses))
                  : text;
}

void ExportTarget::forgetReplaced() const
{
    if (!isOther)
        return;
    runLongWork(QString(), [this](LongWork &) {
        // Shared by all targets, so that two threads don't write back the same description file
        // and lose an entry.
        static QMutex mutex; // the descriptions of a folder are read and written as a whole
        const QMutexLocker lock(&mutex);
        discardSidecars(sidecars);
        DescriptionFile descriptions(folderOfPath(path));
        if (!descriptions.description(path).isEmpty()) {
            descriptions.removeEntry(path);
            descriptions.save();
        }
    });
    ItemModelManager::instance()->changeMarks(path, [this] { CDB::instance()->deleteImage(path); });
}

void ExportTarget::takeMarksOfSource() const
{
    // A new name gets the marks, and so does a replaced other photo. Nothing is given when the
    // source has no catalog row.
    const bool isVersion = exists && !isOther; // which has its own
    if (!isVersion && CDB::instance()->getImageId(source) > 0)
        ItemModelManager::instance()->changeMarks(path, [this] { giveMarksToVersion(source, path); });
}
