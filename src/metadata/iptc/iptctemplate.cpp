/*
 * Fills an IPTC record from a binary template and replaces a date placeholder in a record by real
 * dates. The reader checks a four-byte mark, then takes one dataset after another from the same
 * stream until it ends or a text can't be read. Placeholders are a separate step on a filled
 * record: its date dataset is compared with a few fixed words, and both date and time are then
 * written by the same helper.
 */
#include "metadata/iptc/iptctemplate.h"

#include "core/calendarfields.h"
#include "metadata/iptc/iptcfields.h"
#include "metadata/iptc/iptcrecord.h"
#include "platform/text.h"

#include <QDataStream>

#include <ctime>
#include <optional>

static std::optional<QByteArray> readCountedText(QDataStream &in)
{
    quint32 length = 0;
    in >> length;
    // The length comes from the file, so it is checked before the read: 100 with 10 bytes left
    // gives nothing.
    if (in.status() != QDataStream::Ok || length > in.device()->bytesAvailable())
        return std::nullopt;
    return platform::textFromLocal(in.device()->read(length)).toUtf8();
}

static bool readTemplateDataset(QDataStream &in, ZOV_IPTC *record)
{
    quint8 dataset = 0;
    quint32 count = 1;
    in >> dataset;
    ZOV_STRING_LIST *list = zovIptcList(record, dataset);
    if (list)
        in >> count;
    // Only list datasets have a count in the file; for others it stays 1, so the same loop reads a
    // single text.
    for (; count > 0; --count) {
        const auto text = readCountedText(in);
        if (!text)
            return false;
        if (text->isEmpty())
            continue;
        if (list)
            zovStringListAppend(&list->items, &list->count, text->constData());
        else
            zovIptcSetDataset(record, dataset, text->constData());
    }
    return !in.atEnd();
}

static void setDate(ZOV_IPTC *record, int dateDataset, int timeDataset, const tm &date)
{
    // tm counts years from 1900 and months from 0: 124, 0 and 5 give "20240105".
    const QString day = QString::asprintf("%04d%02d%02d", date.tm_year + 1900, date.tm_mon + 1, date.tm_mday);
    const QString time = QString::asprintf("%02d%02d%02d", date.tm_hour, date.tm_min, date.tm_sec);
    zovIptcSetDataset(record, dateDataset, qPrintable(day));
    zovIptcSetDataset(record, timeDataset, qPrintable(time));
}

bool saveIptcTemplate(const IptcFields &fields, const QString &path)
{
    return fields.saveTemplate(path);
}

bool readIptcTemplateV1(const QString &path, ZOV_IPTC *record)
{
    *record = ZOV_IPTC{};
    record->utf8 = 1;
    QFile file(path);
    if (!file.open(QIODevice::ReadOnly) || file.read(4) != "IPTC")
        return false;
    QDataStream in(&file);
    in.setByteOrder(QDataStream::LittleEndian);
    while (readTemplateDataset(in, record)) {}
    return true;
}

void expandDatePlaceholder(
    const QString &path, const ZOV_METADATA_BLOCK *blocks, ZOV_IPTC *record, int dateDataset, int timeDataset)
{
    const QByteArray text = iptcValues(record, dateDataset).value(0).toLower();
    if (text == "{creation date}" || text == "{modified date}") {
        const QFileInfo file(path);
        // Some file systems keep no time of creation.
        const bool created = text == "{creation date}" && file.birthTime().isValid();
        if (file.exists())
            setDate(record, dateDataset, timeDataset, calendarFields(created ? file.birthTime() : file.lastModified()));
        return;
    }

    // The place in this list is also the bit in the result and the index in dates: "{exif:date
    // digitized}" is 1, tested with bit 2 and read from dates[1].
    const int index = QByteArrayList{ "{exif:date taken}", "{exif:date digitized}", "{exif:date}" }.indexOf(text);
    if (index < 0)
        return;
    tm dates[3];
    if (zovExifGetDates(blocks, &dates[0], &dates[1], &dates[2]) & (1 << index)) {
        setDate(record, dateDataset, timeDataset, dates[index]);
    } else {
        zovIptcSetDataset(record, dateDataset, nullptr);
        zovIptcSetDataset(record, timeDataset, nullptr);
    }
}
