// The descriptions in the "descript.ion" file of one folder at a time. Changes are written when another folder
// is loaded, at the latest by the destructor. A local object of one thread.
// A path without "/" is a name in the folder that is loaded; any other path loads its folder.
#pragma once

#include <QHash>
#include <QString>
#include <QVector>

class DescriptionFile {
public:
    explicit DescriptionFile(const QString &folder = QString());
    ~DescriptionFile();
    DescriptionFile(const DescriptionFile &) = delete;
    DescriptionFile &operator=(const DescriptionFile &) = delete;

    // True when a file was read; the folder that is loaded already is not read again.
    bool load(const QString &folder);
    // False when changes could not be written, here or in a folder that was loaded before. Those of this
    // folder are kept for the next try.
    bool save();

    QString description(const QString &path);
    // An empty text removes the entry.
    void setDescription(const QString &path, const QString &text, bool preferUtf8 = false);
    bool removeEntry(const QString &path);
    bool renameEntry(const QString &oldName, const QString &newName);
    QString path() const;
    bool isEmpty() const { return entries.isEmpty(); }

    void setCurrentFile(const QString &path);
    QString currentDescription();

    // The file is written in UTF-8 with a byte-order mark.
    bool utf8 = false;

private:
    struct Entry {
        QString name;
        QString text;
    };

    QString enterFolderOf(const QString &path, bool preferUtf8);
    void parse(QByteArray bytes);
    void parseLine(const QString &line, bool multiLine);
    QByteArray serialize() const;
    bool write();
    const Entry *find(const QString &name) const;
    void put(const QString &name, const QString &text);
    void remove(const QString &name);

    bool dirty = false;
    bool changesLost = false;
    bool unreadable = false;
    bool legacyCodePage = false;
    QString folder;
    QString currentFile;
    // By lower-cased name; names that differ in case alone are different files here.
    QHash<QString, QVector<Entry>> entries;
};
