// Reads the two databases of Lumora Classic.
#pragma once

#include <QList>
#include <QString>

struct ClassicRating {
    QString folder; // ends with "/"
    QString name;
    int rating = 0;
    int colorLabel = 0;
};

// Puts the tree of "category.db" below the category "Lumora", and assigns it to the files that still exist.
// False when the file is no such database.
bool importClassicCategories(const QString &path);

// The files that have a rating or a label in a classic "Lumora.db". False when the file is no such database.
bool readClassicRatings(const QString &path, QList<ClassicRating> &ratings);
