#include "tools/metadata/files/newdate.h"

#include "core/calendarfields.h"
#include "image/zovfrontend.h"

#include <QFileInfo>

static QDateTime wallClock(const QDateTime &moment)
{
    return { moment.date(), moment.time(), Qt::UTC };
}

FileDates readFileDates(const QString &path)
{
    FileDates dates;
    const QFileInfo file(path);
    if (file.isFile()) {
        dates[TimestampParams::FileModified] = wallClock(file.lastModified());
        // Some file systems know no creation time.
        dates[TimestampParams::FileCreated]
            = file.birthTime().isValid() ? wallClock(file.birthTime()) : dates[TimestampParams::FileModified];
    }
    ZovFileInfo info;
    if (!ZOV::loadInfo(path, info, true))
        return dates;
    tm taken = {}, digitized = {}, modified = {};
    const int found = zovExifGetDates(info.info.metadata, &taken, &digitized, &modified);
    const struct {
        int flag;
        const tm &fields;
        TimestampParams::Source source;
    } rows[] = {
        { ZOV_EXIF_DATE_TAKEN, taken, TimestampParams::ExifTaken },
        { ZOV_EXIF_DATE_DIGITIZED, digitized, TimestampParams::ExifDigitized },
        { ZOV_EXIF_DATE_MODIFIED, modified, TimestampParams::ExifModified },
    };
    for (const auto &row : rows) {
        if (found & row.flag) {
            const tm &fields = row.fields;
            dates[row.source] = { QDate(fields.tm_year + 1900, fields.tm_mon + 1, fields.tm_mday),
                QTime(fields.tm_hour, fields.tm_min, fields.tm_sec), Qt::UTC };
        }
    }
    return dates;
}

static int signOf(int choice)
{
    return choice == TimestampParams::Add ? 1 : choice == TimestampParams::Subtract ? -1 : 0;
}

QDateTime computeNewDate(const TimestampParams &params, const FileDates &dates, int position)
{
    QDateTime date = params.mode == TimestampParams::CurrentDate ? wallClock(QDateTime::currentDateTime())
        : params.mode == TimestampParams::SpecificDate           ? wallClock(params.specific)
                                                                 : dates.at(params.source);
    if (!date.isValid())
        return date;
    if (params.mode == TimestampParams::DateOfFile) {
        date = date.addDays(signOf(params.daySign) * params.days);
        date = date.addSecs(signOf(params.timeSign) * (params.shiftTime.msecsSinceStartOfDay() / 1000));
    }
    return date.addSecs(qint64(position) * params.increment);
}
