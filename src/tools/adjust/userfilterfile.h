// The user's own filters: small tables of weights with a name, kept in a text file that other programs share.
#pragma once

#include <QList>
#include <QString>
#include <QStringList>

#include <array>

struct UserFilterDef {
    QString name;
    int size = 3; // 3, 5 or 7
    int divisor = 1;
    int bias = 0;
    std::array<int, 49> values{}; // the first size x size, row by row

    bool operator==(const UserFilterDef &other) const;
};

struct UserFilterFile {
    // Lines that are no filter are passed over, and kept.
    static UserFilterFile parse(const QString &text);
    QString toText() const;

    // The ready-made ones when there is no file yet. False when it can't be read.
    bool load();
    bool save() const;

    QList<UserFilterDef> filters;
    QStringList otherLines;
};
