// Runs a worker thread under a modal "please wait" window. GUI thread.
//
// The worker may be any QThread. Of the signals progressStarted(int), progressChanged(int) and
// progressChanged(int, QString) and the slot cancel(), those that it has are used.
#pragma once

#include <QDialog>
#include <QThread>

#include <atomic>

class QLabel;
class QProgressBar;
class QPushButton;

// Returns when the thread has ended. The caller keeps the thread. Until the user cancels it, a logout is refused.
void execProcessWithProgress(QThread *thread, bool showCancel, QWidget *parent, const QString &text = {});

// The same without a Cancel button.
void execThreadWithProgress(QThread *thread, QWidget *parent, const QString &text = {});

// For a program that has lost its display: what can be stopped stops, and a save runs to its end.
void finishThreadsWithProgress(int timeLimitMs);

// The user cannot close it. Cancel, Escape and a close request emit rejected() while the button is shown,
// and do nothing while it is hidden; done() closes it.
class MyProgressThreadDialog : public QDialog {
    Q_OBJECT

public:
    MyProgressThreadDialog(QWidget *parent, const QString &text);

    QLabel *detailLabel;
    QProgressBar *progressBar;
    QPushButton *cancelButton;

public slots:
    void onProgressChanged(int index, const QString &text);
    void onProgressStarted(int maximum);
    void reject() override;

protected:
    void closeEvent(QCloseEvent *event) override;
};

class MyProgressThreadBase : public QThread {
    Q_OBJECT

public:
    using QThread::QThread;

signals:
    void progressStarted(int count);
    void progressChanged(int index);

public slots:
    void cancel() { cancelled = true; }

protected:
    std::atomic<bool> cancelled{ false };
};
