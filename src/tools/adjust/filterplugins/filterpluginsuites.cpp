/*
 * Implements the functions a filter may call back: memory, handles, picture properties, stored
 * settings, drawing and the choice of a colour. HostSuites puts them into the tables of the
 * interface, by position. They are plain functions without a host argument, so those that need the
 * picture, the window or the tables look at currentCall. Handles and settings are kept apart from
 * the call and outlast it. Places without a function of their own mostly hold notSupported(), so
 * that a filter gets an error code and doesn't jump to null.
 */
#include "tools/adjust/filterplugins/filterpluginsuites.h"

#include "core/product.h"
#include "libzov/core/zov.h"
#include "platform/trace.h"

#include <QColorDialog>
#include <QImage>
#include <QPainter>
#include <QSet>
#include <QSettings>

#include <cstdlib>

namespace filterplugin {

// Set and cleared by the FilterCall that is running. It is null in between, and its source is null
// while a filter shows only its about window, so both are checked before use.
CallContext *currentCall = nullptr;

static int16_t notSupported()
{
    return HostInsufficient;
}

// Takes the array by reference, so the count comes from the declaration of the table and can't
// differ from it.
template <size_t count>
static void fillEmpty(EmptyEntry (&entries)[count])
{
    std::fill_n(entries, count, notSupported);
}

// ---- Memory ----

static int16_t allocateBuffer(int32_t size, void **buffer)
{
    *buffer = size < 0 ? nullptr : malloc(size_t(qMax(size, 1)));
    // A size of 0 was raised to 1 above, because malloc may answer 0 bytes with null, which would
    // look like a lack of memory here.
    return *buffer ? NoError : OutOfMemory;
}

// The buffer is its own address and doesn't move, so locking has nothing to do.
static char *lockBuffer(void *buffer, Boolean)
{
    return static_cast<char *>(buffer);
}

namespace {

struct Block {
    char *data; // first, so that a handle points to it
    // The size asked for. It may be 0, although one byte is allocated then.
    int32_t size;
};

} // namespace

// Filters may keep their handles from one call to the next.
static QSet<Handle> &knownHandles()
{
    static QSet<Handle> handles;
    return handles;
}

// Looks the handle up before anything is read through it, so a foreign or already freed one gives
// null and a trace.
static Block *blockOf(Handle handle, const char *caller)
{
    if (knownHandles().contains(handle))
        return reinterpret_cast<Block *>(handle);
    platform::trace("%s : STRANGE!!!\n", caller);
    return nullptr;
}

static Handle newHandle(int32_t size)
{
    if (size < 0)
        return nullptr;
    // Zeroed, like the bytes that resizeHandle() adds later.
    auto *block = new Block{ static_cast<char *>(calloc(size_t(qMax(size, 1)), 1)), size };
    if (!block->data) {
        delete block;
        return nullptr;
    }
    const auto handle = reinterpret_cast<Handle>(block);
    knownHandles().insert(handle);
    return handle;
}

static void freeHandle(Handle handle, const char *caller)
{
    Block *block = blockOf(handle, caller);
    if (!block)
        return;
    // Taken out of the set first, so a second dispose of the same handle ends in blockOf() and
    // frees nothing twice.
    knownHandles().remove(handle);
    free(block->data);
    delete block;
}

// An unknown handle has size 0, without a trace.
static int32_t handleSize(Handle handle)
{
    return knownHandles().contains(handle) ? reinterpret_cast<Block *>(handle)->size : 0;
}

static int16_t resizeHandle(Handle handle, int32_t size)
{
    Block *block = blockOf(handle, "handle_set_size_proc");
    // If realloc fails, the old data and size stay valid. The data may move, but the Block
    // doesn't, so the filter's handle remains the same while addresses it got from lockHandle()
    // may go stale.
    char *data = block && size >= 0 ? static_cast<char *>(realloc(block->data, size_t(qMax(size, 1)))) : nullptr;
    if (!data)
        return BadHandle;
    // Growing from 10 to 30 bytes clears bytes 10 to 29; shrinking clears nothing.
    if (size > block->size)
        memset(data + block->size, 0, size_t(size - block->size));
    *block = { data, size };
    return NoError;
}

static char *lockHandle(Handle handle, Boolean)
{
    const Block *block = blockOf(handle, "handle_lock_proc");
    return block ? block->data : nullptr;
}

static int32_t allocateBlock(size_t size, void **block)
{
    *block = malloc(std::max<size_t>(size, 1));
    return *block ? NoError : OutOfMemory;
}

static int32_t reallocateBlock(void *block, size_t size, void **newBlock)
{
    // On failure the old block still belongs to the filter, and *newBlock isn't touched.
    void *moved = realloc(block, std::max<size_t>(size, 1));
    if (!moved)
        return OutOfMemory;
    *newBlock = moved;
    return NoError;
}

// ---- The picture's properties ----

static int16_t getMetadata(int type, int32_t headerSize, Handle *complex)
{
    // The source stays unset while only the about window is shown, and there is no metadata then.
    const ZOV_METADATA_BLOCK *block
        = currentCall && currentCall->source ? zovFindMetadataBlock(currentCall->source->metadata, type) : nullptr;
    // Makes sure that the size without the header isn't negative below.
    if (!block || !block->data || block->size < headerSize)
        return HostInsufficient;
    *complex = newHandle(block->size - headerSize);
    if (!*complex)
        return OutOfMemory;
    // The filter gets a copy, without the header: a block of 1006 bytes with a header of 6 gives a
    // handle of 1000. Disposing of it is up to the filter.
    memcpy(**complex, block->data + headerSize, size_t(block->size - headerSize));
    return NoError;
}

static int16_t getProperty(uint32_t signature, uint32_t key, int32_t, intptr_t *simple, Handle *complex)
{
    if (signature != code("8BIM"))
        return HostInsufficient;
    // Cleared before any key is looked at, so that a filter which ignores the result finds null
    // and 0.
    if (complex)
        *complex = nullptr;
    if (simple)
        *simple = 0;
    if (complex && key == code("xmpd"))
        return getMetadata(ZOV_BLOCK_XMP, 0, complex);
    if (complex && key == code("EXIF"))
        return getMetadata(ZOV_BLOCK_EXIF, 6, complex);
    // Other keys count as answered, with the null and 0 set above.
    return NoError;
}

// Tells the filter that these keys are accepted, but changes nothing in the picture.
static int16_t setProperty(uint32_t signature, uint32_t key, int32_t, intptr_t, Handle)
{
    const bool isKnown = key == code("mode") || key == code("nmch") || key == code("nuch") || key == code("nupa");
    return signature == code("8BIM") && isKnown ? NoError : HostInsufficient;
}

// ---- The settings of filters ----

static int16_t putText(uint32_t key, const QByteArray &text)
{
    QSettings settings(product::maker, "8bf");
    // The key is written in hex, so code("mode") becomes "6d6f6465". Latin-1 turns each byte into
    // one character and getText() turns it back, so text in any encoding returns unchanged.
    settings.setValue(QString::number(key, 16), QString::fromLatin1(text));
    // Writes now, so that status() tells whether it worked.
    settings.sync();
    return settings.status() == QSettings::NoError ? NoError : NotFound;
}

static bool getText(uint32_t key, QByteArray *text)
{
    constexpr int longest = 512;
    const QVariant value = QSettings(product::maker, "8bf").value(QString::number(key, 16));
    *text = value.toString().toLatin1();
    // A text above 512 bytes is treated as if it weren't there.
    return value.isValid() && text->size() <= longest;
}

// Settings are stored as text and turned into the type the filter asks for. Text that isn't a
// number gives 0, while a missing key gives NotFound and leaves *number alone.
template <typename Number>
static int16_t getNumber(uint32_t key, Number *number)
{
    QByteArray text;
    if (!getText(key, &text))
        return NotFound;
    *number = Number(std::is_floating_point_v<Number> ? atof(text.constData()) : atoi(text.constData()));
    return NoError;
}

static int16_t getString(Descriptor, uint32_t key, char *out, uint32_t size)
{
    QByteArray text;
    if (!getText(key, &text))
        return NotFound;
    strncpy(out, text.constData(), size);
    return NoError;
}

// The value is just a mark that isn't null. The functions below ignore their descriptor and go by
// the key alone, so it must not be followed as a pointer.
static int16_t makeDescriptor(Descriptor *descriptor)
{
    *descriptor = reinterpret_cast<Descriptor>(1); // there is one store for all
    return NoError;
}

// The tables belong to the running call, so a filter may not use them after it. The version isn't
// looked at, and upper and lower case are equal in names.
static int32_t acquireSuite(const char *name, int32_t, const void **suite)
{
    if (!currentCall || !currentCall->suites)
        return HostInsufficient;
    if (!qstricmp(name, "61e608b0-40fd-11d1-8da3-00c04fd5f7ee"))
        *suite = &currentCall->suites->registry;
    else if (!qstricmp(name, "df135115-c769-11d0-8079-00c04fd7ec47"))
        *suite = &currentCall->suites->descriptors;
    else
        return HostInsufficient;
    return NoError;
}

// ---- The tables ----

static ActionDescriptorSuite descriptorSuite()
{
    // Starts without values, so each entry has to be set below; one left out would hold a random
    // address.
    ActionDescriptorSuite suite;
    suite.make = makeDescriptor;
    suite.free = [](Descriptor) -> int16_t { return NoError; };
    suite.getType = [](Descriptor, uint32_t, uint32_t *) -> int16_t { return NotFound; };
    suite.getKey = [](Descriptor, uint32_t, uint32_t *) -> int16_t { return NotFound; };
    // Every descriptor looks empty from outside: no keys and a count of 0. Values are reached only
    // by asking for a key directly.
    suite.hasKey = [](Descriptor, uint32_t, Boolean *has) -> int16_t { return *has = false, NoError; };
    suite.getCount = [](Descriptor, uint32_t *count) -> int16_t { return *count = 0, NoError; };
    suite.putInteger = [](Descriptor, uint32_t key, int32_t value) { return putText(key, QByteArray::number(value)); };
    // The format 'f' keeps six decimals: 0.1234567 is stored as 0.123457.
    suite.putFloat
        = [](Descriptor, uint32_t key, double value) { return putText(key, QByteArray::number(value, 'f')); };
    suite.putString = [](Descriptor, uint32_t key, const char *text) { return putText(key, text); };
    suite.putBoolean = [](Descriptor, uint32_t key, Boolean value) { return putText(key, QByteArray::number(value)); };
    // Stored with a sign so that atoi can read it back: 0xFFFFFFFF becomes -1, and the cast in
    // getNumber() makes it 0xFFFFFFFF again.
    suite.putEnumerated = [](Descriptor, uint32_t key, uint32_t, uint32_t value) {
        return putText(key, QByteArray::number(int32_t(value)));
    };
    suite.getInteger = [](Descriptor, uint32_t key, int32_t *value) { return getNumber(key, value); };
    suite.getFloat = [](Descriptor, uint32_t key, double *value) { return getNumber(key, value); };
    suite.getString = getString;
    suite.getBoolean = [](Descriptor, uint32_t key, Boolean *value) { return getNumber(key, value); };
    suite.getEnumerated = [](Descriptor, uint32_t key, uint32_t *, uint32_t *value) { return getNumber(key, value); };
    suite.putUnitFloat = notSupported;
    fillEmpty(suite.isEqualEraseClear);
    fillEmpty(suite.putListAndObjects);
    fillEmpty(suite.putOthers);
    fillEmpty(suite.getUnitFloatAndStringLength);
    fillEmpty(suite.getListAndObjects);
    fillEmpty(suite.others);
    return suite;
}

// The first two numbers of a table are its version and the count of its functions, and the
// functions follow in the order of the struct. A change to a struct has to be repeated here.
HostSuites::HostSuites()
    : buffers{ 2, 8, allocateBuffer, lockBuffer, [](void *) {}, free, []() -> int32_t { return freeSpace; },
        { notSupported, notSupported, notSupported } }
    , handles{ 1, 8, newHandle, [](Handle handle) { freeHandle(handle, "handle_dispose_proc"); }, handleSize,
        resizeHandle, lockHandle, [](Handle handle) { blockOf(handle, "handle_unlock_proc"); }, [](int32_t) {},
        [](Handle handle) { freeHandle(handle, "handle_dispose_regular_proc"); } }
    , resources{ 3, 4, [](uint32_t) -> int16_t { return 0; }, [](uint32_t, int16_t) -> Handle { return nullptr; },
        [](uint32_t, int16_t) {}, [](uint32_t, Handle) -> int16_t { return NoError; } }
    , properties{ 1, 2, getProperty, setProperty }
    , imageServices{ 1, 6, {}, { notSupported, notSupported } }
    , basic{ acquireSuite, [](const char *, int32_t) -> int32_t { return NoError; },
        [](const char *, const char *) -> int32_t { return false; }, allocateBlock,
        [](void *block) -> int32_t { return free(block), NoError; }, reallocateBlock,
        []() -> int32_t { return NoError; } }
    , registry{ [](const char *, Descriptor, Boolean) -> int16_t { return NoError; }, notSupported,
        [](const char *, Descriptor *descriptor) { return makeDescriptor(descriptor); } }
    , descriptors(descriptorSuite())
{
    // The empty braces above left these null. They report a lack of memory, unlike the other empty
    // places.
    for (EmptyEntry &interpolation : imageServices.interpolations)
        interpolation = []() -> int16_t { return OutOfMemory; };
}

// ---- Drawing and colours ----

int16_t displayPixels(const PixelMap *source, const LongRect *area, int32_t row, int32_t column, void *context)
{
    enum { GreyMode = 1, RgbMode = 3 };
    if (!context || !source || !area || !source->rowBytes || !source->baseAddr)
        return BadParameters;
    const int width = area->right - area->left, height = area->bottom - area->top;
    const bool isGrey = source->imageMode == GreyMode;
    // Nothing to draw, or a mode that isn't handled: the filter still hears of success.
    if (width <= 0 || height <= 0 || (!isGrey && source->imageMode != RgbMode))
        return NoError;
    // Null if there is no memory, in which case the loop ends at once.
    QImage image(width, height, isGrey ? QImage::Format_Grayscale8 : QImage::Format_RGB888);
    for (int y = 0; y < height && !image.isNull(); ++y) {
        // Multiplied in 64 bits, as rows times bytes can pass the range of an int.
        const uchar *in = static_cast<const uchar *>(source->baseAddr) + qint64(y) * source->rowBytes;
        // QImage pads its lines to 4 bytes, so the start of each is asked for: 5 RGB pixels use 15
        // bytes of 16.
        uchar *out = image.scanLine(y);
        for (int x = 0; x < width; ++x)
            memcpy(out + x * (isGrey ? 1 : 3), in + qint64(x) * (isGrey ? 1 : source->colBytes), isGrey ? 1 : 3);
    }
    static_cast<QPainter *>(context)->drawImage(column, row, image);
    return NoError;
}

int16_t chooseColor(ColorServicesInfo *info)
{
    // The size is checked first, since a shorter record would end before the fields read and
    // written below.
    if (!info || info->infoSize < int(sizeof(ColorServicesInfo)) || info->selector != 0)
        return HostInsufficient;
    int16_t *parts = info->colorComponents;
    // The parts are 8-bit values in 16-bit fields; masking keeps them within the range QColor
    // takes.
    const QColor start(parts[0] & 0xFF, parts[1] & 0xFF, parts[2] & 0xFF);
    const QColor color = QColorDialog::getColor(start, currentCall ? currentCall->window : nullptr);
    // The user cancelled. The filter gets an error, and its colour stays as it was.
    if (!color.isValid())
        return HostInsufficient;
    parts[0] = int16_t(color.red());
    parts[1] = int16_t(color.green());
    parts[2] = int16_t(color.blue());
    return NoError;
}

} // namespace filterplugin
