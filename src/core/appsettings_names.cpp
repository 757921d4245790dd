// The names of duplicates, scans and captures.
#include "core/appsettings.h"

#include "core/filenames.h"
#include "core/pathparts.h"

#include <QCoreApplication>

// %1 is the base name, %2 the extension with its dot, %3 the number.
static QString copyPattern(int style, bool first)
{
    switch (style) {
    case 1:
        return first ? QCoreApplication::translate("File", "Copy of %1%2")
                     : QCoreApplication::translate("File", "Copy (%3) of %1%2");
    case 2:
        return first ? QCoreApplication::translate("File", "%1-Copy%2")
                     : QCoreApplication::translate("File", "%1-Copy (%3)%2");
    case 3:
        return "%1-(%3)%2";
    case 4:
        return "%1-%3%2";
    default:
        return first ? QCoreApplication::translate("File", "%1 - Copy%2")
                     : QCoreApplication::translate("File", "%1 - Copy (%3)%2");
    }
}

QString AppSettings::makeCopyName(const QString &folder, const QString &baseName, const QString &extension) const
{
    const QString place = QDir(folder).path() + '/';
    return makeCopyName(baseName, extension, [&](const QString &name) { return isNameTaken(place + name); });
}

QString AppSettings::makeCopyName(
    const QString &baseName, const QString &extension, const std::function<bool(const QString &name)> &isTaken) const
{
    const QString suffix = extension.isEmpty() || extension.startsWith('.') ? extension : '.' + extension;
    QString name = baseName + suffix;
    for (int number = 1; isTaken(name); ++number) {
        const QString pattern = copyPattern(copyTemplate, number == 1).replace("%3", QString::number(number));
        // Both names are filled in at once, since they may hold a "%2" themselves.
        name = shortenedName(baseName, [&](const QString &stem) { return pattern.arg(stem, suffix); });
    }
    return name;
}

QString AppSettings::copyNameFor(const QString &path) const
{
    const PathParts parts(path);
    return parts.folder + makeCopyName(parts.folder, parts.baseName, parts.extension);
}
