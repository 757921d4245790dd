// Finds a function in one of the modules that lie beside the program.
#pragma once

#include <QCoreApplication>
#include <QLibrary>

// Null when the module or one of its libraries is missing. The module stays loaded.
template <typename Function>
Function *moduleEntryPoint(const char *module, const char *name)
{
    return reinterpret_cast<Function *>(QLibrary::resolve(QCoreApplication::applicationDirPath() + '/' + module, name));
}
