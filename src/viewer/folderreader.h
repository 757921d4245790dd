// Lists a folder on a thread of its own, so that the viewer answers meanwhile. Started by its
// constructor; deleting it cancels the listing.
#pragma once

#include <QDateTime>
#include <QThread>
#include <QVector>

class ItemData;
struct FileViewSettings;

class FolderReader : public QThread {
public:
    FolderReader(const QString &folder, const FileViewSettings &settings);
    ~FolderReader() override;

    // Waits for the end; the caller owns the records. None when the folder has changed meanwhile,
    // which no watcher has seen.
    QVector<ItemData *> takeItems();

private:
    void run() override;

    const QString folder;
    const QDateTime changed;
    const bool showHidden;
    const bool showCompanions;
    QVector<ItemData *> items;
};
