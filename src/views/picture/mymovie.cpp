/*
 * Plays an animated image while its file is still being read. One reading task appends frames to a
 * MovieReel, which it shares with the player and with anyone waiting, so the reel lives until the
 * last of them lets go. A mutex guards the list of frames and a wait condition reports its growth.
 * MyMovie runs on a single-shot timer that is armed anew for each frame with that frame's delay;
 * frameChanged carries an index, and frameBitmap unpacks the picture for it.
 */
#include "views/picture/mymovie.h"

#include "libzov/core/animations.h"
#include "libzov/core/parallel.h"
#include "widgets/diskanswer.h"

#include <QMutex>
#include <QWaitCondition>

#include <cstring>
#include <limits>

// Compares the format's name and not its index. A null result means that the format has no
// animations, which is what isAnimatedFormat tests.
static ZovAnimationLoader loaderFor(int formatIndex)
{
    static const struct {
        const char *format;
        ZovAnimationLoader load;
    } loaders[] = {
        { "gif", zovLoadAnimationGif },
        { "jif", zovLoadAnimationJif },
        { "png", zovLoadAnimationPng },
        { "ani", zovLoadAnimationAni },
        { "fli", zovLoadAnimationFli },
        { "webp", zovLoadAnimationWebP },
        { "jpegxl", zovLoadAnimationJpegXl },
    };
    for (const auto &loader : loaders) {
        if (!qstrcmp(zovGetFormatName(formatIndex), loader.format))
            return loader.load;
    }
    return nullptr;
}

// The frames that have been read. Bands of rows that don't change are kept once, and from some size on all are packed,
// so that a long film takes little more memory than its file. Any thread; one of them reads.
class MovieReel {
public:
    static std::shared_ptr<MovieReel> open(const QString &path, ZovAnimationLoader load);

    // Nobody wants the rest any more.
    void stop() { stopped = true; }
    int count() const;
    bool isComplete() const;
    void waitFor(int frames) const;
    int delay(int index) const;
    Bitmap frame(int index) const;

private:
    struct Frame {
        // The arrays are implicitly shared, so a band that didn't change is the same data as in
        // the frame before. One of full length is plain, a shorter one packed.
        QVector<QByteArray> bands;
        int delay;
    };

    int add(const ZOV_BITMAP &picture, int delay);
    int bandSize(int band) const;

    static constexpr int rowsInBand = 16;
    // Bytes of stored bands: above 256 MiB new ones are packed, and above 2 GiB reading ends with
    // the frames that are there.
    static constexpr qint64 mostPlain = 256 << 20, most = qint64(2) << 30;

    // Guards frames, complete and hasDelays. The reader alone uses last and size, and model is set
    // before the first frame is published and not changed after that.
    mutable QMutex mutex;
    mutable QWaitCondition grown;
    QVector<Frame> frames;
    bool complete = false, hasDelays = false;
    std::atomic<bool> stopped{ false };
    Bitmap last;  // the frame that was read last, for the reader alone
    Bitmap model; // the first one
    qint64 size = 0;
};

std::shared_ptr<MovieReel> MovieReel::open(const QString &path, ZovAnimationLoader load)
{
    const auto reel = std::make_shared<MovieReel>();
    // The closure holds its own reference to the reel, so a player may go away while reading goes
    // on.
    readAside([=] {
        if (load)
            load(QFile::encodeName(path).constData(),
                [&](const ZOV_BITMAP &picture, int delay) { return reel->add(picture, delay); });
        // Reached without a loader and after a failed load too; otherwise waitFor would never
        // return for such a file.
        const QMutexLocker lock(&reel->mutex);
        reel->complete = true;
        reel->last = Bitmap();
        reel->grown.wakeAll();
    });
    return reel;
}

int MovieReel::bandSize(int band) const
{
    // The last band may be shorter. A height of 100 makes (100 + 15) / 16 = 7 bands, and band 6
    // has 100 - 96 = 4 rows.
    return model.bytesPerLine() * qMin(rowsInBand, model.height() - band * rowsInBand);
}

int MovieReel::add(const ZOV_BITMAP &picture, int delay)
{
    if (stopped || size > most)
        return ZOV_ABORTED;
    ZOV_BITMAP copy = {};
    if (int status = zovCloneBitmap(&picture, &copy))
        return status;
    // A copy of its own, because the next call compares its rows with this frame's.
    const Bitmap next(&copy);
    // The first frame sets the measures for all bands, so later frames must have the same height
    // and line length.
    if (last.isNull())
        model = next;
    Frame frame = { QVector<QByteArray>((model.height() + rowsInBand - 1) / rowsInBand), delay };
    const bool packs = size > mostPlain;
    zovParallelRows(frame.bands.size(), qint64(model.bytesPerLine()) * rowsInBand,
        [&, bands = frame.bands.data()](int first, int end) {
            for (int band = first; band < end; ++band) {
                const auto *bytes = reinterpret_cast<const char *>(next.scanLine(band * rowsInBand));
                const int length = bandSize(band);
                if (!last.isNull() && !memcmp(bytes, last.scanLine(band * rowsInBand), size_t(length))) {
                    // Read without the lock, which is fine in the reader: nobody else changes the
                    // list, and this frame is appended after the parallel part has ended.
                    bands[band] = frames.constLast().bands.at(band);
                    continue;
                }
                // Copied, since the packer's own array keeps the room of the unpacked band.
                const QByteArray packed
                    = packs ? qCompress(reinterpret_cast<const uchar *>(bytes), length, 1) : QByteArray();
                // Packing can make a band longer. One of 4096 bytes that packs to 4100 is stored
                // plain, so that its length still tells frame() what it is.
                const bool isSmaller
                    = !packed.isEmpty() && packed.size() < length; // which tells the one from the other
                bands[band] = isSmaller ? QByteArray(packed.constData(), packed.size()) : QByteArray(bytes, length);
            }
        });
    for (int band = 0; band < frame.bands.size(); ++band) {
        // A shared band has the same address as its predecessor and takes no new room. Counted
        // here and not above, where several threads would add to size at once.
        if (last.isNull() || frame.bands.at(band).constData() != frames.constLast().bands.at(band).constData())
            size += frame.bands.at(band).capacity() + qint64(sizeof(QArrayData));
    }
    last = next;
    // Comparing and packing are done by now, so the player is held up for no longer than the
    // append.
    const QMutexLocker lock(&mutex);
    frames.append(frame);
    hasDelays = hasDelays || delay;
    grown.wakeAll();
    return ZOV_OK;
}

int MovieReel::count() const
{
    const QMutexLocker lock(&mutex);
    return frames.size();
}

bool MovieReel::isComplete() const
{
    const QMutexLocker lock(&mutex);
    return complete;
}

void MovieReel::waitFor(int wanted) const
{
    QMutexLocker lock(&mutex);
    // Ends when the film does as well, so the caller may find fewer frames than it asked for.
    while (!complete && frames.size() < wanted)
        grown.wait(&mutex);
}

// A file without any leaves the pace to the player; taken literally it would loop at full processor load.
int MovieReel::delay(int index) const
{
    const QMutexLocker lock(&mutex);
    // The index must be that of a frame already read. Until a delay other than 0 has turned up,
    // each frame gets 100.
    return hasDelays ? frames.at(index).delay : 100;
}

Bitmap MovieReel::frame(int index) const
{
    QMutexLocker lock(&mutex);
    if (index < 0 || index >= frames.size())
        return Bitmap();
    // Copies references and not pixels, so the lock can be released before the slow unpacking and
    // the reader goes on meanwhile.
    const QVector<QByteArray> bands = frames.at(index).bands;
    lock.unlock();
    ZOV_BITMAP picture = {};
    if (zovAllocateBitmapLike(&picture, model.zovBitmap(), model.width(), model.height()))
        return Bitmap();
    zovParallelRows(bands.size(), qint64(model.width()) * rowsInBand, [&](int first, int end) {
        for (int band = first; band < end; ++band) {
            const int length = bandSize(band);
            const QByteArray &stored = bands.at(band), plain = stored.size() == length ? stored : qUncompress(stored);
            // A band that fails to unpack comes back empty, and the shorter length keeps the copy
            // from reading past its end.
            memcpy(zovRow(&picture, band * rowsInBand), plain.constData(), size_t(qMin(length, plain.size())));
        }
    });
    return Bitmap(&picture);
}

MyMovie::MyMovie(const QString &filename, int formatIndex)
    : reel(MovieReel::open(filename, loaderFor(formatIndex)))
{
    timer.setSingleShot(true);
    timer.setTimerType(Qt::PreciseTimer);
    connect(&timer, &QTimer::timeout, this, &MyMovie::onFrameUpdate);
    framesUpTo(1);
}

MyMovie::~MyMovie()
{
    stop();
    reel->stop();
}

int MyMovie::framesUpTo(int count) const
{
    // Holds the reel and not the player, so the wait doesn't depend on this object staying alive.
    const auto wait = [reel = reel, count] {
        reel->waitFor(count);
        return true;
    };
    // The GUI thread waits by way of askDisk, other threads block right here. The count returned
    // may be lower than the one asked for.
    if (reel->count() < count && !reel->isComplete())
        isGuiThread() ? void(askDisk(wait)) : void(wait());
    return reel->count();
}

int MyMovie::frameCount() const
{
    // No film has that many frames, so the wait lasts until reading has ended.
    return framesUpTo(std::numeric_limits<int>::max());
}

Bitmap MyMovie::frameBitmap(int index) const
{
    return reel->frame(index);
}

bool MyMovie::isAnimatedFormat(int formatIndex)
{
    return loaderFor(formatIndex) != nullptr;
}

void MyMovie::start()
{
    if (isEmpty())
        return;
    emit started();
    // Begins at the first frame if nothing was played yet or the film stands at its end, and
    // otherwise goes on from where it stopped.
    play(current < 0 || (reel->isComplete() && current == reel->count() - 1) ? 0 : current);
}

void MyMovie::stop()
{
    // current is kept, so a later start continues there. finished is emitted even if nothing was
    // playing, and from the destructor too.
    timer.stop();
    paused = false;
    emit finished();
}

void MyMovie::pause()
{
    // Remembers a pause only if the film was running, so resume doesn't start one that was
    // stopped; a second pause changes nothing.
    paused = paused || timer.isActive();
    timer.stop();
}

void MyMovie::resume()
{
    if (std::exchange(paused, false))
        timer.start(reel->delay(current));
}

void MyMovie::play(int index)
{
    current = index;
    // Armed before the signal, so a slot that calls stop or pause has the last word.
    timer.start(reel->delay(current));
    emit frameChanged(current);
}

void MyMovie::goTo(int index)
{
    // Waits until the wanted frame has been read. In a film of 12 frames index 50 ends up at 11,
    // and a negative one at 0.
    const int count = framesUpTo(index + 1);
    if (!count)
        return;
    current = qBound(0, index, count - 1);
    // Gives the new frame its full delay, but leaves a paused or stopped film standing.
    if (timer.isActive())
        timer.start(reel->delay(current));
    emit frameChanged(current);
}

void MyMovie::onFrameUpdate()
{
    constexpr int untilItIsRead = 10;
    const bool isComplete = reel->isComplete(); // asked first, since frames may come meanwhile
    // At the end of a complete film nothing arms the timer again, so whoever receives ended
    // decides whether to loop. If the reader is merely behind, the timer looks again after 10 ms
    // and the current frame stays.
    if (current + 1 < reel->count())
        play(current + 1);
    else if (isComplete)
        emit ended();
    else
        timer.start(untilItIsRead);
}

#include "moc_mymovie.cpp"
