#include "image/loadfailure.h"

#include "libzov/core/rareformats.h"
#include "libzov/core/zov.h"

#include <QCoreApplication>
#include <QFile>

QString rareFormatText(const QString &path, int status)
{
    if (status != ZOV_NOT_THIS_FORMAT || !zovNeedsAllFormats(QFile::encodeName(path).constData()))
        return QString();
    return QCoreApplication::translate("ZOV",
        "This is one of the rarer formats. To open them, tick \"Show all graphic formats\" in the general settings, and "
        "start the program again.");
}

QString loadFailureText(const QString &path, int status)
{
    const QString reason = QString::fromUtf8(zovGetLastLoadMessage());
    if (reason.isEmpty() && status == ZOV_NO_MEMORY)
        return QCoreApplication::translate("ZOV", "There is not enough memory for this picture.");
    return reason.isEmpty() ? rareFormatText(path, status) : reason;
}
