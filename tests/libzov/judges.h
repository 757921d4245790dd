// For tests that let independent programs make their files and judge ours.
#pragma once

#include "libzov/core/zov.h"
#include "tests/support/testing.h"

#include <QDir>
#include <QImage>

#include <cstdlib>

// Works in a folder of its own, so that files go by plain names.
class JudgedTest : public QObject {
protected:
    JudgedTest()
    {
        QDir::setCurrent(folder.path());
        zovInit(1, "");
    }
    ~JudgedTest() override { zovExit(); }

    // What the command printed. A complaint or a failure fails the test.
    static QByteArray run(const QString &command)
    {
        // Unlike QProcess, system() does not copy the process first, which is slow under the sanitizers.
        const QString script = "set -e; exec < /dev/null > .printed 2> .complaint; " + command;
        const int status = std::system(script.toUtf8());
        const QByteArray complaint = testing::readFile(".complaint");
        if (status != 0 || !complaint.isEmpty())
            QTest::qFail(qPrintable(command + ": " + complaint), __FILE__, __LINE__);
        return testing::readFile(".printed");
    }

    // Smooth parts and noise, without any symmetry.
    static void makePicture(const char *name, int width, int height)
    {
        QByteArray ppm = QString("P6 %1 %2 255\n").arg(width).arg(height).toLatin1();
        uint32_t noise = 1;
        for (int y = 0; y < height; y++) {
            for (int x = 0; x < width; x++) {
                noise = noise * 1664525 + 1013904223;
                ppm.append(char(x * 255 / width)).append(char(y * 255 / height));
                ppm.append(char(x > y ? noise >> 24 : (x / 7 + y / 5) % 2 * 200));
            }
        }
        testing::writeFile(name, ppm);
    }

    static int load(
        const char *path, ZOV_BITMAP *bitmap, uint32_t flags = 0, ZOV_FILEINFO *info = nullptr, int image = 0)
    {
        ZOV_LOAD_PARAMS params;
        zovSetDefaultLoadParams(&params);
        params.flags = flags;
        params.imageIndex = image;
        return zovLoadBitmap(path, bitmap, &params, info);
    }

    static QByteArray rgbaOf(ZOV_BITMAP *bitmap)
    {
        ZovScopedBitmap rgba;
        QByteArray bytes;
        zovChangeColorDepth(bitmap, &rgba, ZOV_TO_RGBA, ZOV_DITHER_NONE);
        for (int y = 0; y < rgba.height; y++)
            bytes.append(reinterpret_cast<const char *>(zovRow(&rgba, y)), 4 * rgba.width);
        return bytes;
    }

    static QByteArray judgedRgba(const QString &path) { return run("convert " + path + " -depth 8 rgba:-"); }

    // For JPEG and PNM, where starting a program would take longer than the judging.
    static QByteArray rgbaByQt(const QString &path)
    {
        const QImage image = QImage(path).convertToFormat(QImage::Format_RGBA8888);
        return QByteArray(reinterpret_cast<const char *>(image.constBits()), int(image.sizeInBytes()));
    }

    // The largest difference of two bytes; 256 when the sizes differ.
    static int distance(const QByteArray &a, const QByteArray &b)
    {
        int largest = a.size() == b.size() && !a.isEmpty() ? 0 : 256;
        for (int i = 0; largest < 256 && i < a.size(); i++)
            largest = std::max(largest, std::abs(uint8_t(a[i]) - uint8_t(b[i])));
        return largest;
    }

    // The values, one after the other and separated by "|".
    static QByteArray tags(const QString &path, const QString &names)
    {
        return run("exiftool -T -n " + names + " " + path).trimmed().replace('\t', '|');
    }

    // 100 x 70 pixels with EXIF, GPS, a thumbnail of 48 x 32, IPTC, XMP and a comment.
    static void makeTaggedPhoto(const char *name, const char *byteOrder = "MM")
    {
        makePicture("photo.ppm", 100, 70);
        makePicture("thumbnail.ppm", 48, 32);
        run(QString("cjpeg photo.ppm > %1; cjpeg -optimize thumbnail.ppm > thumbnail.jpg; "
                    "exiftool -q -overwrite_original -n -ExifByteOrder=%2 -Make='NIKON CORPORATION' -Orientation=6 "
                    "-ExifImageWidth=100 -ExifImageHeight=70 -XResolution=118.11 -YResolution=118.11 -ResolutionUnit=3 "
                    "-DateTimeOriginal='2020:02:29 13:14:15' -ExposureTime=0.004 -FNumber=2.8 -FocalLength=18.5 "
                    "-ExposureCompensation=0.3333 -ISO=400 -MeteringMode=5 -InteropIndex=R03 "
                    "-GPSLatitude=48.858194444 -GPSLatitudeRef=S -GPSLongitude=2.25 -GPSLongitudeRef=E -GPSAltitude=12 "
                    "-GPSAltitudeRef=1 -GPSMapDatum=SECRET '-ThumbnailImage<=thumbnail.jpg' -IPTC:Keywords=one "
                    "-IPTC:Keywords=two -IPTC:By-line=Ann -IPTC:By-line=Bob -IPTC:City=Oslo -Photoshop:URL=kept "
                    "-XMP:Title=Old -Comment=Hello %1")
                .arg(name, byteOrder));
    }

private:
    QTemporaryDir folder;
};
