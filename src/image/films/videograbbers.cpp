#include "image/films/videograbbers.h"

#include "image/films/videoframegenerator.h"
#include "image/zovfrontend.h"
#include "libzov/ops/zovops.h"
#include "platform/components.h"
#include "platform/module.h"

#include <QProcess>
#include <QRegularExpression>
#include <QTemporaryFile>

constexpr int ffmpegTimeoutMs = 30000;
// Many films begin with a black picture.
constexpr qint64 defaultPositionMs = 1000;

static const QString &ffmpegProgram()
{
    static const QString program
        = platform::findProgram(QCoreApplication::applicationDirPath() + "/AddOn/", "ffmpeg/ffmpeg.exe");
    return program;
}

// Absolute, so that no name is taken for an option or an address. Empty when there is nothing to run.
static QString ffmpegInput(const QString &path)
{
    const QFileInfo file(path);
    return file.isFile() && !ffmpegProgram().isEmpty() ? file.absoluteFilePath() : QString();
}

// The last time in milliseconds that the program names behind that word; -1 when it names none.
static qint64 timeToldBy(const QStringList &arguments, const QString &word)
{
    QProcess ffmpeg;
    ffmpeg.setStandardInputFile(QProcess::nullDevice());
    ffmpeg.setProgram(ffmpegProgram());
    ffmpeg.setArguments(arguments);
    platform::endWithParent(&ffmpeg);
    ffmpeg.start();
    ffmpeg.waitForFinished(ffmpegTimeoutMs);
    const QString text = QString::fromLatin1(ffmpeg.readAllStandardError());
    QRegularExpressionMatch time;
    text.lastIndexOf(QRegularExpression(word + R"((\d{1,6}):(\d\d):(\d\d(?:\.\d*)?))"), -1, &time);
    if (!time.hasMatch())
        return -1;
    return qRound64(
        1000 * (time.captured(1).toDouble() * 3600 + time.captured(2).toDouble() * 60 + time.captured(3).toDouble()));
}

// -1 when it is not known. Where the header lacks it, the film is read to its end.
static qint64 probeDuration(const QString &input)
{
    const qint64 duration = timeToldBy({ "-i", input }, "Duration: ");
    return duration >= 0 ? duration
                         : timeToldBy({ "-i", input, "-map", "0:v:0", "-c", "copy", "-f", "null", "-" }, "time=");
}

bool grabVideoFrameFfmpegAt(const QString &path, ZOV_BITMAP *bitmap, int width, int height, qint64 positionMs)
{
    const QString input = ffmpegInput(path);
    QTemporaryFile picture(QDir::tempPath() + "/lumora_XXXXXX.png");
    if (input.isEmpty() || !picture.open())
        return false;

    const auto extract = [&](qint64 ms) {
        return platform::runProgram(ffmpegProgram(),
            { "-ss", QString::number(ms / 1000.0, 'f', 3), "-i", input, "-y", "-vframes", "1", "-an", "-vcodec", "png",
                "-f", "rawvideo", picture.fileName() },
            ffmpegTimeoutMs);
    };
    // A film may be shorter than that.
    if (extract(positionMs) == 0 && positionMs > 0 && picture.size() == 0)
        extract(0);

    ZovFileInfo info;
    if (ZOV::loadDefault(picture.fileName(), bitmap, &info) != 0)
        return false;
    if (width > 0)
        zovResizeFit(bitmap, nullptr, width, height, ZOV_FIT_KEEP_RATIO, ZOV_RESIZE_TRIANGLE);
    return true;
}

bool grabVideoFrameFfmpeg(const QString &path, ZOV_BITMAP *bitmap, int width, int height, double percent)
{
    const QString input = ffmpegInput(path);
    const qint64 duration = percent > 0 && !input.isEmpty() ? probeDuration(input) : -1;
    const qint64 position = duration < 0 ? defaultPositionMs : qRound64(duration * percent / 100);
    return grabVideoFrameFfmpegAt(path, bitmap, width, height, position);
}

bool grabVideoFrameAt(const QString &path, ZOV_BITMAP *bitmap, int percent)
{
    if (percent < 0 || percent > 100)
        return false;
    const QImage frame = VideoFrameGenerator().frameAt(path, percent);
    if (frame.isNull() || !ZOV::fromImage(frame, bitmap))
        return false;
    zovRemoveAlpha(bitmap, nullptr);
    return true;
}

bool loadMpegPluginThumbnail(const QString &path, ZOV_BITMAP *bitmap)
{
    char folder[ZOV_PATH_SIZE];
    zovGetPluginFolder(folder);
    platform::Module library;
    void *(*open)(const char *) = nullptr;
    void (*getDimension)(void *, int32_t *, int32_t *) = nullptr;
    int (*getNextFrame)(void *, void *) = nullptr;
    void (*close)(void *) = nullptr;
    if (!library.open(platform::findLibrary(QFile::decodeName(folder), "mpeg.dll"))
        || !library.resolve(open, "MpegOpen") || !library.resolve(getDimension, "MpegGetDimension")
        || !library.resolve(getNextFrame, "MpegGetNextFrame") || !library.resolve(close, "MpegClose"))
        return false;

    const std::unique_ptr<void, void (*)(void *)> film(open(QFile::encodeName(path).constData()), close);
    if (!film)
        return false;
    int32_t width = 0, height = 0;
    getDimension(film.get(), &width, &height);
    if (!zovAllocateBitmap(bitmap, ZOV_BGR, 4, width, height))
        return false;
    if (!getNextFrame(film.get(), bitmap->data)) {
        zovFreeBitmap(bitmap);
        return false;
    }
    return true;
}
