// What the shortcut, tool-bar and context-menu files have in common: where they lie, and their
// form of "[sections]" with one entry a line.
#pragma once

#include <QStringList>
#include <QVector>

#include <optional>

// What is remembered of a file: its name alone when it lies in the user's data folder.
QString customisationName(const QString &path);
QString customisationPath(const QString &name);

struct FileSection {
    QString heading;
    QStringList lines;
};

enum class LineRule { exact, simplified };

// The lines below each of the headings, in the headings' order; nothing when the file doesn't open.
std::optional<QVector<QStringList>> readSections(const QString &path, const QStringList &headings, LineRule rule);

// After a failure the old file is as it was.
bool writeSections(const QString &path, const QVector<FileSection> &sections);

// The browser has a section of its own; every other window uses the viewer's.
bool usesBrowserSection(const char *menuName);
