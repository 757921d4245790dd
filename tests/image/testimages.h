// Small images and files for the tests of image loading and viewing.
#pragma once

#include "image/bitmap.h"
#include "tests/support/imagelibrary.h"
#include "tests/support/testing.h"

#include <QBuffer>

namespace testing {

// Red, green above; blue, white below.
inline QImage quadrants(int width, int height)
{
    QImage image(width, height, QImage::Format_RGB32);
    image.fill(Qt::white);
    QPainter painter(&image);
    painter.fillRect(0, 0, width / 2, height / 2, Qt::red);
    painter.fillRect(width / 2, 0, width, height / 2, Qt::green);
    painter.fillRect(0, height / 2, width / 2, height, Qt::blue);
    return image;
}

// No two neighbours are alike, so a shift by one pixel shows.
inline QImage noise(int width, int height, QImage::Format format = QImage::Format_RGB32)
{
    QImage image(width, height, QImage::Format_ARGB32);
    quint32 state = 1;
    for (int y = 0; y < height; ++y) {
        for (int x = 0; x < width; ++x)
            image.setPixel(x, y, state = state * 1664525 + 1013904223);
    }
    return image.convertToFormat(format);
}

// With an EXIF block that holds nothing but the orientation.
inline bool writeJpeg(const QString &path, const QImage &image, int orientation = 1)
{
    QBuffer jpeg;
    QByteArray exif
        = QByteArray::fromHex("ffe10022 457869660000 4d4d002a00000008 0001 0112 0003 00000001 00000000 00000000");
    exif[29] = char(orientation);
    return image.save(&jpeg, "JPEG", 95) && writeFile(path, jpeg.buffer().insert(2, exif));
}

// With an EXIF block that holds nothing but the thumbnail.
inline bool writeJpeg(const QString &path, const QImage &image, const QImage &thumbnail)
{
    QBuffer jpeg, small;
    ZOV_METADATA_BLOCK *exif = nullptr;
    if (!image.save(&jpeg, "JPEG") || !thumbnail.save(&small, "JPEG")
        || !zovExifSetThumbnail(&exif, small.data().constData(), int(small.size())))
        return false;
    QByteArray segment = QByteArray::fromHex("ffe1") + char((exif->size + 2) >> 8) + char(exif->size + 2);
    segment.append(reinterpret_cast<const char *>(exif->data), exif->size);
    zovFreeMetadataBlocks(&exif);
    return writeFile(path, jpeg.buffer().insert(2, segment));
}

// As a camera writes it that keeps a second small picture in its own note, and a program one in XMP.
inline bool writeWithPreviews(const QString &path, const QImage &image, const QByteArray &preview)
{
    const auto number = [](int value, int bytes) {
        return QByteArray::fromHex(QByteArray::number(value, 16).rightJustified(2 * bytes, '0'));
    };
    const auto segment
        = [&](const QByteArray &content) { return "\xff\xe1" + number(content.size() + 2, 2) + content; };
    // The mark alone is no picture.
    const QByteArray note = "Camera\xff\xd8\xff note " + preview + " end";
    const QByteArray exif
        = QByteArray::fromHex("457869660000 4d4d002a00000008 0001 8769 0004 00000001 0000001a 00000000"
                              "0001 927c 0007")
        + number(note.size(), 4) + QByteArray::fromHex("0000002c 00000000") + note;
    const QByteArray xmp = QByteArray("http://ns.adobe.com/xap/1.0/\0", 29)
        + "<x:xmpmeta xmlns:x='adobe:ns:meta/'><rdf:RDF xmlns:rdf='http://www.w3.org/1999/02/22-rdf-syntax-ns#'>"
          "<rdf:Description xmlns:xmp='http://ns.adobe.com/xap/1.0/' xmlns:xmpGImg='http://ns.adobe.com/xap/1.0/g/img/'"
          " xmp:Label='Harbour'><xmp:Thumbnails><rdf:Alt><rdf:li xmpGImg:format='JPEG' xmpGImg:image='"
        + preview.toBase64() + "'/></rdf:Alt></xmp:Thumbnails></rdf:Description></rdf:RDF></x:xmpmeta>";
    QBuffer jpeg;
    return image.save(&jpeg, "JPEG", 95) && writeFile(path, jpeg.buffer().insert(2, segment(exif) + segment(xmp)));
}

inline bool isNear(QRgb a, QRgb b, int tolerance = 40)
{
    return qAbs(qRed(a) - qRed(b)) <= tolerance && qAbs(qGreen(a) - qGreen(b)) <= tolerance
        && qAbs(qBlue(a) - qBlue(b)) <= tolerance;
}

} // namespace testing
