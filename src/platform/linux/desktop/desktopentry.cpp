/*
 * Reads the desktop's key files, makes commands of application entries, and finds the applications
 * for a type or for a program. All of it rests on readKeyGroup, which serves the entries as well
 * as the lists that assign applications to types. Nothing is kept between calls, so a change on
 * the disk counts from the next call on. An entry that can't be read has no command and is thereby
 * invalid, which is how the searches pass over it.
 */
#include "platform/linux/desktop/desktopentry.h"

#include "platform/components.h"

#include <QDirIterator>
#include <QLocale>
#include <QMimeDatabase>
#include <QRegularExpression>
#include <QStandardPaths>

using platform::DesktopEntry;

// A missing file or group gives an empty hash. If a key comes twice, the last one counts.
QHash<QString, QString> platform::readKeyGroup(const QString &file, const QString &group)
{
    QHash<QString, QString> keys;
    QFile in(file);
    if (file.isEmpty() || !in.open(QIODevice::ReadOnly))
        return keys;
    const QString heading = '[' + group + ']';
    bool inGroup = false;
    while (!in.atEnd()) {
        const QString line = QString::fromUtf8(in.readLine()).trimmed();
        // Only the first "=" divides the line: "Exec=env A=1 viewer" has the value "env A=1
        // viewer". A line with nothing before the "=" is passed over.
        const int equals = line.indexOf('=');
        if (line.startsWith('['))
            inGroup = line == heading;
        else if (inGroup && equals > 0 && !line.startsWith('#'))
            keys.insert(line.left(equals).trimmed(), line.mid(equals + 1).trimmed());
    }
    return keys;
}

QStringList platform::splitKeyList(const QString &value)
{
    // Such lists usually end in ";", which must not make an empty last item: "a;b;" gives two.
    return value.split(';', Qt::SkipEmptyParts);
}

QStringList platform::splitCommand(const QString &line)
{
    // Backslashes are doubled once as in every value, and once more inside quotes.
    const QString text = QString(line).replace("\\\\", "\\");
    // The first group is the inside of a quoted word, the second a bare word. The line "my viewer"
    // %U, with those quotes, gives the two arguments my viewer and %U. An empty pair of quotes
    // remains as an empty argument.
    static const QRegularExpression word(R"re("((?:\\.|[^"\\])*)"|(\S+))re"), escape(R"(\\(.))");
    QStringList arguments;
    for (auto words = word.globalMatch(text); words.hasNext();) {
        const QRegularExpressionMatch match = words.next();
        arguments.append(match.capturedLength(2) ? match.captured(2) : match.captured(1).replace(escape, "\\1"));
    }
    return arguments;
}

DesktopEntry DesktopEntry::read(const QString &file)
{
    const auto keys = readKeyGroup(file, "Desktop Entry");
    const QString locale = QLocale().name();
    DesktopEntry entry;
    entry.id = QFileInfo(file).fileName();
    // The closest language wins: for de_AT that is "Name[de_AT]", then "Name[de]", then "Name".
    entry.name
        = keys.value("Name[" + locale + ']', keys.value("Name[" + locale.section('_', 0, 0) + ']', keys["Name"]));
    entry.icon = keys["Icon"];
    entry.categories = splitKeyList(keys["Categories"]);
    entry.shown = keys["NoDisplay"] != "true";
    entry.needsTerminal = keys["Terminal"] == "true";
    // A hidden entry gets no command, so isValid() turns it down.
    if (keys["Hidden"] != "true")
        entry.command = splitCommand(keys["Exec"]);
    return entry;
}

// Builds the arguments without the program itself, which is the first word. A code for files is
// replaced by all paths, other codes of one letter are dropped, and "100%%" becomes "100%".
static QStringList argumentsFor(const QStringList &command, const QStringList &paths)
{
    static const QRegularExpression code("^%[a-zA-Z]$");
    QStringList arguments;
    bool placed = false;
    for (const QString &word : command.mid(1)) {
        // Local paths are welcome wherever addresses are.
        if (word.compare("%f", Qt::CaseInsensitive) == 0 || word.compare("%u", Qt::CaseInsensitive) == 0) {
            arguments += paths;
            placed = true;
        } else if (!code.match(word).hasMatch()) {
            arguments += QString(word).replace("%%", "%");
        }
    }
    // A command with no place for files gets them at the end.
    return placed ? arguments : arguments + paths;
}

bool DesktopEntry::start(const QStringList &paths) const
{
    if (!isValid())
        return false;
    // Only these two codes take several files at once. For other commands the program is started
    // once for each path, until one start fails.
    if (command.contains("%F") || command.contains("%U"))
        return startProgram(command.first(), argumentsFor(command, paths));
    return std::all_of(paths.begin(), paths.end(),
        [this](const QString &path) { return startProgram(command.first(), argumentsFor(command, { path })); });
}

static QStringList applicationIdsFor(const QString &mimeType)
{
    const auto listed = [&mimeType](const QString &file, const char *group) {
        return platform::splitKeyList(platform::readKeyGroup(file, group).value(mimeType));
    };
    QStringList ids, removed;
    // The order of the files is the order of preference: configuration before the application
    // folders, and within each the user's own folder before the system's.
    const QStringList choices = QStandardPaths::locateAll(QStandardPaths::GenericConfigLocation, "mimeapps.list")
        + QStandardPaths::locateAll(QStandardPaths::ApplicationsLocation, "mimeapps.list");
    for (const QString &file : choices) {
        ids += listed(file, "Default Applications") + listed(file, "Added Associations");
        removed += listed(file, "Removed Associations");
    }
    // The cache holds what the applications declare themselves, so it comes after the choices.
    // Removals are applied only here; an application that one of the choices names stays.
    for (const QString &file : QStandardPaths::locateAll(QStandardPaths::ApplicationsLocation, "mimeinfo.cache")) {
        for (const QString &id : listed(file, "MIME Cache")) {
            if (!removed.contains(id))
                ids += id;
        }
    }
    return ids;
}

QMimeType platform::mimeTypeByName(const QString &path)
{
    return QMimeDatabase().mimeTypeForFile(path, QMimeDatabase::MatchExtension);
}

QVector<DesktopEntry> platform::applicationsFor(const QString &mimeType, bool inherited)
{
    QStringList ids = applicationIdsFor(mimeType);
    for (const QString &ancestor : QMimeDatabase().mimeTypeForName(mimeType).allAncestors()) {
        // Types descend from this one in the end, so its applications would be offered for
        // everything.
        if (inherited && ancestor != "application/octet-stream")
            ids += applicationIdsFor(ancestor);
    }
    // The first occurrence stays, which keeps the order of preference.
    ids.removeDuplicates();

    QVector<DesktopEntry> entries;
    for (const QString &id : qAsConst(ids)) {
        // An id without a file gives an empty path, then no keys and an invalid entry, which is
        // left out.
        const auto entry = DesktopEntry::read(QStandardPaths::locate(QStandardPaths::ApplicationsLocation, id));
        if (entry.isValid())
            entries.append(entry);
    }
    return entries;
}

DesktopEntry platform::applicationOf(const QString &program)
{
    // Only file names are compared, so /usr/bin/viewer also matches an entry that starts plain
    // "viewer".
    const QString name = QFileInfo(program).fileName();
    DesktopEntry unlisted;
    for (const QString &folder : QStandardPaths::standardLocations(QStandardPaths::ApplicationsLocation)) {
        for (QDirIterator files(folder, { "*.desktop" }, QDir::Files, QDirIterator::Subdirectories); files.hasNext();) {
            const DesktopEntry entry = DesktopEntry::read(files.next());
            if (!entry.isValid() || QFileInfo(entry.command.first()).fileName() != name)
                continue;
            if (entry.shown)
                return entry;
            // Kept in case no entry that is shown starts the program.
            unlisted = entry;
        }
    }
    return unlisted;
}
