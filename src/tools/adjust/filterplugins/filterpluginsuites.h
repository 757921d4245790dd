// What filters may call besides getting pixels: memory, the picture's metadata, drawing, colours, and a store in
// which they find their last settings again. GUI thread, while a filter runs.
#pragma once

#include "tools/adjust/filterplugins/filterpluginrecord.h"

#include <QtGlobal>

class QWidget;
struct ZOV_BITMAP;

namespace filterplugin {

// The tables of one call. They last as long as the call, since a filter keeps pointers to them.
struct HostSuites {
    HostSuites();
    Q_DISABLE_COPY_MOVE(HostSuites)

    BufferProcs buffers;
    HandleProcs handles;
    ResourceProcs resources;
    PropertyProcs properties;
    ImageServicesProcs imageServices;
    BasicSuite basic;
    DescriptorRegistrySuite registry;
    ActionDescriptorSuite descriptors;
};

// What the callbacks, which get no argument of ours, work for. One call at a time.
struct CallContext {
    QWidget *window = nullptr;
    const ZOV_BITMAP *source = nullptr;
    HostSuites *suites = nullptr;
};
extern CallContext *currentCall;

constexpr int32_t freeSpace = 100000000;

int16_t displayPixels(const PixelMap *source, const LongRect *area, int32_t row, int32_t column, void *context);
int16_t chooseColor(ColorServicesInfo *info);

} // namespace filterplugin
