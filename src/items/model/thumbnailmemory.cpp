/*
 * Shares thumbnails through Picture objects, and frees their pixels, not the objects, when they
 * exceed the budget. put() counts the bytes and calls trim(), which marks what it empties as
 * released. When a view paints such a picture, use() starts fetch(), which queues work for the
 * readers. The result returns to the GUI thread as a queued call, is put back, and restored()
 * makes the views paint again. The lists and counters have no lock and belong to the GUI thread.
 */
#include "items/model/thumbnailmemory.h"

#include "catalog/cdb.h"
#include "disk/archive/archivefeed.h"
#include "items/model/itemdata.h"
#include "items/thumbnails/thumbjob.h"
#include "items/thumbnails/thumbloader.h"
#include "widgets/diskanswer.h"

#include <QDeadlineTimer>
#include <QTimer>

// What was painted this recently may still be on the screen.
static const qint64 recentMs = 2000;
// After this many milliseconds a reader no longer counts against the limit in startReaders().
static const int patienceMs = 1000;

struct ThumbnailMemory::Picture {
    QImage image;
    bool released = false;            // or of another size, and not being fetched
    // Atomic, because the work of fetch() reads it on another thread while use() may write it.
    std::atomic<qint64> usedAt{ -1 }; // never
};

// Milliseconds of a steady clock, which a change of the system time doesn't move.
static qint64 now()
{
    return QDeadlineTimer::current().deadline();
}

static bool isRecent(const ThumbnailMemory::Picture &picture)
{
    return picture.usedAt >= 0 && now() - picture.usedAt < recentMs;
}

ThumbnailMemory *ThumbnailMemory::instance()
{
    static ThumbnailMemory memory;
    return &memory;
}

std::shared_ptr<ThumbnailMemory::Picture> ThumbnailMemory::keep(const QImage &image)
{
    if (image.isNull())
        return nullptr;
    const auto picture = std::make_shared<Picture>();
    // Other threads must not touch `held` and `bytes`. Their pictures stay out of both, so neither
    // trim() nor outdate() reaches them.
    if (QThread::currentThread() == qApp->thread())
        instance()->put(picture, image);
    else
        picture->image = image;
    return picture;
}

const QImage *ThumbnailMemory::use(const std::shared_ptr<Picture> &picture, const ItemData &item)
{
    if (!picture)
        return nullptr;
    // This has to come before fetch(), whose work skips a picture that wasn't painted recently.
    picture->usedAt = now();
    // Clearing the flag at once keeps the next paint from starting a second fetch. After outdate()
    // the old image is still there and is returned meanwhile.
    if (std::exchange(picture->released, false))
        instance()->fetch(picture, item);
    return picture->image.isNull() ? nullptr : &picture->image;
}

void ThumbnailMemory::outdate()
{
    // A fetch under way carries the old number, by which its delivery sees that it comes in the
    // wrong size.
    ++sizes;
    for (const std::weak_ptr<Picture> &entry : held) {
        if (const auto picture = entry.lock())
            picture->released = true;
    }
    emit restored();
}

void ThumbnailMemory::put(const std::shared_ptr<Picture> &picture, const QImage &image)
{
    // A picture is in `held` just while it has an image, so one that is replaced must not be added
    // again.
    if (picture->image.isNull())
        held.push_back(picture);
    bytes += image.sizeInBytes() - picture->image.sizeInBytes();
    picture->image = image;
    // In steps, since a trim sorts them all.
    if (bytes > qMax(budget, bytesAfterTrim + budget / 8))
        trim();
}

// Among pictures that were never painted, the oldest stay: a pass begins at the visible rows.
void ThumbnailMemory::trim()
{
    // Holding them here keeps them alive during the trim. Those already deleted drop out, and
    // their bytes with them.
    std::vector<std::shared_ptr<Picture>> pictures;
    for (const std::weak_ptr<Picture> &entry : std::exchange(held, {})) {
        if (auto picture = entry.lock())
            pictures.push_back(std::move(picture));
    }
    std::stable_sort(
        pictures.begin(), pictures.end(), [](const auto &a, const auto &b) { return a->usedAt > b->usedAt; });

    // With a budget of 128 MiB, older pictures are kept until 112 MiB are reached. Recent ones
    // stay beyond that: if they take 150 MiB, the next trim comes above 166 MiB, not with the very
    // next picture.
    bytes = 0;
    for (const std::shared_ptr<Picture> &picture : pictures) {
        if (bytes < budget - budget / 8 || isRecent(*picture)) {
            bytes += picture->image.sizeInBytes();
            held.push_back(picture);
        } else {
            // Without an image and released, it is fetched again by the next use().
            picture->image = QImage();
            picture->released = true;
        }
    }
    bytesAfterTrim = bytes;
}

// Null for files that lie in no archive.
std::shared_ptr<ArchiveFeed> ThumbnailMemory::feedOf(const ItemData &item)
{
    if (!item.isArchiveEntry())
        return nullptr;
    // The feed lives as long as a job holds it, so jobs for the same archive share one.
    std::shared_ptr<ArchiveFeed> feed = archive.lock();
    if (!feed || archivePath != item.archivePath()) {
        archivePath = item.archivePath();
        archive = feed = std::make_shared<ArchiveFeed>(archivePath);
    }
    return feed;
}

void ThumbnailMemory::fetch(const std::shared_ptr<Picture> &picture, const ItemData &item)
{
    const auto job = std::make_shared<ThumbJob>(
        item, std::make_shared<ThumbnailSettings>(), CDB::instance(), nullptr, feedOf(item));
    job->requestThumbnail(ThumbLoader::displaySize(), ThumbLoader::storeSize());
    // `size` is the number of the size at the time of the request, for comparison on delivery.
    const auto work = [this, job, picture, size = sizes] {
        // Scrolled past long ago. If it is still in view, the next paint asks again.
        const bool skipped = !isRecent(*picture);
        QImage image;
        if (!skipped) {
            job->lookupCatalog();
            job->read();
            if (const std::shared_ptr<ThumbLoadResult> result = job->finish())
                image = result->thumbnail;
        }
        const auto deliver = [this, picture, image, skipped, size] {
            // This runs on the GUI thread. A read that fails leaves the flag false, so the views
            // don't ask for it over and over.
            picture->released = skipped || size != sizes;
            if (!image.isNull())
                put(picture, image);
            emit restored();
        };
        QMetaObject::invokeMethod(this, deliver, Qt::QueuedConnection);
    };
    waiting.push_back(work);
    startReaders();
}

// The newest first: they are the ones in view. One that hangs in a dead folder gives its place to the next.
void ThumbnailMemory::startReaders()
{
    for (; readers < QThread::idealThreadCount() && !waiting.empty(); ++readers) {
        // This is called twice, when the read ends and when the patience does, and `hasPlace` lets
        // only the first call count. For a read of 3 seconds the timer frees the place after 1,
        // and the later call does nothing. More threads than the limit may thus be busy.
        const auto leave = [this, hasPlace = std::make_shared<bool>(true)] {
            if (std::exchange(*hasPlace, false)) {
                --readers;
                startReaders();
            }
        };
        // The work is moved out of the list here, so what pop_back() removes is an empty shell.
        readAside([this, leave, read = std::move(waiting.back())] {
            read();
            QMetaObject::invokeMethod(this, leave, Qt::QueuedConnection);
        });
        waiting.pop_back();
        QTimer::singleShot(patienceMs, this, leave);
    }
}

#include "moc_thumbnailmemory.cpp"
