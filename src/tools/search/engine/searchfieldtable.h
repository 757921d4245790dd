// The fields that a search can ask for, in the order of the menu.
#pragma once

#include "items/templates/templatefieldtable.h"

#include <QString>

class QMenu;

struct SearchFieldTableRow {
    // What is asked for beside the fields that a photo has.
    enum Kind {
        Pathname = 220,
        AllFields = 221,
        AllIptc = 222,
        AllExif = 223,
        AllXmp = 224,
        AllXmpNumbers = 225,
        AnyXmp = 226,
        AnyXmpNumber = 227,
    };

    const TemplateField *field() const; // null where `label` is set
    QString text() const;               // translated

    const char *key;             // also in stored searches; null for the header of a group
    int kind;                    // a TemplateFieldId or a Kind
    const char *label = nullptr; // null for that of the field
};

// Ends with an empty row.
extern const SearchFieldTableRow searchFieldTable[];
// Null for a key that it lacks.
const SearchFieldTableRow *searchFieldRow(const QString &key);
// The actions' data are the keys.
void fillSearchFieldMenu(QMenu *menu);
