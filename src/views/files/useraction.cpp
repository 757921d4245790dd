#include "views/files/useraction.h"

#include "items/model/temporaryfilelist.h"
#include "platform/components.h"
#include "widgets/notice.h"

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

void runUserAction(QWidget *parent, const QString &program, const QStringList &files, const QString &folder,
    const QString &argumentText)
{
    TemporaryFileList::instance()->noteHandedOver(files);
    startUserProgram(parent, program, userActionArguments(files, folder, argumentText));
}

void startUserProgram(QWidget *parent, const QString &program, const QStringList &arguments)
{
    if (!platform::startProgram(program, arguments))
        showMessage(parent, QCoreApplication::translate("UserAction", "Error"),
            QCoreApplication::translate("UserAction", "\"%1\" can't be started.").arg(program));
}
