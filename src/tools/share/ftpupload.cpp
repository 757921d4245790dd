#include "tools/share/ftpupload.h"

#include "core/jobsettings.h"
#include "core/pathparts.h"
#include "tools/share/fittedcopy.h"
#include "tools/share/ftpsession.h"

#include <QFile>

FtpUpload::FtpUpload(const FtpProfile &profile, const QVector<File> &files, QObject *parent)
    : QThread(parent)
    , profile(profile)
    , files(files)
{
    giveSettings(this); // for the smaller copies
}

FtpUpload::~FtpUpload()
{
    abort();
    wait();
}

QVector<FtpUpload::File> FtpUpload::filesIntoOneFolder(const QStringList &paths)
{
    // Some servers know no difference between "A.jpg" and "a.jpg".
    QSet<QString> own, given;
    for (const QString &path : paths)
        own.insert(fileNameOfPath(path).toLower());
    QVector<File> files;
    for (const QString &path : paths) {
        const PathParts parts(fileNameOfPath(path));
        PathParts name = parts;
        const auto isTaken = [&](const QString &key) { return given.contains(key) || own.contains(key); };
        if (given.contains(name.fileName().toLower())) {
            for (int number = 1; isTaken(name.fileName().toLower()); ++number)
                name.baseName = parts.baseName + '_' + QString::number(number);
        }
        given.insert(name.fileName().toLower());
        files.append({ path, name.fileName() });
    }
    return files;
}

// Always absolute, with its last "/".
static QString remoteFolder(const FtpProfile &profile)
{
    QString folder = profile.directory;
    if (!folder.startsWith('/'))
        folder.prepend('/');
    return folder.endsWith('/') ? folder : folder + '/';
}

void FtpUpload::run()
{
    qint64 size = 0;
    FtpSession session(profile, [&](qint64 bytes) {
        if (bytes > 0)
            emit transferred(bytes, size);
        return !aborted;
    });
    emit stateChanged(tr("Connecting to FTP server %1...").arg(profile.hostName()));
    if (!enterFolder(session))
        return;

    for (int i = 0; i < files.size(); ++i) {
        size = QFileInfo(files[i].path).size();
        if (aborted || !send(session, i))
            return;
        ++handled;
    }
}

bool FtpUpload::enterFolder(FtpSession &session)
{
    switch (session.logIn()) {
    case FtpSession::Done:
    case FtpSession::Refused: // the root, which some servers keep to themselves
        break;
    case FtpSession::Interrupted:
        return false;
    case FtpSession::LoginRefused:
        emit problem(
            tr("Unable to connect to the FTP server at %1. Please check if the username and password is correct.")
                .arg(profile.hostName()));
        return false;
    default:
        emit problem(tr("Unable to connect to the FTP server at %1. Please check that the host name is correct.")
                         .arg(profile.hostName()));
        return false;
    }
    emit stateChanged(tr("Logged onto %1.").arg(profile.hostName()));

    const QString folder = remoteFolder(profile);
    if (folder != QLatin1String("/") && session.enter(folder) != FtpSession::Done) {
        for (int end = folder.indexOf('/', 1); end > 0; end = folder.indexOf('/', end + 1))
            session.makeFolder(folder.left(end + 1));
        if (session.enter(folder) != FtpSession::Done) {
            if (!aborted)
                emit problem(tr("Unable to go to folder %1").arg(profile.directory));
            return false;
        }
    }
    emit stateChanged(tr("Directory changed to %1.").arg(folder));
    return true;
}

// False when the file is there, or the connection is gone.
bool FtpUpload::mayWrite(FtpSession &session, const File &file)
{
    const QString path = remoteFolder(profile) + file.remoteName;
    const QString folder = folderOfPath(path), name = fileNameOfPath(path);
    if (!remoteNames.contains(folder)) {
        QStringList names;
        if (session.list(folder, &names) == FtpSession::Done)
            remoteNames[folder] = QSet<QString>(names.begin(), names.end());
    }
    bool exists = remoteNames.value(folder).contains(name);
    if (!remoteNames.contains(folder)) {
        // Some servers refuse to list an empty folder, others any.
        const FtpSession::Result result = session.findFile(path);
        exists = result == FtpSession::Done;
        if (!exists && result != FtpSession::Refused) {
            if (!aborted)
                emit problem(tr("The file %1 could not be sent.").arg(name));
            return false;
        }
    }
    if (exists)
        emit problem(tr("The file called %1 already exists.").arg(file.remoteName));
    else if (remoteNames.contains(folder))
        remoteNames[folder].insert(name); // two of the files may share it
    return !exists;
}

bool FtpUpload::send(FtpSession &session, int index)
{
    const File &file = files[index];
    const QString name = fileNameOfPath(file.path);
    if (!profile.overwrite && !file.isHalfSent && !mayWrite(session, file))
        return false;
    if (!QFile::exists(file.path)) {
        emit problem(tr("The file called %1 doesn't exist.").arg(file.path));
        return true;
    }
    emit fileStarted(index);
    QTemporaryFile copy;
    const bool resized = profile.resize
        && writeFittedCopy(file.path, { profile.width, profile.height }, nullptr, copy) == CopyResult::Written;
    QFile content(resized ? copy.fileName() : file.path);
    if (!content.open(QIODevice::ReadOnly)) {
        emit problem(tr("Unable to load the file %1: %2.").arg(name, content.errorString()));
        return true;
    }
    const FtpSession::Result result = session.put(remoteFolder(profile) + file.remoteName, &content);
    if (result == FtpSession::Done) {
        ++sent;
        emit fileSent(index);
    } else {
        brokenOff = true;
        if (!aborted)
            emit problem(tr("The file %1 could not be sent.").arg(name));
    }
    return result == FtpSession::Done;
}

#include "moc_ftpupload.cpp"
