#include "image/rareformats.h"

#include "libzov/core/rareformats.h"

#include <QCoreApplication>
#include <QFile>

QString rareFormatText(const QString &path)
{
    if (!zovNeedsAllFormats(QFile::encodeName(path).constData()))
        return QString();
    return QCoreApplication::translate("ZOV",
        "This is one of the rarer formats. To open them, tick \"Show all graphic formats\" in the general settings, and "
        "start the program again.");
}
