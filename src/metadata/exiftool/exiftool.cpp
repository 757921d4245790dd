#include "metadata/exiftool/exiftool.h"

#include "platform/components.h"

#include <QCoreApplication>
#include <QDeadlineTimer>
#include <QProcess>
#include <QRandomGenerator>
#include <QRegularExpression>
#include <QThreadStorage>

namespace {

constexpr int startTimeout = 30000;
constexpr int replyTimeout = 5 * 60 * 1000;
constexpr qint64 slowestBytesPerMs = 2000; // when a film is copied on a memory card
constexpr int endTimeout = 2000;

QThreadStorage<ExifTool *> threadDrivers;

QString programPath()
{
    return platform::findProgram(
        QCoreApplication::applicationDirPath() + QLatin1String("/AddOn/"), QStringLiteral("exiftool.exe"));
}

QByteArrayList toUtf8(const QStringList &texts)
{
    QByteArrayList result;
    for (const QString &text : texts)
        result.append(text.toUtf8());
    return result;
}

// Absolute, or a name that begins with "-" or "#" would be taken for an option or a comment.
QByteArray pathArgument(const QString &path)
{
    return QFile::encodeName(QFileInfo(path).absoluteFilePath());
}

// `axis` is "Latitude" or "Longitude"; `letters` are its hemispheres, the default first.
QByteArrayList angleArguments(const QString &axis, const QString &letters, QString text)
{
    QChar letter = letters.front();
    if (text.size() > 1 && letters.contains(text.front(), Qt::CaseInsensitive)) {
        letter = text.front();
        text.remove(0, 1);
    } else if (text.size() > 1 && letters.contains(text.back(), Qt::CaseInsensitive)) {
        letter = text.back();
    } else if (text.size() == 1) {
        text.clear();
    }
    static const QRegularExpression form(QStringLiteral(R"(^\s*([+-]?\d+)(?:°\s*(\d+)(?:'\s*(\d*\.?\d*))?)?)"));
    const QRegularExpressionMatch match = form.match(text);
    return { QStringLiteral("-gps:GPS%1=\"%2,%3,%4\"")
                 .arg(axis)
                 .arg(match.captured(1).toInt())
                 .arg(match.captured(2).toInt())
                 .arg(match.captured(3).toDouble())
                 .toLatin1(),
        QStringLiteral("-gps:GPS%1Ref=%2").arg(axis, letter).toLatin1() };
}

} // namespace

ExifTool::ExifTool(QObject *parent)
    : QObject(parent)
{
}

ExifTool::~ExifTool()
{
    if (!process || process->state() == QProcess::NotRunning)
        return;
    process->write("-stay_open\nfalse\n");
    if (!process->waitForFinished(endTimeout))
        process->close();
}

ExifTool *ExifTool::instance()
{
    if (!threadDrivers.localData())
        threadDrivers.setLocalData(new ExifTool);
    return threadDrivers.localData();
}

void ExifTool::release()
{
    threadDrivers.setLocalData(nullptr);
}

bool ExifTool::isInstalled()
{
    return !programPath().isEmpty();
}

bool ExifTool::isAvailable()
{
    // A thread without an event loop hears of the end of its process only by asking.
    if (process && process->state() == QProcess::Running && !process->waitForFinished(0))
        return true;
    delete std::exchange(process, nullptr);

    const QString program = programPath();
    if (program.isEmpty())
        return false;
    process = new QProcess(this);
    process->setProgram(program);
    process->setArguments(
        { QStringLiteral("-stay_open"), QStringLiteral("true"), QStringLiteral("-@"), QStringLiteral("-") });
    // A temporary file that it left beside a photo would make it refuse that photo from then on.
    platform::endWithParent(process, true);
    process->start(QIODevice::ReadWrite);
    return process->waitForStarted(startTimeout);
}

QByteArray ExifTool::execute(const QByteArrayList &command, qint64 fileSize)
{
    lastStatus = -1;
    lastErrors.clear();
    // Every argument travels as one line.
    const auto spansLines = [](const QByteArray &text) { return text.contains('\n') || text.contains('\r'); };
    if (std::any_of(command.begin(), command.end(), spansLines) || !isAvailable())
        return QByteArray();

    // A number that no file can know, since the reply quotes what files hold.
    const QByteArray number = QByteArray::number(QRandomGenerator::global()->bounded(1, 1000000000));
    process->readAllStandardOutput();
    process->readAllStandardError();
    process->write(command.join('\n') + "\n-echo3\n{status ${status}}\n-execute" + number + '\n');

    QByteArray reply;
    if (!readReply(number, replyTimeout + fileSize / slowestBytesPerMs, reply)) {
        lastErrors = process->readAllStandardError();
        delete std::exchange(process, nullptr);
        return QByteArray();
    }
    process->waitForReadyRead(0);
    lastErrors = process->readAllStandardError();

    const QByteArray statusMark = "{status ";
    const int statusStart = reply.lastIndexOf(statusMark);
    if (statusStart < 0)
        return reply;
    bool isNumber = false;
    const int status = reply.mid(statusStart + statusMark.size()).split('}').first().toInt(&isNumber);
    lastStatus = isNumber ? status : -1;
    return reply.left(statusStart);
}

bool ExifTool::readReply(const QByteArray &number, qint64 timeout, QByteArray &reply)
{
    const QByteArray marker = "{ready" + number + "}\n";
    const QDeadlineTimer deadline(timeout);
    while (!reply.endsWith(marker)) {
        if (deadline.hasExpired() || !process->waitForReadyRead(int(deadline.remainingTime())))
            return false;
        reply += process->readAllStandardOutput();
    }
    reply.chop(marker.size());
    return true;
}

QByteArray ExifTool::run(const QString &path, const QByteArrayList &command)
{
    return execute(command + QByteArrayList{ "-charset", "filename=utf8", pathArgument(path) }, QFileInfo(path).size());
}

// "-XMP:Title=Sea", but not "-XMP:Title=", which removes.
static bool setsTag(const QByteArray &argument)
{
    static const QRegularExpression form(R"(^-[\w:#-]+=.)");
    return !argument.toLower().contains("codedcharacterset=") && form.match(QString::fromUtf8(argument)).hasMatch();
}

// ExifTool puts a new file in the place of the path: of a write-protected one too, and of a link itself.
QByteArray ExifTool::rewrite(const QString &path, const QByteArrayList &command)
{
    const QFileInfo file(path);
    if (file.isWritable()) {
        const QByteArray reply = run(file.canonicalFilePath(), command);
        // A value that is there already is written again. A file that stays as it was has no place for it, as a film
        // has none for EXIF, and to ExifTool that is no error.
        if (lastStatus == 0 && reply.contains("1 image files unchanged")
            && std::any_of(command.begin(), command.end(), setsTag)) {
            lastStatus = 1;
            lastErrors += "Error: No place for this in " + pathArgument(path);
        }
        return reply;
    }
    lastStatus = -1;
    lastErrors = "Error: File not writable - " + pathArgument(path);
    return QByteArray();
}

QByteArray ExifTool::runArgs(const QString &path, const QStringList &arguments)
{
    return instance()->rewrite(path, toUtf8(arguments));
}

QString ExifTool::tagValue(const QString &path, const QString &tag)
{
    // The name comes from templates, which people pass around: "all=" must not wipe the file.
    static const QRegularExpression tagName(QStringLiteral(R"(\A[A-Za-z0-9_\-:*?#]+\z)"));
    if (path.isEmpty() || !tagName.match(tag).hasMatch())
        return QString();
    return QString::fromUtf8(run(path, { "-s3", "-all:" + tag.toLatin1() })).trimmed();
}

QByteArray ExifTool::readAllTags(const QString &path, bool iptcUtf8)
{
    QByteArrayList command;
    if (iptcUtf8)
        command << "-charset"
                << "iptc=utf8";
    return instance()->run(path,
        command << "-a"
                << "-g"
                << "-fast");
}

QByteArray ExifTool::writeGps(
    const QString &path, const QString &latitude, const QString &longitude, double altitude, bool keepBackup)
{
    QByteArrayList command;
    command += angleArguments(QStringLiteral("Latitude"), QStringLiteral("NS"), latitude);
    command += angleArguments(QStringLiteral("Longitude"), QStringLiteral("EW"), longitude);
    if (!qIsNaN(altitude)) {
        command << (altitude < 0 ? "-gps:GPSAltitudeRef=below" : "-gps:GPSAltitudeRef=above");
        command << "-gps:GPSAltitude=\"" + QByteArray::number(qAbs(altitude)) + '"';
    }
    if (!keepBackup)
        command << "-overwrite_original";
    return rewrite(path, command);
}

QByteArray ExifTool::writeTags(
    const QString &path, const QStringList &assignments, bool keepBackup, bool escapeEntities)
{
    QByteArrayList command = QByteArrayList{ "-sep", ", " } + toUtf8(assignments);
    if (!keepBackup)
        command << "-overwrite_original";
    if (escapeEntities)
        command << "-E";
    return rewrite(path, command);
}

static QByteArray dateText(const QDateTime &date)
{
    return QLocale::c().toString(date, u"\"yyyy:MM:dd HH:mm:ss\"").toLatin1();
}

QByteArray ExifTool::writeDates(const QString &path, const QDateTime &dateTaken, const QDateTime &dateDigitized,
    const QDateTime &dateModified, bool keepBackup, bool force)
{
    QByteArrayList command;
    const auto addDate = [&](const char *assignment, const QDateTime &date) {
        if (date.isValid())
            command << assignment + dateText(date);
    };
    addDate("-dateTimeOriginal=", dateTaken);
    addDate("-createDate=", dateDigitized);
    addDate("-modifyDate=", dateModified);
    if (!keepBackup)
        command << "-overwrite_original";
    if (force)
        command << "-m"
                << "-F";
    return rewrite(path, command);
}

bool ExifTool::moveFilmDates(const QString &path, const QDateTime &from, const QDateTime &to, bool keepBackup)
{
    const qint64 seconds = from.secsTo(to);
    constexpr qint64 secondsOfDay = 24 * 60 * 60;
    const QByteArray days = QByteArray::number(qAbs(seconds) / secondsOfDay),
                     time = QTime(0, 0).addSecs(int(qAbs(seconds) % secondsOfDay)).toString("H:m:s").toLatin1(),
                     shift = (seconds < 0 ? "-=0:0:" : "+=0:0:") + days + ' ' + time;
    // Films of more than 4 GB are refused otherwise.
    QByteArrayList command{ "-api", "LargeFileSupport=1" };
    for (const char *date :
        { "-QuickTime:CreateDate", "-QuickTime:TrackCreateDate", "-QuickTime:MediaCreateDate", "-Keys:CreationDate" })
        command << date + shift;
    // Many programs look there first. Films that lack them get none.
    command << "-wm"
            << "w"
            << "-UserData:DateTimeOriginal=" + dateText(to) << "-XMP-exif:DateTimeOriginal=" + dateText(to);
    if (!keepBackup)
        command << "-overwrite_original";
    return rewrite(path, command).contains("1 image files updated") && succeeded();
}
