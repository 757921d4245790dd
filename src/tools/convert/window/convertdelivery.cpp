#include "tools/convert/window/convertdelivery.h"

#include "core/pathparts.h"
#include "disk/archive/archive.h"
#include "platform/lastslash.h"
#include "platform/notbuilt.h"
#include "platform/paths.h"
#include "tools/share/dlgemail.h"
#include "widgets/longwork.h"

#include <QDir>
#include <QDirIterator>
#include <QMessageBox>
#include <QPointer>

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
    for (QDirIterator entry(results.path(), QDir::Files | QDir::Hidden, QDirIterator::Subdirectories); entry.hasNext();)
        files.append(entry.next());
    files.sort();
    return files;
}

bool ConvertDelivery::deliver(QWidget *parent, const Log &log)
{
    const bool done = kind == Email ? sendMail(parent)
        : kind == Zip               ? pack(parent, log)
                                    : NOT_BUILT("sending the results of a batch to an FTP server");
    results.setAutoRemove(done);
    if (!done)
        log(tr("The converted files have not been delivered. They are in %1").arg(platform::nativePath(folder())));
    return done;
}

bool ConvertDelivery::sendMail(QWidget *parent)
{
    const QPointer<DlgEmail> dialog = new DlgEmail(parent);
    const bool sent = dialog->execAndSend(resultFiles(), target, false);
    delete dialog;
    return sent;
}

static bool mayWrite(const QString &path, QWidget *parent, const QString &title, const QString &question)
{
    return !QFile::exists(path)
        || QMessageBox::question(parent, title, question, QMessageBox::Yes | QMessageBox::No) == QMessageBox::Yes;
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
    return archive.close();
}

bool ConvertDelivery::pack(QWidget *parent, const Log &log)
{
    if (target.isEmpty())
        return false;
    const QString path = target.endsWith(".zip", Qt::CaseInsensitive) ? target : target + ".zip";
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
