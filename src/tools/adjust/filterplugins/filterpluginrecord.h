// The published interface of filter modules "*.8bf": what host and filter hand to each other. Every offset counts.
#pragma once

#include <cstddef>
#include <cstdint>

namespace filterplugin {

// Sent to the entry point as its first argument. About goes with an AboutRecord, the others with a
// FilterRecord.
enum Selector : int16_t { About = 0, Parameters, Prepare, Start, Continue, Finish };

// 0 is success; the host takes any other result of a filter as a failure.
enum Error : int16_t {
    NoError = 0,
    NotFound = -43,
    OutOfMemory = -108,
    BadHandle = -109,
    BadParameters = -30100,
    HostInsufficient = -30900,
};

// 'kind' as a number
constexpr uint32_t code(const char (&text)[5])
{
    // The first letter ends up in the highest byte: "8BIM" becomes 0x3842494D on every machine.
    // Each char goes through uint8_t first, so that one above 127 isn't extended with its sign.
    return uint32_t(uint8_t(text[0])) << 24 | uint32_t(uint8_t(text[1])) << 16 | uint32_t(uint8_t(text[2])) << 8
        | uint8_t(text[3]);
}

using Boolean = uint8_t;
using Fixed = int32_t; // 16.16
// Points to the address of the data, which may change with the size.
using Handle = char **;

// Vertical before horizontal, so a size is written { height, width }.
struct Point {
    int16_t v, h;
};

// Bottom and right lie just outside: rows 0 to 64 are 64 rows. The order is top, left, bottom,
// right, which matters in braces.
struct Rect {
    int16_t top, left, bottom, right;

    // Reversed edges count as empty too. A filter says with an empty rectangle that it wants
    // nothing more.
    bool isEmpty() const { return left >= right || top >= bottom; }
};

struct LongRect {
    int32_t top, left, bottom, right;
};

// Each part runs from 0 to 65535, unlike the 8-bit colours in FilterRecord.
struct RgbColor {
    uint16_t red, green, blue;
};

// Pixels that a filter wants drawn, for instance in a preview of its own; displayPixels() reads
// them.
struct PixelMap {
    int32_t version;
    LongRect bounds;
    int32_t imageMode;
    // Steps in bytes from one row, pixel or plane to the next.
    int32_t rowBytes, colBytes, planeBytes;
    const void *baseAddr;
};

// Goes both ways: the filter puts its starting colour into colorComponents, and chooseColor()
// writes the chosen one there.
struct ColorServicesInfo {
    // The size the filter believes the record to have; chooseColor() refuses one that is too
    // small.
    int32_t infoSize;
    int16_t selector, sourceSpace, resultSpace;
    Boolean resultGamutInfoValid, resultInGamut;
    void *reservedSourceSpaceInfo, *reservedResultSpaceInfo;
    int16_t colorComponents[4];
    void *reserved, *selectorParameter;
};
// Stands outside the packed part below, so 4 bytes of padding precede the first pointer. With a
// packing of 4 it would be 52 bytes.
static_assert(sizeof(ColorServicesInfo) == 56);

using EmptyEntry = int16_t (*)();

// As in the next four tables but BasicSuite, `count` is the number of functions that follow, here
// 8 with the empty ones. Filters call by position, so entries must keep their places.
struct BufferProcs {
    int16_t version, count;
    int16_t (*allocate)(int32_t size, void **buffer);
    char *(*lock)(void *buffer, Boolean moveHigh);
    void (*unlock)(void *buffer);
    void (*free)(void *buffer);
    int32_t (*space)();
    EmptyEntry empty[3];
};

// The handles are made by the host and must come back to it through dispose or disposeRegular.
struct HandleProcs {
    int16_t version, count;
    Handle (*create)(int32_t size);
    void (*dispose)(Handle);
    int32_t (*getSize)(Handle);
    int16_t (*setSize)(Handle, int32_t size);
    char *(*lock)(Handle, Boolean moveHigh);
    void (*unlock)(Handle);
    void (*recoverSpace)(int32_t size);
    void (*disposeRegular)(Handle);
};

struct ResourceProcs {
    int16_t version, count;
    int16_t (*countResources)(uint32_t type);
    Handle (*get)(uint32_t type, int16_t index);
    void (*remove)(uint32_t type, int16_t index);
    int16_t (*add)(uint32_t type, Handle data);
};

// `simple` takes numbers and `complex` takes data; a filter may pass null for the one it doesn't
// want.
struct PropertyProcs {
    int16_t version, count;
    int16_t (*get)(uint32_t signature, uint32_t key, int32_t index, intptr_t *simple, Handle *complex);
    int16_t (*set)(uint32_t signature, uint32_t key, int32_t index, intptr_t simple, Handle complex);
};

struct ImageServicesProcs {
    int16_t version, count;
    EmptyEntry interpolations[4];
    EmptyEntry empty[2];
};

// Has no version or count in front. Through acquireSuite a filter gets the two tables below by
// name.
struct BasicSuite {
    int32_t (*acquireSuite)(const char *name, int32_t version, const void **suite);
    int32_t (*releaseSuite)(const char *name, int32_t version);
    int32_t (*isEqual)(const char *one, const char *other);
    int32_t (*allocateBlock)(size_t size, void **block);
    int32_t (*freeBlock)(void *block);
    int32_t (*reallocateBlock)(void *block, size_t size, void **newBlock);
    int32_t (*undefined)();
};

using Descriptor = void *;

struct DescriptorRegistrySuite {
    int16_t (*enter)(const char *key, Descriptor descriptor, Boolean isPersistent);
    EmptyEntry erase;
    int16_t (*get)(const char *key, Descriptor *descriptor);
};

// A filter finds each function by its place alone: getInteger has to be the 23rd pointer. The
// arrays of EmptyEntry hold the places of functions that aren't offered, so their lengths are as
// binding as the order.
struct ActionDescriptorSuite {
    int16_t (*make)(Descriptor *);
    int16_t (*free)(Descriptor);
    int16_t (*getType)(Descriptor, uint32_t key, uint32_t *type);
    int16_t (*getKey)(Descriptor, uint32_t index, uint32_t *key);
    int16_t (*hasKey)(Descriptor, uint32_t key, Boolean *has);
    int16_t (*getCount)(Descriptor, uint32_t *count);
    EmptyEntry isEqualEraseClear[3];
    int16_t (*putInteger)(Descriptor, uint32_t key, int32_t value);
    int16_t (*putFloat)(Descriptor, uint32_t key, double value);
    EmptyEntry putUnitFloat;
    int16_t (*putString)(Descriptor, uint32_t key, const char *text);
    int16_t (*putBoolean)(Descriptor, uint32_t key, Boolean value);
    EmptyEntry putListAndObjects[3];
    int16_t (*putEnumerated)(Descriptor, uint32_t key, uint32_t type, uint32_t value);
    EmptyEntry putOthers[4];
    int16_t (*getInteger)(Descriptor, uint32_t key, int32_t *value);
    int16_t (*getFloat)(Descriptor, uint32_t key, double *value);
    EmptyEntry getUnitFloatAndStringLength[2];
    int16_t (*getString)(Descriptor, uint32_t key, char *text, uint32_t size);
    int16_t (*getBoolean)(Descriptor, uint32_t key, Boolean *value);
    EmptyEntry getListAndObjects[3];
    int16_t (*getEnumerated)(Descriptor, uint32_t key, uint32_t *type, uint32_t *value);
    EmptyEntry others[21];
};
// Catches an entry added or lost, but not two that changed places.
static_assert(sizeof(ActionDescriptorSuite) == 53 * sizeof(void *));

#pragma pack(push, 4)

// With the packing of 4 it takes 268 bytes; without it, the end would be padded to 272.
struct AboutRecord {
    void *platformData;
    BasicSuite *sSPBasic;
    void *plugInRef;
    char reserved[244];
};

// Shared memory between host and filter during a run. The host fills in the picture, the callbacks
// and the data pointers; the filter writes the rectangles, planes and rates it wants, which the
// host reads after each call. The packing of 4 puts abortProc at offset 4 and not 8, directly
// behind serialNumber.
struct FilterRecord {
    int32_t serialNumber;
    Boolean (*abortProc)();
    void (*progressProc)(int32_t done, int32_t total);
    Handle parameters;
    Point imageSize;
    int16_t planes;
    Rect filterRect;
    RgbColor background, foreground;
    int32_t maxSpace, bufferSpace;
    // Set by the filter: the part of the source it wants next.
    Rect inRect;
    // The last plane is included, unlike the edges of a Rect: 0 and 2 ask for three planes.
    int16_t inLoPlane, inHiPlane;
    Rect outRect;
    int16_t outLoPlane, outHiPlane;
    // Set by the host: the first sample of inRect, or null if that is empty.
    void *inData;
    int32_t inRowBytes;
    void *outData;
    int32_t outRowBytes;
    // maskRect counts as a request only while haveMask is set.
    Boolean isFloating, haveMask, autoMask;
    Rect maskRect;
    void *maskData;
    int32_t maskRowBytes;
    uint8_t backColor[4], foreColor[4];
    uint32_t hostSig;
    void (*hostProc)(int16_t selector, intptr_t *data);
    int16_t imageMode;
    Fixed imageHRes, imageVRes;
    Point floatCoord, wholeSize;
    int32_t monitor[10];
    void *platformData;
    BufferProcs *bufferProcs;
    ResourceProcs *resourceProcs;
    void (*processEvent)(void *event);
    int16_t (*displayPixels)(const PixelMap *source, const LongRect *area, int32_t row, int32_t column, void *context);
    HandleProcs *handleProcs;
    Boolean supportsDummyChannels, supportsAlternateLayouts;
    int16_t wantLayout, filterCase, dummyPlaneValue;
    void *premiereHook;
    int16_t (*advanceState)();
    Boolean supportsAbsolute, wantsAbsolute;
    int16_t (*getPropertyObsolete)(uint32_t signature, uint32_t key, int32_t index, intptr_t *simple, Handle *complex);
    Boolean cannotUndo, supportsPadding;
    int16_t inputPadding, outputPadding, maskPadding;
    int8_t samplingSupport, reservedByte;
    Fixed inputRate, maskRate;
    int16_t (*colorServices)(ColorServicesInfo *);
    int16_t inLayerPlanes, inTransparencyMask, inLayerMasks, inInvertedLayerMasks, inNonLayerPlanes;
    int16_t outLayerPlanes, outTransparencyMask, outLayerMasks, outInvertedLayerMasks, outNonLayerPlanes;
    int16_t absLayerPlanes, absTransparencyMask, absLayerMasks, absInvertedLayerMasks, absNonLayerPlanes;
    int16_t inPreDummyPlanes, inPostDummyPlanes, outPreDummyPlanes, outPostDummyPlanes;
    int32_t inColumnBytes, inPlaneBytes, outColumnBytes, outPlaneBytes;
    ImageServicesProcs *imageServicesProcs;
    PropertyProcs *propertyProcs;
    int16_t tiles[16]; // height, width and origin of input, absolute, output and mask
    void *descriptorParameters;
    char *errorString;
    void *channelPortProcs;
    void *documentInfo;
    BasicSuite *sSPBasic;
    void *plugInRef;
    int32_t depth;
    Handle iCCprofileData;
    int32_t iCCprofileSize, canUseICCProfiles;
    char reserved[108];
};

#pragma pack(pop)

// One field from each stretch of the record is checked, so a wrong type or a lost field shows up
// near its place when compiling.
static_assert(offsetof(FilterRecord, maxSpace) == 56 && offsetof(FilterRecord, inData) == 88);
static_assert(offsetof(FilterRecord, maskRect) == 116 && offsetof(FilterRecord, imageHRes) == 160);
static_assert(offsetof(FilterRecord, platformData) == 216 && offsetof(FilterRecord, advanceState) == 280);
static_assert(offsetof(FilterRecord, inputRate) == 312 && offsetof(FilterRecord, inColumnBytes) == 368);
static_assert(offsetof(FilterRecord, descriptorParameters) == 432 && offsetof(FilterRecord, depth) == 480);
// The reserved bytes fill the record up to this size; a new field at the end has to be taken out
// of them.
static_assert(sizeof(FilterRecord) == 608);

using EntryPoint = void(int16_t selector, void *parameterBlock, intptr_t *data, int16_t *result);

} // namespace filterplugin
