/*
 * Drives one filter module through the selectors of its interface and moves pixels between two
 * pictures and the filter's buffers. A FilterCall registers itself as the running call, loads the
 * module and fills a FilterRecord; apply() then sends Parameters, Prepare, Start, Continue and
 * Finish in that order. Between the calls the filter leaves its wishes as rectangles in the
 * record, and advance() meets them: it writes the last output buffer back, then hands out new
 * buffers. Callbacks carry no host pointer, so they find their call through the static `running`
 * and through `currentCall`.
 */
#include "tools/adjust/filterplugins/filterpluginhost.h"

#include "libzov/core/zovtypes.h"
#include "platform/module.h"
#include "platform/trace.h"
#include "tools/adjust/filterplugins/filterpluginlist.h"
#include "tools/adjust/filterplugins/filterpluginsuites.h"

#include <QWidget>

#include <cstdlib>
#include <cstring>
#include <memory>
#include <vector>

using namespace filterplugin;

namespace {

// A rectangle and a range of planes. What lies outside the picture reads as 0 and is not written.
struct Request {
    Rect rect = {};
    int firstPlane = -1;
    int lastPlane = -1;

    int rows() const { return rect.bottom - rect.top; }
    int columns() const { return rect.right - rect.left; }
    // Both ends count: planes 0 to 2 are 3, and a range of 0 to -1 is none.
    int planes() const { return qMax(lastPlane - firstPlane + 1, 0); }
    // Rows follow each other without padding: 100 columns of 3 planes take 300 bytes.
    int rowBytes() const { return columns() * planes(); }
};

// The samples of one request, interleaved by pixel. The request stays with the bytes, because the
// filter changes the rectangles in the record before they are written back or reused.
class PluginBuffer {
public:
    // False without memory.
    bool allocate(const Request &wanted);
    // The request stays as it was, so a null data() is the sign that nothing is held.
    void release() { bytes.reset(); }
    void copyToPlugin(const ZOV_BITMAP &image, double rate);
    void copyFromPlugin(ZOV_BITMAP *image) const;

    uint8_t *data() const { return bytes.get(); }

    Request request;

private:
    // The bytes come from calloc, so free has to release them and not delete.
    std::unique_ptr<uint8_t, void (*)(void *)> bytes{ nullptr, free };
};

class FilterCall {
public:
    FilterCall(QWidget *window, const FilterPluginEntry &filter);
    ~FilterCall();

    // False when another call is running, when the module didn't load, or when it lacks the entry
    // point. The other methods that call the filter need it to be true.
    bool isReady() const { return entryPoint; }
    void about();
    bool apply(const ZOV_BITMAP *source, ZOV_BITMAP *destination);

private:
    // Static because the interface passes no context to it; `running` leads back to the object.
    static int16_t advanceState();
    int16_t advance();
    int16_t call(Selector selector, void *parameters);
    void fillRecord();
    void fillImageFields();
    bool serveInput();
    bool serveOutput();

    static FilterCall *running;

    CallContext context;
    HostSuites suites;
    platform::Module module;
    EntryPoint *entryPoint = nullptr;
    intptr_t data = 0;         // the filter's own
    quintptr platformWord = 0; // the window
    FilterRecord record;
    // Null until apply(), by which advanceState() knows that there is no picture to serve.
    ZOV_BITMAP *destination = nullptr;
    PluginBuffer input, output;
};

} // namespace

FilterCall *FilterCall::running = nullptr;

// The spare bytes are counted per row but all lie behind the last one, since rows are packed. 10
// rows of 100 columns and 3 planes get 10 * (300 + 256) = 5560 bytes, of which 3000 are used.
// calloc's zeros matter: copyToPlugin() leaves places outside the picture untouched.
bool PluginBuffer::allocate(const Request &wanted)
{
    // Filters read a little beyond the last row.
    constexpr size_t sparePerRow = 256;
    request = wanted;
    bytes.reset(static_cast<uint8_t *>(
        calloc(size_t(wanted.rows()), size_t(wanted.columns()) * size_t(wanted.planes()) + sparePerRow)));
    return bool(bytes);
}

// Which pixel each place of one axis is taken from. A rate of 2 takes every second one.
static std::vector<int> sourcePlaces(int first, int end, double rate)
{
    // A rate the filter left at 0 also falls below this and means full resolution.
    constexpr double fullResolution = 1.1;
    std::vector<int> places;
    const int count = end - first;
    // The scaled length is rounded at both ends. For places 0 to 10 at a rate of 1.5 it is 15,
    // which gives 0, 1, 3, 4, 6, 7, 9, 10, 12, 13; for 10 to 20 at a rate of 2 it is 20, which
    // gives 20, 22, up to 38.
    const int64_t length = int64_t(end * rate + 0.5) - int64_t(first * rate + 0.5);
    for (int i = 0; i < count; ++i)
        places.push_back(rate <= fullResolution ? first + i : int((first + i) * length / count));
    return places;
}

// Needs a freshly allocated buffer, as samples outside the picture are passed over and not
// cleared.
void PluginBuffer::copyToPlugin(const ZOV_BITMAP &image, double rate)
{
    const std::vector<int> rows = sourcePlaces(request.rect.top, request.rect.bottom, rate);
    const std::vector<int> columns = sourcePlaces(request.rect.left, request.rect.right, rate);
    uint8_t *out = bytes.get();
    for (int y : rows) {
        for (int x : columns) {
            const bool isInside = y >= 0 && y < image.height && x >= 0 && x < image.width;
            // `out` moves on for skipped samples too, or everything after them would shift. Plane
            // 3 of an RGB picture thus reads as 0.
            for (int plane = request.firstPlane; plane <= request.lastPlane; ++plane, ++out) {
                if (isInside && plane >= 0 && plane < image.bytesPerPixel)
                    *out = image.data[int64_t(y) * image.bytesPerLine + x * image.bytesPerPixel + plane];
            }
        }
    }
}

// Walks in the same order as copyToPlugin(), but at full resolution. Samples outside the picture
// are dropped, so a filter may ask for a rectangle that reaches over the edge.
void PluginBuffer::copyFromPlugin(ZOV_BITMAP *image) const
{
    const uint8_t *in = bytes.get();
    for (int y = request.rect.top; y < request.rect.bottom; ++y) {
        for (int x = request.rect.left; x < request.rect.right; ++x) {
            const bool isInside = y >= 0 && y < image->height && x >= 0 && x < image->width;
            for (int plane = request.firstPlane; plane <= request.lastPlane; ++plane, ++in) {
                if (isInside && plane >= 0 && plane < image->bytesPerPixel)
                    image->data[int64_t(y) * image->bytesPerLine + x * image->bytesPerPixel + plane] = *in;
            }
        }
    }
}

// A filter's window may let the user start another filter; that one has to wait.
FilterCall::FilterCall(QWidget *window, const FilterPluginEntry &filter)
{
    // Leaves entryPoint null, so isReady() is false, and keeps the registration of the first call.
    if (running)
        return;
    running = this;
    context.window = window;
    context.suites = &suites;
    currentCall = &context;
    platformWord = window ? window->winId() : 0;
    if (!module.open(filter.modulePath))
        platform::trace("failed : LoadLibrary\n");
    else
        module.resolve(entryPoint, filter.entryPoint.constData());
}

FilterCall::~FilterCall()
{
    // A call that was turned away must not end the registration of the one still running.
    if (running != this)
        return;
    running = nullptr;
    currentCall = nullptr;
}

int16_t FilterCall::call(Selector selector, void *parameters)
{
    // Starts as success, so a filter that doesn't touch it hasn't failed. Callers take any other
    // value as a failure or a cancel.
    int16_t result = NoError;
    // Each selector gets the address of the same `data`, so what the filter stores there in one
    // call is there in the next.
    entryPoint(selector, parameters, &data, &result);
    return result;
}

void FilterCall::about()
{
    AboutRecord parameters = {};
    parameters.platformData = &platformWord;
    if (call(About, &parameters))
        platform::trace("PluginAbout : Problem!\n");
}

// Sets what doesn't depend on the picture. The record gets pointers to members of this object, so
// they hold good only while the FilterCall lives.
void FilterCall::fillRecord()
{
    constexpr int wholeImage = 1, integralSampling = 1;
    // Fields that aren't set below stay 0 or null, among them the rectangles, by which the loop in
    // apply() ends.
    record = {};
    record.abortProc = []() -> Boolean { return false; };
    record.progressProc = [](int32_t, int32_t) {};
    record.hostProc = [](int16_t, intptr_t *) {};
    record.processEvent = [](void *) {};
    record.foreground = { 65535, 65535, 65535 };
    // The two colours again in 8 bits: the background is black with a fourth sample of 255, the
    // foreground is 255 throughout.
    record.backColor[3] = 255;
    std::fill_n(record.foreColor, 4, 255);
    record.maxSpace = freeSpace;
    memcpy(&record.hostSig, "8BIM", 4);
    record.platformData = &platformWord;
    record.bufferProcs = &suites.buffers;
    record.resourceProcs = &suites.resources;
    record.handleProcs = &suites.handles;
    record.imageServicesProcs = &suites.imageServices;
    record.propertyProcs = &suites.properties;
    record.sSPBasic = &suites.basic;
    record.displayPixels = displayPixels;
    record.colorServices = chooseColor;
    record.getPropertyObsolete = suites.properties.get;
    // Lets a filter fetch its next rectangles in the middle of a selector, without returning to
    // the loop in apply().
    record.advanceState = advanceState;
    record.supportsDummyChannels = true;
    record.filterCase = wholeImage;
    record.supportsAbsolute = true;
    record.supportsPadding = true;
    record.samplingSupport = integralSampling;
    record.depth = 8;
}

// The casts to 16 bits lose nothing, since applyFilterPlugin() turns away sides above 32767.
void FilterCall::fillImageFields()
{
    constexpr int greyMode = 1, rgbMode = 3, dpi72 = 72 << 16;
    const ZOV_BITMAP &image = *context.source;
    const auto width = int16_t(image.width), height = int16_t(image.height);
    const auto planes = int16_t(image.bytesPerPixel);
    // 4 planes are 3 of colour and 1 of transparency; 1 and 3 planes have no transparency.
    const int16_t colorPlanes = planes == 1 ? 1 : 3, alphaPlanes = planes == 4;
    // A Point holds the vertical part first.
    record.imageSize = record.wholeSize = { height, width };
    record.filterRect = { 0, 0, height, width };
    record.planes = planes;
    record.imageMode = planes == 1 ? greyMode : rgbMode;
    record.imageHRes = record.imageVRes = dpi72;
    record.autoMask = true;
    record.inLayerPlanes = record.outLayerPlanes = record.absLayerPlanes = colorPlanes;
    record.inTransparencyMask = record.outTransparencyMask = record.absTransparencyMask = alphaPlanes;
    record.inColumnBytes = record.outColumnBytes = planes;
    record.inPlaneBytes = record.outPlaneBytes = 1;
}

bool FilterCall::serveInput()
{
    record.inData = nullptr;
    if (record.inRect.isEmpty())
        return true;
    // Many filters ask for a tall area first, and for bands of it later.
    const Request &cached = input.request;
    const Rect &rect = record.inRect;
    const bool isCached = input.data() && cached.firstPlane == record.inLoPlane && cached.lastPlane == record.inHiPlane
        && cached.rect.left == rect.left && cached.rect.right == rect.right && cached.rect.top <= rect.top
        && cached.rect.bottom >= rect.bottom;
    if (!isCached) {
        // Freed first, because allocate() would get the new block while the old one still exists.
        input.release();
        if (!input.allocate({ rect, record.inLoPlane, record.inHiPlane }))
            return false;
        // The rate is 16.16: 131072 means 2.0, every second pixel.
        input.copyToPlugin(*context.source, record.inputRate / 65536.0);
    }
    record.inRowBytes = input.request.rowBytes();
    // With rows 0 to 600 held at 2400 bytes each, a band from row 64 starts 64 * 2400 = 153600
    // bytes in.
    record.inData = input.data() + int64_t(rect.top - input.request.rect.top) * record.inRowBytes;
    return true;
}

bool FilterCall::serveOutput()
{
    // This buffer belongs to the previous outRect, which output.request still knows; the record
    // already holds the next one.
    if (output.data())
        output.copyFromPlugin(destination);
    // Without this, a later call with an empty outRect would write the same buffer again.
    output.release();
    record.outData = nullptr;
    if (record.outRect.isEmpty())
        return true;
    if (!output.allocate({ record.outRect, record.outLoPlane, record.outHiPlane }))
        return false;
    // Filled with what the destination holds now, so that pixels the filter leaves alone are
    // written back unchanged.
    output.copyToPlugin(*destination, 1);
    record.outData = output.data();
    record.outRowBytes = output.request.rowBytes();
    return true;
}

int16_t FilterCall::advance()
{
    // Both run even if the input fails, so that finished output still reaches the destination.
    const bool hasInput = serveInput(), hasOutput = serveOutput();
    record.maskData = nullptr;
    return hasInput && hasOutput ? NoError : OutOfMemory;
}

int16_t FilterCall::advanceState()
{
    return running && running->destination ? running->advance() : int16_t(BadParameters);
}

bool FilterCall::apply(const ZOV_BITMAP *source, ZOV_BITMAP *target)
{
    context.source = source;
    destination = target;
    // The destination starts as a copy, so parts the filter doesn't write show the source. Both
    // pictures need the same height and line length.
    memcpy(target->data, source->data, size_t(source->height) * source->bytesPerLine);

    fillRecord();
    if (call(Parameters, &record)) {
        platform::trace("PluginParams : Problem!\n");
        return false;
    }
    fillImageFields();
    if (call(Prepare, &record)) {
        platform::trace("PluginPrepare : Problem!\n");
        return false;
    }
    // A filter that fails here gets no Finish; once Start has succeeded, every way out sends it.
    if (call(Start, &record)) {
        platform::trace("PluginApply : Problem or Cancel!\n");
        return false;
    }
    platform::trace("############## filterSelectorStart finished!\n");
    // The filter ends the loop by emptying its rectangles in Continue. One that did its work in
    // Start through advanceState() may skip the loop altogether.
    while (!record.inRect.isEmpty() || !record.outRect.isEmpty() || (record.haveMask && !record.maskRect.isEmpty())) {
        if (advance() || call(Continue, &record)) {
            call(Finish, &record);
            return false;
        }
    }
    // Writes back what the last Continue produced. With bands 0 to 64 and 64 to 128, the second
    // advance() stores the first band, and this one the second.
    advance();
    call(Finish, &record);
    return true;
}

void showPluginAbout(QWidget *window, const FilterPluginEntry &filter)
{
    FilterCall call(window, filter);
    if (call.isReady())
        call.about();
}

bool applyFilterPlugin(QWidget *window, const FilterPluginEntry &filter, const ZOV_BITMAP *source, ZOV_BITMAP *target)
{
    constexpr int largestSide = 32767; // the interface counts in 16 bits
    FilterCall call(window, filter);
    return call.isReady() && source->width <= largestSide && source->height <= largestSide
        && call.apply(source, target);
}
