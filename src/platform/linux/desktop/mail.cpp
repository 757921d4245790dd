#include "platform/mail.h"

#include "platform/components.h"
#include "platform/shell.h"

#include <QDateTime>
#include <QDir>
#include <QStandardPaths>
#include <QTemporaryDir>
#include <QUrl>

static QString mailTool()
{
    return QStandardPaths::findExecutable("xdg-email");
}

// All that the user typed goes into the address, where nothing can pass as an option.
static QString mailtoAddress(const platform::MailRequest &request)
{
    const auto addresses = [](const QStringList &list) { return QUrl::toPercentEncoding(list.join(','), "@,"); };
    QByteArray url = "mailto:" + addresses(request.to) + "?subject=" + QUrl::toPercentEncoding(request.subject);
    if (!request.cc.isEmpty())
        url += "&cc=" + addresses(request.cc);
    if (!request.bcc.isEmpty())
        url += "&bcc=" + addresses(request.bcc);
    return url + "&body=" + QUrl::toPercentEncoding(request.body);
}

bool platform::mailClientAvailable()
{
    return !mailTool().isEmpty() && hasHandlerFor("x-scheme-handler/mailto");
}

static const char copiesName[] = "Lumora_attachments-";

// The mail program may read them as late as it sends, and nobody tells us. Those of a message that was
// begun a moment ago are still wanted.
static void removeFormerCopies()
{
    const QDateTime anHourAgo = QDateTime::currentDateTime().addSecs(-3600);
    const QDir folder(QDir::tempPath());
    for (const QFileInfo &copies : folder.entryInfoList({ QString(copiesName) + '*' }, QDir::Dirs | QDir::NoSymLinks)) {
        if (copies.lastModified() < anHourAgo)
            QDir(copies.filePath()).removeRecursively();
    }
}

bool platform::composeMail(const MailRequest &request)
{
    removeFormerCopies();
    QTemporaryDir copies(QDir::tempPath() + '/' + copiesName + "XXXXXX");
    bool copied = false;
    QStringList arguments = { "--utf8" };
    for (int i = 0; i < request.files.size(); ++i) {
        const QFileInfo file(request.files[i]);
        const QString wanted = QFileInfo(request.names.value(i)).fileName();
        const QString name = wanted.isEmpty() ? file.fileName() : wanted;
        QString path = file.absoluteFilePath();
        if (name != file.fileName() || path.startsWith(QDir::tempPath() + '/')) {
            // A folder for each, as names may repeat.
            const QString folder = copies.filePath(QString::number(i));
            if (!copies.isValid() || !QDir().mkdir(folder) || !QFile::copy(path, folder + '/' + name))
                return false;
            path = folder + '/' + name;
            copied = true;
        }
        arguments << "--attach" << path;
    }
    const bool started = startProgram(mailTool(), arguments << mailtoAddress(request));
    copies.setAutoRemove(!started || !copied);
    return started;
}
