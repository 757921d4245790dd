// Texts of unknown encoding, and the order of names.
#pragma once

#include <QCollator>
#include <QString>

#include <vector>

namespace platform {

// Valid UTF-8, else Windows-1252: what other systems wrote stays readable.
QString textFromLocal(const QByteArray &bytes);
QByteArray textToLocal(const QString &text);

// The order that people expect: "img2" before "IMG10", "Äpfel" before "Zebra" as the user's language has it, and a name
// before those that go on where its ending begins. Names that differ only in case are equal.
int compareNames(const QString &a, const QString &b);

// For sorting long lists: these keys compare with < as their names do with compareNames().
class NameSortKey {
public:
    explicit NameSortKey(const QString &name);
    bool operator<(const NameSortKey &other) const;

private:
    std::vector<QCollatorSortKey> inLanguage; // the name without its ending, then that
    QString inAnyLanguage;
};

} // namespace platform
