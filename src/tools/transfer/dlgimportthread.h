// Plans an import: walks the source folder, keeps the files of each shot together, and gives each shot a folder and a
// name after its date. A name that another photo of the library has is left to it. Writes nothing. Serves one run; read
// the results when startJob() has returned and it wasn't stopped. On the GUI thread it is left behind.
#pragma once

#include "disk/folderwalk.h"
#include "disk/sidefiles/companionfiles.h"
#include "disk/sidefiles/shots.h"

#include <QDate>
#include <QElapsedTimer>
#include <QHash>
#include <QThread>

#include <atomic>

struct ImportRules {
    enum Sort { Unsorted = 0, ByName = 1, ByDate = 3 };
    enum Counter { PerRun, PerInputFolder, PerOutputFolder };

    QString sourceFolder, destinationFolder;
    int sort = Unsorted;
    bool recursive = false;
    bool copyOther = false;           // what has no date goes to "Other Files"
    QString photoFolder, videoFolder; // below the destination, with a date pattern
    QString nameTemplate;
    bool renameMedia = false; // videos and sounds, too
    int counter = PerRun;
    QDate from, to; // invalid: any date
    QString extensions;
};

struct ImportedFile {
    QString source, target;
    int shot;
};

class DlgImportThread : public QThread {
    Q_OBJECT

public:
    explicit DlgImportThread(const ImportRules &rules);
    ~DlgImportThread() override;

    bool wasStopped() const { return stopped || isRunning(); }

    QVector<ImportedFile> transferList;
    QStringList undated; // left out, since nothing tells where they belong
    bool hasSubfolders = false;

public slots:
    void startJob(QWidget *p);
    void stopIt();

signals:
    void labelChanged(const QString &text);
    void rangeChanged(int minimum, int maximum);
    void valueChanged(int value);

protected:
    void run() override;

private:
    struct ImportFolder {
        QString path; // ends with "/"
        QStringList files;
    };

    struct Place {
        QString folder, baseName; // no folder: the shot stays where it is
    };

    // The base name that a shot gets with this number, from 0 on.
    using Names = std::function<QString(int number)>;

    QVector<ImportFolder> collectFiles(const QString &folder, bool recursive);
    bool isWanted(const QString &name) const;
    void planFolder(const ImportFolder &folder);
    Shot wantedPartOf(const Shot &shot, const QString &folder, CompanionFinder &finder) const;
    // The counter is that of its first file.
    void planShot(const Shot &shot, const QString &folder, int counter);
    Place placeOf(const Shot &shot, const QString &folder, int counter);
    QString freeName(const Shot &shot, const QString &folder, const QString &targetFolder, const Names &names);
    bool mayTake(const Shot &shot, const QString &folder, const Place &place);
    void showProgress(const QString &text);

    const ImportRules rules;
    const QStringList extensionFilter;
    std::atomic<bool> stopped{ false };
    int fileCount = 0, shotCount = 0;
    QHash<QString, int> counters;
    QHash<QString, QSet<QString>> takenNames; // by target folder, as they were before the import
    QHash<QString, QString> plannedNames;     // the shot that gets one, both without endings and in lower case
    QHash<QString, int> takenNumbers;         // by the name that all the photos would have without one
    QSet<QString> targets;
    QElapsedTimer lastProgress;
};

// Fills the first pattern in brackets: "[Y]/[m]" gives "2024/[m]". Its letters are Y, y, B, m and d.
QString expandDatePattern(const QString &text, const QDateTime &date);
