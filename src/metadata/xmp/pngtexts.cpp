/*
 * Carries the key and text pairs of a metadata block over into XMP, or strips unwanted ones from
 * the block. Reading goes through forEachText; textsOf turns the pairs into strings and drops
 * empty and automatic ones, so the test and the move see the same texts. The move leaves the pairs
 * in the block; taking them out is up to removePngTexts, which works on the raw bytes.
 */
#include "metadata/xmp/pngtexts.h"

#include "libzov/core/bytereader.h"
#include "libzov/core/storedtexts.h"
#include "metadata/metadatablocks.h"
#include "metadata/xmp/xmpsupport.h"
#include "platform/text.h"

#include <QtEndian>

struct PngText {
    QString key, text;
};

// The block is a little-endian 32-bit count, then key and text of each pair, both ended by a zero
// byte. Reading stops at the first pair that is cut short, whatever the count says.
static void forEachText(
    const ZOV_METADATA_BLOCK *blocks, const std::function<void(std::string_view key, std::string_view text)> &visit)
{
    const QByteArray block = blockView(blocks, ZOV_BLOCK_TEXT_PAIRS);
    ByteReader in(block.constData(), size_t(block.size()));
    for (quint32 count = in.le32(); count > 0 && in.ok(); --count) {
        const std::string_view key = in.cString(), text = in.cString();
        if (in.ok())
            visit(key, text);
    }
}

static QVector<PngText> textsOf(const ZOV_METADATA_BLOCK *blocks)
{
    const auto textOf
        = [](std::string_view bytes) { return platform::textFromLocal(QByteArray(bytes.data(), int(bytes.size()))); };
    QVector<PngText> texts;
    forEachText(blocks, [&](std::string_view key, std::string_view text) {
        if (!text.empty() && !zovIsAutomaticText(key))
            texts.append({ textOf(key), textOf(text) });
    });
    return texts;
}

bool hasPngTexts(const ZOV_METADATA_BLOCK *blocks)
{
    return !textsOf(blocks).isEmpty();
}

bool movePngTextsIntoXmp(ZOV_METADATA_BLOCK **blocks)
{
    static const QMap<QString, const char *> properties = { { "Title", "title" }, { "Author", "creator" },
        { "Description", "description" }, { "Copyright", "rights" } };
    return xmp::attempt([&] {
        const char exif[] = "http://ns.adobe.com/exif/1.0/", comment[] = "UserComment";
        const auto packet = xmp::parse(*blocks);
        QStringList others = xmp::items(*packet, exif, comment);
        for (const PngText &text : textsOf(*blocks)) {
            const char *property = properties.value(text.key);
            const QStringList present = property ? xmp::items(*packet, xmp::dublinCore, property) : QStringList();
            // A title "A" beside a dc:title "B" becomes the line "Title: A" of the comment; beside
            // a dc:title "A" it is dropped, since neither branch takes it.
            if (!property || (!present.isEmpty() && !present.contains(text.text))) {
                others.append(text.key + ": " + text.text);
            } else if (present.isEmpty()) {
                if (text.key == "Author")
                    xmp::replaceItems(*packet, xmp::dublinCore, property, { text.text });
                else
                    packet->setProperty(xmp::dublinCore, property, text.text.toUtf8());
            }
        }
        // The old comment is already the start of `others`, so it is rewritten with the new lines
        // behind it.
        packet->removeProperty(exif, comment);
        if (!others.isEmpty())
            packet->setProperty(exif, comment, others.join('\n').toUtf8());
        xmp::store(*packet, blocks);
    });
}

void removePngTexts(ZOV_METADATA_BLOCK **blocks, const PngTextTest &isUnwanted)
{
    quint32 count = 0;
    QByteArray kept(4, 0);
    forEachText(*blocks, [&](std::string_view key, std::string_view text) {
        if (isUnwanted(key, text))
            return;
        ++count;
        for (const std::string_view part : { key, text })
            kept.append(part.data(), int(part.size())).append('\0');
    });
    qToLittleEndian(count, kept.data());
    // The block is rewritten only if it got shorter, so it stays untouched when the test wanted
    // nothing out.
    if (!count)
        zovRemoveMetadataBlocks(blocks, ZOV_BLOCK_TEXT_PAIRS);
    else if (kept.size() < blockView(*blocks, ZOV_BLOCK_TEXT_PAIRS).size())
        zovSetMetadataBlock(blocks, ZOV_BLOCK_TEXT_PAIRS, kept.constData(), size_t(kept.size()));
}
