// The replacements for words typed into keyword and name fields, kept in "autocorrect.txt".
// Made on the GUI thread; the table may then be read and added to from any thread.
#pragma once

#include "core/mysingleton.h"

#include <QHash>
#include <QMutex>
#include <QObject>

class AutoCorrectManager : public QObject, public MySingleton<AutoCorrectManager> {
    Q_OBJECT

public:
    using Table = QHash<QString, QString>; // lower-case word to replacement

    AutoCorrectManager();

    Table table() const;
    // Adds the pairs, replacing entries of the same key.
    void setEntries(const Table &pairs);
    void clear();

    // When not null, only a word typed right after this character is corrected.
    QChar delimiter() const { return wordStart; }
    void setDelimiter(QChar delimiter);

    void load();
    // Writes only after a change. False when the file could not be written; the old one is kept.
    bool save();
    static QString filePath();

private:
    void mergeWithFile();

    mutable QMutex mutex;
    Table entries;
    Table storedEntries; // as they were loaded or last saved
    bool changed = false;
    QChar wordStart;
    QChar storedWordStart;
};
