// Notices changes in folders, and also when a program has finished writing a file there. On a server, where others work
// too, it takes some seconds.
// Lives on the thread that made it, which a dead server can't hold up.
#pragma once

#include "platform/folderlook.h"

#include <QHash>
#include <QObject>
#include <QSet>
#include <QStringList>
#include <QTimer>

#include <memory>

namespace platform {

// Another program has the file open for writing; false when that cannot be told.
bool isBeingWritten(const QString &file);

class FolderWatcher : public QObject {
    Q_OBJECT

public:
    explicit FolderWatcher(QObject *parent = nullptr);
    ~FolderWatcher() override;

    // A folder on a slow disk is watched as soon as that answers. It is reported at once if it isn't any more of the
    // date that the caller knows.
    void addPath(const QString &path, qint64 knownDate = -1);
    void addPaths(const QStringList &paths, qint64 knownDate = -1, bool wait = true);
    void removePaths(const QStringList &paths);
    QStringList directories() const; // also those that are still waited for

signals:
    void directoryChanged(const QString &path);

private:
    struct Queue;
    struct Watch {
        QString path;
        int number;
        bool changed;
        bool onServer;
        qint64 date;
    };

    bool startWatching();
    void takeWatches(const QVector<Watch> &watches);
    void release(int watch, const QString &path);
    void onEvents();
    void report(const QSet<QString> &changed);
    void lookAtServers();

    std::shared_ptr<Queue> queue;
    QHash<QString, int> watchesByFolder;
    QMultiHash<int, QString> foldersByWatch;
    QSet<QString> awaited; // a thread is at it
    QSet<int> earlyEvents; // of watches whose folder is not known yet
    QHash<QString, FolderLook> foldersOnServers;
    QTimer serverTimer;
    bool looking = false; // at them
};

} // namespace platform
