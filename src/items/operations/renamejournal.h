// The names of a batch rename, on the disk while it runs. When the program is killed meanwhile, files may have two names
// or a temporary one, and the next start brings that to an end. Any thread.
#pragma once

#include <QLockFile>
#include <QStringList>
#include <QVector>

#include <memory>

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

    RenameJournal() = default;
    ~RenameJournal(); // the work is done
    Q_DISABLE_COPY(RenameJournal)

    // Before the first of these names changes. A full disk keeps nobody from renaming.
    void write(Step step, const QVector<Entry> &entries);

private:
    QString path;
    std::unique_ptr<QLockFile> lock;
};

struct BrokenRenames {
    bool found = false;
    QStringList leftFiles; // which don't have their new names
};
// Of instances that have gone. A name is removed only where the other one is the same file.
BrokenRenames finishBrokenRenames();
