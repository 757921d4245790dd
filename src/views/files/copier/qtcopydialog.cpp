/*
 * Shows how far a QtFileCopier has come and puts its questions to the user. When the copier leaves
 * Idle, a batch begins: the entries are collected anew and a timer is started that brings up the
 * dialog. The copier's signals then update the entries and totals, and a second timer gathers
 * these changes into fewer repaints. An error that has stopped the copier opens a question, whose
 * answer goes back as a call such as retry(), skip() or rename(). Canceling only asks the copier
 * to stop, and onDone() closes the dialog.
 */
#include "views/files/copier/qtcopydialog.h"

#include "core/filenames.h"
#include "core/pathparts.h"
#include "items/model/temporaryfilelist.h"
#include "ui_qtcopydialog.h"
#include "views/files/copier/qtotherdialog.h"
#include "views/files/dlgfilereplace.h"
#include "widgets/diskanswer.h"

#include <QApplication>
#include <QFileInfo>

QtCopyDialog::QtCopyDialog(QtFileCopier *copier, QWidget *parent, Qt::WindowFlags flags)
    : QDialog(parent, flags)
    , ui(new Ui::QtCopyDialog)
{
    ui->setupUi(this);
    // onStateChanged() stops this timer, so a batch that ends within two seconds doesn't bring up
    // the dialog unless a question does.
    showTimer.setSingleShot(true);
    showTimer.setInterval(2000);
    // Small files go by faster than a dialog can be painted.
    refreshTimer.setSingleShot(true);
    refreshTimer.setInterval(40);
    connect(&showTimer, &QTimer::timeout, this, &QtCopyDialog::showDialog);
    connect(&refreshTimer, &QTimer::timeout, this, &QtCopyDialog::showProgress);
    connect(ui->cancelButton, &QPushButton::clicked, this, &QtCopyDialog::reject);
    connect(ui->closeButton, &QPushButton::clicked, this, &QtCopyDialog::reject);
    setFileCopier(copier);
    showProgress(); // a dialog that grows while the window manager places it ends up in the corner of the screen
}

QtCopyDialog::~QtCopyDialog() = default;

void QtCopyDialog::setFileCopier(QtFileCopier *newCopier)
{
    // A new copier is accepted only while idle, because the entries are collected when it leaves
    // that state. Null is accepted too and just detaches the old one.
    if (newCopier == copier || (newCopier && newCopier->state() != QtFileCopier::Idle))
        return;
    if (copier)
        copier->disconnect(this);
    copier = newCopier;
    if (!copier)
        return;
    connect(copier, &QtFileCopier::stateChanged, this, &QtCopyDialog::onStateChanged);
    connect(copier, &QtFileCopier::started, this, &QtCopyDialog::onStarted);
    connect(copier, &QtFileCopier::dataTransferProgress, this, &QtCopyDialog::onProgress);
    connect(copier, &QtFileCopier::finished, this, &QtCopyDialog::onFinished);
    connect(copier, &QtFileCopier::canceled, this, &QtCopyDialog::onCanceled);
    connect(copier, &QtFileCopier::done, this, &QtCopyDialog::onDone);
    connect(copier, &QtFileCopier::error, this, &QtCopyDialog::onError);
}

void QtCopyDialog::reject()
{
    // With nothing pending this closes like any dialog. Otherwise the dialog stays open until the
    // copier reports that it is done.
    if (!copier || copier->pendingRequests().isEmpty()) {
        QDialog::reject();
        return;
    }
    ui->cancelButton->setEnabled(false);
    cancelWaitingBatch();
}

void QtCopyDialog::cancelWaitingBatch()
{
    // Set before the calls below, so that errors arriving from now on are answered without a
    // question and onDone() rejects. The copier may be waiting for an answer, and retry() lets it
    // go on: the next attempt finds itself canceled.
    canceling = true;
    copier->cancelAll();
    copier->retry();
}

void QtCopyDialog::onDone()
{
    // Must be read before the dialog closes, as it is no longer visible afterwards.
    const bool inFront = isVisible() && QGuiApplication::applicationState() == Qt::ApplicationActive;
    // Clears the flag as well, so that the next batch asks its questions again.
    if (std::exchange(canceling, false))
        QDialog::reject();
    else if (closesItself)
        accept();
    // After the last question the window manager hands the keyboard to this dialog just as it goes, and so to nobody.
    // A dialog that has opened meanwhile blocks the parent, and must not end up behind it.
    QWidget *dialog = QApplication::activeModalWidget();
    QWidget *next = dialog ? dialog : parentWidget();
    if (inFront && !isVisible() && next)
        next->activateWindow();
}

void QtCopyDialog::onStateChanged(QtFileCopier::State state)
{
    // `running` still has the value from before the change, so this is true when the copier was
    // idle until now.
    const bool newBatch = !running;
    running = state != QtFileCopier::Idle;
    // Without this the dialog would still come up for a batch that is already over.
    showTimer.stop();
    if (newBatch) {
        rebuildEntries();
        showTimer.start();
    }
    showProgress();
    // showProgress() has just set a title through showTotals(), so this one has to come after it.
    if (!running)
        setWindowTitle(tr("100% of %1 (Done)").arg(formatSize(totals.totalBytes)));
    ui->cancelButton->setEnabled(running && !canceling);
    ui->closeButton->setEnabled(!running);
}

void QtCopyDialog::rebuildEntries()
{
    totals = {};
    // Starts together with the cleared totals, since the time spent on questions is later
    // subtracted from this timer.
    batchTimer.start();
    entries.clear();
    const QList<int> ids = copier->pendingRequests();
    for (int id : ids) {
        CopyEntry entry{ copier->sourceFilePath(id), copier->destinationFilePath(id), 0, copier->isDir(id) };
        if (entry.isFolder)
            ++totals.dirCount;
        else
            entry.size = copier->size(id);
        totals.totalBytes += entry.size;
        entries.insert(id, entry);
    }
}

void QtCopyDialog::onStarted(int id)
{
    totals.currentId = id;
    totals.currentBytes = 0;
    CopyEntry &entry = entries[id];
    // The paths are read again, because a rename may have changed them since the batch began.
    entry.source = copier->sourceFilePath(id);
    entry.destination = copier->destinationFilePath(id);
    refreshSoon();
}

void QtCopyDialog::onProgress(int, qint64 bytes)
{
    // The number of bytes so far in the current request, not an increase. That is why onFinished()
    // can add it once.
    totals.currentBytes = bytes;
    refreshSoon();
}

// A folder that fails takes along what was not done in it.
void QtCopyDialog::countAsFinished(int id)
{
    CopyEntry &entry = entries[id];
    // A child may have finished before its folder, and would be counted twice when the folder
    // passes over its children.
    if (std::exchange(entry.counted, true))
        return;
    ++totals.finishedCount;
    totals.dirsDone += entry.isFolder;
    // The size expected at the start leaves the total here. onFinished() puts the bytes really
    // copied in its place, and for a failure nothing.
    totals.totalBytes -= entry.size;
    const QList<int> children = copier->childRequests(id);
    for (int child : children)
        countAsFinished(child);
}

void QtCopyDialog::onFinished(int id, bool failed)
{
    countAsFinished(id);
    // With a total of 1000, a file expected to have 100 bytes that turned out to have 120 makes it
    // 900 and then 1020. The completed bytes grow by the same 120, so both meet at the end.
    if (!failed) {
        totals.completedBytes += totals.currentBytes;
        totals.totalBytes += totals.currentBytes;
    }
    // A negative id means that no request is running. The last one then stays on display.
    totals.currentId = copier->currentId() < 0 ? id : copier->currentId();
    totals.currentBytes = 0;
    refreshSoon();
}

void QtCopyDialog::onCanceled()
{
    // What was not copied is dropped from the total: 300 of 1000 bytes become 300 of 300, and the
    // counts are filled up likewise.
    totals.totalBytes = totals.completedBytes;
    totals.finishedCount = entries.size();
    totals.dirsDone = totals.dirCount;
    showProgress();
}

void QtCopyDialog::onError(int id, QtFileCopier::Error error, bool stopped)
{
    if (!stopped)
        return;
    // Each request that still fails during a cancel is sent on without troubling the user.
    if (canceling) {
        copier->retry();
        return;
    }
    showDialog();
    // The questions run an event loop of their own, in which this dialog may be deleted. The
    // totals may be touched only if it is still there.
    const QPointer<QtCopyDialog> alive = this;
    const qint64 asked = batchTimer.elapsed();
    if (error == QtFileCopier::DestinationExists)
        askToReplace(id);
    else
        askAfterFailure(id, error);
    // Time spent on the question doesn't count as copying: 30 seconds with 10 of them waiting
    // enter the speed and the remaining time as 20.
    if (alive)
        totals.waitedForUser += batchTimer.elapsed() - asked;
}

void QtCopyDialog::askToReplace(int id)
{
    QString destination = copier->destinationFilePath(id);
    const QPointer<DlgFileReplace> dialog = new DlgFileReplace(this);
    const int answer = dialog->ask(copier->sourceFilePath(id), destination);
    // The question is a child of this dialog, so a null pointer may mean that this one is gone
    // too. No member may be used then.
    if (!dialog)
        return;
    delete dialog;
    // The copier may have been taken away while the question was open.
    if (!copier)
        return;

    switch (answer) {
    case DlgFileReplace::Skip:
        return copier->skip();
    case DlgFileReplace::SkipAll:
        return copier->skipAll();
    case DlgFileReplace::Overwrite:
        return copier->overwrite();
    case DlgFileReplace::OverwriteAll:
        return copier->overwriteAll();
    case DlgFileReplace::Rename:
        // The user has deleted what was there. The others of the shot keep the names that were found for them.
        if (destination == copier->destinationFilePath(id))
            return copier->retry();
        // Keeps the displayed path in step with the name that the copier gets.
        entries[id].destination = destination;
        return copier->rename(id, destination);
    default:
        return cancelWaitingBatch();
    }
}

// What can't be unpacked comes with a path below its archive.
static bool liesInFile(QString path)
{
    // For /p/a.zip/x/y.jpg the path is cut to /p/a.zip/x and then to /p/a.zip, which exists and is
    // a file. For a plain missing file the search ends at a folder, and the answer is false.
    while (!path.isEmpty() && !QFileInfo::exists(path))
        path.truncate(path.lastIndexOf('/'));
    return QFileInfo(path).isFile();
}

static QString allowedName(const QString &path)
{
    QString name = withoutForbiddenCharacters(fileNameOfPath(path));
    name.replace('"', '\'').replace('|', '-');
    const PathParts parts('/' + name);
    const QString ending = parts.extension.isEmpty() ? QString() : '.' + parts.extension;
    // Each stem that is tried gets the ending back, so a long name loses letters from its stem and
    // keeps its extension.
    return shortenedName(parts.baseName, [&](const QString &stem) { return stem + ending; });
}

void QtCopyDialog::askAfterFailure(int id, QtFileCopier::Error error)
{
    const QString source = copier->sourceFilePath(id), destination = copier->destinationFilePath(id);
    // The disk is asked only about a missing source. If no answer comes, the ordinary error text
    // is shown.
    const bool packed
        = error == QtFileCopier::SourceMissing && askDisk([source] { return liesInFile(source); }).value_or(false);
    const QString text = packed ? tr("The file could not be unpacked from its archive.") : errorText(error);
    QString otherName = allowedName(destination);
    // A folder that can't be created may have failed for other reasons, so a new name is offered
    // only if the allowed one differs from the one that was tried.
    const bool isAboutName = error == QtFileCopier::NameRefused
        || (error == QtFileCopier::CannotCreateDestinationDirectory && otherName != fileNameOfPath(destination));
    const QPointer<QtOtherDialog> dialog = new QtOtherDialog(
        TemporaryFileList::instance()->originOf(source), destination, text, this, isAboutName ? otherName : QString());
    const int choice = dialog->exec();
    if (!dialog)
        return;
    // Read before the dialog is deleted, and used only for the answer Rename.
    otherName = dialog->newName();
    delete dialog;
    if (!copier)
        return;

    switch (choice) {
    case QtOtherDialog::Cancel:
        return cancelWaitingBatch();
    case QtOtherDialog::Skip:
        return copier->skip();
    case QtOtherDialog::SkipAll:
        return copier->skipAll();
    case QtOtherDialog::Rename:
        entries[id].destination = folderOfPath(destination) + otherName;
        return copier->rename(id, folderOfPath(destination) + otherName);
    default:
        return copier->retry();
    }
}

QString QtCopyDialog::errorText(QtFileCopier::Error error)
{
    switch (error) {
    case QtFileCopier::SourceMissing:
        return tr("Source doesn't exist.");
    case QtFileCopier::SourceIsDirectory:
        return tr("Source file is a directory. Omitting source directory.");
    case QtFileCopier::SourceIsFile:
        return tr("Source directory is a file. Omitting source file.");
    case QtFileCopier::DestinationPathMissing:
        return tr("Destination path does not exist.");
    case QtFileCopier::CannotCreateDestinationDirectory:
        return tr("Cannot create destination directory.");
    case QtFileCopier::CannotOpenSource:
        return tr("Cannot open source file. Please check permissions.");
    case QtFileCopier::CannotOpenDestination:
        return tr("Cannot open destination file. Please check permissions.");
    case QtFileCopier::CannotRemoveDestination:
        return tr("Force: Cannot remove destination file.");
    case QtFileCopier::CannotCreateLink:
        return tr("Cannot create symbolic link targeting to source.");
    case QtFileCopier::CannotReadSource:
        return tr("Cannot read source file.");
    case QtFileCopier::CannotWriteDestination:
        return tr("Cannot write destination file.");
    case QtFileCopier::CannotRemoveSource:
        return tr("Cannot remove source.");
    case QtFileCopier::DiskFull:
        return tr("The disk is full.");
    case QtFileCopier::FileTooLarge:
        return tr("The file is too large for this disk.");
    case QtFileCopier::NameRefused:
        return tr("The disk cannot hold a file of this name.");
    default:
        return tr("Error code: %1").arg(int(error));
    }
}

QString QtCopyDialog::formatSize(qint64 bytes)
{
    const QString units[] = { tr("%1 kB"), tr("%1 MB"), tr("%1 GB") };
    qint64 divisor = 1024;
    for (const QString &unit : units) {
        // The first unit that gives a whole part from 1 to 1023 is taken: 1536 becomes 1.5 kB,
        // while 1023 fits none and stays in bytes.
        if (bytes >= divisor && bytes / divisor < 1024)
            return unit.arg(double(bytes) / divisor, 0, 'f', 1);
        divisor *= 1024;
    }
    return tr("%1 B").arg(bytes);
}

static int percentOf(qint64 part, qint64 whole)
{
    // The half rounds to the nearest: 2 of 3 gives 67.17 and so 67. The limit holds when a file
    // has grown past its expected size. `whole` must not be zero, which the callers check.
    return int(qMin(100.0, part * 100.0 / whole + 0.5));
}

void QtCopyDialog::refreshSoon()
{
    // A running timer is left alone. Starting it again with each signal would put off the repaint
    // for as long as signals come faster than its interval.
    if (!refreshTimer.isActive())
        refreshTimer.start();
}

void QtCopyDialog::showProgress()
{
    refreshTimer.stop();
    // Folders are part of both counts and are taken out here: of 10 entries with 2 folders, 5
    // finished ones including 1 folder show as 4 / 8 files.
    ui->filesLabel->setText(
        tr("%1 / %2 files").arg(totals.finishedCount - totals.dirsDone).arg(entries.size() - totals.dirCount));
    ui->dirsLabel->setText(totals.dirCount ? tr("%1 / %2 dirs").arg(totals.dirsDone).arg(totals.dirCount) : QString());
    showTotals();

    // value() adds nothing for an unknown id, whereas the index operator would insert an entry and
    // raise the number of files shown.
    const CopyEntry entry = entries.value(totals.currentId);
    ui->sourceLineEdit->setText(TemporaryFileList::instance()->originOf(entry.source));
    ui->destLineEdit->setText(entry.destination);
    // No request is running any more, so the bar is full even for an empty file or a folder.
    if (totals.currentId >= 0 && (!copier || copier->currentId() < 0))
        ui->currentProgressBar->setValue(100);
    else
        ui->currentProgressBar->setValue(entry.size > 0 ? percentOf(totals.currentBytes, entry.size) : 0);
}

void QtCopyDialog::showTotals()
{
    const qint64 done = totals.completedBytes + totals.currentBytes, total = totals.totalBytes;
    const double elapsed = double(batchTimer.elapsed() - totals.waitedForUser);
    // A batch of empty files or folders has no bytes to measure and counts as complete.
    const int percent = total > 0 ? percentOf(done, total) : 100;
    ui->completedLabel->setText(tr("%1 of %2 completed").arg(formatSize(done), formatSize(total)));
    ui->totalProgressBar->setValue(percent);
    const QString status = !running ? tr("Done") : copying ? tr("Copying...") : tr("Moving...");
    setWindowTitle(tr("%1% of %2 (%3)").arg(QString::number(percent), formatSize(total), status));

    const qint64 speed = elapsed > 0 ? qint64(done * 1000.0 / elapsed) : 0;
    // Assumes that the rest goes at the average speed so far: 25 of 100 MB in 10 seconds makes 40
    // in all, so 30 remain. Nothing done yet gives 0, and so does a result below zero.
    const qint64 seconds = done > 0 ? qMax<qint64>(0, qint64(total * elapsed / done - elapsed + 0.5) / 1000) : 0;
    const QString remaining
        = QString::asprintf("%02lld:%02lld:%02lld", seconds / 3600, seconds / 60 % 60, seconds % 60);
    ui->remainingLabel->setText(tr("%1/s ( %2 remaining )").arg(formatSize(speed), remaining));
}

void QtCopyDialog::showDialog()
{
    show();
    // A question may come while the dialog is open behind another window, where show() alone
    // changes nothing.
    raise();
}

#include "moc_qtcopydialog.cpp"
