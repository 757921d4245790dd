// The desktop's descriptions of installed applications (".desktop") and the files of the same form.
#pragma once

#include <QHash>
#include <QMimeType>
#include <QStringList>
#include <QVector>

namespace platform {

// The keys of one "[group]". QSettings can't read these files: it takes ";" for a comment.
QHash<QString, QString> readKeyGroup(const QString &file, const QString &group);

QStringList splitKeyList(const QString &value);

// An "Exec" line as an argument list; its "%" codes are still in place.
QStringList splitCommand(const QString &line);

struct DesktopEntry {
    QString id, name, icon;
    QStringList command, categories;
    bool shown = false, needsTerminal = false;

    static DesktopEntry read(const QString &file);
    bool isValid() const { return !command.isEmpty(); }
    bool start(const QStringList &paths) const;
};

// Never reads the file, which may lie on a slow volume.
QMimeType mimeTypeByName(const QString &path);

// The user's choice first. With `inherited`, a text editor counts for every kind of text.
QVector<DesktopEntry> applicationsFor(const QString &mimeType, bool inherited);

// Invalid when no application starts that program.
DesktopEntry applicationOf(const QString &program);

} // namespace platform
