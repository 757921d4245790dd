// Turns a template such as "{Filename}_###" into the text for one file. Keeps no state; any thread.
#pragma once

#include "items/templates/templatedata.h"

void expandTemplate(
    QString &output, const QString &templateText, const QString &folder, const QString &name, const TemplateData &data);
// For a record whose `path` is set.
void expandTemplateString(const QString &templateText, QString &output, const TemplateData &data);
// For a thumbnail's label: text to show, in which "(( ))" groups still vanish when they are empty, and of
// the others the words whose fields are.
void expandLabelTemplate(const QString &templateText, QString &output, const TemplateData &data);
// Answers the index of the token's last character, or -1 when no token starts at `text`.
int parseTemplateToken(
    const QChar *text, int length, QString &output, const TemplateData &data, int *fieldId = nullptr);
// False when names, file dates and sizes are all that the template asks for.
bool templateNeedsImageInfo(const QString &templateText);

void formatTemplateDate(QString &output, const QDateTime &date, const QString &format, int keepSlash);
// A day, or a day and a month, of 0 stand for parts that are not known.
void formatTemplateDateParts(
    QString &output, int year, int month, int day, const QTime &time, const QString &format, int keepSlash);

// Kind 0: the name without its extension; 1: the whole name.
QString fileNamePart(int kind, const QString &name);

// Fills the placeholders that need no file, such as the current date.
QString expandNameTemplate(const QString &text);
