// The plain records that the catalog's queries answer with. Ids are positive; -1 stands for none.
#pragma once

#include <QByteArray>
#include <QList>
#include <QString>

struct FolderRow {
    int folderId = -1;
    QByteArray pathname; // UTF-8, in the stored form
};

struct TagRow {
    QString label;
    int tagId = 0;
    int parentId = 0;
    int id = 0;
    bool hidden = false;
    QString description;
};

// Stars and colour label as one number: rating | label << 8. What isn't known (-1) counts as none.
inline int packMarks(int rating, int colorLabel)
{
    return qMax(colorLabel, 0) << 8 | (qMax(rating, 0) & 0xFF);
}

struct CatalogEntry {
    int imageId = -1;
    qint64 size = -1;
    QByteArray modifiedDate; // as catalogDateText() writes it
    int rating = 0;
    int colorLabel = 0;
    bool tagged = false;
};

struct CatalogFileEntry {
    QString path; // in the stored form
    CatalogEntry entry;
};

// A name with its id, or a value with its count.
struct TextNumber {
    QString text;
    int number = 0;
};

struct TagSetData {
    QString label;
    int tagSetId = 0; // 0 or less: not stored yet
    QList<int> tagIds;
};
