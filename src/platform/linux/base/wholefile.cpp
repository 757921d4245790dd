#include "platform/wholefile.h"

#include "platform/fileidentity.h"
#include "platform/pendingfile.h"

#include <QDir>
#include <QFile>

#include <unistd.h>

platform::WholeFile::WholeFile(const QString &path, const WriteAs &as)
    : QSaveFile(QDir::isAbsolutePath(path) ? path : QString())
    , as(as)
{
}

bool platform::WholeFile::commit()
{
    if (!isOpen())
        return false;
    const QByteArray path = QFile::encodeName(fileName());
    inheritFileIdentity(handle(), path.constData());
    const bool isTaken = access(path.constData(), F_OK) == 0 && !as.mayReplace(path.toStdString());
    if (isTaken || !flush() || !syncToDisk(handle()))
        cancelWriting();
    return QSaveFile::commit();
}

bool platform::writeWholeFile(const QString &path, const WriteAs &as, const QByteArray &content)
{
    WholeFile file(path, as);
    return file.open(QIODevice::WriteOnly) && file.write(content) == content.size() && file.commit();
}
