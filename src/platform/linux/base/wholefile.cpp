#include "platform/wholefile.h"

#include "platform/fileidentity.h"
#include "platform/pendingfile.h"

#include <QFile>

bool platform::WholeFile::commit()
{
    if (!isOpen())
        return false;
    inheritFileIdentity(handle(), QFile::encodeName(fileName()).constData());
    if (!flush() || !syncToDisk(handle()))
        cancelWriting();
    return QSaveFile::commit();
}

bool platform::writeWholeFile(const QString &path, const QByteArray &content)
{
    WholeFile file(path);
    return file.open(QIODevice::WriteOnly) && file.write(content) == content.size() && file.commit();
}
