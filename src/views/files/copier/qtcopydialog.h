// Shows the progress of a QtFileCopier and answers its errors by asking the user.
#pragma once

#include "core/unsavedwork.h"
#include "views/files/copier/qtfilecopier.h"

#include <QDialog>
#include <QElapsedTimer>
#include <QHash>
#include <QPointer>

#include <memory>

namespace Ui {
class QtCopyDialog;
}

class QtCopyDialog : public QDialog {
    Q_OBJECT
    Q_PROPERTY(int minimumDuration READ minimumDuration WRITE setMinimumDuration)
    Q_PROPERTY(bool autoClose READ autoClose WRITE setAutoClose)

public:
    explicit QtCopyDialog(QtFileCopier *copier, QWidget *parent = nullptr, Qt::WindowFlags flags = {});
    ~QtCopyDialog() override;

    // Refuses a copier that is at work.
    void setFileCopier(QtFileCopier *copier);
    // How long a batch runs before the dialog shows itself.
    int minimumDuration() const { return showTimer.interval(); }
    void setMinimumDuration(int ms) { showTimer.setInterval(ms); }
    bool autoClose() const { return closesItself; }
    void setAutoClose(bool on) { closesItself = on; }
    void setCopying(bool on) { copying = on; }

    static QString formatSize(qint64 bytes);

public slots:
    // Cancels the batch. The dialog stays until the copier is done, so that its owner still hears
    // of every file that has been moved.
    void reject() override;

private:
    struct CopyEntry {
        QString source;
        QString destination;
        qint64 size = 0;
        bool isFolder = false;
        bool counted = false;
    };

    struct Totals {
        int finishedCount = 0, dirCount = 0, dirsDone = 0;
        qint64 totalBytes = 0, currentBytes = 0, completedBytes = 0;
        qint64 waitedForUser = 0; // milliseconds
        int currentId = -1;
    };

    void onStateChanged(QtFileCopier::State state);
    void onStarted(int id);
    void onProgress(int id, qint64 bytes);
    void onFinished(int id, bool failed);
    void onCanceled();
    void onDone();
    void onError(int id, QtFileCopier::Error error, bool stopped);
    void askToReplace(int id);
    void askAfterFailure(int id, QtFileCopier::Error error);
    void cancelWaitingBatch();
    static QString errorText(QtFileCopier::Error error);

    void rebuildEntries();
    void countAsFinished(int id);
    void refreshSoon();
    void showProgress();
    void showTotals();
    void showDialog();

    std::unique_ptr<Ui::QtCopyDialog> ui;
    QPointer<QtFileCopier> copier;
    bool closesItself = false;
    bool copying = true;
    bool running = false;
    bool canceling = false;
    const UnsavedWork unsavedWork{ [this] { return running && !canceling; }, UnsavedWork::Runs };
    QTimer showTimer;
    QTimer refreshTimer;
    QElapsedTimer batchTimer;
    QHash<int, CopyEntry> entries;
    Totals totals;
};
