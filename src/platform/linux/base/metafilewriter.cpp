#include "platform/metafile.h"

#include <QtEndian>

using namespace platform;

static QByteArray fields(std::initializer_list<qint32> values)
{
    QByteArray bytes(int(4 * values.size()), 0);
    qToLittleEndian<qint32>(values.begin(), qsizetype(values.size()), bytes.data());
    return bytes;
}

static QByteArray padded(const QByteArray &bytes)
{
    return bytes + QByteArray(-bytes.size() & 3, 0);
}

// The reference device is one that the frame fits exactly, a hundred times as large as the picture.
bool MetafileWriter::writeHeader()
{
    constexpr int signature = 0x464D4520, headerSize = 88;
    const QRect &frame = pictureFrame;
    const QByteArray header = fields({ 1, headerSize, 0, 0, pixels.width() - 1, pixels.height() - 1, frame.x(),
        frame.y(), frame.x() + frame.width(), frame.y() + frame.height(), signature, 0x10000, qint32(file.size()),
        recordCount, 1, 0, 0, 0, pixels.width() * 100, pixels.height() * 100, frame.width(), frame.height() });
    return file.seek(0) && file.write(header) == header.size();
}

bool MetafileWriter::begin(const QString &path, const QSize &size, const QRect &frame)
{
    pixels = size;
    pictureFrame = frame;
    recordCount = 1;
    file.setFileName(path);
    return file.open(QIODevice::WriteOnly) && writeHeader();
}

bool MetafileWriter::addLine(int y, const QByteArray &header, const QByteArray &line)
{
    constexpr int setDibitsToDevice = 80, fixedSize = 76;
    const int bitsOffset = fixedSize + padded(header).size();
    const QByteArray record
        = fields({ setDibitsToDevice, bitsOffset + padded(line).size(), 0, y, pixels.width() - 1, y, 0, y, 0, 0,
              pixels.width(), 1, fixedSize, header.size(), bitsOffset, line.size(), 0, 0, 1 })
        + padded(header) + padded(line);
    ++recordCount;
    return file.write(record) == record.size();
}

bool MetafileWriter::end()
{
    const QByteArray endOfFile = fields({ 14, 20, 0, 16, 20 });
    ++recordCount;
    return file.write(endOfFile) == endOfFile.size() && writeHeader() && file.commit();
}
