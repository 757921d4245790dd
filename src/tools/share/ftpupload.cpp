#include "tools/share/ftpupload.h"

#include "core/pathparts.h"
#include "image/bitmap.h"
#include "image/loadoptions.h"
#include "image/zovfrontend.h"
#include "tools/share/ftpsession.h"

#include <QFile>
#include <QTemporaryFile>

FtpUpload::FtpUpload(const FtpProfile &profile, const QVector<File> &files, QObject *parent)
    : QThread(parent)
    , profile(profile)
    , files(files)
{
}

FtpUpload::~FtpUpload()
{
    abort();
    wait();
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

    // Only a listing of the folder itself can tell what is there.
    QStringList existing;
    if (!profile.overwrite)
        session.list(remoteFolder(profile), &existing);
    for (int i = 0; i < files.size(); ++i) {
        size = QFileInfo(files[i].path).size();
        if (aborted || !send(session, i, existing))
            return;
        existing.append(files[i].remoteName);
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
        session.makeFolder(folder);
        if (session.enter(folder) != FtpSession::Done) {
            if (!aborted)
                emit problem(tr("Unable to go to folder %1").arg(profile.directory));
            return false;
        }
    }
    emit stateChanged(tr("Directory changed to %1.").arg(folder));
    return true;
}

// A smaller copy; false sends the file as it is.
static bool writeResized(const QString &path, const FtpProfile &profile, QTemporaryFile &copy)
{
    ZovScopedBitmap bitmap;
    ZovFileInfo info;
    const LoadOptions &options = *LoadOptions::instance();
    if (!profile.resize || ZOV::loadWithSettings(path, &bitmap, options, &info)
        || zovResizeFit(&bitmap, nullptr, profile.width, profile.height, ZOV_FIT_KEEP_RATIO, ZOV_RESIZE_TRIANGLE)
        || !copy.open())
        return false;
    const int format = zovFormatIsWritable(info.formatIndex()) ? info.formatIndex() : zovGetFormatIndexByName("png");
    return ZOV::saveWithSettings(copy.fileName(), &bitmap, format, options.saveSettings) == ZOV_OK;
}

bool FtpUpload::send(FtpSession &session, int index, const QStringList &existing)
{
    const File &file = files[index];
    const QString name = fileNameOfPath(file.path);
    if (!profile.overwrite && existing.contains(file.remoteName)) {
        emit problem(tr("The file called %1 already exists.").arg(file.remoteName));
        return false;
    }
    if (!QFile::exists(file.path)) {
        emit problem(tr("The file called %1 doesn't exist.").arg(file.path));
        return true;
    }
    emit fileStarted(index);
    QTemporaryFile copy;
    QFile content(writeResized(file.path, profile, copy) ? copy.fileName() : file.path);
    if (!content.open(QIODevice::ReadOnly)) {
        emit problem(tr("Unable to load the file %1: %2.").arg(name, content.errorString()));
        return true;
    }
    const FtpSession::Result result = session.put(remoteFolder(profile) + file.remoteName, &content);
    if (result == FtpSession::Done) {
        ++sent;
        emit fileSent(index);
    } else if (!aborted) {
        emit problem(tr("The file %1 could not be sent.").arg(name));
    }
    return result == FtpSession::Done;
}

#include "moc_ftpupload.cpp"
