// Most of the program spells a folder with a last "/", so that a name can be appended. Text only.
#pragma once

#include <QString>

namespace platform {

// An empty path becomes the root.
inline QString withLastSlash(const QString &path)
{
    return path.endsWith('/') ? path : path + '/';
}

// The root becomes an empty path.
inline QString withoutLastSlash(const QString &path)
{
    return path.endsWith('/') ? path.chopped(1) : path;
}

} // namespace platform
