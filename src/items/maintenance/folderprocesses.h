// The jobs of the Catalog page that put folders through a thumbnail loader. Each is run once, by startJob. All the work
// is done on the job's own thread, which may still hang on a disk after Abort: who makes one holds it by a CatalogJob.
#pragma once

#include "widgets/readerthread.h"

#include <QSize>
#include <QStringList>
#include <QThread>
#include <QVector>

#include <atomic>

class CDB;
class ItemData;
class QDialog;
class ThumbLoaderThread;

class CatalogFolderProcess : public QThread {
    Q_OBJECT

public:
    CatalogFolderProcess();

    QSize catalogSize{ 0, 0 }; // of the thumbnails to store; 0 x 0 makes none
    QSize thumbSize{ 0, 0 };   // the browser's

public slots:
    void stopIt();

signals:
    void fileDone(const QString &fileName);
    void stopped();

protected:
    // Runs the thread under the dialog, which it deletes.
    void runUnder(QDialog *dialog);
    // Takes the items, and returns when all are in the catalog or the job has been stopped.
    void loadItems(ThumbLoaderThread &loader, const QVector<ItemData *> &items);

    CDB *catalog;
    std::atomic<bool> stopRequested{ false };
    int excludedFiles = 0; // which the user wanted in, but his rules keep out

private:
    int notStored = 0; // files without a row, which the catalog should have taken
};

// Adds a folder with all below it, or a list of files.
class MyAddFolderProcess : public CatalogFolderProcess {
    Q_OBJECT

public:
    void startJob(QWidget *parent);

    QString folder;
    QStringList files; // taken in place of the folder when there are any

protected:
    void run() override;
};

// Makes the thumbnails of folders anew.
class MyAddFolderProcess2 : public CatalogFolderProcess {
    Q_OBJECT

public:
    void startJob(QWidget *parent);

    QStringList folders;

protected:
    void run() override;
};

// Drops the entries of files that have gone and adds the files that have come, in folders that the catalog knows. One
// that is missing or empty may be a share or an encrypted folder that isn't open just now: its entries stay.
class MyAddFolderProcess3 : public CatalogFolderProcess {
    Q_OBJECT

public:
    void startJob(QWidget *parent);

    QStringList folders;
    bool onlyUnclassified = true; // entries of lost files stay if the user has classified them

protected:
    void run() override;

private:
    QVector<ItemData *> synchronize(const QString &folder);
};

template <class Job>
using CatalogJob = std::unique_ptr<Job, LeaveThread>;
