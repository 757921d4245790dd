/*
 * Collects the resources of one type from the bytes of a Windows module, each with its number or
 * name and its data. A "PE" signature leads through a tree of folders, "NE" through a flat table.
 * Both go through one bounds-checked reader, so a damaged offset gives zeros or an empty part
 * instead of a read outside the array. Such zeros also end the walks.
 */
#include "platform/moduleicons.h"

#include <QtEndian>

using namespace platform;

namespace {

// Numbers beyond the file's end read as 0.
class Module {
public:
    explicit Module(const QByteArray &bytes)
        : bytes(bytes)
    {
    }

    // Subtracting after the first test cannot wrap around, as adding to a huge offset could. In 10
    // bytes, a 32-bit number at 6 is read, while one at 7 has only three bytes left and gives 0.
    template <typename Number>
    Number at(quint64 offset) const
    {
        const auto size = quint64(bytes.size());
        return offset <= size && size - offset >= sizeof(Number) ? qFromLittleEndian<Number>(bytes.constData() + offset)
                                                                 : Number(0);
    }
    quint16 u16(quint64 offset) const { return at<quint16>(offset); }
    quint32 u32(quint64 offset) const { return at<quint32>(offset); }
    // Cuts a size that reaches too far: 100 bytes from offset 8 of 10 give two. The result shares
    // the array's memory without copying, so it holds only while that array stays alive and
    // unchanged.
    QByteArray part(quint64 offset, quint64 size) const
    {
        const auto whole = quint64(bytes.size());
        return offset < whole ? QByteArray::fromRawData(bytes.constData() + offset, int(qMin(size, whole - offset)))
                              : QByteArray();
    }
    int size() const { return bytes.size(); }

private:
    const QByteArray &bytes;
};

// The tree of a 32- or 64-bit module: types, then names, then languages.
class ResourceTree {
public:
    ResourceTree(const Module &module, quint64 header)
        : module(module)
    {
        constexpr int coffHeader = 24, sectionHeader = 40;
        const quint64 optional = header + coffHeader;
        const bool is64Bit = module.u16(optional) == 0x20B;
        const quint32 address = module.u32(optional + (is64Bit ? 112 : 96) + 2 * 8);
        const quint64 sections = optional + module.u16(header + 20);
        for (int i = 0; i < module.u16(header + 6); ++i) {
            const quint64 section = sections + quint64(i) * sectionHeader;
            const quint32 start = module.u32(section + 12), length = module.u32(section + 16);
            // Offsets within the tree count from root, but its data have memory addresses. With
            // address and start 0x5000 and the section at 0x3000 in the file, root is 0x3000 and
            // addressOffset -0x2000, so data at 0x5100 are read from 0x3100. Without a matching
            // section root stays 0, and nothing is found.
            if (address >= start && address - start < length) {
                root = module.u32(section + 20) + quint64(address - start);
                addressOffset = qint64(module.u32(section + 20)) - start;
            }
        }
    }

    QVector<ModuleResource> resources(quint32 type) const
    {
        for (const Entry &entry : root ? entries(root) : QVector<Entry>()) {
            if (entry.name == type && entry.isFolder)
                return resourcesIn(root + entry.offset);
        }
        return {};
    }

private:
    static constexpr quint32 highBit = 0x80000000;

    struct Entry {
        quint32 name, offset;
        bool isFolder;
    };

    // Each has a folder of languages, of which the first will do.
    QVector<ModuleResource> resourcesIn(quint64 folder) const
    {
        QVector<ModuleResource> found;
        for (const Entry &entry : entries(folder)) {
            const QVector<Entry> languages = entry.isFolder ? entries(root + entry.offset, 1) : QVector<Entry>();
            if (languages.isEmpty() || languages.first().isFolder)
                continue;
            const quint64 data = root + languages.first().offset;
            ModuleResource resource;
            if (entry.name & highBit)
                resource.name = nameAt(root + (entry.name & ~highBit));
            else
                resource.id = entry.name;
            resource.data = module.part(quint64(module.u32(data) + addressOffset), module.u32(data + 4));
            found.append(resource);
        }
        return found;
    }

    QVector<Entry> entries(quint64 folder, int most = 0xFFFF) const
    {
        constexpr int folderHeader = 16, entrySize = 8;
        // The named and the numbered entries are counted apart but lie in one row. A damaged count
        // is held to what could fit: 800 bytes have room for at most 100 entries.
        const int count
            = qMin(qMin(module.u16(folder + 12) + module.u16(folder + 14), module.size() / entrySize), most);
        QVector<Entry> found;
        for (int i = 0; i < count; ++i) {
            const quint64 entry = folder + folderHeader + quint64(i) * entrySize;
            const quint32 target = module.u32(entry + 4);
            found.append({ module.u32(entry), target & ~highBit, bool(target & highBit) });
        }
        return found;
    }

    QByteArray nameAt(quint64 offset) const
    {
        QByteArray name;
        for (int i = 0; i < qMin<int>(module.u16(offset), 256); ++i)
            name += char(module.u16(offset + 2 + 2 * quint64(i)));
        return name;
    }

    const Module &module;
    quint64 root = 0;
    qint64 addressOffset = 0;
};

} // namespace

static QVector<ModuleResource> oldResources(const Module &module, quint64 header, quint32 type)
{
    constexpr int typeHeader = 8, entrySize = 12, numbered = 0x8000;
    const quint64 table = header + module.u16(header + 0x24);
    const int shift = module.u16(table) & 15;
    QVector<ModuleResource> found;
    // A type of 0, which is also what lies past the end, ends the table. Each round moves on by at
    // least the type's header.
    for (quint64 at = table + 2; module.u16(at);) {
        const int count = module.u16(at + 2);
        for (int i = 0; module.u16(at) == (numbered | type) && i < count; ++i) {
            const quint64 entry = at + typeHeader + quint64(i) * entrySize;
            ModuleResource resource;
            const int id = module.u16(entry + 6);
            // Without the top bit, the id is the distance from the table to a name that starts
            // with its length in one byte.
            if (id & numbered)
                resource.id = id & ~numbered;
            else
                resource.name = module.part(table + id + 1, module.at<quint8>(table + id));
            // Both numbers count units of 1 << shift: with a shift of 4, 0x120 and 0x30 mean 0x300
            // bytes from 0x1200.
            resource.data = module.part(quint64(module.u16(entry)) << shift, quint64(module.u16(entry + 2)) << shift);
            found.append(resource);
        }
        at += typeHeader + quint64(count) * entrySize;
    }
    return found;
}

QVector<ModuleResource> platform::moduleResources(const QByteArray &bytes, quint32 type)
{
    const Module module(bytes);
    if (!bytes.startsWith("MZ"))
        return {};
    // A file too short to hold this gives 0; the signature then begins with "MZ" again, and the
    // result is empty.
    const quint32 header = module.u32(0x3C);
    const QByteArray signature = module.part(header, 4);
    if (signature == QByteArray("PE\0\0", 4))
        return ResourceTree(module, header).resources(type);
    return signature.startsWith("NE") ? oldResources(module, header, type) : QVector<ModuleResource>();
}
