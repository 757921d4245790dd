/*
 * Tests the conversion of device independent bitmaps from memory. dib() builds a header with hex
 * pixel data behind it, and each block is converted and judged by its type and first pixel. The
 * same block short of its last byte must be refused.
 */
#include "libzov/core/zov.h"
#include "tests/support/testing.h"
#include "views/media/dibimage.h"

#include <QtEndian>

static QByteArray dib(int height, int bits, int compression, int colors, const QByteArray &hexBody, int headerSize = 40)
{
    QByteArray block(headerSize, 0);
    // The width is 1 throughout. The fourth number packs two 16-bit fields, one plane below and
    // the bit count above.
    const int fields[] = { headerSize, 1, height, bits << 16 | 1, compression, 0, 0, 0, colors };
    qToLittleEndian<int>(fields, std::size(fields), block.data());
    return block + QByteArray::fromHex(hexBody);
}

class DibImageTest : public QObject {
    Q_OBJECT

private slots:
    void converts()
    {
        // A positive height starts with the bottom row, a negative one with the top. The 32-bit
        // colours are divided by alpha: 0x40 * 255 / 0x80 gives 0x7f, and red is capped at ff. All
        // 300 palette entries must be skipped, though 8 bits reach only 256.
        const struct {
            QByteArray block;
            int type;
            const char *firstPixel;
        } cases[] = {
            { dib(2, 24, 0, 0, "01020300 04050600"), ZOV_RGB, "060504" },
            { dib(-2, 24, 0, 0, "01020300 04050600"), ZOV_RGB, "030201" },
            { dib(1, 16, 0, 0, "007c0000"), ZOV_RGB, "ff0000" },
            { dib(1, 16, 3, 0, "00f80000 e0070000 1f000000 e0070000"), ZOV_RGB, "00ff00" },
            { dib(1, 32, 0, 0, "10 40 ff 80", 124), ZOV_RGBA, "ff7f1f80" },
            { dib(1, 4, 0, 2, "00000000 ff000000 10000000"), ZOV_COLORS, "01" },
            { dib(1, 8, 0, 300, QByteArray(300 * 8, '1') + "07000000"), ZOV_COLORS, "07" },
        };
        for (const auto &c : cases) {
            ZovScopedBitmap bitmap, cut;
            QVERIFY(dibHandleToImage(c.block, &bitmap, false, true));
            QCOMPARE(int(bitmap.type), c.type);
            QCOMPARE(QByteArray(reinterpret_cast<char *>(bitmap.data), bitmap.bytesPerPixel).toHex(), c.firstPixel);
            QVERIFY(!packedDibToImage(c.block.constData(), c.block.size() - 1, &cut));
        }
    }
};

TEST_CLASS(DibImageTest)
#include "dibimage_test.moc"
