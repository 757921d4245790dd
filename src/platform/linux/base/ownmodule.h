// Our own modules lie beside the program, and open when their first function is asked for.
#pragma once

#include "platform/module.h"

#include <QFileInfo>

namespace platform {

// Null when the module or one of its libraries is missing. It works without an application object, too.
template <typename Function>
Function *ownModuleFunction(const char *file, const char *name)
{
    Module module; // what it has opened stays mapped
    module.open(QFileInfo("/proc/self/exe").canonicalPath() + '/' + file);
    Function *function = nullptr;
    return module.resolve(function, name) ? function : nullptr;
}

} // namespace platform
