// Opens the metafile module when the first drawing is met: the drivers of the image library start without the
// libraries that drawing brings.
#include "platform/linux/base/ownmodule.h"
#include "platform/linux/metafile/entrypoints.h"

using namespace platform;

static const char moduleFile[] = "libplatform_metafile.so";

std::unique_ptr<Metafile> Metafile::fromEnhanced(const QByteArray &data)
{
    static const auto open = ownModuleFunction<decltype(openEnhancedMetafile)>(moduleFile, "openEnhancedMetafile");
    return std::unique_ptr<Metafile>(open ? open(data) : nullptr);
}

std::unique_ptr<Metafile> Metafile::fromPlain(const QByteArray &data, const QSize &extent)
{
    static const auto open = ownModuleFunction<decltype(openPlainMetafile)>(moduleFile, "openPlainMetafile");
    return std::unique_ptr<Metafile>(open ? open(data, extent) : nullptr);
}

MetafileHeader platform::referenceScreen()
{
    static const auto describe = ownModuleFunction<decltype(describeScreen)>(moduleFile, "describeScreen");
    MetafileHeader screen{ QRect(0, 0, 50800, 28600), QSize(1920, 1080), QSize(508, 286) };
    if (describe)
        describe(&screen);
    return screen;
}

int platform::screenDpi()
{
    static const auto ask = ownModuleFunction<decltype(dotsPerInchOfScreen)>(moduleFile, "dotsPerInchOfScreen");
    return ask ? ask() : 96;
}
