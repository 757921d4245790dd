// The two commands that bring the catalog and the files' own metadata into step. Folders are walked to the bottom.
#pragma once

#include <QStringList>

class SelectionSource;
struct LongWork;

// "Update catalog from files", to be run with askDiskForMany(). It answers the files whose ratings and labels differ
// from those that the user has set in the catalog alone. These stay; a second run on those files replaces them when he
// agrees.
class MyUpdateDatabaseProcess {
public:
    explicit MyUpdateDatabaseProcess(const QStringList &files, bool ownMarksMayGo = false)
        : files(files)
        , ownMarksMayGo(ownMarksMayGo)
    {
    }

    QStringList operator()(LongWork &work) const;

private:
    QStringList files;
    bool ownMarksMayGo;
};

// "Update files from catalog". The list names the files that fail (writeFailed).
void updateFilesFromCatalog(const SelectionSource &source);
