// The page of the batch window on which a run is started, watched and brought to its end: the log, the
// progress, the questions, and what happens to the results. It knows nothing of the other pages. GUI thread.
#pragma once

#include "core/unsavedwork.h"
#include "tools/convert/window/convertdelivery.h"
#include "tools/convert/window/convertlog.h"

#include <QTimer>
#include <QWidget>

#include <optional>

namespace Ui {
class ConvertStatus;
}

// What a run is to do beside converting.
struct ConvertRunOptions {
    int cores = 1;
    ConvertDelivery::Kind output = ConvertDelivery::Folder;
    QString target; // of the other kinds, see ConvertDelivery
    bool openExplorer = false;
    bool openBrowser = false;
    bool beep = false;
    bool keepLog = false; // of the runs before
};

class ConvertStatus : public QWidget {
    Q_OBJECT

public:
    explicit ConvertStatus(QWidget *parent = nullptr);
    // Stops a run, and waits for what it writes.
    ~ConvertStatus() override;

    // False when there is no place for the results. One run at a time.
    bool start(ConvertSettings settings, const ConvertRunOptions &options);
    // Until all has been handed over, and the user has closed the last question.
    bool isRunning() const { return running; }
    // The last run ended before it had come to all files.
    bool wasStopped() const { return stoppedEarly; }
    // False when nothing runs; else asks, and stops the run on a yes. A logout doesn't wait for the end of that run.
    bool askCancelRun();

    // For "Save log as...": the steps to list behind the log, and the folder to begin with.
    std::function<QList<ScriptEntry>()> listActions;
    QString logFolder;

public slots:
    void stop();

signals:
    void started();
    void finished();
    void titleChangeRequest(const QString &title);
    void browseRequested(const QString &folder);
    void resultSaved(const QString &path);

private:
    struct RunEnd {
        void operator()(ConvertThread *run) const;
    };
    void watch();
    struct Progress {
        int percent, remaining, milliseconds;
    };

    void write(const QString &text);
    void showReports();
    void showProgress(const Progress &now);
    void onLoaded(
        int index, const QString &path, const ConvertThread::MapInfo &info, int status, const QString &reason);
    void onSaved(int index, const QString &path, const ConvertThread::MapInfo &info, const ConvertOutcome &outcome);
    void onProgress(int percent, int remaining, int milliseconds);
    void onOverwriteQuestion(const QString &path);
    void endRun();
    void openResults(const QString &folder);
    void deleteDelivered();
    void appendToLogFile();
    void onLogContextMenu(const QPoint &position);
    void saveLog();

    std::unique_ptr<Ui::ConvertStatus> ui;
    std::unique_ptr<ConvertThread, RunEnd> thread;
    std::unique_ptr<ConvertDelivery> delivery;
    std::optional<ConvertLog> log;
    // Reports that wait to be shown.
    QStringList newLines;
    std::optional<Progress> progress;
    QTimer showingTimer, stopTimer;
    ConvertRunOptions options;
    QSet<QString> inputs;
    QString changes; // that the results bring their originals
    int inputFiles = 0;
    bool converting = false; // then come the results
    bool running = false, stoppedEarly = false;
    const UnsavedWork unsavedWork{ [this] { return running; } };
    bool deletesAfterDelivery = false, useRecycleBin = true;
    quint32 awakeBefore = 0;
    int storedLength = 0; // of the log, in its file
};
