// Opens the metafile module, which lies beside the program, when the first drawing is met. The drivers of the
// image library start without the thirty libraries that drawing brings.
#include "platform/linux/metafile/entrypoints.h"
#include "platform/module.h"

#include <QFileInfo>

using namespace platform;

template <typename Function>
static Function *entryPoint(const char *name)
{
    static Module module;
    static const bool isOpen
        = module.open(QFileInfo("/proc/self/exe").canonicalPath() + "/libplatform_metafile.so");
    Function *function = nullptr;
    return isOpen && module.resolve(function, name) ? function : nullptr;
}

std::unique_ptr<Metafile> Metafile::fromEnhanced(const QByteArray &data)
{
    static const auto open = entryPoint<decltype(openEnhancedMetafile)>("openEnhancedMetafile");
    return std::unique_ptr<Metafile>(open ? open(data) : nullptr);
}

std::unique_ptr<Metafile> Metafile::fromPlain(const QByteArray &data, const QSize &extent)
{
    static const auto open = entryPoint<decltype(openPlainMetafile)>("openPlainMetafile");
    return std::unique_ptr<Metafile>(open ? open(data, extent) : nullptr);
}

MetafileHeader platform::referenceScreen()
{
    static const auto describe = entryPoint<decltype(describeScreen)>("describeScreen");
    MetafileHeader screen{ QRect(0, 0, 50800, 28600), QSize(1920, 1080), QSize(508, 286) };
    if (describe)
        describe(&screen);
    return screen;
}

int platform::screenDpi()
{
    static const auto ask = entryPoint<decltype(dotsPerInchOfScreen)>("dotsPerInchOfScreen");
    return ask ? ask() : 96;
}
