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

// A JPEG file whose EXIF data hold nothing but the date taken.
inline QByteArray datedPhoto(const QImage &image, const QDateTime &taken)
{
    QByteArray exif;
    QDataStream out(&exif, QIODevice::WriteOnly);
    const QByteArray text = taken.toString("yyyy:MM:dd HH:mm:ss").toLatin1();
    out.writeRawData("\xFF\xE1\0\x48"
                     "Exif\0\0MM\0*",
        14);
    // The first directory has a link to the second one, which has the date.
    out << quint32(8) << quint16(1) << quint16(0x8769) << quint16(4) << quint32(1) << quint32(26) << quint32(0);
    out << quint16(1) << quint16(0x9003) << quint16(2) << quint32(20) << quint32(44) << quint32(0);
    out.writeRawData(text.constData(), 20);
    return encoded(image, "JPG").insert(2, exif);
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
