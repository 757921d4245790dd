/*
 * Compares two files block by block, so that large ones are never held in memory whole.
 */
#include "disk/samecontent.h"

#include <QFile>

bool sameContent(const QString &first, const QString &second, const std::atomic<bool> &stop)
{
    constexpr qint64 blockSize = 256 << 10;
    QFile a(first), b(second);
    if (!a.open(QIODevice::ReadOnly) || !b.open(QIODevice::ReadOnly))
        return false;
    while (!a.atEnd() && !stop) {
        const QByteArray block = a.read(blockSize);
        if (block.isEmpty() || block != b.read(blockSize))
            return false;
    }
    // A stop leaves the first file unfinished, and a longer second file isn't at its end; both
    // give false.
    return a.atEnd() && b.atEnd();
}
