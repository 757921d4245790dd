// The two commands that bring the catalog and the files' own metadata into step. Folders are walked to the bottom.
#pragma once

#include "core/catalogsettings.h"
#include "items/thumbnails/thumbloader.h"

class CatalogTransaction;
class SelectionSource;

// "Update catalog from files": a local object that is run once with execProcessWithProgress. Ratings and labels that
// the user has set in the catalog alone stay at first; a second run on those files replaces them when he agrees.
class MyUpdateDatabaseProcess : public ThumbLoaderThread {
    Q_OBJECT

public:
    explicit MyUpdateDatabaseProcess(const QStringList &files, bool ownMarksMayGo = false);

    QStringList filesWithOtherMarks; // to be read after the run

signals:
    void progressStarted(int count);
    void progressChanged(int index);

public slots:
    void cancel() { cancelled = true; }

protected:
    void run() override;

private:
    void updateFile(const QFileInfo &file);
    void updateFolder(const QFileInfo &folder, CatalogTransaction &transaction);
    void updateSelectedFile(const QFileInfo &file);

    const QStringList files;
    const bool ownMarksMayGo;
    const bool importKeywords;
    const bool importFaces;
    CatalogPathFilter allowedFolders;
    std::atomic<bool> cancelled{ false };
};

// "Update files from catalog". The list names the files that fail (writeFailed).
void updateFilesFromCatalog(const SelectionSource &source);
