#include "image/viewcache.h"

#include "platform/trace.h"

static const size_t capacity = 2;

MyPreviewThread::MyPreviewThread(QObject *parent)
    : QThread(parent)
{
    platform::trace("## MyPreviewThread :: MyPreviewThread (%p)\n", static_cast<void *>(this));
}

MyPreviewThread::~MyPreviewThread()
{
    platform::trace("## ~MyPreviewThread (%p)\n", static_cast<void *>(this));
    stop();
    QMutexLocker lock(&m_mutex);
    quitRequested = true;
    m_loadCondition.wakeOne();
    lock.unlock();
    wait();
    SharedDecode::waitForCancelled();
    platform::trace("## ~MyPreviewThread ok\n");
}

void MyPreviewThread::set(const QString &filename, const SharedDecode &decode)
{
    stop();
    platform::trace("MyPreviewThread :: set \n");
    QMutexLocker lock(&m_mutex);
    entry = { filename, Bitmap(), ZovFileInfo() };
    current = decode;
    workPending = true;
    stopRequested = false;
    m_loadCondition.wakeOne();
    if (!isRunning())
        start(LowPriority);
}

void MyPreviewThread::stop()
{
    platform::trace("MyPreviewThread :: stop()\n");
    QMutexLocker lock(&m_mutex);
    stopRequested = true;
    workPending = false;
    SharedDecode::wakeWaiters();
    while (busy)
        m_stopCondition.wait(&m_mutex);
    current = SharedDecode();
}

ViewCacheEntry MyPreviewThread::takeResult(const QString &filename)
{
    QMutexLocker lock(&m_mutex);
    if (filename != entry.filename || busy || workPending)
        return ViewCacheEntry();
    current = SharedDecode();
    return std::exchange(entry, ViewCacheEntry());
}

void MyPreviewThread::run()
{
    platform::trace("## MyPreviewThread :: run\n");
    QMutexLocker lock(&m_mutex);
    while (!quitRequested) {
        if (!workPending) {
            m_loadCondition.wait(&m_mutex);
            continue;
        }
        workPending = false;
        busy = true;
        // Nobody touches the decode or the entry while the thread is busy.
        lock.unlock();
        const int status = current.wait(entry.bitmap, entry.info, &stopRequested);
        lock.relock();
        platform::trace("## MyPreviewThread :: ERROR : %d (%p)\n", status, static_cast<void *>(this));
        if (status != ZOV_ABORTED && !stopRequested)
            emit loaded(entry.filename, status == ZOV_OK);
        busy = false;
        m_stopCondition.wakeAll();
    }
    platform::trace("## MyPreviewThread :: run finish\n");
}

ViewCache::ViewCache(QObject *parent)
    : QObject(parent)
{
}

ViewCache::~ViewCache()
{
    delete previewThread;
}

int ViewCache::indexOf(const QString &filename) const
{
    for (size_t i = 0; i < entries.size(); ++i) {
        if (entries[i].filename == filename && entries[i].version == FileVersion(filename))
            return int(i);
    }
    return -1;
}

void ViewCache::traceEntries(const char *prefix) const
{
    for (const ViewCacheEntry &entry : entries) {
        platform::trace(
            "%s   %s (%d %d)\n", prefix, qUtf8Printable(entry.filename), entry.bitmap.width(), entry.bitmap.height());
    }
}

void ViewCache::add(const QString &filename, const Bitmap &bitmap, const ZovFileInfo &info)
{
    traceEntries("A");
    remove(filename);
    makeRoom();
    entries.push_back({ { filename, bitmap, info }, FileVersion(filename) });
    platform::trace("##ADD to cache %d   %s\n", int(entries.size()), qUtf8Printable(filename));
    traceEntries("P");
}

void ViewCache::makeRoom()
{
    if (entries.size() >= capacity)
        entries.erase(entries.begin());
}

bool ViewCache::contains(const QString &filename) const
{
    return indexOf(filename) >= 0;
}

bool ViewCache::take(const QString &filename, Bitmap &bitmap, ZovFileInfo &info)
{
    const int index = indexOf(filename);
    if (index < 0)
        return false;
    bitmap = entries[index].bitmap;
    info = std::move(entries[index].info);
    entries.erase(entries.begin() + index);
    platform::trace("##REMOVE from cache %d %s  (%d %d)\n", int(entries.size()), qUtf8Printable(filename),
        bitmap.width(), bitmap.height());
    traceEntries("");
    return true;
}

void ViewCache::remove(const QString &filename)
{
    const auto isNamed = [&](const ViewCacheEntry &entry) { return entry.filename == filename; };
    entries.erase(std::remove_if(entries.begin(), entries.end(), isNamed), entries.end());
}

void ViewCache::start(const QString &filename)
{
    if (filename.isEmpty())
        return;
    if (const int index = indexOf(filename); index >= 0) {
        std::rotate(entries.begin() + index, entries.begin() + index + 1, entries.end());
        return;
    }
    platform::trace("##START cache %d %s\n", int(entries.size()), qUtf8Printable(filename));
    traceEntries("");
    if (!previewThread) {
        previewThread = new MyPreviewThread(this);
        connect(previewThread, &MyPreviewThread::loaded, this, &ViewCache::threadFinished);
    }
    previewThread->set(filename, SharedDecode::of(filename));
}

void ViewCache::threadFinished(const QString &filename, bool ok)
{
    const ViewCacheEntry entry = previewThread->takeResult(filename);
    if (entry.filename.isEmpty())
        return; // a newer start() has replaced the file
    platform::trace("## threadFinished to cache %d   %s (%s) (%p)\n", int(entries.size()),
        qUtf8Printable(entry.filename), qUtf8Printable(filename), static_cast<void *>(previewThread));
    if (ok && !entry.bitmap.isNull())
        add(entry.filename, entry.bitmap, entry.info);
}

#include "moc_viewcache.cpp"
