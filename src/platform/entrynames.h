// All that lies in a folder, whatever it is. QDir leaves out names that are not UTF-8, such as old archives have, and
// who goes by it copies a folder without them. Any thread.
#pragma once

#include <QStringList>

namespace platform {

// Without "." and "..", in the order of the file system.
QStringList entryNames(const QString &folder);

} // namespace platform
