/*
 * Keeps decoded images in a short list, oldest first, and reads one file ahead at a time. start()
 * makes a ReadAhead, whose read() waits for a SharedDecode away from the GUI thread; onRead() then
 * adds the image to the list. `current` tells which reading still counts: stopReading() clears it,
 * and an answer from any other reading is dropped. So nobody has to wait for a reading that was
 * given up.
 */
#include "image/viewcache.h"

#include "image/shareddecode.h"
#include "platform/trace.h"
#include "widgets/diskanswer.h"

static const size_t capacity = 2;

// Shared with the thread that reads.
struct ViewCache::ReadAhead {
    void read()
    {
        // Taken before decoding. If the file is written meanwhile, the version no longer matches
        // and indexOf() passes over the entry, instead of showing old pixels as new.
        entry.version = FileVersion(entry.filename);
        decode = SharedDecode::of(entry.filename);
        status = decode.wait(entry.bitmap, entry.info, &stopRequested);
        // Let go at once, so that the decode can be cancelled if nobody else shares it.
        if (stopRequested)
            decode = SharedDecode();
    }

    ViewCacheEntry entry;
    SharedDecode decode; // kept until the image is taken, so that a request can still join it
    int status = ZOV_OK;
    // Set on the GUI thread while the reading thread waits.
    std::atomic<bool> stopRequested{ false };
};

ViewCache::ViewCache(QObject *parent)
    : QObject(parent)
{
}

ViewCache::~ViewCache()
{
    stopReading();
}

int ViewCache::indexOf(const QString &filename) const
{
    for (size_t i = 0; i < entries.size(); ++i) {
        // The name is compared first, so the disk is asked only about an entry that could match.
        // An outdated entry stays in the list but is not found.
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

void ViewCache::add(const ViewCacheEntry &entry)
{
    traceEntries("A");
    // Before makeRoom(), so that an image replaces its own older entry and not its neighbour: with
    // A and B cached, adding B again keeps A.
    remove(entry.filename);
    makeRoom();
    entries.push_back(entry);
    platform::trace("##ADD to cache %d   %s\n", int(entries.size()), qUtf8Printable(entry.filename));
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

// Leaves `bitmap` and `info` untouched when the image isn't cached. Otherwise the entry is gone
// afterwards, and the caller has to add() it again to keep it.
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

void ViewCache::clear()
{
    stopReading();
    entries.clear();
}

void ViewCache::start(const QString &filename)
{
    if (filename.isEmpty())
        return;
    if (const int index = indexOf(filename); index >= 0) {
        // Moves the entry to the end, where it is pushed out last: A, B becomes B, A. A reading
        // under way is not stopped.
        std::rotate(entries.begin() + index, entries.begin() + index + 1, entries.end());
        return;
    }
    platform::trace("##START cache %d %s\n", int(entries.size()), qUtf8Printable(filename));
    traceEntries("");
    stopReading();
    current = std::make_shared<ReadAhead>();
    current->entry.filename = filename;
    // The lambda shares ownership, so the ReadAhead lives until its answer has come, even if
    // `current` or the whole cache is gone.
    const auto read = [reading = current] {
        reading->read();
        return reading;
    };
    askDiskAside(nullptr, this, 0, read, [this](const std::shared_ptr<ReadAhead> &reading, bool) { onRead(reading); });
}

void ViewCache::stopReading()
{
    if (const auto former = std::exchange(current, nullptr)) {
        // The flag must be set before the call, or the woken thread would find nothing changed and
        // go on waiting.
        former->stopRequested = true;
        SharedDecode::wakeWaiters();
    }
}

void ViewCache::onRead(const std::shared_ptr<ReadAhead> &reading)
{
    if (reading != current)
        return; // a newer start() has replaced the file
    current.reset();
    // The entry has the image now, so the decode need not be kept for others to join.
    reading->decode = SharedDecode();
    platform::trace(
        "## threadFinished to cache %d   %s\n", int(entries.size()), qUtf8Printable(reading->entry.filename));
    if (!reading->status && !reading->entry.bitmap.isNull())
        add(reading->entry);
}

#include "moc_viewcache.cpp"
