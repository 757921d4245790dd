// A new, empty file beside a target that takes the target's place in one step once it is whole.
// Without commit() it is removed again. Of a link, the file behind it is replaced. Any thread.
#pragma once

#include "platform/pendingfile.h"

#include <QString>

namespace platform {

class ReplacementFile {
public:
    explicit ReplacementFile(const QString &target);

    // Good in this process only. Empty when nothing can be created there.
    QString path() const;

    // With a backup path the old file stays under that name, in place of any file that is there.
    bool commit(const QString &backupPath = QString());

private:
    std::string target;
    PendingFile file;
};

} // namespace platform
