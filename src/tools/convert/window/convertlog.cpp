#include "tools/convert/window/convertlog.h"

#include "core/displaytext.h"
#include "core/knownformats.h"
#include "platform/paths.h"

static int changeInPercent(qint64 before, qint64 after)
{
    return before > 0 ? int(double(after - before) / before * 100) : 0;
}

static QString statusText(int status)
{
    switch (status) {
    case ZOV_NOT_THIS_FORMAT:
        return ConvertLog::tr("not an image");
    case ZOV_CANNOT_OPEN:
        return ConvertLog::tr("open error");
    case ZOV_CANNOT_CREATE:
        return ConvertLog::tr("create error");
    default:
        // The reason is for those who want to know more; a full disk, for one.
        return ConvertLog::tr("failed") + QString(" (%1)").arg(zovGetStatusText(status));
    }
}

static QString failureText(const ConvertOutcome &outcome)
{
    switch (outcome.kind) {
    case ConvertOutcome::SkippedExisting:
        return ConvertLog::tr("skipped, file already exists!");
    case ConvertOutcome::ReadOnlyOriginal:
        return ConvertLog::tr("is write-protected, and can't be overwritten!");
    case ConvertOutcome::OriginalStays:
        return ConvertLog::tr("failed, the original stays");
    default:
        return statusText(outcome.status);
    }
}

QString ConvertLog::loadText(const QString &path)
{
    return platform::nativePath(path) + " : " + tr("loading");
}

QString ConvertLog::loadedText(
    const QString &path, const ConvertThread::MapInfo &info, int status, const QString &reason)
{
    ++loaded;
    QString text = platform::nativePath(path);
    if (info.value("page") > 0)
        text += QString(" (%1)").arg(info.value("page"));
    if (status) {
        loadErrors.append(path);
        return text + " : " + (reason.isEmpty() ? statusText(status) : reason);
    }
    text += QString(" %1x%2x%3").arg(info.value("width")).arg(info.value("height")).arg(info.value("bpp"));
    return text + " : " + tr("loaded");
}

QString ConvertLog::savedText(const QString &path, const ConvertThread::MapInfo &info, const ConvertOutcome &outcome)
{
    const QString prefix = platform::nativePath(path) + " : ";
    if (!outcome.hasFile()) {
        saveErrors.append(path);
        return prefix + failureText(outcome);
    }
    if (outcome == ConvertOutcome::InputCopied)
        return prefix + tr("copied");
    const qint64 before = info.value("isize"), after = info.value("osize");
    totalInputSize += info.value("is_next_page") ? 0 : before;
    totalOutputSize += after;
    const QString part
        = info.value("pictures") > 1 ? ", " + tr("1 of %1 pictures").arg(info.value("pictures")) : QString();
    return prefix + tr("saved") + part
        + QString("\n\t\t%1 -> %2 (%3%)")
              .arg(formatFileSize(before), formatFileSize(after))
              .arg(changeInPercent(before, after));
}

QString ConvertLog::stepFailedText(const QString &path, const QString &step)
{
    stepErrors.append(path + " : " + step);
    return platform::nativePath(path) + " : " + step + " : " + tr("failed");
}

QString ConvertLog::passedOverText(const QStringList &films)
{
    QString text;
    for (const QString &film : films)
        text += platform::nativePath(film) + " : " + tr("passed over, it belongs to a photo") + '\n';
    return text;
}

QString ConvertLog::infoText(const QString &path, const QString &text)
{
    return platform::nativePath(path) + '\n' + text + '\n';
}

QString ConvertLog::errorList() const
{
    const QString rule = QString(92, '-') + '\n';
    const auto section = [&](const QString &title, const QStringList &paths) {
        return paths.isEmpty() ? QString() : '\n' + rule + title + '\n' + paths.join('\n') + '\n';
    };
    const QString errors = section(tr("Loading error(s):"), loadErrors) + section(tr("Saving error(s):"), saveErrors)
        + section(tr("Failed actions:"), stepErrors);
    return errors.isEmpty() ? errors : errors + rule;
}

QString ConvertLog::remainingText(int milliseconds)
{
    const int seconds = qMax(0, milliseconds / 1000);
    if (seconds < 60)
        return tr("%n second(s) remaining", nullptr, seconds);
    if (seconds < 3600)
        return tr("%n minute(s) remaining", nullptr, seconds / 60);
    return tr("%n hour(s) and ", nullptr, seconds / 3600) + tr("%n minute(s) remaining", nullptr, seconds % 3600 / 60);
}

QString ConvertLog::stayedText(int originals)
{
    return originals ? tr("Originals that stayed:") + QString(" %1\n").arg(originals) : QString();
}

QString ConvertLog::changesText(const ConvertSettings &settings)
{
    QStringList steps, lines;
    for (const ProcessEntry &step : settings.actions)
        steps.append(QCoreApplication::translate("Convert", step.process->name()));
    if (!steps.isEmpty())
        lines.append(tr("Actions") + ": " + steps.join(", "));
    if (!settings.keepICC)
        lines.append(tr("Their colours become sRGB"));
    if (!settings.orgDate)
        lines.append(tr("Their files get today's date"));
    if (!settings.keepMeta)
        lines.append(tr("Their metadata go, with the date taken, captions, keywords and stars"));
    // Whatever the files are: a hot folder must not ask anew for each kind.
    const SaveSettings &save = settings.loadOptions.saveSettings;
    if (!save.useOriginalJPEGQuality && (settings.format < 0 || settings.format == knownFormatIndex(KnownFormat::Jpeg)))
        lines.append(tr("JPEG quality: %1").arg(save.JPEGQuality));
    return lines.join('\n');
}

QString ConvertLog::summary(int inputFiles, const ConvertThread::Counts &counts) const
{
    QString text = '\n' + tr("Input files:") + QString(" %1\n").arg(inputFiles);
    const auto line = [&](const QString &title, int count) { text += title + QString(" %1\n").arg(count); };
    line(tr("Extracted pages:"), counts.loadedCount);
    if (const int added = counts.writtenCount - counts.overwrittenCount; added > 0)
        line(tr("New files:"), added);
    if (counts.overwrittenCount)
        line(tr("Overwritten:"), counts.overwrittenCount);
    if (counts.skippedCount)
        line(tr("Skipped:"), counts.skippedCount);
    text += stayedText(counts.stayedOriginals);
    if (totalInputSize > 0) {
        text += '\n' + tr("Total input file size:") + ' ' + formatFileSize(totalInputSize) + '\n';
        text += tr("Total output file size:") + ' ' + formatFileSize(totalOutputSize) + '\n';
        text += tr("File size ratio:") + QString(" %1%\n").arg(changeInPercent(totalInputSize, totalOutputSize));
    }

    const int seconds = int(qMax<qint64>(0, startTime.secsTo(QDateTime::currentDateTime())));
    const QString duration = seconds > 3599
        ? tr("%n hour(s) and ", nullptr, seconds / 3600) + tr("%n minute(s)", nullptr, seconds % 3600 / 60)
        : seconds > 59 ? tr("%n minute(s)", nullptr, seconds / 60)
                       : tr("%n second(s)", nullptr, seconds);
    return text + '\n' + tr("Total Duration:") + ' ' + duration + '\n';
}
