// Watches the folders into which other programs drop pictures to be converted: the settings group
// "HotFolder". A new file is reported when its folder has come to rest and nobody writes the file any
// more. All batch windows share one object, or they would convert each other's results; GUI thread. A folder whose
// disk doesn't answer holds up nobody.
#pragma once

#include "image/fileversion.h"
#include "platform/folderwatcher.h"

#include <QMap>
#include <QSet>
#include <QTimer>

#include <map>
#include <memory>

class HotFolders : public QObject {
    Q_OBJECT

public:
    HotFolders();
    // Lives as long as a window has it.
    static std::shared_ptr<HotFolders> shared();

    // Hands over those that were reported last: they aren't new any more.
    QStringList takeNewFiles();
    // Reports again what is still waiting, after some seconds.
    void remind();
    // The program wrote this file itself. It may lie in a watched folder, but is no new work until others write it.
    void noteResult(const QString &path);

public slots:
    // Reads the settings. The files that are there now aren't new.
    void start();

signals:
    void processNeeded();

private:
    using Version = QPair<qint64, qint64>; // size and date: some scanner programs write "scan.jpg" again and again
    using Files = QMap<QString, Version>;  // by path

    struct Folder {
        Files knownFiles;
        bool withSubfolders = false; // the direct ones
    };

    struct Content {
        QString folder;
        Files files;                // of the wanted kinds
        QSet<QString> beingWritten; // only new ones are asked
        QStringList subfolders;
    };

    static Content read(const QString &folder, const QStringList &extensions, bool withSubfolders, const Files *known);

    void onDirectoryChanged(const QString &path);
    void onDirectoryTimer();
    void onProcessTimer();
    void watch(const QString &folder, const Files &knownFiles, bool withSubfolders);
    void findNewFiles(const QString &folder);
    void takeContent(const Content &content);
    void checkNewFiles(const Files &versions);

    platform::FolderWatcher watcher;
    QMap<QString, Folder> folders; // by path, without the last "/"
    QStringList extensions;
    Files newFiles;
    QStringList wholeFiles; // those of newFiles that have stopped growing
    // By folder, which may not be watched yet, and path
    std::map<QString, std::map<QString, ShownVersion>> results;
    QStringList changedFolders;
    std::unique_ptr<QObject> reading; // waits for the answers of the disks
    QTimer directoryTimer;
    QTimer processTimer;
};
