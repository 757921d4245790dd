// What a user does with a folder of three photos. Each is of one colour, by which its thumbnail, its
// preview and its view are found on the screen. Every step waits, and answers whether it got there.
#pragma once

#include <QColor>
#include <QSize>
#include <QStringList>

namespace testing {

inline const QColor red(200, 20, 60), green(20, 170, 40), violet(130, 20, 200);
constexpr QSize photoSize(600, 400);
constexpr char browserTitle[] = "/ - Vistoria$";

// "a" is red, "b" green and "c" violet.
bool makePhotos(const QString &folder, const QString &extension);

bool hasThumbnails(const QList<QColor> &wanted);
// Done when the preview shows the photo as well.
bool select(const QColor &photo);
bool viewerShows(const QColor &photo, const QSize &size = photoSize);
bool answer(const QString &titlePattern, const QString &key);
// Through the dialog that the key opens: "Copy to" or "Move to".
bool transfer(const QString &key, const QString &titlePattern, const QString &folder);
// The middle of the first place where the screen shows the program's icon; else null.
QPoint placeOfIcon(const char *name, int side);
// By the icon of the row, in the menu that the key opens.
bool chooseFromMenu(const QString &key, const char *icon);

// The first column of the answer; nothing when the catalog can't be read.
QStringList catalogRows(const QString &catalogFile, const char *query);

// These wait, and tell what is there instead.
bool folderHolds(const QString &folder, const QStringList &names);
bool catalogAnswers(const QString &catalogFile, const char *query, const QStringList &wanted);

} // namespace testing
