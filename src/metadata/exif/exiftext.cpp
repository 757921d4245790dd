/*
 * Turns EXIF values into texts and dates to show. exifTagDisplayText fetches a value raw or as the
 * library's text, depending on exifTagNeedsRawValue, and exifTagValueText decodes by the same
 * test, so a tag added there changes both steps. The user comment is decoded on its own path,
 * since its first eight bytes name the encoding.
 */
#include "metadata/exif/exiftext.h"

#include "libzov/core/zov.h"
#include "platform/text.h"

#include <QtEndian>

constexpr int userCommentTag = 37510;
constexpr int firstXpTag = 40091;
constexpr int lastXpTag = 40095;

enum Setting { ExposureTime = 33434, FNumber = 33437, IsoSpeed = 34855, FocalLength = 37386, FocalLength35mm = 41989 };

static QString utf16Units(const QByteArray &bytes, bool littleEndian)
{
    // Two bytes make one unit, so an odd last byte is dropped.
    QString text(bytes.size() / 2, Qt::Uninitialized);
    if (littleEndian)
        qFromLittleEndian<quint16>(bytes.constData(), text.size(), text.data());
    else
        qFromBigEndian<quint16>(bytes.constData(), text.size(), text.data());
    return text;
}

// Cameras pad their texts with zeros.
static QString upToZero(const QString &text)
{
    // Without a zero indexOf gives -1, and left(-1) keeps the whole text.
    return text.left(text.indexOf(QChar(0)));
}

// Sums the jumps between neighbouring codes. The bytes 41 00 42 00 give 0x41, 0x42 and a sum of 1
// as little-endian, but 0x4100, 0x4200 and 256 as big-endian.
static qint64 roughness(const QString &text)
{
    qint64 sum = 0;
    for (int i = 1; i < text.size(); ++i)
        sum += qAbs(text[i].unicode() - text[i - 1].unicode());
    return sum;
}

QString decodeUserComment(const QByteArray &raw)
{
    const QByteArray payload = raw.mid(8);
    if (qstricmp(raw.left(8).constData(), "UNICODE") != 0)
        return platform::textFromLocal(payload.constData());
    // Writers disagree on the byte order. In the right one, neighbouring letters have close codes.
    const QString little = utf16Units(payload, true), big = utf16Units(payload, false);
    // A tie, as with a single letter, goes to big-endian.
    return upToZero(roughness(little) < roughness(big) ? little : big);
}

bool exifTagNeedsRawValue(int tag)
{
    return tag == userCommentTag || (tag >= firstXpTag && tag <= lastXpTag);
}

QString exifTagValueText(int tag, const QByteArray &value)
{
    if (tag == userCommentTag)
        return decodeUserComment(value);
    // What is no UTF-8, such as the degree sign of a position, reads as Latin-1.
    return exifTagNeedsRawValue(tag) ? upToZero(utf16Units(value, true)) : platform::textFromLocal(value);
}

QString exifTagDisplayText(const ZOV_METADATA_BLOCK *blocks, int directories, int tag)
{
    void *data = nullptr;
    // Stays -1 for the library's text, which makes QByteArray measure it up to its closing zero.
    int size = -1;
    if (exifTagNeedsRawValue(tag))
        zovExifGetTagValue(blocks, directories, tag, &data, &size);
    else
        data = zovExifGetTagText(blocks, directories, tag);
    // Frees the buffer on return; the QByteArray below has its own copy by then.
    const std::unique_ptr<void, void (*)(void *)> owner(data, free);
    return data ? exifTagValueText(tag, QByteArray(static_cast<const char *>(data), size)) : QString();
}

bool isUnknownExifSetting(int tag, const QString &text)
{
    return text == "0"
        && (tag == ExposureTime || tag == FNumber || tag == IsoSpeed || tag == FocalLength || tag == FocalLength35mm);
}

QDateTime exifDate(const ZOV_METADATA_BLOCK *blocks, int which)
{
    tm taken, digitized, modified;
    if (!(zovExifGetDates(blocks, &taken, &digitized, &modified) & which))
        return {};
    const tm &date = which == ZOV_EXIF_DATE_TAKEN ? taken : which == ZOV_EXIF_DATE_DIGITIZED ? digitized : modified;
    // tm counts years from 1900 and months from 0, so 124 and 4 become May 2024.
    return { QDate(date.tm_year + 1900, date.tm_mon + 1, date.tm_mday), QTime(date.tm_hour, date.tm_min, date.tm_sec),
        Qt::UTC };
}
