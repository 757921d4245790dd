// Code from outside the library: plug-ins, helper programs and optional codecs.
#include "platform/components.h"
#include "libzov/core/codeclibrary.h"
#include "libzov/core/plugin.h"
#include "libzov/core/table/formattable.h"
#include "libzov/core/zov.h"
#include "platform/lastslash.h"
#include "platform/module.h"

#include <QCoreApplication>
#include <QDir>

#include <list>
#include <mutex>

// Ends the questions to a plug-in that never answers that it has no more formats.
constexpr int maxFormatsPerPlugin = 256;

// Guards configuredFolder. It is not recursive, so nothing that holds it may call pluginFolder,
// which locks it too.
static std::mutex folderLock;
static std::string configuredFolder;

// The list is never deleted, so no destructor runs on the modules when the program ends. A list
// also keeps each module at its address while others come and go.
static std::list<platform::Module> &plugins()
{
    static auto *const modules = new std::list<platform::Module>;
    return *modules;
}

// Empty in a tool without an application object, which then has only the system's components.
static QString besideProgram(const char *folder)
{
    if (!QCoreApplication::instance())
        return {};
    // Asked for once, and only after the check above, so that an early call without an application
    // object cannot fix a wrong folder for good.
    static const QString programFolder = QCoreApplication::applicationDirPath();
    return programFolder + '/' + folder;
}

static QString pluginFolder()
{
    const std::lock_guard locked(folderLock);
    if (configuredFolder.empty())
        return besideProgram("Plugins/");
    const QString folder = QFile::decodeName(configuredFolder.c_str());
    return platform::withLastSlash(folder);
}

// A path that does not fit gives an empty text, not a truncated path that could name another file.
// The buffer must have room for ZOV_PATH_SIZE bytes, the final zero included.
static bool copyPath(const QString &path, char *buffer)
{
    const QByteArray bytes = QFile::encodeName(path);
    const bool fits = bytes.size() < ZOV_PATH_SIZE;
    qstrcpy(buffer, fits ? bytes.constData() : "");
    return fits;
}

void zovSetPluginFolder(const char *path)
{
    const std::lock_guard locked(folderLock);
    // Null clears the setting, after which pluginFolder answers the folder beside the program
    // again.
    configuredFolder = path ? path : "";
}

void zovGetPluginFolder(char *buffer)
{
    copyPath(pluginFolder(), buffer);
}

int zovFindComponentFile(const char *name, char *path)
{
    const QString wanted = QFile::decodeName(name);
    // The test for .so looks anywhere in the name, so that versioned names such as libx.so.6 count
    // as libraries.
    const bool isLibrary = wanted.endsWith(".dll", Qt::CaseInsensitive) || wanted.contains(".so");
    const auto find = isLibrary ? platform::findLibrary : platform::findProgram;

    // Each look-up falls back on the system, which must not hide a file in the second folder.
    const QString first = besideProgram("AddOn/"), second = pluginFolder();
    QString found = find(first, wanted);
    // A hit outside the first folder came from the system, so the second folder gets its turn. The
    // test for an empty first folder is needed because any text starts with an empty one.
    if ((first.isEmpty() || !found.startsWith(first)) && QFileInfo::exists(second))
        found = find(second, wanted);
    return !found.isEmpty() && (!path || copyPath(found, path));
}

static bool addPluginFormats(const platform::Module &module, std::vector<ZOV_FORMAT> *formats)
{
    // Static, because the plug-in receives its address and may keep it.
    static const ZOV_PLUGIN_SERVICES services = { sizeof services, zovInitImageHeader, zovLoadBegin, zovLoadPutLines,
        zovLoadEnd, zovAddComment, zovAddMetadataBlock, zovOpenStream, zovCloseStream, zovInitSaveHeader, zovSaveBegin,
        zovSaveGetLines, zovSaveEnd };
    decltype(&zovGetPluginInfo) getPluginInfo;
    decltype(&zovSetPluginServices) setServices;
    decltype(&zovGetFormatInfo) getFormatInfo;
    ZOV_PLUGIN_INFO info = {};
    // Failure is reported before any row is added, so the caller can drop the module without
    // leaving formats that point into it.
    if (!module.resolve(getPluginInfo, "zovGetPluginInfo") || !module.resolve(getFormatInfo, "zovGetFormatInfo")
        || getPluginInfo(&info) != 1)
        return false;
    // This entry point is optional. It is called before the formats are asked for, so that the
    // plug-in has the services by then.
    if (module.resolve(setServices, "zovSetPluginServices"))
        setServices(&services);
    for (int index = 0; index < maxFormatsPerPlugin; ++index) {
        ZOV_FORMAT format;
        if (getFormatInfo(index, &format) != 1)
            break;
        // An incomplete row is passed over without ending the loop. The table compares and copies
        // both texts, so neither may be null.
        if (format.shortName && format.description)
            formats->push_back(format);
    }
    return true;
}

std::vector<ZOV_FORMAT> zovLoadPlugins(const char *folder)
{
    std::vector<ZOV_FORMAT> formats;
    const QString path = folder ? QFile::decodeName(folder) : pluginFolder();
    if (path.isEmpty() || !QFileInfo::exists(path))
        return formats;
    // Sorting by name gives the plug-ins the same order in the table at each start.
    for (const QFileInfo &file : QDir(path).entryInfoList({ "*.so" }, QDir::Files, QDir::Name)) {
        platform::Module &module = plugins().emplace_back();
        if (!module.open(file.absoluteFilePath()) || !addPluginFormats(module, &formats))
            plugins().pop_back();
    }
    return formats;
}

void zovUnloadPlugins()
{
    // Rows from plug-ins hold pointers into these modules, so they must be gone first. zovExit
    // empties the table before it calls this.
    plugins().clear();
}

// A library of the user's own must have the interface that we know, too.
static QString findCodec(const char *libraryName)
{
    return platform::findLibrary(besideProgram("AddOn/"), platform::libraryFile(libraryName));
}

bool zovCodecIsInstalled(const char *libraryName)
{
    return !findCodec(libraryName).isEmpty();
}

std::string zovMissingCodecText(const char *libraryName)
{
    const QString file = platform::libraryFile(libraryName);
    return (file.isEmpty() ? libraryName : file.toStdString()) + " is not installed";
}

ZovCodecLibrary::ZovCodecLibrary(const char *libraryName)
{
    const QString file = findCodec(libraryName);
    auto opened = std::make_unique<platform::Module>();
    complete = !file.isEmpty() && opened->open(file);
    // The module is handed over only when it opened; otherwise the unique_ptr deletes it.
    if (complete)
        module = opened.release();
}

// One missing symbol clears complete for good, so a caller can import everything it needs and
// check once at the end.
void *ZovCodecLibrary::importSymbol(const char *name)
{
    void *symbol = module ? module->symbol(name) : nullptr;
    if (!symbol)
        complete = false;
    return symbol;
}
