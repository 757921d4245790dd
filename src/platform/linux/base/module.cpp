#include "platform/module.h"
#include "platform/components.h"

#include <QFile>

#include <dlfcn.h>

using platform::Module;

static void *openLibrary(const QString &file, int flags)
{
    // An empty name would open the program itself.
    return file.isEmpty() ? nullptr : dlopen(QFile::encodeName(file).constData(), RTLD_LAZY | RTLD_LOCAL | flags);
}

Module::~Module()
{
    close();
}

bool Module::open(const QString &file)
{
    close();
    if (file.contains('/') && !isSafeToRun(file))
        return false;
    // Codec libraries leave threads and thread-local destructors behind; their code has to stay mapped.
    handle = openLibrary(file, RTLD_NODELETE);
    return handle;
}

bool Module::openIfLoaded(const QString &file)
{
    close();
    handle = openLibrary(file, RTLD_NOLOAD);
    return handle;
}

void *Module::symbol(const char *name) const
{
    return handle ? dlsym(handle, name) : nullptr;
}

void Module::close()
{
    if (handle)
        dlclose(handle);
    handle = nullptr;
}
