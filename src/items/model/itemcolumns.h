// The columns of a file list. All that a column is stands in its row of the table: a new one is an id at the end of
// ItemModel::Column and a row. GUI thread.
#pragma once

#include <QCoreApplication>
#include <QVariant>

class ItemData;
struct FileViewSettings;

struct ItemCell {
    const ItemData &item;
    int row;
    const FileViewSettings &view;
};

// What a list is sorted by.
struct ItemSortKey {
    enum Kind {
        CellText,   // what the cells show; the empty ones last
        CellNumber, // "1/250", "35.0 mm"
        Name,
        Number,
        FileDate,
        ExifDate,
        OfPicture, // a number that other files don't have
        Text,
        NameLikeText, // compared as the user wants names to be
    };

    bool isDate() const { return kind == FileDate || kind == ExifDate; }

    Kind kind = CellText;
    double (*number)(const ItemData &item) = nullptr;
    QString (*text)(const ItemData &item) = nullptr;
};

struct ItemColumn {
    enum Group { General, Exif, Iptc }; // in the menu of the header

    QString title() const { return QCoreApplication::translate(context, untranslatedTitle); }

    int id; // ItemModel::Column
    const char *context, *untranslatedTitle;
    Group group;
    int widthInLetters; // 0: the header's own width
    QVariant (*value)(const ItemCell &cell);
    ItemSortKey sortKey = {};
};

// Null for an id that is no column.
const ItemColumn *itemColumn(int id);
