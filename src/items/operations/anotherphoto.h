// Whether a file whose name another one takes is another photo. Only then its marks, its description and its sidecars
// go with it: two scans, or two versions of a picture, can't be told apart. Any thread.
#pragma once

#include <QDateTime>
#include <QSet>
#include <QStringList>

class CompanionFinder;

// By EXIF, as the camera's clock has shown it; invalid where the file has none.
QDateTime dateTaken(const QString &path);

// What a camera notes of the moment in which it took a photo; empty where the file doesn't say it.
struct CameraMoment {
    static CameraMoment of(const QString &path);
    // Both name a camera or a part of a second, and not the same. No clock that was put right changes these.
    bool isKnownToDiffer(const CameraMoment &other) const;

    QDateTime taken;
    QString partOfSecond, model, serialNumber;
};

// Both have a date taken, and were taken at another moment, or by another camera: no clock that was put right explains
// the difference.
bool isAnotherPhoto(const QString &newcomer, const QString &replaced);

// Raw developers look for "a.xmp" alone. Before a raw file comes beside another photo, "a.jpg", whose sidecar that is,
// it becomes "a.jpg.xmp": they would take each other's stars. Does nothing for other files, nor for photos that leave.
void makeRoomForRawFile(
    const QString &file, const QString &newPath, const QSet<QString> &leavingPaths, CompanionFinder &finder);

// Sidecars may hold work, so they can be fetched back from the trash.
void discardSidecars(const QStringList &paths);
