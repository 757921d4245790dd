#include "disk/archive/archiveentry.h"

#include <QDir>
#include <QFileInfo>
#include <QTextCodec>

// Older Windows wrote the code page that DOS had in its user's language.
static const char *dosCodePage(QLocale::Language language)
{
    switch (language) {
    case QLocale::Japanese:
        return "CP932";
    case QLocale::Chinese:
        return "CP936";
    case QLocale::Korean:
        return "CP949";
    case QLocale::Russian:
        return "CP866";
    case QLocale::Polish:
    case QLocale::Czech:
    case QLocale::Hungarian:
        return "CP852";
    default:
        return "CP850";
    }
}

QString unmarkedZipName(const QByteArray &bytes, QLocale::Language ofUser)
{
    const QString name = QString::fromUtf8(bytes);
    if (name.toUtf8() == bytes)
        return name;
    const QTextCodec *codec = QTextCodec::codecForName(dosCodePage(ofUser));
    return codec ? codec->toUnicode(bytes) : QString::fromLatin1(bytes);
}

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
