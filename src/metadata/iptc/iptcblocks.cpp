#include "metadata/iptc/iptcblocks.h"

#include "metadata/metadatablocks.h"
#include "metadata/xmp/iptcxmpmap.h"

#include <QCryptographicHash>
#include <QtEndian>

// The content of the Photoshop resource 0x04xx.
static QByteArray resourceOf(const QByteArray &block, char lowByte)
{
    constexpr int headerSize = 8, sizeDigits = 4;
    const char header[headerSize] = { '8', 'B', 'I', 'M', 4, lowByte, 0, 0 };
    const int start = block.indexOf(QByteArray::fromRawData(header, headerSize)) + headerSize;
    if (start < headerSize || start + sizeDigits > block.size())
        return {};
    const auto size = qFromBigEndian<quint32>(block.constData() + start);
    return block.mid(start + sizeDigits, int(qMin<quint32>(size, block.size())));
}

static QByteArray digestOfIptc(const QByteArray &block)
{
    return QCryptographicHash::hash(resourceOf(block, 0x04), QCryptographicHash::Md5);
}

// By a digest beside the IPTC data, readers see that no other program has changed them without XMP; else they take
// them for newer than XMP. One that was wrong before stays wrong.
static bool renewDigest(ZOV_METADATA_BLOCK **head, const QByteArray &formerBlock)
{
    const QByteArray digest = resourceOf(formerBlock, 0x25);
    if (digest.isEmpty() || digest != digestOfIptc(formerBlock))
        return true;
    QByteArray block = blockCopy(*head, ZOV_BLOCK_PHOTOSHOP);
    block.replace(digest, digestOfIptc(block));
    return zovSetMetadataBlock(head, ZOV_BLOCK_PHOTOSHOP, block.constData(), block.size()) == 0;
}

bool storeIptcRecord(ZOV_METADATA_BLOCK **head, const ZOV_IPTC *record, bool keepUtf8, bool withXmp)
{
    if (isIptcRecordEmpty(record)) {
        zovIptcRemove(head);
        return true;
    }
    IptcRecord copy(*record);
    if (!keepUtf8)
        convertIptcRecordCharset(&copy, IptcConfiguredCharset);
    const QByteArray formerBlock = blockCopy(*head, ZOV_BLOCK_PHOTOSHOP);
    return zovIptcStoreBlock(head, &copy) == 0 && (!withXmp || renewDigest(head, formerBlock));
}

bool writeIptcMetadata(ZOV_METADATA_BLOCK **head, const ZOV_IPTC *record, int mode, bool keepUtf8)
{
    IptcRecord stored(*record);
    if (mode == XmpAndIptc)
        keepIptcOnlyDatasets(*head, &stored);
    const bool withXmp = mode >= IptcAndXmp && mode <= XmpAndIptc;
    if (!(withXmp ? iptcToXmpPacket(head, record, true, mode) : iptcKeywordsToXmpPacket(head, record)))
        return false;
    return mode == XmpOnly || storeIptcRecord(head, &stored, keepUtf8, withXmp);
}
