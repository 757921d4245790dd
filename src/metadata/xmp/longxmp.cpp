#include "metadata/xmp/longxmp.h"

#include "libzov/core/bytereader.h"
#include "libzov/core/storedtexts.h"
#include "libzov/core/zov.h"
#include "metadata/xmp/xmpchange.h"
#include "metadata/xmp/xmpsupport.h"

#include <QCryptographicHash>

static const char noteSchema[] = "http://ns.adobe.com/xmp/note/", restProperty[] = "HasExtendedXMP";
// What a segment of the rest begins with, terminator included
static const QByteArray segmentHeader("http://ns.adobe.com/xmp/extension/", 35);
static const int digestLength = 32;

// Empty when a part is missing.
static QByteArray restNamed(const QByteArray &digest, const ZOV_METADATA_BLOCK *blocks)
{
    QVector<ByteReader> parts;
    qint64 total = 0;
    for (; blocks; blocks = blocks->next) {
        ByteReader in(blocks->data, size_t(blocks->size));
        if (blocks->type != ZOV_BLOCK_EXTENDED_XMP
            || !in.match({ segmentHeader.constData(), size_t(segmentHeader.size()) })
            || !in.match({ digest.constData(), size_t(digest.size()) }))
            continue;
        parts.append(in);
        total += qint64(in.left()) - 8;
    }
    QByteArray rest(int(std::clamp<qint64>(total, 0, INT32_MAX)), 0);
    for (ByteReader &in : parts) {
        const quint32 length = in.be32(), offset = in.be32();
        if (!in.ok() || length != quint32(rest.size()) || offset > length || in.left() > length - offset)
            return {};
        memcpy(rest.data() + offset, in.current(), in.left());
    }
    return rest;
}

void joinLongXmp(ZOV_METADATA_BLOCK **blocks)
{
    xmp::attempt([&] {
        const auto packet = xmp::parse(*blocks);
        const auto digest = packet->property(noteSchema, restProperty);
        const QByteArray rest = digest ? restNamed(digest->value, *blocks) : QByteArray();
        if (digest) {
            packet->removeProperty(noteSchema, restProperty);
            xmp::store(*packet, blocks); // also where the rest is damaged
        }
        if (!rest.isEmpty()) {
            xmp::complete(*packet, *xmp::parse(rest));
            xmp::store(*packet, blocks);
        }
        if (!digest || !rest.isEmpty())
            zovRemoveMetadataBlocks(blocks, ZOV_BLOCK_EXTENDED_XMP);
    });
}

namespace {

struct Part {
    platform::XmpNode property;
    bool isForPeople;
    int size;
};

} // namespace

static QVector<Part> partsOf(const platform::XmpPacket &packet)
{
    static const QByteArray forPeople[]
        = { xmp::dublinCore, xmp::basic, xmp::lightroom, xmp::iptcCore, xmp::iptcExtension, xmp::mwgRegions,
              xmp::microsoftPhoto, xmp::microsoftPhoto12, xmp::acdsee, xmp::acdseeRegions };
    QVector<Part> parts;
    for (const platform::XmpNode &node : packet.nodes()) {
        if (node.path.isEmpty())
            continue;
        if (!node.path.contains('/') && !node.path.contains('['))
            parts.append({ node, std::count(std::begin(forPeople), std::end(forPeople), node.schema) > 0, 0 });
        if (!parts.isEmpty())
            parts.last().size += node.path.size() + node.value.size();
    }
    std::stable_sort(parts.begin(), parts.end(),
        [](const Part &a, const Part &b) { return a.isForPeople != b.isForPeople ? b.isForPeople : a.size > b.size; });
    return parts;
}

void splitLongXmp(ZOV_METADATA_BLOCK **blocks, int format)
{
    joinLongXmp(blocks);
    xmp::attempt([&] {
        const auto packet = xmp::parse(*blocks), rest = xmp::parse(*blocks);
        const QVector<Part> parts = partsOf(*packet);
        const auto fits = [&] {
            return zovFormatStores(format, { ZOV_BLOCK_XMP, packet->serialize().size(), nullptr, nullptr });
        };
        packet->setProperty(noteSchema, restProperty, QByteArray(digestLength, '0'));
        int moved = 0;
        // The largest go first, so a few are enough. Of a thousand small ones, not each is worth a look.
        constexpr int looksAtEach = 16;
        while (moved < parts.size() && !fits()) {
            for (const int end = moved < looksAtEach ? moved + 1 : qMin(2 * moved, parts.size()); moved < end; ++moved)
                packet->removeProperty(parts[moved].property.schema, parts[moved].property.path);
        }
        for (int i = moved; i < parts.size(); ++i)
            rest->removeProperty(parts[i].property.schema, parts[i].property.path);

        const QByteArray text = xmp::withoutFrame(rest->serialize());
        const QByteArray digest = QCryptographicHash::hash(text, QCryptographicHash::Md5).toHex().toUpper();
        packet->setProperty(noteSchema, restProperty, digest);
        const QByteArray shortPacket = packet->serialize();
        if (zovSetMetadataBlock(blocks, ZOV_BLOCK_XMP, shortPacket.constData(), size_t(shortPacket.size())))
            return;
        zovRemoveMetadataBlocks(blocks, ZOV_BLOCK_EXTENDED_XMP);

        constexpr int room = 65400;
        for (int offset = 0; offset < text.size(); offset += room) {
            QByteArray segment;
            QDataStream out(&segment, QIODevice::WriteOnly);
            out.writeRawData(segmentHeader.constData(), segmentHeader.size());
            out.writeRawData(digest.constData(), digest.size());
            out << quint32(text.size()) << quint32(offset);
            out.writeRawData(text.constData() + offset, qMin(room, text.size() - offset));
            zovAppendMetadataBlock(blocks, ZOV_BLOCK_EXTENDED_XMP, segment.constData(), size_t(segment.size()));
        }
    });
}
