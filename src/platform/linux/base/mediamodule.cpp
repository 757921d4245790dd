// Opens the media module when the first film is met.
#include "platform/linux/base/ownmodule.h"
#include "platform/linux/media/entrypoints.h"

#include <QFileInfo>

static const char moduleFile[] = "libplatform_media.so";

std::unique_ptr<platform::MediaEngine> platform::MediaEngine::create()
{
    static const auto create
        = platform::ownModuleFunction<decltype(createMediaEngine)>(moduleFile, "createMediaEngine");
    return std::unique_ptr<MediaEngine>(create ? create() : nullptr);
}

std::unique_ptr<platform::VideoFrames> platform::VideoFrames::open(const QString &path, int timeoutMs)
{
    const QFileInfo file(path);
    if (!file.isFile())
        return nullptr;
    static const auto open = platform::ownModuleFunction<decltype(openVideoFrames)>(moduleFile, "openVideoFrames");
    return std::unique_ptr<VideoFrames>(open ? open(file.absoluteFilePath(), timeoutMs) : nullptr);
}
