#include "views/files/useraction.h"

#include "items/model/temporaryfilelist.h"
#include "platform/components.h"

QStringList userActionArguments(const QStringList &files, const QString &folder, const QString &argumentText)
{
    QStringList arguments = argumentText.split(' ', Qt::SkipEmptyParts);
    const int filesAt = arguments.indexOf("%file%");
    if (const int folderAt = arguments.indexOf("%folder%"); folderAt >= 0)
        arguments[folderAt] = folder;
    if (filesAt < 0)
        return files + arguments;
    return arguments.mid(0, filesAt) + files + arguments.mid(filesAt + 1);
}

bool runUserAction(const QString &program, const QStringList &files, const QString &folder, const QString &argumentText)
{
    TemporaryFileList::instance()->noteHandedOver(files);
    return platform::startProgram(program, userActionArguments(files, folder, argumentText));
}
