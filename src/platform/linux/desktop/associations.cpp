#include "platform/associations.h"

#include "platform/linux/desktop/desktopentry.h"
#include "platform/wholefile.h"

#include <QDir>
#include <QMimeDatabase>
#include <QProcess>
#include <QStandardPaths>

namespace platform {

static const char mainEntry[] = "vistoria.desktop";
static const char slideshowEntry[] = "vistoria-slideshow.desktop";
static const char slideshowExtension[] = "sld";
static const char folderType[] = "inode/directory";
static const char defaultsGroup[] = "Default Applications";
static const char ownTypePrefix[] = "application/x-vistoria-";

static QString applicationsFolder()
{
    return QStandardPaths::writableLocation(QStandardPaths::ApplicationsLocation) + '/';
}

static QString mimeFolder()
{
    return QStandardPaths::writableLocation(QStandardPaths::GenericDataLocation) + "/mime/";
}

static QString ownTypesFile()
{
    return mimeFolder() + "packages/vistoria.xml";
}

static QString defaultsFile()
{
    return QStandardPaths::writableLocation(QStandardPaths::GenericConfigLocation) + "/mimeapps.list";
}

// Empty when the tool is not installed.
static QString runTool(const QString &name, const QStringList &arguments)
{
    QProcess tool;
    tool.start(name, arguments);
    tool.waitForFinished(10000);
    return QString::fromUtf8(tool.readAllStandardOutput()).trimmed();
}

static bool writeLines(const QString &path, const QStringList &lines)
{
    return QDir().mkpath(QFileInfo(path).path()) && platform::writeWholeFile(path, (lines.join('\n') + '\n').toUtf8());
}

static bool removeIfPresent(const QString &path)
{
    return !QFile::exists(path) || QFile::remove(path);
}

static QString escapedValue(QString text)
{
    return text.replace('\\', "\\\\").replace('\n', "\\n").replace('\r', "\\r");
}

static QString quotedArgument(QString text)
{
    for (const QChar special : { '\\', '"', '`', '$' })
        text.replace(special, QString('\\') + special);
    return '"' + text.replace('%', "%%") + '"';
}

static bool writeEntry(const QString &id, const QString &name, const QString &command, const QStringList &types,
    const QStringList &otherLines)
{
    const QStringList lines{ "[Desktop Entry]", "Type=Application", "Name=" + escapedValue(name),
        "Exec=" + escapedValue(command), "Icon=vistoria", "MimeType=" + types.join(';') + ';' };
    return writeLines(applicationsFolder() + id, lines + otherLines);
}

static void refreshApplications()
{
    runTool("update-desktop-database", { applicationsFolder() });
}

static QString typeOf(const QString &extension)
{
    const QMimeType type = mimeTypeByName("file." + extension);
    return type.isDefault() ? ownTypePrefix + extension.toLower() : type.name();
}

static QString entryFor(const QString &extension)
{
    return extension == slideshowExtension ? slideshowEntry : mainEntry;
}

static bool declareOwnTypes(const QStringList &extensions)
{
    QStringList lines{ R"(<?xml version="1.0" encoding="UTF-8"?>)",
        R"(<mime-info xmlns="http://www.freedesktop.org/standards/shared-mime-info">)" };
    for (const QString &extension : extensions) {
        if (typeOf(extension).startsWith(ownTypePrefix)) {
            lines << QString(R"(<mime-type type="%1"><glob pattern="*.%2"/></mime-type>)")
                         .arg(typeOf(extension).toHtmlEscaped(), extension.toHtmlEscaped());
        }
    }
    if (!writeLines(ownTypesFile(), lines << "</mime-info>"))
        return false;
    runTool("update-mime-database", { mimeFolder() });
    return true;
}

static QStringList defaultsFor(const QString &type)
{
    return splitKeyList(readKeyGroup(defaultsFile(), defaultsGroup).value(type));
}

// Every other line of the file belongs to other programs and stays as it is.
static bool setDefaults(const QString &type, const QStringList &entries)
{
    QFile file(defaultsFile());
    if (file.exists() && !file.open(QIODevice::ReadOnly))
        return false;
    QStringList lines = file.isOpen() ? QString::fromUtf8(file.readAll()).split('\n') : QStringList();
    if (!lines.isEmpty() && lines.last().isEmpty())
        lines.removeLast();

    const QString heading = QString("[%1]").arg(defaultsGroup);
    int start = 0;
    while (start < lines.size() && lines[start].trimmed() != heading)
        ++start;
    if (start == lines.size())
        lines << heading;
    for (int i = start + 1; i < lines.size() && !lines[i].startsWith('['); ++i) {
        if (lines[i].section('=', 0, 0).trimmed() == type)
            lines.removeAt(i--);
    }
    if (!entries.isEmpty())
        lines.insert(start + 1, type + '=' + entries.join(';') + ';');
    return writeLines(defaultsFile(), lines);
}

bool registerApplication(
    const QString &program, const QString &name, const QString &comment, const QStringList &extensions)
{
    if (!declareOwnTypes(extensions))
        return false;
    QStringList types;
    for (const QString &extension : extensions) {
        if (extension != slideshowExtension)
            types << typeOf(extension);
    }
    types.removeDuplicates();

    bool written = writeEntry(mainEntry, name, quotedArgument(program) + " %F", types,
        { "Comment=" + escapedValue(comment), "Categories=Graphics;Viewer;" });
    if (written && extensions.contains(slideshowExtension)) {
        written = writeEntry(slideshowEntry, name, quotedArgument(program) + " -slide %f",
            { typeOf(slideshowExtension) }, { "NoDisplay=true" });
    }
    refreshApplications();
    return written;
}

bool unregisterApplication()
{
    const bool removed = removeIfPresent(applicationsFolder() + mainEntry)
        && removeIfPresent(applicationsFolder() + slideshowEntry) && removeIfPresent(ownTypesFile());
    runTool("update-mime-database", { mimeFolder() });
    refreshApplications();
    return removed;
}

bool isDefaultFor(const QString &extension)
{
    return defaultsFor(typeOf(extension)).value(0) == entryFor(extension);
}

bool setDefaultFor(const QString &extension)
{
    // The former opener stays behind ours, and is back once ours is cleared.
    QStringList entries = defaultsFor(typeOf(extension));
    entries.removeAll(entryFor(extension));
    entries.prepend(entryFor(extension));
    return setDefaults(typeOf(extension), entries);
}

bool clearDefaultFor(const QString &extension)
{
    QStringList entries = defaultsFor(typeOf(extension));
    return entries.removeAll(entryFor(extension)) == 0 || setDefaults(typeOf(extension), entries);
}

static QString verbEntry(const QString &verb)
{
    return "vistoria-" + verb + ".desktop";
}

// One entry serves folders, their backgrounds and drives alike.
static bool hasOwnEntry(const QString &className)
{
    return className == "Directory";
}

bool hasFolderVerb(const QString &className, const QString &verb)
{
    return !hasOwnEntry(className) || QFile::exists(applicationsFolder() + verbEntry(verb));
}

bool addFolderVerb(const QString &className, const QString &verb, const QString &label, const QString &program)
{
    if (!hasOwnEntry(className))
        return true;
    const auto folderOpener = [] { return runTool("xdg-mime", { "query", "default", folderType }); };
    const QString former = folderOpener();
    if (!writeEntry(verbEntry(verb), label, quotedArgument(program) + " %f", { folderType }, { "NoDisplay=true" }))
        return false;
    refreshApplications();

    // Where no opener is named, the user's own entries come first, and ours would replace the file manager.
    if (!former.isEmpty() && former != verbEntry(verb) && folderOpener() == verbEntry(verb))
        return setDefaults(folderType, { former });
    return true;
}

bool removeFolderVerb(const QString &className, const QString &verb)
{
    if (!hasOwnEntry(className))
        return true;
    if (!QFile::remove(applicationsFolder() + verbEntry(verb)))
        return false;
    refreshApplications();
    return true;
}

bool openDefaultAppsPage()
{
    const QPair<QString, QStringList> pages[] = {
        { "gnome-control-center", { "default-apps" } },
        { "kcmshell5", { "filetypes" } },
        { "xfce4-mime-settings", {} },
    };
    for (const auto &[program, arguments] : pages) {
        if (!QStandardPaths::findExecutable(program).isEmpty())
            return QProcess::startDetached(program, arguments);
    }
    return false;
}

} // namespace platform
