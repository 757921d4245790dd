// A new, empty file beside a target that takes the target's name in one step once it is whole.
// Without commit() it is removed again. Any thread.
#pragma once

#include "platform/pendingfile.h"

#include <QString>

namespace platform {

class ReplacementFile {
public:
    ReplacementFile(const QString &target, const WriteAs &as);

    // Good in this process only. Empty when nothing can be created there, the target is write-protected or no whole
    // path.
    QString path() const;

    // With a backup path the old file stays under that name; NameTaken when there is such a file.
    PendingFile::Result commit(const QString &backupPath = QString());

private:
    std::string target;
    WriteAs as;
    PendingFile file;
};

} // namespace platform
