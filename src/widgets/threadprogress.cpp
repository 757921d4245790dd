#include "widgets/threadprogress.h"

#include "core/jobsettings.h"
#include "core/unsavedwork.h"
#include "widgets/readerthread.h"

#include <QApplication>
#include <QBoxLayout>
#include <QCloseEvent>
#include <QDeadlineTimer>
#include <QLabel>
#include <QPointer>
#include <QProgressBar>
#include <QPushButton>

MyProgressThreadDialog::MyProgressThreadDialog(QWidget *parent, const QString &text)
    : QDialog(parent, Qt::Dialog | Qt::CustomizeWindowHint)
    , detailLabel(new QLabel("  "))
    , progressBar(new QProgressBar)
    , cancelButton(new QPushButton(tr("Cancel")))
{
    setWindowModality(parent ? Qt::WindowModal : Qt::ApplicationModal);
    setMinimumWidth(fontMetrics().averageCharWidth() * 50);

    // File names come and go here: they are no markup, and must not resize the window.
    detailLabel->setTextFormat(Qt::PlainText);
    detailLabel->setSizePolicy(QSizePolicy::Ignored, QSizePolicy::Preferred);
    progressBar->setRange(0, 0);
    progressBar->setTextVisible(false);

    // Without a title bar most window managers draw no border, and the window would melt into ours.
    auto *frame = new QFrame;
    frame->setFrameShape(QFrame::Box);
    auto *outer = new QVBoxLayout(this);
    outer->setContentsMargins(0, 0, 0, 0);
    outer->addWidget(frame);

    auto *layout = new QVBoxLayout(frame);
    layout->addWidget(new QLabel(text.isEmpty() ? tr("Please wait...") : text));
    layout->addWidget(detailLabel);
    layout->addWidget(progressBar);
    layout->addWidget(cancelButton, 0, Qt::AlignRight);

    cancelButton->hide();
    cancelButton->setAutoDefault(false);
    connect(cancelButton, &QPushButton::clicked, this, &QDialog::rejected);
}

void MyProgressThreadDialog::onProgressChanged(int index, const QString &text)
{
    progressBar->setValue(index);
    detailLabel->setText(text);
}

void MyProgressThreadDialog::onProgressStarted(int maximum)
{
    progressBar->setRange(0, maximum);
}

void MyProgressThreadDialog::reject()
{
    if (!cancelButton->isHidden())
        emit rejected();
}

void MyProgressThreadDialog::closeEvent(QCloseEvent *event)
{
    event->ignore();
    reject();
}

// Workers share no base class, so they are joined by signature.
static void connectWhatExists(QThread *thread, MyProgressThreadDialog *dialog)
{
    const QMetaObject *worker = thread->metaObject();
    if (worker->indexOfSignal("progressStarted(int)") >= 0)
        QObject::connect(thread, SIGNAL(progressStarted(int)), dialog, SLOT(onProgressStarted(int)));
    if (worker->indexOfSignal("progressChanged(int)") >= 0)
        QObject::connect(thread, SIGNAL(progressChanged(int)), dialog->progressBar, SLOT(setValue(int)));
    if (worker->indexOfSignal("progressChanged(int,QString)") >= 0)
        QObject::connect(thread, SIGNAL(progressChanged(int, QString)), dialog, SLOT(onProgressChanged(int, QString)));
    if (worker->indexOfSlot("cancel()") >= 0)
        QObject::connect(dialog, SIGNAL(rejected()), thread, SLOT(cancel()));
}

static QList<QThread *> runningThreads;

enum ThreadKind { Changes, Loads, LoadsUntilCancelled };

static void showWhileRunning(QThread *thread, ThreadKind kind, bool showCancel, QWidget *parent, const QString &text)
{
    QPointer<MyProgressThreadDialog> dialog = new MyProgressThreadDialog(parent, text);
    dialog->cancelButton->setVisible(showCancel);
    connectWhatExists(thread, dialog);
    QObject::connect(thread, &QThread::finished, dialog, &QDialog::accept, Qt::QueuedConnection);
    if (kind == LoadsUntilCancelled)
        QObject::connect(dialog, &QDialog::rejected, dialog, &QDialog::accept);
    bool isUnsaved = kind == Changes;
    QObject::connect(dialog, &QDialog::rejected, dialog, [&] { isUnsaved = false; });
    const UnsavedWork unsavedWork([&] { return isUnsaved; }, UnsavedWork::Runs);

    runningThreads.append(thread);
    giveSettings(thread);
    thread->start(QThread::InheritPriority);
    QApplication::setOverrideCursor(Qt::WaitCursor);
    dialog->exec();
    if (kind != LoadsUntilCancelled)
        thread->wait();
    runningThreads.removeOne(thread);
    QApplication::restoreOverrideCursor();
    delete dialog;
}

void execProcessWithProgress(QThread *thread, bool showCancel, QWidget *parent, const QString &text)
{
    showWhileRunning(thread, Changes, showCancel, parent, text);
}

bool waitForEnd(QThread *thread)
{
    const auto ended = std::make_shared<QSemaphore>();
    QObject::connect(
        thread, &QThread::finished, thread, [ended] { ended->release(); }, Qt::DirectConnection);
    return (thread->isFinished() || waitForDisk([ended](LongWork &) { ended->acquire(); })) && thread->wait();
}

bool execReaderWithProgress(QThread *thread, QWidget *parent, const QString &text)
{
    showWhileRunning(thread, LoadsUntilCancelled, true, parent, text);
    return waitForEnd(thread);
}

void execThreadWithProgress(QThread *thread, QWidget *parent, const QString &text)
{
    execProcessWithProgress(thread, false, parent, text);
}

void execLoaderWithProgress(QThread *thread, QWidget *parent, const QString &text)
{
    showWhileRunning(thread, Loads, false, parent, text);
}

void finishThreadsWithProgress(int timeLimitMs)
{
    const QDeadlineTimer deadline(timeLimitMs);
    for (QThread *thread : qAsConst(runningThreads)) {
        if (thread->metaObject()->indexOfSlot("cancel()") >= 0)
            QMetaObject::invokeMethod(thread, "cancel", Qt::DirectConnection);
        thread->wait(deadline);
    }
}

#include "moc_threadprogress.cpp"
