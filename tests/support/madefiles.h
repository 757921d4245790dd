// Small files that tests make for themselves, by Qt and by ffmpeg, and what has become of them.
#pragma once

#include "platform/components.h"
#include "tests/support/testing.h"

#include <QBuffer>
#include <QDataStream>
#include <QDir>
#include <QImage>

namespace testing {

inline QByteArray encoded(const QImage &image, const char *format)
{
    QBuffer buffer;
    image.save(&buffer, format);
    return buffer.buffer();
}

inline QByteArray iconFile(const QVector<QImage> &images)
{
    QByteArray directory, pictures;
    QDataStream out(&directory, QIODevice::WriteOnly);
    out.setByteOrder(QDataStream::LittleEndian);
    out << quint16(0) << quint16(1) << quint16(images.size());
    for (const QImage &image : images) {
        const QByteArray png = encoded(image.convertToFormat(QImage::Format_ARGB32), "PNG");
        out << quint8(image.width()) << quint8(image.height()) << quint16(0) << quint16(1) << quint16(32)
            << quint32(png.size()) << quint32(6 + 16 * images.size() + pictures.size());
        pictures += png;
    }
    return directory + pictures;
}

inline bool ffmpeg(const QStringList &arguments)
{
    return platform::runProgram(platform::findProgram({}, "ffmpeg"), arguments, 60000) == 0;
}

using Contents = QMap<QString, QByteArray>;

// By name; without subfolders.
inline Contents contentsOf(const QString &folder)
{
    Contents contents;
    for (const QString &name : QDir(folder).entryList(QDir::Files | QDir::Hidden))
        contents.insert(name, readFile(folder + '/' + name));
    return contents;
}

} // namespace testing
