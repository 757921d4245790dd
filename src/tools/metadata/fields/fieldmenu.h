// The menu of one metadata field: placeholders, the texts of the other fields, the user's library of texts, and
// the values that the field remembers. GUI thread.
#pragma once

#include <QVariant>

#include <functional>

class QPoint;
class QWidget;
class ValueCombo;

// Texts by purpose ("caption", "keywords", "all"): a list, or a hash of groups with a list each.
using IptcLibrary = QVariantHash;

// Adds what "iptc_library.json" holds. Without a readable file there is nothing to add.
void loadIptcLibrary(IptcLibrary &library, const QString &path);

struct OtherField {
    QVariant id;
    QString label;
    bool mayInsertFrom = true;
    bool mayCopyInto = true;
};

struct FieldMenuChoice {
    enum Kind { InsertFrom, CopyInto, Placeholder, LibraryText };

    Kind kind;
    QVariant value; // the id of the other field, or the text
};

// Returns at once. Without other fields their two menus are left out. `values` may be null; the menu edits them
// by itself.
void showFieldMenu(QWidget *parent, const QPoint &position, const QList<OtherField> &others, const IptcLibrary &library,
    const QString &purpose, ValueCombo *values, const std::function<void(const FieldMenuChoice &)> &choose);
