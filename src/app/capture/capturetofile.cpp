/*
 * Makes one capture without a window and writes it to the file that the command line names.
 * start() arms the shared Capture with a delay of one second, and its answer is saved under a free
 * name and reported by finished(). The name may hold "$" for the time and "#" for a number.
 */
#include "app/capture/capturetofile.h"

#include "app/capture/capture.h"
#include "app/commandline.h"
#include "core/formatlists.h"
#include "core/knownformats.h"
#include "core/pathparts.h"
#include "image/bitmap.h"
#include "image/zovfrontend.h"

static QString extensionOf(const QString &path)
{
    QString extension;
    splitPath(path, nullptr, nullptr, &extension);
    return extension;
}

bool uniqueCaptureFileName(QString &path)
{
    path = QDir::fromNativeSeparators(path);
    // A dot in a folder's name, before the last slash, starts no extension.
    const int nameStart = path.lastIndexOf('/') + 1, dot = path.lastIndexOf('.');
    QString stem = dot >= nameStart ? path.left(dot) : path;
    if (stem.indexOf('#', nameStart) < 0) {
        if (!QFile::exists(path))
            return true;
        // A taken "a.png" goes on as "a#.png" and so becomes "a1.png" if that is free.
        stem += '#';
    }

    const QRegularExpressionMatch run = QRegularExpression("#+").match(stem, nameStart);
    const QString before = stem.left(run.capturedStart());
    const QString after = stem.mid(run.capturedEnd()) + '.' + extensionOf(path);
    constexpr int lastNumber = 9999;
    for (int number = 1; number <= lastNumber; ++number) {
        // The run sets the least width: "shot-##.png" gives "shot-01.png" first and "shot-100.png"
        // after 99.
        const QString candidate = before + QString::number(number).rightJustified(run.capturedLength(), '0') + after;
        if (!QFile::exists(candidate)) {
            path = candidate;
            return true;
        }
    }
    return false;
}

static int formatOf(const QString &path)
{
    const int png = knownFormatIndex(KnownFormat::Png), tiff = knownFormatIndex(KnownFormat::Tiff);
    // Any other extension, or none, is saved as JPEG.
    return hasExtensionOf(path, png) ? png : hasExtensionOf(path, tiff) ? tiff : knownFormatIndex(KnownFormat::Jpeg);
}

// Answers what went wrong, or nothing.
static QString saveCapture(const Bitmap &bitmap, QString path)
{
    if (bitmap.isNull())
        return Capture::failureText();
    path.replace('$', QDateTime::currentDateTime().toString("yyyyMMdd-hhmmss"));
    bool hasName = true;
    const auto freeName = [&, wanted = path] {
        // Each call starts from the wanted name again, because path by then holds a finished
        // number and no "#" to count up.
        path = wanted;
        hasName = uniqueCaptureFileName(path);
        return hasName ? path : QString();
    };
    const int status
        = ZOV::saveUnderFreeName(freeName, [&](const QString &name) { return bitmap.save(name, formatOf(name)); });
    // Tells a lack of names from a failed save, as each has its own message.
    if (!hasName)
        return CaptureToFile::tr("No free name is left for \"%1\".").arg(path);
    return status ? CaptureToFile::tr("The capture could not be saved as \"%1\".").arg(path) : QString();
}

void CaptureToFile::start(const CommandLine &commandLine)
{
    outputFile = commandLine.path;
    CaptureSettings settings;
    settings.area = commandLine.captureWindow ? CaptureSettings::ActiveWindow : CaptureSettings::Desktop;
    settings.method = CaptureSettings::Delay;
    settings.delay = 1;
    Capture::instance()->arm(nullptr, settings);
    // Must follow arm(), which disconnects all receivers of this signal.
    connect(Capture::instance(), &Capture::captureFinished, this, &CaptureToFile::onCaptureFinished2);
}

void CaptureToFile::onCaptureFinished2(const QImage &image, const CaptureSettings &)
{
    // The Capture object is shared and lives on, so later captures by others would otherwise
    // arrive here too.
    Capture::instance()->disconnect(this);
    const QString failure = saveCapture(Bitmap::fromImage(image), outputFile);
    if (!failure.isEmpty())
        fprintf(stderr, "%s\n", qPrintable(failure));
    emit finished(failure.isEmpty());
}

#include "moc_capturetofile.cpp"
