// Sizes, dates, ratios and paths as the user reads them.
#pragma once

#include <QStringList>

class QDateTime;

void formatFileSize(qint64 bytes, QString &number, QString &unit);
// The number, a blank and the unit.
QString formatFileSize(qint64 bytes);

// The short date and the time with its seconds. Empty for an invalid date.
QString dateTimeText(const QDateTime &time, const char *separator);

// "01:15", and with hours "01:02:05".
QString formatDuration(qint64 milliseconds);

// "4:3", or "1.78" when the terms would be large.
QString aspectRatioText(int width, int height);

// Leaves out folders in the middle until about that many characters remain.
QString elidePath(const QString &path, int length);

// For a name in a menu, a tab or a button, where a single "&" would mark an access key.
QString withoutAccessKey(QString text);

// A tool tip would take a file's name like "<b>x" for rich text.
QString plainToolTip(const QString &text);

// As many as a message box has room for, one to a line.
QString firstNames(const QStringList &files, int count = 10);
