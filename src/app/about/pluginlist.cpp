/*
 * Builds the list by walking the files of one folder and giving each likely program file up to
 * three chances. A file that fails the platform's safety check is listed with a warning and looked
 * at no further. Any other file is asked for its own texts if the process already has it loaded,
 * and failing that its name is looked up in a fixed table. Files that neither way recognises are
 * left out.
 */
#include "app/about/pluginlist.h"

#include "libzov/core/zov.h"
#include "platform/components.h"
#include "platform/module.h"

#include <QCoreApplication>

#include <optional>

static const struct {
    const char *baseName, *description;
    // Stands for the rows that give only two strings; a third string in a row replaces it.
    const char *credit = "Its own makers";
} knownLibraries[] = {
    { "ldf", "LuraDocument format (read/write)" },
    { "lwf", "LuraWave format (read/write)" },
    { "lwf_jp2", "LuraWave JPEG-2000 format (read/write)" },
    { "ldf_jpm", "LuraDocument.jpm format (read/write)" },
    { "dc120", "KDC format (read)" },
    { "pcdlib32", "PhotoCD format (read)" },
    { "CADImage", "DXF/DWG/HPGL decoder" },
    { "CS_HPGL", "DXF/DWG/HPGL decoder" },
    { "CS_DWG", "DWG decoder" },
    { "CS_DXF", "DXF decoder" },
    { "libwebp", "WebP format (read/write)", "The WebP project" },
    { "OpenEXR", "OpenEXR format (read/write)", "The OpenEXR project" },
    { "libJPEGXL", "JPEG XL format (read)", "The JPEG XL project" },
    { "rwz_sdk", "rawzor decoder" },
    { "cpa", "CPA Prism format (read)" },
    { "VTFLib", "VTF format (read)" },
    { "openjp2", "JPEG-2000 format (read/write)", "The OpenJPEG project" },
    { "clip", "Clip Studio Paint (read)" },
    { "bpgdec", "BPG format (read)" },
    { "lepton", "Lepton format (read)" },
    { "packJPG", "PackJPG format (read)" },
    { "guetzli_windows_x86-64", "Guetzli" },
    { "heif", "HEIF (read/write)", "The libheif project" },
};

// The array's own size bounds the read, so a field that a plug-in filled to its last byte, without
// a terminator, is not read past its end.
template <size_t size>
static QString fieldText(const char (&field)[size])
{
    return QString::fromLocal8Bit(field, qstrnlen(field, size));
}

static std::optional<PluginEntry> askPlugin(const QFileInfo &file)
{
    platform::Module module;
    int (*getInfo)(ZOV_PLUGIN_INFO *) = nullptr;
    ZOV_PLUGIN_INFO info = {};
    info.version = 32;
    // The order matters: the function can be resolved only in an opened module, and called only
    // once it is resolved. Any answer but 1 counts as none, and the caller then tries the name.
    if (!module.openIfLoaded(file.filePath()) || !module.resolve(getInfo, "zovGetPluginInfo") || getInfo(&info) != 1)
        return std::nullopt;
    return PluginEntry{ file.fileName(), fieldText(info.description), fieldText(info.copyright) };
}

static std::optional<PluginEntry> recogniseByName(const QString &fileName)
{
    const auto bare = [](const QString &name) {
        const QString lower = name.toLower();
        return lower.startsWith("lib") ? lower.mid(3) : lower;
    };
    // Both sides lose their case and a leading "lib", and the file also loses all from its first
    // dot on. So "libwebp.so.7" and "WebP.dll" both become "webp", as does the table's "libwebp".
    // The rest must match as a whole.
    const QString name = bare(fileName.section('.', 0, 0));
    for (const auto &library : knownLibraries) {
        if (bare(library.baseName) == name)
            return PluginEntry{ fileName, library.description, library.credit };
    }
    return std::nullopt;
}

QVector<PluginEntry> listPlugins(const QString &folder)
{
    QVector<PluginEntry> entries;
    // QDir takes an empty path for the current directory, whose files would then be listed.
    if (folder.isEmpty())
        return entries;
    const QStringList patterns = platform::moduleFilters() << "*.dll"
                                                           << "*.exe";
    for (const QFileInfo &file : QDir(folder).entryInfoList(QDir::Files)) {
        if (!QDir::match(patterns, file.fileName()) && !file.isExecutable())
            continue;
        // Comes before askPlugin(), so that no code of such a file is called from here.
        if (!platform::isSafeToRun(file.filePath())) {
            const QString reason = QCoreApplication::translate("AboutWidget", "Not used: others can replace this file");
            entries.append({ file.fileName(), reason, QString() });
            continue;
        }
        std::optional<PluginEntry> entry = askPlugin(file);
        if (!entry)
            entry = recogniseByName(file.fileName());
        if (entry)
            entries.append(*entry);
    }
    return entries;
}
