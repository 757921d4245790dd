// The user's named searches, kept in "search.ini" of the user data folder. Each change is on the disk at once.
#pragma once

#include <QPair>
#include <QStringList>
#include <QVector>

#include <functional>

class SearchList {
public:
    struct Entry {
        QString name;
        QString criteria; // lines that each end with "\n"
    };

    // Searches that an older version kept in the catalog move into the file.
    void load();
    // False when the file could not be written.
    bool set(const QString &name, const QString &criteria);
    bool remove(const QString &name);

    const QVector<Entry> &entries() const { return list; }

    static QVector<Entry> parse(const QString &text);
    static QString text(const QVector<Entry> &entries);

private:
    bool readFile();
    bool change(const QString &name, const std::function<void(Entry *)> &how);
    bool save() const;

    QVector<Entry> list;
    bool isStored = true; // or the disk was full
};
