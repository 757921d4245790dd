// A new, empty file beside a target that takes the target's place in one step once it is whole.
// Without commit() it is removed again. Of a link, the file behind it is replaced. Any thread.
#pragma once

#include <QString>

namespace platform {

class ReplacementFile {
public:
    explicit ReplacementFile(const QString &target);
    ~ReplacementFile();
    Q_DISABLE_COPY_MOVE(ReplacementFile)

    // Empty when nothing can be created there.
    QString path() const { return temporary; }

    // With a backup path the old file stays under that name, in place of any file that is there.
    bool commit(const QString &backupPath = QString());

private:
    QString target;
    QString temporary;
};

} // namespace platform
