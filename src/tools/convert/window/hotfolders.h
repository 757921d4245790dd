// Watches the folders into which other programs drop pictures to be converted: the settings group
// "HotFolder". A new file is reported when its folder has come to rest and nobody writes the file any
// more. Owned by the batch window; GUI thread.
#pragma once

#include "platform/folderwatcher.h"

#include <QMap>
#include <QSet>
#include <QTimer>

class HotFolders : public QObject {
    Q_OBJECT

public:
    explicit HotFolders(QObject *parent = nullptr);

    // Hands them over: they aren't new any more.
    QStringList takeNewFiles();
    // Reports again what is still waiting, after some seconds.
    void remind();
    // The program wrote this file itself. It may lie in a watched folder, but is no new work.
    void noteResult(const QString &path);

public slots:
    // Reads the settings. The files that are there now aren't new.
    void start();

signals:
    void processNeeded();

private:
    struct Folder {
        QSet<QString> knownFiles;
        bool withSubfolders = false; // the direct ones
    };

    void onDirectoryChanged(const QString &path);
    void onDirectoryTimer();
    void onProcessTimer();
    void watch(const QString &folder, const QSet<QString> &knownFiles, bool withSubfolders);
    void findNewFiles(const QString &folder);

    platform::FolderWatcher watcher;
    QMap<QString, Folder> folders; // by path, without the last "/"
    QStringList extensions;
    QStringList newFiles;
    QSet<QString> resultsElsewhere; // in folders that aren't watched, or not yet
    QStringList changedFolders;
    QTimer directoryTimer;
    QTimer processTimer;
};
