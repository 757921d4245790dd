// The threads of the Catalog page that work on the catalog alone.
#pragma once

#include "catalog/catalogrows.h"
#include "items/maintenance/dlgdbclean.h"

#include <QThread>
#include <QVector>

#include <atomic>

struct LongWork;

// The entries of a folder whose files have gone. They are deleted on the word of this, so in doubt a file is there.
// Reads the disk.
QVector<int> goneFiles(const QString &folder, const QList<TextNumber> &entries);

struct CatalogOrphans {
    QVector<int> folders, files;
};

// For askDiskForMany(): what "Optimize" is to remove.
CatalogOrphans findCatalogOrphans(const DBCleanOptions &options, LongWork &work);

// For folders, given as the catalog stores them, that have got another path. Files that are still in their old place
// keep their rows, and what is also in the new place gets the marks that it lacks. Reads the disk.
void relocateCatalogFolders(const QString &oldPrefix, const QString &newPrefix, LongWork &progress);

// Counts the files and thumbnail bytes of folders in the background. The page owns it.
class MyCacheThread : public QThread {
    Q_OBJECT

public:
    using QThread::QThread;
    ~MyCacheThread() override;

    void count(const QStringList &storedFolders); // in place of the folders before
    void stop();                                  // and waits

signals:
    void updatedCacheInfo(int index, int count, quint64 bytes);

protected:
    void run() override;

private:
    QStringList paths;
    std::atomic<bool> stopRequested{ false };
};

// Cleans or empties the catalog. A local object, run once with execThreadWithProgress.
class MyProcess : public QThread {
public:
    DBCleanOptions options;
    CatalogOrphans orphans;
    bool onlyUnclassified = false; // orphans that the user has classified stay
    bool emptyCatalog = false;     // in place of the options
    bool emptyAll = false;         // also the entries that have a category

protected:
    void run() override;
};
