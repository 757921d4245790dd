// A JPEG file with a second picture behind the first, as stereo cameras and phones write it.
#pragma once

#include <QByteArray>
#include <QDataStream>

namespace testing {

inline QByteArray picturePair(QByteArray first, const QByteArray &second)
{
    const int behindTheHeader = 4 + (uchar(first[4]) << 8) + uchar(first[5]);
    constexpr quint32 indexSize = 4 + 4 + 8 + 2 + 12 + 4 + 32;
    const quint32 firstSize = quint32(first.size()) + indexSize;
    QByteArray index;
    QDataStream out(&index, QIODevice::WriteOnly);
    out << quint16(0xFFE2) << quint16(indexSize - 2);
    out.writeRawData("MPF\0MM\0\x2A\0\0\0\x08\0\x01", 14);
    for (const quint32 word : { 0xB0020007u, 32u, 26u, 0u, 0x030000u, firstSize, 0u, 0u, 0x020002u,
             quint32(second.size()), firstSize - quint32(behindTheHeader) - 8, 0u })
        out << word;
    return first.insert(behindTheHeader, index) + second;
}

} // namespace testing
