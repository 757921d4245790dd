// Names for new files. Those of duplicates come from AppSettings::makeCopyName().
#pragma once

#include <QMultiHash>
#include <QString>

#include <functional>

struct PathParts;

// Also true for a dangling link.
bool isNameTaken(const QString &path);

// How a folder spells its names; it is listed once. On memory cards, Windows and Macs "a.jpg" and "a.JPG" are one file,
// so a new one beside the other would cost a photo there.
class Spellings {
public:
    explicit Spellings(const QString &folder);

    // This very name, else one that differs only by case; empty when there is neither.
    QString find(const QString &name) const;

private:
    QMultiHash<QString, QString> names; // by foldedName()
};

// The path under which the disk has a file of this name, by the same rule; else the path itself.
QString pathOnDisk(const QString &path);

// The first free path of "name.ext", "name_1.ext", "name_2.ext" ...
QString numberedFileName(const QString &folder, const QString &baseName, const QString &extension);

// The same for a result beside its original: "photo_banner.jpg", "photo_banner_01.jpg" ...
QString uniqueOutputName(PathParts parts, const QString &suffix);

constexpr int longestNameInBytes = 255;
// Takes letters off the end of the stem until the name that is made of it is short enough.
QString shortenedName(QString stem, const std::function<QString(const QString &stem)> &nameOf);

// In the order in which users choose among them.
enum class NameCase {
    Unchanged,
    AllLower,
    AllUpper,
    NameLower,
    NameUpper,
    ExtensionLower,
    ExtensionUpper,
    FirstLettersUpper, // "the_old-house.JPG" becomes "The_Old-house.jpg"
};
void changeCase(NameCase nameCase, QString &name, QString &extension);

// Replaces accented letters by plain ones.
QString foldAccents(const QString &name);

// Names travel to other systems, which allow less.
QString withoutForbiddenCharacters(QString name);
