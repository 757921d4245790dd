#include "libzov/formats/codecs/helperprogram.h"

#include "libzov/core/zovtypes.h"
#include "platform/components.h"

constexpr int pollMilliseconds = 50;

ZovHelperProgram::ZovHelperProgram(std::function<int()> stopped)
    : callerStatus(std::move(stopped))
{
    environment.insert("TMPDIR", folder.path());
    process.setWorkingDirectory(folder.path());
    process.setStandardInputFile(QProcess::nullDevice());
    process.setStandardErrorFile(QProcess::nullDevice());
}

ZovHelperProgram::~ZovHelperProgram()
{
    kill();
}

QString ZovHelperProgram::pathOf(const QString &name) const
{
    return folder.isValid() ? folder.filePath(name) : QString();
}

void ZovHelperProgram::setVariable(const QString &name, const QString &value)
{
    environment.insert(name, value);
}

void ZovHelperProgram::kill()
{
    if (process.state() == QProcess::NotRunning)
        return;
    process.kill();
    process.waitForFinished();
}

int ZovHelperProgram::start(const QString &program, const QStringList &arguments, QDeadlineTimer timeLimit)
{
    kill();
    if (!folder.isValid())
        return ZOV_CANNOT_CREATE;
    deadline = timeLimit;
    process.setProcessEnvironment(environment);
    process.setProgram(program);
    process.setArguments(arguments);
    platform::endWithParent(&process);
    process.start(QIODevice::ReadOnly);
    return process.waitForStarted() ? ZOV_OK : ZOV_CODEC_FAILED;
}

int ZovHelperProgram::checkLimits() const
{
    return deadline.hasExpired() ? ZOV_CODEC_FAILED : callerStatus();
}

int ZovHelperProgram::read(void *target, size_t size)
{
    for (char *next = static_cast<char *>(target); size > 0;) {
        if (!process.bytesAvailable()) {
            if (process.state() == QProcess::NotRunning)
                return ZOV_READ_ERROR;
            if (int status = checkLimits())
                return status;
            process.waitForReadyRead(pollMilliseconds);
        }
        const qint64 count = std::max<qint64>(process.read(next, qint64(size)), 0);
        next += count;
        size -= size_t(count);
    }
    return ZOV_OK;
}

int ZovHelperProgram::readLine(QByteArray *line)
{
    constexpr int longestLine = 1024;
    line->clear();
    for (char letter; line->size() < longestLine; *line += letter) {
        if (int status = read(&letter, 1))
            return status;
        if (letter == '\n')
            break;
    }
    return ZOV_OK;
}

int ZovHelperProgram::finish()
{
    while (process.state() != QProcess::NotRunning && !process.waitForFinished(pollMilliseconds)) {
        if (int status = checkLimits())
            return status;
    }
    return process.exitStatus() == QProcess::NormalExit && process.exitCode() == 0 ? ZOV_OK : ZOV_CODEC_FAILED;
}
