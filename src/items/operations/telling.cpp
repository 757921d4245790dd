#include "items/operations/telling.h"

#include "core/displaytext.h"
#include "core/extensions.h"
#include "core/pathparts.h"
#include "disk/sidefiles/companionfiles.h"
#include "disk/sidefiles/descriptionfile.h"
#include "image/zovfrontend.h"
#include "metadata/cleaning.h"
#include "metadata/writing/metadatatarget.h"
#include "metadata/xmp/xmppackets.h"
#include "widgets/diskanswer.h"
#include "widgets/dlgmessage.h"

#include <QCoreApplication>
#include <QFile>
#include <QRegularExpression>

// Photos that come back from a cloud have such files beside them, with zeros where no place is known.
static bool tellsPosition(const QString &json)
{
    static const QRegularExpression latitude(R"("latitude":\s*-?(?!0\.0\b)\d)");
    constexpr qint64 longest = 1 << 20;
    QFile file(json);
    return file.open(QIODevice::ReadOnly) && latitude.match(QString::fromUtf8(file.read(longest))).hasMatch();
}

static bool tells(const QString &path, int cleanFlags)
{
    if (hasExtension(path, { "xmp" })) {
        const EditedMetadata sidecar = readSidecarMetadata(path);
        return holdsAnyOf(sidecar.blocks, cleanFlags) && !holdsOnlyMarks(sidecar.blocks);
    }
    if (hasExtension(path, { "json" }))
        return (cleanFlags & cleansPosition) && tellsPosition(path);
    ZovFileInfo backup;
    return ZOV::readInfo(path, backup) == ZOV_OK && holdsAnyOf(backup.info, cleanFlags);
}

QStringList filesThatStillTell(const QStringList &cleanedPhotos, int cleanFlags, const std::atomic<bool> &stop)
{
    // No profile and no thumbnail tells of people or places.
    constexpr int texts = ZOV_CLEAN_COMMENT | ZOV_CLEAN_IPTC | ZOV_CLEAN_XMP;
    cleanFlags &= texts | cleansPosition;
    QStringList telling;
    if (!cleanFlags)
        return telling;
    CompanionFinder finder;
    DescriptionFile descriptions;
    for (const QString &photo : cleanedPhotos) {
        if (stop)
            break;
        const QString folder = folderOfPath(photo), name = fileNameOfPath(photo);
        QStringList beside = finder.followers(folder, name, { photo });
        beside.erase(std::remove_if(beside.begin(), beside.end(), isPictureOrFilm), beside.end());
        for (const QString &file : beside + finder.backups(folder, name)) {
            if (tells(folder + file, cleanFlags))
                telling.append(folder + file);
        }
        if ((cleanFlags & texts) && !descriptions.description(photo).isEmpty())
            telling.append(descriptions.path());
    }
    telling.removeDuplicates();
    return telling;
}

void nameFilesThatStillTell(QWidget *parent, const QStringList &cleanedPhotos, int cleanFlags)
{
    const QPointer<QWidget> alive = parent;
    const QStringList files = askDiskForMany(QString(), [=](LongWork &work) {
        return filesThatStillTell(cleanedPhotos, cleanFlags, work.stop);
    }).value_or(QStringList());
    if (files.isEmpty() || !alive)
        return;
    const QString text = QCoreApplication::translate("ItemProcess",
        "These files beside the photos still hold what was removed. They were left as they are, and may go along when "
        "the photos are copied or moved:");
    DlgMessage::ask(parent, QCoreApplication::translate("ItemProcess", "Clean metadata"), text, firstNames(files),
        DlgMessage::SideFilesKept, DlgMessage::Notice);
}
