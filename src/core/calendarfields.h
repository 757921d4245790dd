// Between Qt's dates and the C library's, in which the image library speaks. Both mean local time.
#pragma once

#include <QDateTime>

#include <ctime>

// Whether a journey, or a clock that was put right, explains how far two times are apart: by whole quarter hours, at
// most those between Baker Island and Kiribati.
inline bool isClockChange(qint64 seconds)
{
    constexpr int quarterHour = 15 * 60, farthest = 26 * 3600;
    return seconds % quarterHour == 0 && qAbs(seconds) <= farthest;
}

inline tm calendarFields(const QDateTime &moment)
{
    tm fields = {};
    fields.tm_year = moment.date().year() - 1900;
    fields.tm_mon = moment.date().month() - 1;
    fields.tm_mday = moment.date().day();
    fields.tm_hour = moment.time().hour();
    fields.tm_min = moment.time().minute();
    fields.tm_sec = moment.time().second();
    return fields;
}

inline QDateTime dateTimeOf(const tm &fields)
{
    const QDate day(fields.tm_year + 1900, fields.tm_mon + 1, fields.tm_mday);
    const QTime time(fields.tm_hour, fields.tm_min, fields.tm_sec);
    const QDateTime moment(day, time);
    // The clock of a camera also shows the hour that summer time leaves out here.
    constexpr int skippedSeconds = 3600;
    return moment.isValid() ? moment : QDateTime(day, time.addSecs(skippedSeconds));
}
