#include "platform/metafile.h"
#include "tests/support/testing.h"

#include <QImage>
#include <QtEndian>

using namespace platform;

template <typename Field>
static QByteArray fields(std::initializer_list<Field> values)
{
    QByteArray bytes(int(values.size() * sizeof(Field)), 0);
    qToLittleEndian<Field>(values.begin(), qsizetype(values.size()), bytes.data());
    return bytes;
}

static QImage played(const Metafile &file, const QSize &size)
{
    QImage image(size, QImage::Format_RGB32);
    return file.draw(image.bits(), size) ? image : QImage();
}

class MetafileTest : public QObject {
    Q_OBJECT

private slots:
    void playsWhatWasWritten()
    {
        const QTemporaryDir folder;
        const QByteArray header = fields<qint32>({ 40, 2, 1, 24 << 16 | 1, 0, 0, 0, 0, 0, 0 });
        MetafileWriter writer;
        QVERIFY(writer.begin(folder.filePath("lines.emf"), QSize(2, 2), QRect(0, 0, 53, 53)));
        QVERIFY(writer.addLine(0, header, QByteArray::fromHex("0000ff 00ff00 0000")));
        QVERIFY(writer.addLine(1, header, QByteArray::fromHex("ff0000 000000 0000")));
        QVERIFY(writer.end());

        const auto file = Metafile::fromEnhanced(testing::readFile(folder.filePath("lines.emf")));
        QVERIFY(file);
        QCOMPARE(file->header().frame, QRect(0, 0, 53, 53));
        const QImage image = played(*file, QSize(2, 2));
        QCOMPARE(image.pixelColor(0, 0), QColor(Qt::red));
        QCOMPARE(image.pixelColor(1, 0), QColor(Qt::green));
        QCOMPARE(image.pixelColor(0, 1), QColor(Qt::blue));
    }

    // A window of 200 x 100 with its y axis up; a red brush; a clip over the left half; a rectangle
    // over the lower half.
    void plainFileFillsItsFrame()
    {
        const QByteArray data
            = fields<qint16>({ 1, 9, 0x300, 0, 0, 1, 0, 0, 0, 5, 0, 0x20B, 100, 0, 5, 0, 0x20C, -100, 200, 7, 0, 0x2FC,
                0, 0xFF, 0, 0, 4, 0, 0x12D, 0, 7, 0, 0x416, 100, 100, 0, 0, 7, 0, 0x41B, 50, 200, 0, 0, 3, 0, 0 });
        const auto file = Metafile::fromPlain(data, QSize(4000, 2000));
        QVERIFY(file);
        const QImage image = played(*file, QSize(40, 20));
        QCOMPARE(image.pixelColor(10, 15), QColor(Qt::red));
        QCOMPARE(image.pixelColor(10, 5), QColor(Qt::white));
        QCOMPARE(image.pixelColor(30, 15), QColor(Qt::white));
        QVERIFY(!Metafile::fromPlain("neither this nor that kind", QSize()));
        QVERIFY(!Metafile::fromEnhanced(data));
    }
};

TEST_CLASS(MetafileTest)
#include "metafile_test.moc"
