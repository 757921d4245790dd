#include "tools/metadata/files/newdate.h"

#include "image/zovfrontend.h"
#include "metadata/exif/exiftext.h"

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
    dates[TimestampParams::ExifTaken] = exifDate(info.info.metadata, ZOV_EXIF_DATE_TAKEN);
    dates[TimestampParams::ExifDigitized] = exifDate(info.info.metadata, ZOV_EXIF_DATE_DIGITIZED);
    dates[TimestampParams::ExifModified] = exifDate(info.info.metadata, ZOV_EXIF_DATE_MODIFIED);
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
