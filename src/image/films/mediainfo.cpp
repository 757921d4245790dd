#include "image/films/mediainfo.h"

#include "platform/components.h"
#include "platform/module.h"

namespace {

// Loaded once and kept: the thumbnail loader and the info pane use it side by side.
struct Library {
    Library()
    {
        usable = module.open(platform::findLibrary(QCoreApplication::applicationDirPath(), "MediaInfo.dll"))
            && module.resolve(create, "MediaInfo_New") && module.resolve(destroy, "MediaInfo_Delete")
            && module.resolve(option, "MediaInfo_Option") && module.resolve(open, "MediaInfo_Open")
            && module.resolve(get, "MediaInfo_Get");
    }

    platform::Module module;
    bool usable;
    void *(*create)();
    void (*destroy)(void *);
    const wchar_t *(*option)(void *, const wchar_t *name, const wchar_t *value);
    size_t (*open)(void *, const wchar_t *path);
    const wchar_t *(*get)(void *, int streamKind, size_t stream, const wchar_t *parameter, int answer, int search);
};

enum InfoKind { NameInfo = 0, TextInfo = 1 };

const Library &library()
{
    static const Library instance;
    return instance;
}

} // namespace

MediaInfo::MediaInfo(const QString &path)
{
    const QFileInfo file(path);
    if (!file.isFile() || !library().usable || !(handle = library().create()))
        return;
    library().option(handle, L"Internet", L"No");
    // Or "clip001.mts" would have it read all that are numbered like it.
    library().option(handle, L"File_TestContinuousFileNames", L"0");
    if (!library().open(handle, file.absoluteFilePath().toStdWString().c_str()))
        library().destroy(std::exchange(handle, nullptr));
}

MediaInfo::~MediaInfo()
{
    if (handle)
        library().destroy(handle);
}

QString MediaInfo::get(int streamKind, const QString &parameter) const
{
    if (!handle)
        return QString();
    const int kind = streamKind == Video || streamKind == Audio ? streamKind : General;
    const wchar_t *value = library().get(handle, kind, 0, parameter.toStdWString().c_str(), TextInfo, NameInfo);
    return value ? QString::fromWCharArray(value) : QString();
}
