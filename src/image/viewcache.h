// Keeps the neighbours of the shown image decoded, so that paging to them is instant: at most two
// images, the most recently used last. Lives on the GUI thread and belongs to a viewer window.
#pragma once

#include "image/fileversion.h"
#include "image/shareddecode.h"
#include "image/zovfileinfo.h"

#include <QMutex>
#include <QThread>
#include <QWaitCondition>

struct ViewCacheEntry {
    QString filename;
    Bitmap bitmap;
    ZovFileInfo info;
};

// Waits for the file that the cache reads ahead.
class MyPreviewThread : public QThread {
    Q_OBJECT

public:
    explicit MyPreviewThread(QObject *parent = nullptr);
    ~MyPreviewThread() override;

    void set(const QString &filename, const SharedDecode &decode);
    void stop();
    // Empty unless this file was the last one asked for and has been read.
    ViewCacheEntry takeResult(const QString &filename);

signals:
    void loaded(const QString &filename, bool ok);

protected:
    void run() override;

private:
    QMutex m_mutex;
    QWaitCondition m_loadCondition;
    QWaitCondition m_stopCondition;
    ViewCacheEntry entry;
    SharedDecode current; // kept until the result is taken, so that a request can still join it
    bool workPending = false;
    bool busy = false;
    bool quitRequested = false;
    std::atomic<bool> stopRequested{ false };
};

class ViewCache : public QObject {
    Q_OBJECT

public:
    explicit ViewCache(QObject *parent = nullptr);
    ~ViewCache() override;

    // A read-ahead goes on meanwhile: the request that usually follows joins it.
    void add(const QString &filename, const Bitmap &bitmap, const ZovFileInfo &info);
    // An image whose file has been written since is as good as gone.
    bool contains(const QString &filename) const;
    bool take(const QString &filename, Bitmap &bitmap, ZovFileInfo &info);
    void remove(const QString &filename);
    // Lets go now of the image that the next add() would push out.
    void makeRoom();
    // Reads the file ahead, unless it is cached.
    void start(const QString &filename);

private slots:
    void threadFinished(const QString &filename, bool ok);

private:
    struct StampedEntry : ViewCacheEntry {
        FileVersion version;
    };

    int indexOf(const QString &filename) const;
    void traceEntries(const char *prefix) const;

    MyPreviewThread *previewThread = nullptr;
    std::vector<StampedEntry> entries;
};
