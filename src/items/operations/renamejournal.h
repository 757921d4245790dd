// The names of a batch rename, on the disk while it runs. When the program is killed meanwhile, files may have two
// names or a temporary one, and the next start brings that to an end. Any thread.
#pragma once

#include "items/operations/jobjournal.h"

#include <QStringList>
#include <QVector>

class RenameJournal {
public:
    enum Step {
        Direct,            // the old names stay where the new ones were not given yet
        FromTemporary,     // nothing may keep the name that it has on the way
        BackFromTemporary, // the same, to the old names
    };
    struct Entry {
        QString folder, from, to; // "from" goes
        bool isDir;
    };

    // Before the first of these names changes
    void write(Step step, const QVector<Entry> &entries);

private:
    std::unique_ptr<JobJournal> journal; // from the first name on
};

struct BrokenRenames {
    bool found = false;
    QStringList leftFiles; // which don't have their new names
};
// The renames of instances that have gone. A name is removed only where the other one is the same file.
BrokenRenames finishBrokenRenames();
