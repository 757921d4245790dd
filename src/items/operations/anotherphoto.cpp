/*
 * Tells by camera metadata whether two files are different photos, and keeps sidecar files from
 * ending up with the wrong picture. isAnotherPhoto() compares two CameraMoment values, and
 * makeRoomForRawFile() relies on it before it renames an .xmp file that a raw file would otherwise
 * take over. discardSidecars() works by itself and gets sidecars out of the way, by the trash or
 * by a new name.
 */
#include "items/operations/anotherphoto.h"

#include "core/appsettings.h"
#include "core/calendarfields.h"
#include "core/knownformats.h"
#include "core/pathparts.h"
#include "disk/sidefiles/companionfiles.h"
#include "libzov/core/zov.h"
#include "metadata/exif/exiftext.h"
#include "metadata/writing/metadatatarget.h"
#include "metadata/writing/sidecars.h"
#include "platform/filecopy.h"
#include "platform/shell.h"

QDateTime dateTaken(const QString &path)
{
    return exifDate(readEmbeddedMetadata(path).blocks, ZOV_EXIF_DATE_TAKEN);
}

CameraMoment CameraMoment::of(const QString &path)
{
    constexpr int model = 0x0110, partOfSecond = 0x9291, serialNumber = 0xA431;
    const EditedMetadata metadata = readEmbeddedMetadata(path);
    const auto text
        = [&](int directory, int tag) { return exifTagDisplayText(metadata.blocks, directory, tag).trimmed(); };
    CameraMoment moment = { exifDate(metadata.blocks, ZOV_EXIF_DATE_TAKEN), text(ZOV_IFD_EXIF, partOfSecond),
        text(ZOV_IFD_MAIN, model), text(ZOV_IFD_EXIF, serialNumber) };
    // As digits after the point, "50" and "5" are the same fraction. One digit is kept, so "00"
    // becomes "0" and doesn't turn into an unknown value.
    while (moment.partOfSecond.size() > 1 && moment.partOfSecond.endsWith('0')) // 0.50
        moment.partOfSecond.chop(1);
    return moment;
}

bool CameraMoment::isKnownToDiffer(const CameraMoment &other) const
{
    // An empty value is unknown and proves no difference.
    const auto differ = [](const QString &a, const QString &b) { return !a.isEmpty() && !b.isEmpty() && a != b; };
    return differ(partOfSecond, other.partOfSecond) || differ(model, other.model)
        || differ(serialNumber, other.serialNumber);
}

bool isAnotherPhoto(const QString &newcomer, const QString &replaced)
{
    const CameraMoment now = CameraMoment::of(newcomer);
    // Without a date on both sides the answer is no, and the second file needn't even be read if
    // the first has none.
    if (!now.taken.isValid())
        return false;
    const CameraMoment before = CameraMoment::of(replaced);
    // If the times are apart by what isClockChange() accepts, it takes a differing fraction, model
    // or serial number to tell the photos apart.
    return before.taken.isValid() && (!isClockChange(before.taken.secsTo(now.taken)) || now.isKnownToDiffer(before));
}

void makeRoomForRawFile(
    const QString &file, const QString &newPath, const QSet<QString> &leavingPaths, CompanionFinder &finder)
{
    if (!isCameraRawFile(newPath))
        return;
    const PathParts target(newPath);
    // For "a.cr2" this looks for "a.xmp", which a picture "a.jpg" may be using already.
    const QString present = finder.find(target.folder, target.baseName + ".xmp");
    QStringList readers = present.isEmpty() ? QStringList() : finder.namesakes(target.folder, present);
    const auto readsAnother
        = [&](const QString &photo) { return sidecarOf(target.folder + photo).path != target.folder + present; };
    // What remains are the files that have this very .xmp as their sidecar.
    readers.erase(std::remove_if(readers.begin(), readers.end(), readsAnother), readers.end());
    // With several readers it has no single owner to be named after, and a raw file keeps it as it
    // is.
    if (readers.size() != 1 || isCameraRawFile(readers.first()))
        return;
    const QString photo = target.folder + readers.first();
    // "a.xmp" becomes "a.jpg.xmp", which leaves the short name to the raw file. A photo that is
    // leaving needs no such room.
    if (!leavingPaths.contains(photo) && isAnotherPhoto(file, photo))
        platform::renameEntry(target.folder + present, photo + ".xmp", false);
}

void discardSidecars(const QStringList &paths)
{
    QVector<bool> done;
    if (paths.isEmpty() || platform::moveToTrash(paths, &done))
        return;
    for (int i = 0; i < paths.size(); ++i) {
        // value() gives false beyond the end of `done`, so a path without a reported result is
        // renamed too.
        if (!done.value(i))
            platform::renameEntry(paths[i], AppSettings::instance()->copyNameFor(paths[i]), false);
    }
}
