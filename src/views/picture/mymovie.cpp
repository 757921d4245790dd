#include "views/picture/mymovie.h"

#include "widgets/diskanswer.h"

using AnimationLoader = int (*)(const char *path, ZOV_FRAME **frames, int *count);

static AnimationLoader loaderFor(int formatIndex)
{
    static const struct {
        const char *format;
        AnimationLoader load;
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

static QVector<MovieFrame> loadFrames(const QString &filename, int formatIndex)
{
    QVector<MovieFrame> frames;
    ZOV_FRAME *loaded = nullptr;
    int count = 0;
    const AnimationLoader load = loaderFor(formatIndex);
    if (!load || load(QFile::encodeName(filename).constData(), &loaded, &count))
        return frames;
    for (int i = 0; i < count; ++i)
        frames.append({ Bitmap(&loaded[i].bitmap), qMax(loaded[i].delay, 0) });
    free(loaded);
    return frames;
}

MyMovie::MyMovie(const QString &filename, int formatIndex)
    : frames(isGuiThread() ? askDisk([=] { return loadFrames(filename, formatIndex); }).value_or(QVector<MovieFrame>())
                           : loadFrames(filename, formatIndex))
{
    timer.setSingleShot(true);
    timer.setTimerType(Qt::PreciseTimer);
    connect(&timer, &QTimer::timeout, this, &MyMovie::onFrameUpdate);

    // Such a file leaves the pace to the player; taken literally it would loop at full processor load.
    if (std::all_of(frames.begin(), frames.end(), [](const MovieFrame &frame) { return frame.delay == 0; })) {
        for (MovieFrame &frame : frames)
            frame.delay = 100;
    }
}

MyMovie::~MyMovie()
{
    stop();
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
    play(current < 0 || current == frameCount() - 1 ? 0 : current);
}

void MyMovie::stop()
{
    timer.stop();
    emit finished();
}

void MyMovie::play(int index)
{
    current = index;
    timer.start(frames.at(current).delay);
    emit frameChanged(current);
}

void MyMovie::goTo(int index)
{
    if (isEmpty())
        return;
    current = qBound(0, index, frameCount() - 1);
    if (timer.isActive())
        timer.start(frames.at(current).delay);
    emit frameChanged(current);
}

void MyMovie::onFrameUpdate()
{
    if (current + 1 < frameCount())
        play(current + 1);
    else
        emit ended();
}

#include "moc_mymovie.cpp"
