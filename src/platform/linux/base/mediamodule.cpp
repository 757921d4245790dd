// Opens the media module, which lies beside the program, when the first film is met.
#include "platform/linux/media/entrypoints.h"
#include "platform/module.h"

#include <QCoreApplication>
#include <QFileInfo>

template <typename Function>
static Function *entryPoint(const char *name)
{
    static platform::Module module;
    static const bool isOpen = module.open(QCoreApplication::applicationDirPath() + "/libplatform_media.so");
    Function *function = nullptr;
    return isOpen && module.resolve(function, name) ? function : nullptr;
}

std::unique_ptr<platform::MediaEngine> platform::MediaEngine::create()
{
    static const auto create = entryPoint<decltype(createMediaEngine)>("createMediaEngine");
    return std::unique_ptr<MediaEngine>(create ? create() : nullptr);
}

std::unique_ptr<platform::VideoFrames> platform::VideoFrames::open(const QString &path, int timeoutMs)
{
    const QFileInfo file(path);
    if (!file.isFile())
        return nullptr;
    static const auto open = entryPoint<decltype(openVideoFrames)>("openVideoFrames");
    return std::unique_ptr<VideoFrames>(open ? open(file.absoluteFilePath(), timeoutMs) : nullptr);
}
