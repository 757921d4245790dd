// What the user has given to files, read for many at once. Their categories tells CDB::getImagesTags().
#pragma once

#include <QHash>
#include <QStringList>
#include <QVector>

class CDB;

struct ImageMarks {
    int rating = 0;
    int colorLabel = 0;
    QStringList albums; // being tagged is none
};

QHash<int, ImageMarks> marksOfImages(CDB *catalog, const QVector<int> &imageIds);
