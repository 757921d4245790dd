/*
 * Carries one batch run from its start to its end and shows it. start() prepares the settings and
 * a thread; the signals wired up in watch() become lines of text and progress figures, which wait
 * in members until showReports() draws them together. endRun() closes the run, whether the thread
 * has finished or a stopped one can be left: it hands over the results, deletes originals where
 * that was put off, writes the log file and emits finished(). Two flags tell the phases apart:
 * converting ends as endRun() begins, running only when it is through.
 */
#include "tools/convert/window/convertstatus.h"

#include "core/appsettings.h"
#include "disk/sidefiles/companionfiles.h"
#include "disk/sidefiles/shots.h"
#include "items/operations/anotherphoto.h"
#include "platform/session.h"
#include "platform/wholefile.h"
#include "ui_convertstatus.h"
#include "widgets/diskanswer.h"
#include "widgets/filedialogs.h"
#include "widgets/longwork.h"
#include "widgets/notice.h"
#include "widgets/themedmenu.h"

#include <QDesktopServices>
#include <QMessageBox>
#include <QPointer>
#include <QUrl>

// Small pictures are converted faster than a line of the log can be laid out.
static const int showingInterval = 100;
// Most files are finished by then.
static const int stopInterval = 1000;

ConvertStatus::ConvertStatus(QWidget *parent)
    : QWidget(parent)
    , ui(std::make_unique<Ui::ConvertStatus>())
{
    ui->setupUi(this);
    for (QLabel *label : { ui->lError, ui->lError2 }) {
        label->setStyleSheet("font: bold; color: red");
        label->hide();
    }
    // write() starts this timer only while it is idle, so a burst of reports is drawn once: 50
    // lines within 100 ms cost one change of the text field, not 50.
    showingTimer.setSingleShot(true);
    showingTimer.setInterval(showingInterval);
    connect(&showingTimer, &QTimer::timeout, this, &ConvertStatus::showReports);
    // Unlike the other timer this one repeats: after stop() it asks the thread again and again
    // whether it can be left, until endRun() stops it.
    stopTimer.setInterval(stopInterval);
    connect(&stopTimer, &QTimer::timeout, this, [this] {
        if (thread->canBeLeft())
            endRun();
    });
    connect(ui->teLog, &QWidget::customContextMenuRequested, this, &ConvertStatus::onLogContextMenu);
}

ConvertStatus::~ConvertStatus()
{
    // Done by hand because members go in reverse order: the log, the waiting lines and the timers
    // would otherwise be gone before the run is stopped.
    thread.reset();
    // endRun() sets this to 0 after putting the state back, so something is left to restore only
    // if the page goes during a conversion.
    if (awakeBefore)
        platform::setAwake(awakeBefore);
}

static QString dateText()
{
    return QLocale().toString(QDateTime::currentDateTime(), QLocale::ShortFormat);
}

bool ConvertStatus::start(ConvertSettings settings, const ConvertRunOptions &runOptions)
{
    // Whether a delivery is set decides below about the folder and the originals. One left by a
    // start that returned false must not reach a run with output to a folder.
    delivery.reset();
    if (runOptions.output != ConvertDelivery::Folder) {
        delivery = std::make_unique<ConvertDelivery>(runOptions.output, runOptions.target);
        if (delivery->folder().isEmpty())
            return false;
        // The folder and the overwrite rule chosen by the user give way here, since the results
        // first go to the folder of the delivery.
        settings.folder = delivery->folder();
        settings.overwrite = ConvertSettings::Replace;
    }
    options = runOptions;
    // As long as the results are in a temporary folder, the originals are the only copies.
    deletesAfterDelivery = delivery && settings.delOrg;
    // A wish to delete originals takes one of two ways. With a delivery, originalsGoLater becomes
    // true and delOrg false; without one, delOrg stays true and originalsGoLater is false.
    // deletesAfterDelivery has to be worked out first, because the next line clears what it is
    // made from.
    settings.originalsGoLater = deletesAfterDelivery;
    settings.delOrg = settings.delOrg && !delivery;
    useRecycleBin = settings.useRecycleBin;
    // This may change the input list, so the count and the set are taken afterwards. Otherwise
    // endRun() would compare the finished files with a number the thread was never given.
    const QStringList films = takeFilmsOfPictures(&settings.inputs);
    inputFiles = settings.inputs.size();
    inputs = QSet<QString>(settings.inputs.begin(), settings.inputs.end());
    changes = ConvertLog::changesText(settings);

    // The return with false lies above, before the flags, the log and the sleep state are touched,
    // so a failed start leaves no half-begun run.
    running = converting = true;
    stoppedEarly = false;
    awakeBefore = platform::setAwake(platform::awakeContinuous | platform::awakeSystem | platform::awakeAwayMode);
    if (!options.keepLog) {
        ui->teLog->clear();
        // The count belongs to the text just cleared. Without the reset appendToLogFile() would
        // skip the beginning of the new log; with keepLog both text and count stay.
        storedLength = 0;
    }
    // Must come before showReports(), which reads the log. With a fresh one the error count is 0,
    // and the labels of the run before are hidden.
    log.emplace();
    showReports();
    for (QLabel *label : { ui->lFiles, ui->lEndTime, ui->lRemaining })
        label->clear();
    ui->pbLog->setValue(0);

    // The reset also passes the thread of the run before to RunEnd.
    thread.reset(new ConvertThread(settings, options.cores));
    watch();
    write(tr("Started at: ") + dateText() + '\n');
    if (!films.isEmpty())
        write(ConvertLog::passedOverText(films));
    // Sent before the thread starts, so that the window has locked its pages by the time the first
    // file is worked on.
    emit started();
    emit titleChangeRequest(ConvertLog::tr("Batch convert"));
    thread->start();
    return true;
}

void ConvertStatus::watch()
{
    // With this as context, the lambdas run in the GUI thread, and the disconnect in endRun()
    // takes them off together with the slots.
    connect(thread.get(), &ConvertThread::load, this,
        [this](int, const QString &path) { write(ConvertLog::loadText(path)); });
    connect(thread.get(), &ConvertThread::loaded, this, &ConvertStatus::onLoaded);
    connect(thread.get(), &ConvertThread::saved, this, &ConvertStatus::onSaved);
    connect(thread.get(), &ConvertThread::info, this,
        [this](int, const QString &path, const QString &text) { write(ConvertLog::infoText(path, text)); });
    connect(thread.get(), &ConvertThread::stepFailed, this,
        [this](int, const QString &path, const QString &step) { write(log->stepFailedText(path, step)); });
    connect(thread.get(), &ConvertThread::progress, this, &ConvertStatus::onProgress);
    connect(thread.get(), &ConvertThread::overwriteQuestion, this, &ConvertStatus::onOverwriteQuestion);
    connect(thread.get(), &ConvertThread::finished, this, &ConvertStatus::endRun);
}

// One that hangs on a disk may come back long after the next has begun.
void ConvertStatus::RunEnd::operator()(ConvertThread *run) const
{
    // The thread is told to stop whichever way it goes then. Only one that still runs and can be
    // left goes to LeaveBehind; one that has ended, or must not be left, is deleted here.
    run->stop();
    if (run->isRunning() && run->canBeLeft())
        LeaveBehind()(run);
    else
        delete run;
}

void ConvertStatus::stop()
{
    // Asks for converting and not for running: during the delivery running is still true, but the
    // thread has nothing left to stop.
    if (!converting)
        return;
    thread->stop();
    stopTimer.start();
}

// True tells the caller to wait: the user said no, or the run was asked to stop and ends later
// through endRun(). While the session is being saved, a yes gives false, so that the logout goes
// on.
bool ConvertStatus::askCancelRun()
{
    if (!running)
        return false;
    if (!confirmWarning(this, tr("Cancel batch processing"), tr("Do you want to cancel current batch processing?"),
            QMessageBox::Yes))
        return true;
    stop();
    return !qApp->isSavingSession();
}

void ConvertStatus::write(const QString &text)
{
    // An empty text adds no line but still starts the timer, as the counts in the log may have
    // changed.
    if (!text.isEmpty())
        newLines.append(text);
    if (!showingTimer.isActive())
        showingTimer.start();
}

void ConvertStatus::showReports()
{
    if (!newLines.isEmpty())
        ui->teLog->appendPlainText(std::exchange(newLines, {}).join('\n'));
    const int loaded = log->loadedFiles();
    // If more files were loaded than given, say 12 for 10 inputs, the text is "12 of 12 files".
    // After an early stop the label belongs to the text set by endRun().
    if (loaded > 0 && !stoppedEarly)
        ui->lFiles->setText(tr("%1 of %2 files").arg(loaded).arg(qMax(inputFiles, loaded)));
    ui->lError->setText(QString::number(log->errorCount()));
    ui->lError->setVisible(log->errorCount() > 0);
    ui->lError2->setVisible(log->errorCount() > 0);
    // Taken out as it is shown. The end time is counted from the moment of display, so showing old
    // figures again would move it.
    if (progress)
        showProgress(*std::exchange(progress, std::nullopt));
}

void ConvertStatus::showProgress(const Progress &now)
{
    // Only the time of day is kept: 600000 ms left at 23:55 gives 00:05, with no hint of the next
    // day.
    const QTime end = QDateTime::currentDateTime().addMSecs(now.milliseconds).time();
    const QString remainingTime = ConvertLog::remainingText(now.milliseconds);
    ui->pbLog->setValue(now.percent);
    ui->lEndTime->setText(QLocale().toString(end, QLocale::ShortFormat));
    ui->lRemaining->setText(QCoreApplication::translate("Convert", "%1 file(s) - %2% - %3")
                                .arg(now.remaining)
                                .arg(100 - now.percent)
                                .arg(remainingTime));
    emit titleChangeRequest(
        QString("%1% - %2 - ").arg(now.percent).arg(remainingTime) + ConvertLog::tr("Batch convert"));
}

void ConvertStatus::onLoaded(
    int, const QString &path, const ConvertThread::MapInfo &info, int status, const QString &reason)
{
    write(log->loadedText(path, info, status, reason));
}

void ConvertStatus::onSaved(
    int index, const QString &path, const ConvertThread::MapInfo &info, const ConvertOutcome &outcome)
{
    write(log->savedText(path, info, outcome));
    // One file after the other: each has a paragraph of its own.
    if (index >= 0)
        newLines.append(QString());
    if (outcome.hasFile())
        emit resultSaved(path);
}

void ConvertStatus::onProgress(int percent, int remaining, int milliseconds)
{
    // No timer is started here: the figures appear with the next report, and of several in between
    // the last one counts.
    progress = { percent, remaining, milliseconds };
}

void ConvertStatus::onOverwriteQuestion(const QString &path)
{
    const QPointer<QMessageBox> box = newMessageBox(this, tr("Overwrite file"),
        tr("Destination already has a file named: \n%1\n\nDo you want to overwrite it?").arg(path));
    // If the file in the way is itself an input, the box also tells what the conversion changes in
    // it.
    if (inputs.contains(path))
        box->setInformativeText(changes);
    QHash<QAbstractButton *, int> answers;
    answers[box->addButton(tr("Yes to &all"), QMessageBox::ActionRole)] = OutputNaming::YesToAll;
    answers[box->addButton(tr("&Yes"), QMessageBox::ActionRole)] = OutputNaming::Yes;
    QPushButton *no = box->addButton(tr("&No"), QMessageBox::ActionRole);
    answers[no] = OutputNaming::No;
    answers[box->addButton(tr("&Rename"), QMessageBox::ActionRole)] = OutputNaming::AnotherName;
    QPushButton *cancel = box->addButton(tr("&Cancel"), QMessageBox::ActionRole);
    answers[cancel] = OutputNaming::Cancel;
    box->setDefaultButton(no);
    box->setEscapeButton(cancel);
    box->exec();
    // Without the box this page has gone as well.
    if (!box)
        return;
    // When no button of the table was clicked, the answer falls back to No.
    thread->setOverwriteAnswer(answers.value(box->clickedButton(), OutputNaming::No));
    delete box;
}

void ConvertStatus::endRun()
{
    // The finished signal and the stop timer both lead here, and dialogs below run an event loop.
    // The first call clears the flag, the others return.
    if (!std::exchange(converting, false))
        return;
    stopTimer.stop();
    thread->disconnect(this);
    platform::setAwake(std::exchange(awakeBefore, 0));
    showReports();
    const ConvertThread::Counts counts = thread->counts();
    // Counted by files, not by whether stop() was called: 7 of 10 finished means stopped, while a
    // stop that came after the last file leaves a complete run.
    stoppedEarly = counts.finishedInputs < inputFiles;
    const QString stopText = tr("Stopped, %1 of %2").arg(counts.finishedInputs).arg(inputFiles);
    ui->lRemaining->clear();
    if (stoppedEarly) {
        ui->lFiles->setText(stopText);
        ui->lEndTime->clear();
    }
    write(log->errorList());
    write(log->summary(inputFiles, counts));

    // This page may go while a dialog of the delivery is open.
    const QPointer<ConvertStatus> alive = this;
    // Held by this function and no longer by the page: if the page is closed while deliver() shows
    // a dialog, the delivery must outlive it to finish its own call.
    const std::unique_ptr<ConvertDelivery> handing = std::move(delivery);
    QString folder = thread->firstOutputFolder();
    if (handing && !folder.isEmpty()) {
        const bool delivered = handing->deliver(this, [&](const QString &line) {
            if (alive)
                write(line);
        });
        if (alive && delivered && deletesAfterDelivery) {
            if (handing->isLeftToMailProgram())
                write(tr("The originals stay, since the mail program doesn't tell whether the mail has been sent."));
            else
                deleteDelivered();
        }
        if (!alive) {
            // Nobody has been told where they are, and all originals are still there.
            handing->dropResults();
            return;
        }
        folder = handing->archiveFolder();
    }
    if (!stoppedEarly)
        ui->pbLog->setValue(100);
    if (options.beep)
        QApplication::beep();
    openResults(folder);
    emit titleChangeRequest(stoppedEarly ? '[' + stopText + ']' : tr("[Finished]"));
    write((stoppedEarly ? stopText + '\n' + tr("Stopped at: ") : tr("Finished at: ")) + dateText() + '\n');
    // Called directly instead of waiting for the timer, because appendToLogFile() reads the text
    // field and would miss lines still in the list.
    showReports();
    appendToLogFile();
    // Cleared before the signal, since those who get it may ask isRunning() before they take up
    // new work.
    running = false;
    emit finished();
}

void ConvertStatus::deleteDelivered()
{
    const QPointer<ConvertStatus> alive = this;
    // The list and the recycle bin choice are copied to locals, so the work below needs nothing of
    // the page, which may go meanwhile.
    const QList<ConvertThread::ConvertedInput> originals = thread->convertedInputs();
    const bool toRecycleBin = useRecycleBin;
    QStringList deleted, left, losses;
    int stayed = 0;
    runLongWork(tr("Deleting the originals..."), [&](LongWork &work) {
        work.count = originals.size();
        for (const ConvertThread::ConvertedInput &original : originals) {
            stayed += !original.whyItStays.isEmpty();
            ++work.done;
            if (!original.whyItStays.isEmpty()) {
                losses.append(ConvertLog::infoText(original.path, original.whyItStays));
                continue;
            }
            // After a stop mayBegin() keeps deleteOriginal() from being called, and the file is
            // listed among those left.
            const bool isGone = mayBegin(original.path, work.stop) && deleteOriginal(original, toRecycleBin);
            (isGone ? deleted : left).append(original.path);
            if (isGone && !original.lossText.isEmpty())
                losses.append(ConvertLog::infoText(original.path, original.lossText));
        }
        // Comes after the loop, when it is settled which originals are really gone.
        if (toRecycleBin)
            discardSidecars(leftSidecars(deleted));
    });
    if (alive && !losses.isEmpty())
        write(losses.join('\n'));
    // Of 10 originals, 2 with a reason to stay and 1 that couldn't be deleted make 2 + 1 = 3 here;
    // only the 1 is listed by name below.
    if (alive)
        write(ConvertLog::stayedText(stayed + left.size()));
    if (alive && !left.isEmpty())
        write(tr("These originals have not been deleted:") + '\n' + left.join('\n'));
}

void ConvertStatus::openResults(const QString &folder)
{
    if (folder.isEmpty())
        return;
    if (options.openExplorer)
        QDesktopServices::openUrl(QUrl::fromLocalFile(folder));
    if (options.openBrowser)
        emit browseRequested(folder);
}

void ConvertStatus::appendToLogFile()
{
    const QString text = ui->teLog->toPlainText();
    QFile file(AppSettings::instance()->userDataFolder() + "batch_convert_log.txt");
    // With 300 characters stored and 500 in the field, the last 200 are appended. The length
    // counts characters of the text, not bytes of the file.
    if (file.open(QIODevice::Append | QIODevice::Text))
        file.write(text.mid(storedLength).toUtf8() + '\n');
    storedLength = text.size();
}

void ConvertStatus::onLogContextMenu(const QPoint &position)
{
    auto *menu = new ThemedMenu(this);
    menu->setAttribute(Qt::WA_DeleteOnClose);
    menu->addAction(tr("Save log as..."), this, &ConvertStatus::saveLog);
    menu->popup(ui->teLog->viewport()->mapToGlobal(position));
}

void ConvertStatus::saveLog()
{
    const QPointer<ConvertStatus> alive = this;
    const QString path = chooseSaveFile(parentWidget(), tr("Export log"), logFolder, "txt");
    if (!alive || path.isEmpty())
        return;
    // Read after the dialog has closed, so lines written while it was open are included.
    QString text = ui->teLog->toPlainText() + '\n' + QString(46, '-') + '\n';
    // Calling an empty std::function throws, so without a provider the list of steps is just left
    // empty.
    const QList<ScriptEntry> actions = listActions ? listActions() : QList<ScriptEntry>();
    for (const ScriptEntry &action : actions) {
        text += action.name + '\n';
        for (const ProcessParam &param : action.params.params)
            text += '\t' + param.name + ": " + param.value.toString() + '\n';
    }
    if (!platform::writeWholeFile(path, platform::WriteAs::thisFile(path), text.toUtf8()))
        showMessage(this, tr("Export log"), tr("The file could not be written:") + '\n' + path);
}

#include "moc_convertstatus.cpp"
