// The two commands that bring the catalog and the files' own metadata into step. Each is a local object of
// its command and is run once with execProcessWithProgress. Folders among the paths are walked to the bottom.
#pragma once

#include "catalog/catalogrows.h"
#include "core/catalogsettings.h"
#include "core/metadataupdateoptions.h"
#include "items/thumbnails/thumbloader.h"
#include "widgets/threadprogress.h"

class CatalogTransaction;

// "Update catalog from files". Ratings and labels that the user has set in the catalog alone stay at first; a second run
// on those files replaces them when he agrees.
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

// "Update files from catalog"
class MyUpdateFilesProcess : public MyProgressThreadBase {
    Q_OBJECT

public:
    explicit MyUpdateFilesProcess(const QStringList &files);

    QStringList failedFiles; // to be read, and shown, after the run

protected:
    void run() override;

private:
    void writeFolder(const QFileInfo &folder);
    void writeFile(const QFileInfo &file);

    const QStringList files;
    const MetadataUpdateOptions options;
    const bool keepFileDates;
    const bool localizedSort;
    const int otherRootId;
    QHash<int, TagRow> tags;
};
