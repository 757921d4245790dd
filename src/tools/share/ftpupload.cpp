#include "tools/share/ftpupload.h"

#include "core/jobsettings.h"
#include "core/pathparts.h"
#include "image/pictureload.h"
#include "platform/lastslash.h"
#include "tools/share/copytosend.h"
#include "widgets/diskanswer.h"

#include <QFile>

FtpUpload::FtpUpload(const FtpProfile &profile, const QVector<File> &files, Existing existing)
    : profile(profile)
    , files(files)
    , existing(existing)
{
    giveSettings(this); // for the smaller copies
}

FtpUpload::~FtpUpload()
{
    abort();
    assertMayWaitForDisk();
    wait();
}

void FtpUpload::nameApart(QVector<File> &files)
{
    // Some servers know no difference between "A.jpg" and "a.jpg".
    QSet<QString> own, given;
    for (const File &file : qAsConst(files))
        own.insert(file.remoteName.toLower());
    for (File &file : files) {
        const PathParts parts(file.remoteName);
        const auto isTaken = [&](const QString &name) { return given.contains(name) || own.contains(name); };
        if (given.contains(file.remoteName.toLower())) {
            for (int number = 1; isTaken(file.remoteName.toLower()); ++number) {
                PathParts name = parts;
                name.baseName += '_' + QString::number(number);
                file.remoteName = name.folder + name.fileName();
            }
        }
        given.insert(file.remoteName.toLower());
    }
}

void FtpUpload::run()
{
    FtpSession session(profile, [this](qint64 sent, qint64 total) {
        if (sent > 0)
            emit transferred(sent, total);
        return !aborted;
    });
    emit stateChanged(tr("Connecting to FTP server %1...").arg(profile.hostName()));
    if (!enterFolder(session))
        return;

    for (int i = 0; i < files.size(); ++i) {
        stoppedAtFile = aborted || !send(session, i);
        if (stoppedAtFile)
            return;
        ++handled;
    }
}

// With the server's own words.
void FtpUpload::report(const QString &text, const FtpSession &session)
{
    if (!aborted)
        emit problem(session.reason().isEmpty() ? text : text + '\n' + session.reason());
}

bool FtpUpload::enterFolder(FtpSession &session)
{
    const FtpSession::Result login = session.logIn();
    if (login == FtpSession::LoginRefused) {
        report(tr("Unable to connect to the FTP server at %1. Please check if the username and password is correct.")
                   .arg(profile.hostName()),
            session);
    } else if (login != FtpSession::Done) {
        report(tr("Unable to connect to the FTP server at %1. Please check that the host name is correct.")
                   .arg(profile.hostName()),
            session);
    }
    if (login != FtpSession::Done)
        return false;
    emit stateChanged(tr("Logged onto %1.").arg(profile.hostName()));

    if (findFolder(session) != FtpSession::Done) {
        report(
            tr("Unable to go to folder %1").arg(profile.directory.isEmpty() ? session.homeFolder() : profile.directory),
            session);
        return false;
    }
    emit stateChanged(tr("Directory changed to %1.").arg(folder));
    return true;
}

// A server makes a folder only in one that exists.
void FtpUpload::makeFolders(FtpSession &session, const QString &path, int from)
{
    for (int end = path.indexOf('/', from); end > 0; end = path.indexOf('/', end + 1)) {
        const QString place = path.left(end + 1);
        if (!made.contains(place))
            session.makeFolder(place);
        made.insert(place);
    }
}

// A missing one is made.
FtpSession::Result FtpUpload::findFolder(FtpSession &session)
{
    QStringList places = { session.homeFolder() };
    if (!profile.directory.isEmpty()) {
        const QString name = platform::withLastSlash(profile.directory);
        // "Photos" may be meant from the root, or from the user's own folder, where a server shows more than that.
        places = name.startsWith('/') ? QStringList{ name } : QStringList{ '/' + name, places.first() + name };
        places.removeDuplicates();
    }
    FtpSession::Result result = FtpSession::Refused;
    for (const bool make : { false, true }) {
        for (const QString &place : qAsConst(places)) {
            if (make)
                makeFolders(session, place, 1);
            result = session.enter(place);
            if (result == FtpSession::Done)
                folder = place;
            if (result != FtpSession::Refused)
                return result;
        }
    }
    return result;
}

// Refused when the name is free.
FtpSession::Result FtpUpload::findFile(FtpSession &session, const QString &path)
{
    const QString parent = folderOfPath(path), name = fileNameOfPath(path);
    if (!listed.contains(parent)) {
        QStringList names;
        if (session.list(parent, &names) == FtpSession::Done)
            listed[parent] = names;
    }
    const QStringList names = listed.value(parent);
    if (names.contains(name))
        return FtpSession::Done;
    // Some servers refuse to list an empty folder or hang up, others refuse any; few tell hidden files; for some
    // "A.jpg" is "a.jpg", and some list the accent of an "é" as a character of its own.
    const bool isAscii = std::all_of(name.begin(), name.end(), [](QChar c) { return c.unicode() < 128; });
    const bool isFree
        = listed.contains(parent) && !name.startsWith('.') && isAscii && !names.contains(name, Qt::CaseInsensitive);
    return isFree ? FtpSession::Refused : session.findFile(path);
}

bool FtpUpload::send(FtpSession &session, int index)
{
    const File &file = files[index];
    const QString &path = file.picture.path, name = fileNameOfPath(path);
    const QString failure = tr("The file %1 could not be sent.").arg(name);
    if (!QFile::exists(path)) {
        emit problem(tr("The file called %1 doesn't exist.").arg(path));
        return true;
    }
    // What fits goes as it is, with all its pages or frames.
    ZovFileInfo info;
    const bool shrinks = profile.resize && readPictureInfo(file.picture, {}, &info)
        && (info.info.width > profile.width || info.info.height > profile.height);
    QTemporaryFile copy;
    const CopyResult resized = shrinks
        ? writeCopyToSend(file.picture, { profile.width, profile.height }, nullptr, true, copy)
        : CopyResult::NotLoaded;
    const bool hasCopy = resized == CopyResult::Written || resized == CopyResult::WrittenAsPng;
    // As "photo.nef.png", since a "photo.png" may lie beside the raw file.
    const QString remoteName = file.remoteName + (resized == CopyResult::WrittenAsPng ? ".png" : "");
    const QString target = folder + remoteName;
    if (!profile.overwrite && !file.isOurs) {
        const FtpSession::Result result = findFile(session, target);
        if (result == FtpSession::Done) {
            QString text = tr("The file called %1 already exists.").arg(remoteName);
            qint64 size = -1;
            if (!profile.resize && session.findFile(target, &size) == FtpSession::Done && size >= 0
                && size != QFileInfo(path).size()) {
                // An upload may have been aborted there.
                text += '\n' + tr("It has another size on the server, so it may be incomplete.");
            }
            emit problem(text);
            return existing == Existing::IsSkipped;
        }
        if (result != FtpSession::Refused) {
            report(failure, session);
            return false;
        }
    }
    emit fileStarted(index);
    QFile content(hasCopy ? copy.fileName() : path);
    if (!content.open(QIODevice::ReadOnly)) {
        emit problem(tr("Unable to load the file %1: %2.").arg(name, content.errorString()));
        return true;
    }
    makeFolders(session, target, folder.size());
    if (session.put(target, &content) != FtpSession::Done) {
        brokenOff = true;
        report(failure, session);
        return false;
    }
    if (const auto names = listed.find(folderOfPath(target)); names != listed.end())
        names->append(fileNameOfPath(target));
    ++sent;
    emit fileSent(index);
    if (hasCopy && info.info.imageCount > 1 && !(info.info.holds & ZOV_HOLDS_LAYERS))
        emit problem(tr("Of %1, only one picture was sent, since a resized copy holds no more.").arg(name));
    return true;
}

#include "moc_ftpupload.cpp"
