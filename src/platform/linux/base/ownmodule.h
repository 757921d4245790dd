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

// Null also with another Qt than it was built with, which has other private parts: it would end the program.
template <typename Function>
Function *waylandModuleFunction(const char *name)
{
    return qstrcmp(qVersion(), QT_VERSION_STR) == 0 ? ownModuleFunction<Function>("libplatform_wayland.so", name)
                                                    : nullptr;
}

} // namespace platform
