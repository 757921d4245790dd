#include "widgets/longwork.h"

#include "core/jobsettings.h"
#include "core/unsavedwork.h"
#include "platform/shell.h"
#include "widgets/readerthread.h"
#include "widgets/threadprogress.h"

#include <QApplication>
#include <QDir>
#include <QElapsedTimer>
#include <QPointer>
#include <QProgressBar>
#include <QPushButton>
#include <QSettings>
#include <QStandardPaths>
#include <QTimer>
#include <QUrl>

#include <condition_variable>
#include <memory>
#include <mutex>

static const int unnoticedMs = 700;
static const int refreshMs = 50;
static const int hardlyAnyMs = 20;
static const int impatienceMs = 3000;
static const int lastPatienceMs = 2000;

// Tests allow more, so that what they see doesn't hang on a machine that is busy.
static int briefMs()
{
    static const int allowed = qEnvironmentVariableIntValue("VISTORIA_DISK_PATIENCE");
    return allowed > 0 ? allowed : 150;
}

static MyProgressThreadDialog *createDialog(const QString &text)
{
    auto *dialog = new MyProgressThreadDialog(QApplication::activeWindow(), text);
    // Any other window of ours might close what the work is about.
    dialog->setWindowModality(Qt::ApplicationModal);
    dialog->cancelButton->setText(QCoreApplication::translate("ItemProcess", "&Stop"));
    dialog->cancelButton->show();
    // The user didn't expect this window: a space typed ahead must not stop the work.
    dialog->cancelButton->setFocusPolicy(Qt::NoFocus);
    return dialog;
}

static void showProgress(MyProgressThreadDialog *dialog, int done, int count)
{
    dialog->onProgressStarted(count);
    dialog->onProgressChanged(done, count ? QStringLiteral("%1 / %2").arg(done).arg(count) : QString());
}

// Else nobody can be shown anything, nor give up.
static bool hasWindows()
{
    return qobject_cast<QApplication *>(qApp);
}

void runLongSteps(int count, const std::function<void(int)> &step)
{
    int next = 0;
    const auto stepFor = [&](int ms) {
        QElapsedTimer timer;
        for (timer.start(); next < count && !timer.hasExpired(ms);)
            step(next++);
    };
    stepFor(unnoticedMs);
    if (next == count)
        return;

    const QPointer<MyProgressThreadDialog> dialog = createDialog(QString());
    showProgress(dialog, next, count);
    QObject::connect(dialog, &QDialog::rejected, dialog, &QDialog::accept);
    // Started anew each time, so that it rests while a step waits for an answer.
    QTimer pause;
    pause.setSingleShot(true);
    QObject::connect(&pause, &QTimer::timeout, dialog, [&] {
        if (dialog->isHidden())
            return;
        stepFor(refreshMs);
        if (!dialog)
            return;
        showProgress(dialog, next, count);
        if (next < count)
            pause.start(1);
        else
            dialog->accept();
    });
    pause.start(refreshMs); // time for the window to appear
    const UnsavedWork unsavedWork([] { return true; }, UnsavedWork::Runs);
    dialog->exec();
    delete dialog;
}

static void showWhileRunning(const QString &text, LongWork &state, const std::function<bool()> &isFinished)
{
    const QPointer<MyProgressThreadDialog> dialog = createDialog(text);
    QObject::connect(dialog, &QDialog::rejected, dialog, [&] { state.stop = true; });
    QTimer refresh;
    QObject::connect(&refresh, &QTimer::timeout, dialog, [&] {
        showProgress(dialog, state.done, state.count);
        if (isFinished())
            dialog->accept();
    });
    refresh.start(refreshMs);
    if (dialog->exec() != QDialog::Accepted)
        state.stop = true; // the program is ending
    delete dialog;
}

static bool run(const QString &text, const std::function<void(LongWork &)> &work, bool changesFiles)
{
    LongWork state;
    if (!isGuiThread()) {
        work(state);
        return true;
    }
    const std::unique_ptr<QThread> thread(QThread::create(withSettings([&] { work(state); })));
    thread->start();
    if (thread->wait(hasWindows() ? QDeadlineTimer(unnoticedMs) : QDeadlineTimer(QDeadlineTimer::Forever)))
        return true;
    const UnsavedWork unsavedWork([&] { return changesFiles && !state.stop; }, UnsavedWork::Runs);
    showWhileRunning(text, state, [&] { return thread->isFinished(); });
    thread->wait();
    return !state.stop;
}

bool runLongWork(const QString &text, const std::function<void(LongWork &)> &work)
{
    return run(text, work, true);
}

bool runLongReading(const QString &text, const std::function<void(LongWork &)> &work)
{
    return run(text, work, false);
}

// Never destroyed: readers may outlive everything else.
struct Readers {
    std::mutex mutex;
    std::condition_variable changed;
    int running = 0;
};

static Readers &readers()
{
    static auto *const instance = new Readers;
    return *instance;
}

void readAside(const std::function<void()> &read)
{
    // Readers use settings and libraries that go with the program.
    [[maybe_unused]] static const bool prepared = (qAddPostRoutine([] { waitForReaders(lastPatienceMs); }), true);
    static QThreadPool *const pool = newDiskPool(10000); // any number may hang, and none holds up the next
    {
        const std::lock_guard lock(readers().mutex);
        ++readers().running;
    }
    pool->start([read = std::function<void()>(withSettings(read))]() mutable {
        read();
        read = nullptr; // with all that it holds
        const std::lock_guard lock(readers().mutex);
        --readers().running;
        readers().changed.notify_all();
    });
}

bool waitForReaders(int ms)
{
    std::unique_lock lock(readers().mutex);
    return readers().changed.wait_for(lock, std::chrono::milliseconds(ms), [] { return readers().running == 0; });
}

bool mayBegin(const QString &path, const std::atomic<bool> &stop)
{
    assertMayWaitForDisk();
    // Whoever works through thousands of files doesn't ask for each.
    thread_local QString lastFolder;
    thread_local QDeadlineTimer trust;
    const QString folder = path.left(path.lastIndexOf('/'));
    if (stop || (folder == lastFolder && !trust.hasExpired()))
        return !stop;
    const auto answered = std::make_shared<QSemaphore>();
    readAside([=] {
        platform::readFileFacts(path);
        answered->release();
    });
    while (!answered->tryAcquire(1, refreshMs)) {
        if (stop)
            return false;
    }
    lastFolder = folder;
    trust.setRemainingTime(refreshMs);
    return !stop;
}

bool waitForDisk(const std::function<void(LongWork &)> &ask, Patience patience, const QString &text)
{
    // While a question is overdue, brief ones get hardly any time: a list may ask for each of its files.
    static std::atomic<int> overdue{ 0 };
    enum State { Asked, Overdue, Answered };
    const auto state = std::make_shared<std::atomic<State>>(Asked);
    const auto done = std::make_shared<QSemaphore>();
    const auto work = std::make_shared<LongWork>();
    readAside([=] {
        ask(*work);
        if (state->exchange(Answered) == Overdue)
            --overdue;
        done->release();
    });
    if (!hasWindows()) {
        done->acquire();
        return true;
    }
    if (patience == Patience::Brief) {
        if (done->tryAcquire(1, overdue > 0 ? hardlyAnyMs : briefMs()))
            return true;
        if (state->exchange(Overdue) != Answered)
            ++overdue;
        return false;
    }
    // Who has just given up doesn't want to be asked again by the next step of the same command. What tells its name is
    // a command of its own, maybe for another disk.
    static QDeadlineTimer impatience;
    const bool impatient = text.isEmpty() && overdue > 0 && !impatience.hasExpired();
    if (done->tryAcquire(1, impatient ? briefMs() : unnoticedMs))
        return true;
    if (!impatient)
        showWhileRunning(text, *work, [&] { return work->stop || done->available() > 0; });
    if (!work->stop && done->tryAcquire())
        return true;
    work->stop = true;
    if (state->exchange(Overdue) != Answered)
        ++overdue;
    impatience.setRemainingTime(impatienceMs);
    return false;
}

std::optional<platform::FileFacts> askForFacts(const QString &path)
{
    return askDisk([path] { return platform::readFileFacts(path); });
}

QString askForOwnIcon(const QString &path)
{
    if (!platform::mayHaveOwnIcon(path))
        return {};
    return askDiskBriefly([path] { return platform::ownIcon(path); }).value_or(QString());
}

// As Qt remembers it, whose dialogs begin there without a place of their own
static QString lastPlaceOfFileDialogs()
{
    const QSettings qt(QSettings::UserScope, "QtProject");
    const QUrl place(qt.value("FileDialog/lastVisited").toString());
    return place.isLocalFile() ? place.toLocalFile() : QDir::currentPath();
}

QString answeringPlace(const QString &wanted)
{
    const QString path = wanted.isEmpty() ? lastPlaceOfFileDialogs() : wanted;
    return askForFacts(path) ? path : QStandardPaths::writableLocation(QStandardPaths::PicturesLocation);
}

QThreadPool *newDiskPool(int threads)
{
    auto *pool = new QThreadPool;
    pool->setMaxThreadCount(threads);
    return pool;
}
