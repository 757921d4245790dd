/*
 * Builds the table of formats, hands out its rows and matches paths with their extensions. The
 * first zovInit copies the built-in rows in probing order and then appends those of plug-ins; the
 * last zovExit empties the table again. Both take the lock, but the look-ups do not: they rely on
 * the table staying unchanged in between, and their pointers end with it.
 */
#include "libzov/core/table/formattable.h"

#include "libzov/core/codeclibrary.h"
#include "libzov/core/rareformats.h"
#include "libzov/core/zov.h"

#include <algorithm>
#include <cstring>
#include <mutex>
#include <string>

namespace {

struct Entry {
    ZOV_FORMAT format;
    // The first extension as a text of its own, since the row's list goes on behind the comma.
    std::string defaultExtension;
};

struct Table {
    std::mutex lock;
    // Calls of zovInit that no zovExit has matched yet.
    int users = 0;
    std::vector<Entry> entries;
};

} // namespace

// Never destroyed: a loader thread may still be running when the program ends.
static Table &table()
{
    static Table *const instance = new Table;
    return *instance;
}

static void addEntry(ZOV_FORMAT format)
{
    if (format.available && !format.available())
        return;
    // The code that splits the list cannot take null, so a row without extensions gets an empty
    // list.
    if (!format.extensions)
        format.extensions = "";
    if (format.load)
        format.flags |= ZOV_FORMAT_HAS_READER;
    if (format.save)
        format.flags |= ZOV_FORMAT_HAS_WRITER;
    // From "jpg,jpeg" this keeps "jpg"; without a comma it keeps the whole text.
    table().entries.push_back({ format, std::string(format.extensions, std::strcspn(format.extensions, ",")) });
}

int zovInit(int allFormats, const char *pluginFolder, int)
{
    const std::lock_guard locked(table().lock);
    // Later calls only count. Their arguments have no effect, because the table of the first call
    // stays.
    if (table().users++)
        return ZOV_OK;
    for (const ZOV_FORMAT *format : zovOrderedFormats(allFormats))
        addEntry(*format);
    for (ZOV_FORMAT &format : zovLoadPlugins(pluginFolder)) {
        // Another encoder for a known kind of file, from before a row said that.
        for (const Entry &known : table().entries) {
            // The plug-in's whole list is compared with a single extension, so only a plug-in with
            // one extension can take over a stores function.
            if (!format.stores && format.extensions && known.defaultExtension == format.extensions)
                format.stores = known.format.stores;
        }
        addEntry(format);
    }
    return ZOV_OK;
}

void zovExit()
{
    const std::lock_guard locked(table().lock);
    // After two zovInit calls the first zovExit only lowers 2 to 1. A call too many changes
    // nothing.
    if (!table().users || --table().users)
        return;
    for (const Entry &entry : table().entries) {
        if (entry.format.exit)
            entry.format.exit();
    }
    // The order matters: the exit functions and rows of plug-ins point into modules that the next
    // call drops.
    table().entries = {};
    zovUnloadPlugins();
}

int zovGetNumberOfFormats()
{
    return int(table().entries.size());
}

const ZOV_FORMAT *zovFormatAt(int index)
{
    const std::vector<Entry> &entries = table().entries;
    // A negative index becomes a huge size_t, so one comparison covers both ends.
    return size_t(index) < entries.size() ? &entries[index].format : nullptr;
}

const char *zovGetFormatDefaultExtension(int index)
{
    return zovFormatAt(index) ? table().entries[index].defaultExtension.c_str() : nullptr;
}

std::string_view zovExtensionOf(const char *path)
{
    const std::string_view text = path ? path : "";
    // A slash found last means that the dot belongs to a folder: "a.b/c" has no extension,
    // "a/b.tar.gz" has "gz".
    const size_t mark = text.find_last_of("./");
    return mark != text.npos && text[mark] == '.' ? text.substr(mark + 1) : std::string_view();
}

bool zovFormatHasExtension(const ZOV_FORMAT &format, std::string_view extension)
{
    const auto lower = [](char c) { return c >= 'A' && c <= 'Z' ? char(c - 'A' + 'a') : c; };
    const auto matches = [&](char listed, char c) { return listed == '?' || lower(listed) == lower(c); };
    for (std::string_view list = format.extensions; !list.empty();) {
        const std::string_view item = list.substr(0, list.find(','));
        if (std::equal(item.begin(), item.end(), extension.begin(), extension.end(), matches))
            return true;
        // Removes the item and its comma. The last item has no comma, and min keeps the step
        // within the text.
        list.remove_prefix(std::min(item.size() + 1, list.size()));
    }
    return false;
}

const char *zovMissingLibraryFor(const char *path)
{
    const std::string_view extension = zovExtensionOf(path);
    // Walks the families and not the table, because the rows of a family without its library never
    // got there.
    for (const ZovFormatFamily *family = ZovFormatFamily::first; family; family = family->next) {
        const bool isOne = family->library
            && std::any_of(family->rows, family->rows + family->count,
                [&](const ZOV_FORMAT &format) { return zovFormatHasExtension(format, extension); });
        if (isOne && !zovCodecIsInstalled(family->library))
            return family->library;
    }
    return nullptr;
}

bool zovNeedsAllFormats(const char *path)
{
    const std::string_view extension = zovExtensionOf(path);
    const auto &entries = table().entries;
    const auto all = zovOrderedFormats(true);
    // True if some readable format with this extension is absent from the table. Rows are matched
    // by short name, since the table holds copies.
    return std::any_of(all.begin(), all.end(), [&](const ZOV_FORMAT *format) {
        const auto isSame
            = [format](const Entry &entry) { return !std::strcmp(entry.format.shortName, format->shortName); };
        return format->load && zovFormatHasExtension(*format, extension)
            && std::none_of(entries.begin(), entries.end(), isSame);
    });
}
