// What a photographer takes for one thing: "IMG_1.CR2", "IMG_1.JPG", "IMG_1.xmp", "IMG_1.JPG.xmp", a film, a sound.
// Whoever gives new names or asks a question does so once for a shot. By the names alone; any thread.
//
//     for (const Shot &shot : shotsOf(namesOfOneFolder)) {
//         for (const QString &name : shot.names)
//             copy(folder + name, target + shot.nameOf(name, "Paris"));
//     }
//
// CompanionFinder (companionfiles.h) tells what lies on the disk beside a file, and whether a sidecar also belongs to a
// picture that stays. Whether two paths are one file, also on a card that ignores case: platform::samePath().
#pragma once

#include <QSet>
#include <QStringList>
#include <QVector>

struct Shot {
    // Without its last extension: "2015.07.14 Paris".
    QString baseName() const;
    // "IMG_1.jpg.xmp" becomes "Paris.jpg.xmp". Only the end behind baseName() is kept as it is.
    QString nameOf(const QString &member, const QString &newBaseName) const;

    QStringList names; // its leader first: the raw file, else the picture that the others belong to
};

// In lower case: the base names of all files of a folder, which a new shot would join.
QSet<QString> takenBaseNames(const QString &folder);

// Each name is in one shot; the shots are in the order of their first names. Two pictures share one only as a raw file
// and the JPEG or HEIF beside it, or by the user's rules. A sidecar of "a.jpg" and "a.png" goes with the first of them.
QVector<Shot> shotsOf(const QStringList &names);

// Takes those of live photos out of a list: films that belong to a picture in it. Answers them. Who makes something of
// pictures passes them over.
QStringList takeFilmsOfPictures(QStringList *paths);
