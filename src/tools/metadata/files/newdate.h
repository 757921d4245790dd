// The new date that the date editor gives to a file.
#pragma once

#include <QDateTime>

struct TimestampParams {
    enum Mode { CurrentDate, SpecificDate, DateOfFile };
    enum Source { FileCreated, FileModified, ExifModified, ExifTaken, ExifDigitized };
    enum Sign { Add, Subtract, NoShift };

    int mode = CurrentDate;
    QDateTime specific;
    int source = FileCreated;
    int daySign = Add;
    int days = 0;
    int timeSign = Add;
    QTime shiftTime;
    int increment = 0; // seconds from one file to the next
};

// By Source. One that the file lacks is invalid.
using FileDates = std::array<QDateTime, 5>;

// Any thread.
FileDates readFileDates(const QString &path);

// Invalid when the file lacks the date on which it is based. EXIF dates have no zone: the result is in UTC, where
// no hour is skipped, and stands for what a clock on the wall shows.
QDateTime computeNewDate(const TimestampParams &params, const FileDates &dates, int position);
