#include "tools/convert/window/convertdelivery.h"

#include "core/extensions.h"
#include "core/pathparts.h"
#include "disk/archive/archive.h"
#include "disk/folderwalk.h"
#include "platform/lastslash.h"
#include "platform/paths.h"
#include "platform/pendingfile.h"
#include "tools/share/dlgemail.h"
#include "tools/share/ftpupload.h"
#include "widgets/diskanswer.h"
#include "widgets/longwork.h"
#include "widgets/notice.h"

#include <QDir>
#include <QMessageBox>
#include <QPointer>
#include <QProgressDialog>

static QString folderPattern(ConvertDelivery::Kind kind)
{
    const QString names[] = { "convert", "email", "zip", "convert" };
    return QDir::tempPath() + "/Lumora_" + names[kind] + "-XXXXXX";
}

ConvertDelivery::ConvertDelivery(Kind kind, const QString &target)
    : kind(kind)
    , target(target)
    , results(folderPattern(kind))
{
}

QString ConvertDelivery::folder() const
{
    return results.isValid() ? platform::withLastSlash(results.path()) : QString();
}

QStringList ConvertDelivery::resultFiles() const
{
    QStringList files;
    FolderWalk walk;
    walk.hidden = FolderWalk::ListAndEnter;
    walk.read(folder(), [&](const QString &path, const FolderWalk::Entries &entries) {
        for (const platform::FolderEntry &entry : entries) {
            if (entry.facts.isFile)
                files.append(path + entry.name);
        }
        return true;
    });
    files.sort();
    return files;
}

bool ConvertDelivery::deliver(QWidget *parent, const Log &log)
{
    const bool done = kind == Email ? sendMail(parent) : kind == Zip ? pack(parent, log) : upload(parent, log);
    results.setAutoRemove(done);
    if (!done)
        log(tr("Not all converted files have been delivered. They are in %1").arg(platform::nativePath(folder())));
    return done;
}

bool ConvertDelivery::sendMail(QWidget *parent)
{
    const QPointer<DlgEmail> dialog = new DlgEmail(parent);
    const Email::Result result = dialog->execAndSend(pictureSources(resultFiles()), target, false);
    delete dialog;
    leftToMailProgram = result == Email::InMailProgram;
    return result != Email::NotSent;
}

static bool mayWrite(const QString &path, QWidget *parent, const QString &title, const QString &question)
{
    const auto existing = askForFacts(path);
    return existing
        && (!existing->exists
            || askUser(parent, title, question, QMessageBox::Yes | QMessageBox::No) == QMessageBox::Yes);
}

static bool writeArchive(const QString &path, const QString &root, const QStringList &files, LongWork &work)
{
    packvault::Archive archive(path, packvault::Archive::ZIP);
    if (!archive.startEmpty())
        return false;
    work.count = files.size();
    for (const QString &name : files) {
        QFile file(name);
        const bool added = !work.stop && file.open(QIODevice::ReadOnly)
            && archive.addFile(name.mid(root.size()), &file, QFileInfo(file).lastModified());
        if (!added) {
            archive.discard();
            return false;
        }
        ++work.done;
    }
    // The originals may be deleted for it.
    return archive.close() && platform::syncFolderOf(QFile::encodeName(path).toStdString());
}

bool ConvertDelivery::pack(QWidget *parent, const Log &log)
{
    if (target.isEmpty())
        return false;
    const QString path = hasExtension(target, { "zip" }) ? target : target + ".zip";
    if (!mayWrite(path, parent, tr("Overwrite"), tr("Output file already exist. \n\nDo you want to overwrite it?")))
        return false;

    log(tr("Saving ZIP file..."));
    bool written = false;
    runLongWork(
        tr("Saving ZIP file..."), [&](LongWork &work) { written = writeArchive(path, folder(), resultFiles(), work); });
    if (!written)
        return false;
    packedFolder = folderOfPath(path);
    log(path + tr(": saved"));
    return true;
}

bool ConvertDelivery::upload(QWidget *parent, const Log &log)
{
    const QVector<FtpProfile> profiles = readFtpProfilesFromSettings();
    const auto profile = std::find_if(
        profiles.begin(), profiles.end(), [this](const FtpProfile &candidate) { return candidate.name == target; });
    if (profile == profiles.end())
        return false;
    log(tr("Uploading image(s) to server..."));
    FtpProfile server = *profile;
    server.resize = false; // the script has made them as they are to be
    QVector<FtpUpload::File> files;
    for (const QString &path : resultFiles())
        files.append({ path, path.mid(folder().size()) });
    FtpUpload::nameApart(files);

    const QPointer<QProgressDialog> progress = new QProgressDialog(QString(), tr("Abort"), 0, files.size(), parent);
    progress->setWindowTitle("FTP");
    progress->setWindowModality(Qt::WindowModal);
    progress->setAutoReset(false);
    QStringList problems;
    const std::unique_ptr<FtpUpload, LeaveBehind> upload(new FtpUpload(server, files, FtpUpload::Existing::IsSkipped));
    QObject::connect(upload.get(), &FtpUpload::stateChanged, progress, log);
    QObject::connect(upload.get(), &FtpUpload::fileStarted, progress, [&](int index) {
        progress->setLabelText(tr("Uploading: ") + files[index].remoteName);
        progress->setValue(index);
    });
    QObject::connect(upload.get(), &FtpUpload::fileSent, progress,
        [&](int index) { log(fileNameOfPath(files[index].picture.path) + ": " + tr("uploaded")); });
    QObject::connect(upload.get(), &FtpUpload::problem, progress, [&](const QString &text) { problems.append(text); });
    QObject::connect(upload.get(), &FtpUpload::finished, progress, &QDialog::accept);
    upload->start();
    const bool finished = progress->exec() == QDialog::Accepted;
    delete progress;
    if (!finished)
        log(tr("Aborted."));
    for (const QString &problem : qAsConst(problems))
        log(problem);
    return finished && upload->hasSentAll();
}
