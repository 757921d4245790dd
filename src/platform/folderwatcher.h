// Notices changes in folders, and also when a program has finished writing a file there.
// Lives on the thread that made it.
#pragma once

#include <QHash>
#include <QObject>
#include <QStringList>

class QFileSystemWatcher;

namespace platform {

// Another program has the file open for writing; false when that cannot be told.
bool isBeingWritten(const QString &file);

class FolderWatcher : public QObject {
    Q_OBJECT

public:
    explicit FolderWatcher(QObject *parent = nullptr);
    ~FolderWatcher() override;

    bool addPath(const QString &path);
    // These two answer the paths that they failed on.
    QStringList addPaths(const QStringList &paths);
    QStringList removePaths(const QStringList &paths);
    QStringList directories() const;
    QStringList files() const;

signals:
    void directoryChanged(const QString &path);
    void fileChanged(const QString &path);

private:
    void startWatching();
    void onWritesEnded();

    QFileSystemWatcher *names = nullptr;
    int writes = -1;
    QMultiHash<int, QString> foldersByWatch;
};

} // namespace platform
