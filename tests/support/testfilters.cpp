// A module with small filters, which use the program as modules from elsewhere do.
#include "tools/adjust/filterplugins/filterpluginrecord.h"

#include <algorithm>
#include <cstring>
#include <string>
#include <vector>

using namespace filterplugin;

// Builds plug-in descriptions in memory and exports the entry points that they name, to try a
// host's loading and its filter protocol. A host counts up the index of moduleResource() until it
// gets null, and finds usable descriptions as well as ones to turn down. The filters talk to the
// host through the record alone: they set rectangles, and the host supplies pixels for them.
// negative() does so over repeated Continue calls, while brighter() does all its work within
// Start. What they keep between calls lies in the host's data word or store.
#define EXPORT extern "C" __attribute__((visibility("default")))

static void append(std::string *bytes, uint32_t number)
{
    bytes->append(reinterpret_cast<const char *>(&number), 4);
}

// Writes a marker, the key, a zero, the length and the data. The length is that of the data before
// padding.
static void appendProperty(std::string *bytes, const char (&key)[5], const std::string &data)
{
    bytes->append("MIB8");
    append(bytes, code(key));
    append(bytes, 0);
    append(bytes, uint32_t(data.size()));
    *bytes += data;
    // The header is no multiple of four, so the padding counts from its end: 31 bytes become (31 -
    // 10 + 3) / 4 * 4 + 10 = 34, which leaves 24 after the header.
    bytes->resize((bytes->size() - 10 + 3) / 4 * 4 + 10); // after the header of 10 bytes
}

static std::string resource(const std::string &category, const std::string &name, const char *entryPoint,
    uint32_t version = 4 << 16, const std::string &modes = std::string())
{
    std::string bytes(6, '\0'), number;
    // The count has to match the properties appended below: five, and a sixth only if modes are
    // given.
    append(&bytes, modes.empty() ? 5 : 6);
    append(&number, code("8BFM"));
    appendProperty(&bytes, "kind", number);
    number.clear();
    append(&number, version);
    appendProperty(&bytes, "vers", number);
    // Category and name carry their length in a first byte, so an empty category is a single zero
    // byte. The entry point ends with a zero byte instead.
    appendProperty(&bytes, "catg", char(category.size()) + category);
    appendProperty(&bytes, "name", char(name.size()) + name);
    appendProperty(&bytes, "8664", entryPoint + std::string(1, '\0'));
    if (!modes.empty())
        appendProperty(&bytes, "mode", modes);
    return bytes;
}

EXPORT const void *moduleResource(const char *type, int index, int *size)
{
    // Static, because the caller gets pointers into these strings and uses them after the return.
    // The entry point "nothing" matches no function here, and "damaged" with its 7 bytes is
    // shorter than the header.
    static const std::vector<std::string> resources = {
        resource("  Light/Dark ", "Negative", "negative", 4 << 16, "\x50"),
        resource("Light:Dark", "Brighter", "brighter"),
        resource("Others", "Cancelled", "cancelled"),
        resource("Others", "Too new", "negative", 5 << 16),
        resource("Others", "Only for print", "negative", 4 << 16, "\x08"),
        resource("Others", "Without code", "nothing"),
        resource("", "Without category", "negative"),
        std::string("damaged"),
    };
    if (strcmp(type, "PIPL") != 0 || index >= int(resources.size()))
        return nullptr;
    *size = int(resources[size_t(index)].size());
    return resources[size_t(index)].data();
}

// Goes down the picture in bands that don't fit its height. Keeps its place in the data word.
EXPORT void negative(int16_t selector, void *parameters, intptr_t *row, int16_t *)
{
    // For a height of 25 the bands begin at 0, 10 and 20, and the last one reaches to 30, five
    // rows below the picture.
    constexpr int16_t band = 10;
    auto *filter = static_cast<FilterRecord *>(parameters);
    const auto colors = int16_t(filter->imageMode == 1 ? 1 : 3);
    if (selector == Start)
        *row = 0;
    if (selector == Continue) {
        auto *in = static_cast<uint8_t *>(filter->inData), *out = static_cast<uint8_t *>(filter->outData);
        // The input is a pixel wider on both sides.
        for (int y = 0; y < band; ++y) {
            // Adding the number of colors skips the extra pixel on the left. Input and output rows
            // differ in length, so each has its own row size.
            for (int x = 0; x < filter->outRowBytes; ++x)
                out[y * filter->outRowBytes + x] = uint8_t(255 - in[y * filter->inRowBytes + colors + x]);
        }
        *row += band;
    }
    if (selector != Start && selector != Continue)
        return;
    // Empty rectangles tell the host that nothing is left to do. They stay empty once the row has
    // reached the bottom.
    filter->inRect = filter->outRect = {};
    if (*row >= filter->filterRect.bottom)
        return;
    const auto top = int16_t(*row), right = filter->filterRect.right;
    filter->outRect = { top, 0, int16_t(top + band), right };
    filter->inRect = { top, -1, int16_t(top + band), int16_t(right + 1) };
    filter->inHiPlane = filter->outHiPlane = int16_t(colors - 1);
}

// Gives null when the host doesn't provide the suite, as the pointer is only filled by the host.
static const void *suite(FilterRecord *filter, const char *name)
{
    const void *found = nullptr;
    filter->sSPBasic->acquireSuite(name, 1, &found);
    return found;
}

// Adds an amount that grows with each use. Works on the whole picture at once, and calls for its pixels itself.
EXPORT void brighter(int16_t selector, void *parameters, intptr_t *, int16_t *result)
{
    if (selector != Start)
        return;
    auto *filter = static_cast<FilterRecord *>(parameters);
    const auto *store
        = static_cast<const ActionDescriptorSuite *>(suite(filter, "DF135115-c769-11d0-8079-00c04fd7ec47"));
    int32_t amount = 0;
    // The host must know the first suite, must not know "another", and must refuse putUnitFloat()
    // with exactly this code. Otherwise the filter reports 1 and touches no pixel.
    if (!store || suite(filter, "another") || store->putUnitFloat() != HostInsufficient)
        return void(*result = 1);
    store->getInteger(nullptr, code("Amnt"), &amount);
    // Stores the raised amount and uses it at once: with 20 in the store, this use adds 30 and
    // leaves 30 behind.
    store->putInteger(nullptr, code("Amnt"), amount += 10);

    Handle amounts = filter->handleProcs->create(4);
    // Growing may move the block, so it is reached through the handle again afterwards. The last
    // new byte must be zero, and a null handle must have the size 0.
    if (filter->handleProcs->setSize(amounts, 400000) || (*amounts)[399999] || filter->handleProcs->getSize(nullptr))
        return void(*result = 1);
    memcpy(filter->handleProcs->lock(amounts, false), &amount, sizeof amount);

    filter->outRect = filter->filterRect;
    filter->outHiPlane = filter->imageMode == 1 ? 0 : 2;
    filter->advanceState();
    // Read only now, because advanceState() makes the host supply the pixels for the rectangle set
    // above.
    auto *out = static_cast<uint8_t *>(filter->outData);
    // Stops at white instead of wrapping: 250 + 10 gives 255, not 4.
    for (int i = 0; i < filter->outRowBytes * filter->filterRect.bottom; ++i)
        out[i] = uint8_t(std::min(out[i] + **amounts, 255));
    // Leaves no area open, so the host has nothing to continue with.
    filter->outRect = {};
    filter->handleProcs->dispose(amounts);
}

// Writes, and then the user thinks better of it.
EXPORT void cancelled(int16_t selector, void *parameters, intptr_t *, int16_t *result)
{
    auto *filter = static_cast<FilterRecord *>(parameters);
    if (selector == Start)
        filter->outRect = filter->filterRect;
    if (selector == Continue) {
        // The blackened first row reaches the host before the result does, so the host already
        // holds changed pixels when it learns of the cancellation.
        memset(filter->outData, 0, size_t(filter->outRowBytes));
        filter->advanceState();
        *result = -128;
    }
}
