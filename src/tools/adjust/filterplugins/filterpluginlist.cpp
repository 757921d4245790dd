/*
 * Builds the list of filters by walking the folders, loading each module that passes
 * platform::isSafeToRun() and reading its "PIPL" resources. Each resource becomes a map from key
 * to bytes; isSupported() judges it, and appendFilters() turns it into an entry with category,
 * name and entry point. An entry is listed only if the module really has that entry point. What
 * gets turned down is passed over, in most cases with a trace, and the scan goes on.
 */
#include "tools/adjust/filterplugins/filterpluginlist.h"

#include "core/extensions.h"
#include "disk/folderwalk.h"
#include "libzov/core/bytereader.h"
#include "platform/components.h"
#include "platform/module.h"
#include "platform/trace.h"
#include "tools/adjust/filterplugins/filterpluginrecord.h"

#include <QMap>

using filterplugin::code;
using Properties = QMap<quint32, QByteArray>;

// What a module exports as "moduleResource": its resources of one type by number, null after the last.
using ResourceFunction = const void *(const char *type, int index, int *size);

static Properties readProperties(const void *resource, int size)
{
    ByteReader in(resource, size_t(qMax(size, 0)));
    in.skip(6); // two versions
    Properties properties;
    // Ends with the count or as soon as the reader has run out, so a count that is too large does
    // no harm.
    for (quint32 left = in.le32(); left > 0 && in.ok(); --left) {
        in.skip(4); // the vendor
        const quint32 key = in.le32();
        in.skip(4); // an identifier
        const quint32 length = in.le32();
        // Of two properties with the same key, the later one replaces the earlier.
        if (const uint8_t *data = in.take(length))
            properties.insert(key, QByteArray(reinterpret_cast<const char *>(data), int(length)));
        // Data is filled up to a multiple of 4: a length of 5 has 3 bytes of padding, a length of
        // 8 none.
        if (const int padding = -length & 3; size_t(padding) <= in.left())
            in.skip(padding);
    }
    return properties;
}

static bool isSupported(const Properties &properties)
{
    // Numbers are stored with the low byte first while code() puts the first letter highest, so
    // "8BFM" lies in the resource as "MFB8".
    const auto number = [&](const char(&key)[5]) {
        const QByteArray data = properties.value(code(key));
        return ByteReader(data.constData(), size_t(data.size())).le32();
    };
    if (number("kind") != code("8BFM")) {
        platform::trace("Not a Photoshop filter plug-in!\n");
        return false;
    }
    const quint32 version = number("vers");
    // The high 16 bits are the major version and the low ones the minor: 4.0 passes, 4.1 doesn't.
    if (version > 4 << 16) {
        platform::trace("Photoshop plug-in requires interface version %d.%d\n", version >> 16, version & 0xFFFF);
        return false;
    }
    constexpr int greyOrRgb = 0x4000 | 0x1000;
    const QByteArray modes = properties.value(code("mode"));
    // The modes are bits, from the highest of the first byte on. One of the two is enough: a first
    // byte of 0x10 passes, 0x20 doesn't. Without the property, the filter is let through.
    if (!modes.isEmpty() && !(uchar(modes[0]) << 8 & greyOrRgb)) {
        platform::trace("Problem image mode\n");
        return false;
    }
    return true;
}

// After its length. In the list a slash would stand for a subfolder.
static QString pascalString(const QByteArray &data)
{
    // The first byte is the length. If it claims more than there is, mid() stops at the end of the
    // data.
    const QByteArray text = data.mid(1, data.isEmpty() ? 0 : uchar(data[0]));
    return QString::fromUtf8(text).trimmed().replace('/', ':');
}

static void appendFilters(const QString &path, QVector<FilterPluginEntry> *list)
{
    platform::Module module;
    ResourceFunction *resource = nullptr;
    if (!module.open(path) || !module.resolve(resource, "moduleResource"))
        return;
    int size = 0;
    // One module may hold several filters, each with its own resource, so one that isn't supported
    // doesn't end the loop.
    for (int index = 0; const void *data = resource("PIPL", index, &size); ++index) {
        const Properties properties = readProperties(data, size);
        if (!isSupported(properties))
            continue;
        FilterPluginEntry entry{ path, pascalString(properties.value(code("catg"))),
            pascalString(properties.value(code("name"))), properties.value(code("8664")) };
        // The second key is tried only when the first names no entry point.
        if (entry.entryPoint.isEmpty())
            entry.entryPoint = properties.value(code("wx86"));
        // Cut at the first zero byte, so a property of nothing but zeros counts as having no entry
        // point.
        entry.entryPoint.truncate(int(qstrnlen(entry.entryPoint.constData(), uint(entry.entryPoint.size()))));
        if (entry.entryPoint.isEmpty())
            platform::trace("! No entrypoint\n");
        else if (entry.category.isEmpty())
            platform::trace("! No category specified\n");
        else if (entry.name.isEmpty())
            platform::trace("! No name specified\n");
        else if (!module.symbol(entry.entryPoint.constData()))
            platform::trace("! Failed : GetProcAddress\n");
        else
            list->append(entry);
    }
}

QVector<FilterPluginEntry> scanFilterPlugins(const QStringList &folders, QStringList *unsafe)
{
    QVector<FilterPluginEntry> list;
    FolderWalk walk;
    walk.parentsLast = true;
    for (const QString &folder : folders) {
        walk.read(folder, [&](const QString &path, const FolderWalk::Entries &entries) {
            for (const platform::FolderEntry &entry : entries) {
                if (!entry.facts.isFile || !hasExtension(entry.name, { "8bf" }))
                    continue;
                // Has to come before appendFilters(), as loading a module already runs code in it.
                if (platform::isSafeToRun(path + entry.name))
                    appendFilters(path + entry.name, &list);
                else
                    unsafe->append(path + entry.name);
            }
            return true;
        });
    }
    return list;
}
