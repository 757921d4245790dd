// Carries out one batch run without any window: loads every input, applies the steps, names and
// saves the results, and tells of each file by signals. It lives on the thread that made it, which
// may stop it at any time; deleting it stops it and waits. Names and files don't depend on the
// number of cores: the thread itself gives the names in the order of the inputs, and hands the work
// to a pool when there are several cores.
#pragma once

#include "tools/convert/engine/convertitem.h"

#include <QElapsedTimer>
#include <QMutex>
#include <QThread>
#include <QWaitCondition>

class MemoryGate;
struct ConvertPage;

class ConvertThread : public QThread {
    Q_OBJECT

public:
    // What reports tell of a file: "page" (from 1; -1 when there is one only), "width", "height",
    // "bpp", and of a saved one "isize", "osize", "is_next_page" and "pictures" when it has one of several.
    using MapInfo = QMap<QByteArray, qint64>;

    struct Counts {
        int finishedInputs = 0; // fewer than there are after a stop
        int loadedCount = 0;    // pages
        int writtenCount = 0;
        int overwrittenCount = 0; // of the written files
        int skippedCount = 0;
        int stayedOriginals = 0; // that were to be deleted or replaced
    };

    struct ConvertedInput {
        QString path;
        QDateTime changed;  // before it was read
        QString lossText;   // what the user loses with it, for the log; empty: nothing
        QString whyItStays; // for the log; empty: it may be deleted
    };

    explicit ConvertThread(const ConvertSettings &settings, int cores = 1, QObject *parent = nullptr);
    ~ConvertThread() override;

    // One of OutputNaming::Answer, for the last overwriteQuestion().
    void setOverwriteAnswer(int answer);

    Counts counts() const;
    // Where the first result went, with the last "/"; empty when there is none.
    QString firstOutputFolder() const;
    // The inputs that have become results without a fault.
    QList<ConvertedInput> convertedInputs() const;
    // Stopped, and from now on it writes and deletes no photo. So nobody has to wait when it hangs on a disk.
    bool canBeLeft() const;

public slots:
    // Returns at once; finished() follows.
    void stop();

signals:
    // `index` is that of the input, or -1 when several are worked on at once.
    void load(int index, const QString &path);
    // `reason` is what the reader says of a failure; it may be empty.
    void loaded(int index, const QString &path, const ConvertThread::MapInfo &info, int status, const QString &reason);
    void saved(int index, const QString &path, const ConvertThread::MapInfo &info, const ConvertOutcome &outcome);
    void info(int index, const QString &path, const QString &text);
    // The file goes on without what the step would have done.
    void stepFailed(int index, const QString &path, const QString &step);
    void overwriteQuestion(const QString &path);
    void progress(int percent, int remaining, int milliseconds);

protected:
    void run() override;

private:
    int askAboutOverwriting(const QString &path);
    QList<ConvertItem> planInput(int index);
    void convertItem(const ConvertItem &item);
    bool beginWriting(ConvertItem &item);
    ConvertOutcome convertPage(ConvertItem &item);
    ConvertOutcome convertAllPages(ConvertItem &item);
    ConvertOutcome writeAllPages(ConvertItem &item, const QString &path, const platform::WriteAs &as);
    int loadPage(const ConvertItem &item, int page, ConvertPage *result);
    bool applySteps(const ConvertItem &item, ConvertPage &page);
    ZOV_SAVE_PARAMS saveParamsFor(const ConvertItem &item, const ConvertPage &page);
    ConvertOutcome followName(const OutputNaming::Name &name);
    ConvertOutcome writeUnderFreeName(ConvertItem &item, const WritePicture &write);
    ConvertOutcome saveResult(ConvertItem &item, const MapInfo &report, const WritePicture &write);
    QString withChosenCase(const ConvertItem &item) const;
    void reportSaved(const ConvertItem &item, const QString &path, MapInfo report, const ConvertOutcome &outcome);
    void noteLosses(const ConvertItem &item, const ConvertPage &page);
    static QString lossText(const ConvertItem &item);
    void reportLosses(const ConvertItem &item);
    void reportStay(const ConvertItem &item, const QString &reason);
    void finishInput(const ConvertItem &item);
    void reportProgress();
    int reportIndex(int input) const { return several ? -1 : input; }

    const ConvertSettings settings;
    const int cores;
    const bool several;
    std::unique_ptr<MemoryGate> memory;
    std::unique_ptr<OutputNaming> naming;
    std::atomic<bool> stopped = false;

    QMutex answerMutex;
    QWaitCondition answered;
    int overwriteAnswer = 0;
    bool answerPending = false;

    mutable QMutex stateMutex; // for all below
    Counts numbers;
    QString firstFolder;
    QList<ConvertedInput> wholeInputs;
    QMap<QString, QStringList> resultsOfDeleted; // by the original's path
    QStringList replacedInputs;
    int plannedItems = 0, finishedItems = 0, plannedInputs = 0;
    int writingItems = 0;
    QElapsedTimer clock;
};

Q_DECLARE_METATYPE(ConvertThread::MapInfo)

// Removes an original whose results are on the disk. It stays when it has more than these, when the trash refuses it,
// when it is write-protected and there is no trash to take it from again, and when somebody has changed it since it was
// read.
bool deleteOriginal(const ConvertThread::ConvertedInput &original, bool useRecycleBin);
