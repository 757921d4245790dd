// Renames many files, all or none. Works on names alone, so it may run on any thread.
#pragma once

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
    bool copied = false; // a companion that also belongs to a file that keeps its name
};

bool isValidFileName(const QString &name);

// Appends the companions of the entries' files, each once.
void addCompanionRenames(QVector<BatchRenameEntry> &entries);

// Progress runs up to twice the number of entries.
bool renameAll(const QVector<BatchRenameEntry> &entries, const std::function<void(int)> &progress);
