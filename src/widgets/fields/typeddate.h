// Dates as people type them, in a form that every program reads.
#pragma once

#include <QString>
#include <QTime>

class QLineEdit;
class QWidget;

// These give null for what is no date. Empty texts and placeholders stay.
using DateReader = QString (*)(const QString &typed);
QString xmpDateOf(const QString &typed);  // 1930-12-24, perhaps less or with a time
QString iptcDateOf(const QString &typed); // 19301224, with 00 for a month or day that nobody knows
QTime timeOf(const QString &typed);

// Marks what is no date, and shows a date as it will be stored once the user leaves the field.
void setDateReader(QLineEdit *field, DateReader reader);
// Red, with the reason as tool tip; an empty reason takes both back.
void markUnreadable(QLineEdit *field, const QString &reason);
// Tells the user about a text that is no date.
void reportNoDate(QWidget *parent, const QString &typed, DateReader reader);
// With places for the text and an example.
QString noDateText();
QString noTimeText();
