// The new names of a batch rename: a template or the old name, then extension, letter case, replaced text and
// numbers that tell equal names apart. Touches no file. Any thread, with a cache of its own.
#pragma once

#include "core/filenames.h"

#include <QStringList>
#include <QVector>

#include <atomic>

class TemplateFileCache;

struct DuplicateNameOptions {
    bool alwaysAdded = false; // also to the first of several equal names
    bool useNumbers = true;   // else letters
    QString suffix = "_##";
};

struct RenameOptions {
    QString nameTemplate;     // empty: the old name
    bool keepUnnamed = false; // for which the template gives nothing: they keep their names, else they are "file"
    int start = 1;
    int step = 1;
    bool ignoreExtension = false; // else neighbours that differ in it alone share a number
    QString extension;            // empty: the old one
    NameCase nameCase = NameCase::Unchanged;
    QString replaced, replacement;
    bool caseSensitive = false;
    bool keepExtension = false; // out of the replacing
    bool regularExpression = false;
    bool foldAccents = false;
    DuplicateNameOptions duplicates;
};

struct RenameEntry {
    QString folder; // with its last "/"
    QString name;
};

// In the order of the entries, which is that of the numbers. Empty when it was told to stop. `unnamed` gets the old
// names of those for which the template gives nothing, as a date that the file lacks.
QStringList buildNewNames(const QVector<RenameEntry> &entries, const RenameOptions &options, TemplateFileCache *cache,
    const std::atomic<bool> *stop = nullptr, QStringList *unnamed = nullptr);

// "IMG_0123.jpg" gives "IMG_####", and the number from which it starts.
QString templateFromFileName(const QString &fileName, int *start);
