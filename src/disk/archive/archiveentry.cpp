#include "disk/archive/archiveentry.h"

#include <QDir>
#include <QFileInfo>

QString prepareExtractionPath(const QString &folder, const QString &entryPath)
{
    const QStringList names = entryPath.split('/', Qt::SkipEmptyParts);
    if (names.isEmpty() || entryPath.startsWith('/') || names.contains(".."))
        return {};
    QString target = QDir(folder).path();
    for (const QString &name : names) {
        target += '/' + name;
        if (QFileInfo(target).isSymLink())
            return {};
    }
    return QDir().mkpath(entryPath.endsWith('/') ? target : QFileInfo(target).path()) ? target : QString();
}
