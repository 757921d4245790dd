#include "app/commandline.h"

#include "core/extensions.h"
#include "platform/paths.h"
#include "platform/trace.h"
#include "widgets/diskanswer.h"

static const QLatin1String fileScheme("file://");
// What follows is a path, whatever it begins with.
static const QLatin1String endOfOptions("--");

static std::optional<QString> takeOption(QStringList &arguments, const QString &name)
{
    const int index = arguments.indexOf(name, 1);
    if (index < 0 || index + 1 == arguments.size())
        return std::nullopt;
    arguments.removeAt(index);
    return arguments.takeAt(index);
}

static QString captureOption(const QStringList &arguments)
{
    for (const QString &argument : arguments) {
        if (argument == endOfOptions)
            break;
        if (argument.startsWith("-capture"))
            return argument;
    }
    return {};
}

bool asksForCapture(const QStringList &arguments)
{
    const QString option = captureOption(arguments);
    return option.startsWith("-capture=desktop,") || option.startsWith("-capture=window,");
}

// Empty when nothing is there.
static QString existingPathOf(const QString &argument)
{
    if (!argument.startsWith(fileScheme))
        return platform::existingPath(argument);
    // Some callers put the scheme before a path without encoding it.
    const QString rest = argument.mid(fileScheme.size());
    const QString decoded = platform::existingPath(QUrl::fromPercentEncoding(rest.toUtf8()));
    return decoded.isEmpty() ? platform::existingPath(rest) : decoded;
}

static void collectPaths(const QStringList &arguments, CommandLine &line)
{
    for (const QString &argument : arguments) {
        const QString path = existingPathOf(argument);
        if (path.isEmpty()) {
            line.missing = argument;
            return;
        }
        if (QFileInfo(path).isDir()) {
            line.path = path;
            return;
        }
        line.files.append(path);
    }
}

// Looks for the paths.
static CommandLine read(QStringList arguments)
{
    for (const QString &argument : qAsConst(arguments))
        platform::trace("ARG[] = %s\n", qPrintable(argument));

    CommandLine line;
    const int end = arguments.indexOf(endOfOptions, 1);
    const QStringList paths = end < 0 ? QStringList() : arguments.mid(end + 1);
    if (end > 0)
        arguments.erase(arguments.begin() + end, arguments.end());
    line.english = arguments.contains("-en");
    // Not those that belong to another option.
    for (const char *flag : { "-en", "-noDpiScaling" }) {
        if (const int index = arguments.indexOf(flag, 1); index > 0 && arguments[index - 1] != "-ini")
            arguments.removeAt(index);
    }
    takeOption(arguments, "-ini");
    if (const auto layout = takeOption(arguments, "-layout"))
        line.layout = layout->toInt();

    const int count = arguments.size() - 1;
    const QString first = arguments.value(1);
    if (asksForCapture(arguments)) {
        const QString option = captureOption(arguments);
        line.request = CommandLine::Capture;
        line.captureWindow = option.startsWith("-capture=window,");
        line.path = QFileInfo(option.section(',', 1)).absoluteFilePath();
    } else if ((count == 1 && hasExtension(first, { "sld" })) || (count >= 2 && first == "-slide")) {
        line.request = CommandLine::Slideshow;
        line.path = existingPathOf(arguments.at(qMin(count, 2)));
        if (line.path.isEmpty())
            line.missing = arguments.at(qMin(count, 2));
    } else if (first == "-clipaste") {
        line.request = CommandLine::Paste;
    } else if (count >= 2 && first == "-filelist") {
        line.path = existingPathOf(arguments.at(2));
        line.request = QFileInfo(line.path).isFile() ? CommandLine::FileList : CommandLine::Browse;
        line.listFolder = count > 2 ? existingPathOf(arguments.at(3)) : QDir::currentPath();
    } else if (count == 2 && first == "-browse") {
        line.request = CommandLine::Browse;
        line.path = existingPathOf(arguments.at(2));
        if (line.path.isEmpty())
            line.path = arguments.at(2);
    } else if (!paths.isEmpty() || (count >= 1 && !first.startsWith('-'))) {
        line.request = CommandLine::Paths;
        collectPaths(arguments.mid(1) + paths, line);
    }
    return line;
}

CommandLine CommandLine::parse(const QStringList &arguments)
{
    if (const auto line = askDisk([arguments] { return read(arguments); }))
        return *line;
    CommandLine line;
    line.request = Paths;
    line.missing = arguments.last();
    return line;
}

static QByteArray encode(const QStringList &arguments)
{
    QStringList parts = arguments;
    // The list may hold relative names.
    if (const int option = parts.indexOf("-filelist", 1); option > 0 && option + 1 < parts.size())
        parts.insert(option + 2, QDir::currentPath());
    bool areOptions = true;
    for (int i = 1; i < parts.size(); ++i) {
        if (areOptions && (parts[i].startsWith('-') || parts[i - 1] == "-layout")) {
            areOptions = parts[i] != endOfOptions;
            continue;
        }
        const QString path = existingPathOf(parts[i]);
        if (path.contains('|'))
            parts[i] = fileScheme + QString::fromLatin1(QUrl::toPercentEncoding(path, "/"));
        else if (!path.isEmpty())
            parts[i] = path;
        else if (!parts[i].isEmpty() && !parts[i].startsWith(fileScheme))
            parts[i] = QFileInfo(parts[i]).absoluteFilePath(); // or the receiver might find a namesake
    }
    return parts.join('|').toUtf8();
}

QByteArray encodeArguments(const QStringList &arguments)
{
    return askDisk([arguments] { return encode(arguments); }).value_or(QByteArray());
}

QStringList decodeArguments(const QByteArray &message)
{
    return QString::fromUtf8(message).split('|');
}
