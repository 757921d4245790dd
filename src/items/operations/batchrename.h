// Renames many files, all or none. Works on names alone, so it may run on any thread.
#pragma once

#include <QSet>
#include <QString>
#include <QVector>

#include <functional>

struct BatchRenameEntry {
    QString folder; // ends with "/"
    QString oldName;
    QString newName;
    int imageId = -1;
    bool isDir = false;
    bool companion = false;
    bool copied = false;    // a companion that also belongs to a file that gets another name or none
    bool discarded = false; // a sidecar of no photo, which goes to the trash when all have their new names
};

bool isValidFileName(const QString &name);

// Which of them can't get their new names: another file has or gets it, or the file can't be reached. They keep their
// names, and so does the rest of their shots, while all others can be renamed.
QSet<int> impossibleRenames(const QVector<BatchRenameEntry> &entries);

// Appends the companions of the entries' files, each once.
void addCompanionRenames(QVector<BatchRenameEntry> &entries);

// Progress runs up to twice the number of entries. Answers the path of the file because of which none was renamed.
QString renameAll(const QVector<BatchRenameEntry> &entries, const std::function<void(int)> &progress);
