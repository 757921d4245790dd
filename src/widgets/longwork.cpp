#include "widgets/longwork.h"

#include "widgets/diskanswer.h"
#include "widgets/threadprogress.h"

#include <QApplication>
#include <QElapsedTimer>
#include <QPointer>
#include <QProgressBar>
#include <QPushButton>
#include <QTimer>

#include <memory>

static const int unnoticedMs = 700;
static const int refreshMs = 50;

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

bool runLongWork(const QString &text, const std::function<void(LongWork &)> &work)
{
    LongWork state;
    const std::unique_ptr<QThread> thread(QThread::create([&] { work(state); }));
    thread->start();
    if (thread->wait(unnoticedMs))
        return true;
    showWhileRunning(text, state, [&] { return thread->isFinished(); });
    thread->wait();
    return !state.stop;
}

bool waitForDisk(const std::function<void()> &ask)
{
    static QThreadPool *const pool = newDiskPool(64); // most of them may hang
    const auto done = std::make_shared<QSemaphore>();
    pool->start([=] {
        ask();
        done->release();
    });
    if (done->tryAcquire(1, unnoticedMs))
        return true;
    LongWork state;
    showWhileRunning(QString(), state, [&] { return state.stop || done->available() > 0; });
    return done->tryAcquire();
}

std::optional<platform::FileFacts> askForFacts(const QString &path)
{
    return askDisk([path] { return platform::readFileFacts(path); });
}

QThreadPool *newDiskPool(int threads)
{
    auto *pool = new QThreadPool;
    pool->setMaxThreadCount(threads);
    return pool;
}
