// Writing a file so that a crash or a full disk leaves the old one. The folder must exist. A read-only file is refused.
// Any thread.
#pragma once

#include "platform/writeas.h"

#include <QSaveFile>

namespace platform {

// Never use QSaveFile itself: its commit() overlooks that the last 16 KB could not be written, puts
// the cut file in the place of the good one and answers true.
class WholeFile : public QSaveFile {
public:
    // Only a whole path can be opened.
    WholeFile(const QString &path, const WriteAs &as);

    bool open(OpenMode mode) override;
    // False also when something has the name that may not go. The new file gets the permissions, the owner and the
    // extended attributes of the old one.
    bool commit();

private:
    WriteAs as;
    std::string target;
    bool takesLink = false;
};

bool writeWholeFile(const QString &path, const WriteAs &as, const QByteArray &content);

} // namespace platform
