// Plans an import: walks the source folder, keeps each photo together with its companions, and gives each group a
// folder and a name after its date. Copies nothing. Serves one run; read the results when startJob() has returned.
#pragma once

#include "disk/folderwalk.h"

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
    int group; // a photo and its companions
};

class DlgImportThread : public QThread {
    Q_OBJECT

public:
    explicit DlgImportThread(const ImportRules &rules);
    ~DlgImportThread() override;

    bool wasStopped() const { return stopped; }

    QVector<ImportedFile> transferList;
    QStringList undated; // left out, since nothing tells where they belong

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

    struct ImportEntry {
        enum Role { Undecided = -1, Main = 0, Companion = 1 };

        // "IMG_1.jpg.xmp" belongs to "IMG_1".
        QString baseName() const { return name.section('.', 0, 0); }
        QString ending() const { return name.mid(baseName().size()); }

        QString name;
        int counter;
        int role = Undecided;
    };
    using ImportGroup = QVector<ImportEntry>;

    struct Place {
        QString folder, baseName; // no folder: the group stays where it is
    };

    QVector<ImportFolder> collectFiles(const QString &folder, bool recursive);
    QVector<ImportGroup> groupFiles(const ImportFolder &folder);
    static void findCompanions(ImportGroup &group);
    static int mainEntryOf(const ImportGroup &group);
    void planGroup(const QString &folder, ImportGroup &group);
    // The main file is the first of the group.
    Place targetPath(const QString &folder, const ImportGroup &group);
    void avoidOtherTargets(Place &place);
    void showProgress(const QString &text);

    const ImportRules rules;
    QStringList extensionFilter;
    std::atomic<bool> stopped{ false };
    int fileCount = 0, groupCount = 0;
    QHash<QString, int> counters;
    QSet<QString> targetBases;
    QElapsedTimer lastProgress;
};

// Fills the first pattern in brackets: "[Y]/[m]" gives "2024/[m]". Its letters are Y, y, B, m and d.
QString expandDatePattern(const QString &text, const QDateTime &date);
