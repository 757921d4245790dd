/*
 * Makes the program known to a Linux desktop for the current user, through desktop entries, a
 * package of MIME types and the list of default applications. registerApplication() declares the
 * types first and then writes entries that name them. setDefaultFor() and clearDefaultFor() change
 * the user's choices through AssociationsFile, which loads the list when constructed and writes it
 * only in save(). The folder verbs have entries of their own. After entries or types have changed,
 * the desktop's tools are run to rebuild their caches.
 */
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
static const char removedGroup[] = "Removed Associations";
// In an entry that registering made, unlike one that an installation put into the same folder.
static const char registeredKey[] = "X-Vistoria-Registered";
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
    // Waits ten seconds at most. A tool that still runs then is killed when the QProcess goes, and
    // the caller gets what it had printed so far.
    tool.waitForFinished(10000);
    return QString::fromUtf8(tool.readAllStandardOutput()).trimmed();
}

static bool writeLines(const QString &path, const QStringList &lines)
{
    // The folder may be missing for a new user, and writing would fail without it.
    return QDir().mkpath(QFileInfo(path).path())
        && platform::writeWholeFile(path, platform::WriteAs::ownFile(), (lines.join('\n') + '\n').toUtf8());
}

static bool removeIfPresent(const QString &path)
{
    // A file that is not there counts as removed, so unregistering can be repeated.
    return !QFile::exists(path) || QFile::remove(path);
}

static QString escapedValue(QString text)
{
    // Backslashes must be doubled first, or those of the new "\n" and "\r" would be doubled as
    // well.
    return text.replace('\\', "\\\\").replace('\n', "\\n").replace('\r', "\\r");
}

static QString quotedArgument(QString text)
{
    // The backslash comes first here, too, so that the ones put before the other characters are
    // not escaped again.
    for (const QChar special : { '\\', '"', '`', '$' })
        text.replace(special, QString('\\') + special);
    // A single percent sign would begin a field code such as %f. writeEntry() then escapes the
    // whole command once more as a value: the path /opt/$x becomes "/opt/\$x" here and "/opt/\\$x"
    // in the entry.
    return '"' + text.replace('%', "%%") + '"';
}

static bool writeEntry(const QString &id, const QString &name, const QString &command, const QStringList &types,
    const QStringList &otherLines)
{
    // The other lines are appended after these and so belong to the same group; they must not
    // repeat one of these keys.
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
    // An extension that the system can't name gets a type of our own: "ABC" becomes
    // "application/x-vistoria-abc".
    const QMimeType type = mimeTypeByName("file." + extension);
    // A system without a list of types knows not even the default one.
    return !type.isValid() || type.isDefault() ? ownTypePrefix + extension.toLower() : type.name();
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
        // A type that was declared by an earlier registering has the same prefix when the system
        // names it, so it is declared again and not lost from the rewritten file.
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

// The lines of the file in which the user and all programs keep their choices. They are bytes, and what isn't
// changed is written back as it was.
class AssociationsFile {
public:
    AssociationsFile()
    {
        QFile file(defaultsFile());
        // A missing file is as good as an empty one. One that exists but can't be read makes
        // save() fail, or the user's choices would be overwritten with ours alone.
        readable = !file.exists() || file.open(QIODevice::ReadOnly);
        if (file.isOpen())
            lines = (before = file.readAll()).split('\n');
    }

    // The first one in the list of a type comes first with the user, too.
    void add(const char *group, const QString &type, const QString &entry)
    {
        // Prevents a second mention and lets an entry further back move to the front. It has to
        // come before findGroup(), because it can take out lines and shift the indices.
        remove(group, type, entry);
        const int start = findGroup(group, true);
        const QByteArray key = type.toUtf8();
        for (int i = start; isInGroup(i); ++i) {
            if (keyOf(lines[i]) == key) {
                // "image/png=a.desktop;" becomes "image/png=vistoria.desktop;a.desktop;".
                lines[i].insert(lines[i].indexOf('=') + 1, entry.toUtf8() + ';');
                return;
            }
        }
        lines.insert(start, key + '=' + entry.toUtf8() + ';');
    }

    // Without a type, from all of them.
    void remove(const char *group, const QString &type, const QString &entry)
    {
        const QByteArray key = type.toUtf8();
        // Without the group, the index is the number of lines and the loop does not start.
        for (int i = findGroup(group, false); isInGroup(i); ++i) {
            const int equals = lines[i].indexOf('=');
            if (equals < 0 || lines[i].startsWith('#') || (!type.isEmpty() && keyOf(lines[i]) != key))
                continue;
            // "image/png=vistoria.desktop;a.desktop;" splits into three parts, the last one empty.
            // Joined again without ours it is "a.desktop;", still with its semicolon.
            QByteArrayList entries = lines[i].mid(equals + 1).split(';');
            const int before = entries.size();
            entries.erase(std::remove_if(entries.begin(), entries.end(),
                              [&](const QByteArray &name) { return name.trimmed() == entry.toUtf8(); }),
                entries.end());
            // A line without the entry is not put together anew, which keeps its bytes as they
            // were.
            if (entries.size() == before)
                continue;
            const QByteArray rest = entries.join(';');
            // A key without entries goes altogether. The index steps back because the next line
            // moves up into this place.
            if (rest.trimmed().isEmpty())
                lines.removeAt(i--);
            else
                lines[i] = lines[i].left(equals + 1) + rest;
        }
    }

    bool save() const
    {
        // Splitting and joining give back the same bytes, so equal content means that nothing has
        // changed. The file is not touched then, nor created if it was missing.
        const QByteArray content = lines.join('\n');
        return readable
            && (content == before
                || (QDir().mkpath(QFileInfo(defaultsFile()).path())
                    && platform::writeWholeFile(defaultsFile(), platform::WriteAs::ownFile(), content)));
    }

private:
    static QByteArray keyOf(const QByteArray &line) { return line.left(line.indexOf('=')).trimmed(); }
    bool isInGroup(int index) const { return index < lines.size() && !lines[index].startsWith('['); }

    // The line after its heading.
    int findGroup(const char *group, bool make)
    {
        const QByteArray heading = '[' + QByteArray(group) + ']';
        for (int i = 0; i < lines.size(); ++i) {
            if (lines[i].trimmed() == heading)
                return i + 1;
        }
        if (!make)
            return lines.size();
        // A last line break leaves an empty last line. It is taken off and added again below the
        // heading, so the index returned lies between the two and the file still ends with a line
        // break.
        if (!lines.isEmpty() && lines.last().isEmpty())
            lines.removeLast();
        lines << heading << QByteArray();
        return lines.size() - 1;
    }

    // The content as it was read, for save() to compare with.
    QByteArray before;
    QByteArrayList lines;
    bool readable;
};

static bool hasInstalledDefault(const QString &type, const QString &except)
{
    const QStringList entries = splitKeyList(readKeyGroup(defaultsFile(), defaultsGroup).value(type));
    // An entry counts only if its file can be found. The list may still name programs that have
    // been removed.
    return std::any_of(entries.begin(), entries.end(), [&except](const QString &entry) {
        return entry != except && !QStandardPaths::locate(QStandardPaths::ApplicationsLocation, entry).isEmpty();
    });
}

static bool isRegistered(const QString &entry)
{
    return readKeyGroup(entry, "Desktop Entry").contains(registeredKey);
}

static QStringList installedEntries()
{
    QStringList entries = QStandardPaths::locateAll(QStandardPaths::ApplicationsLocation, mainEntry);
    // The user's folder can hold either kind under the same name. Only the key tells them apart,
    // and one that registering made is no installation.
    if (isRegistered(applicationsFolder() + mainEntry))
        entries.removeAll(applicationsFolder() + mainEntry);
    return entries;
}

// The entry's lines with others in the place of those that have their keys. Keywords and translations stay.
static QStringList entryLinesWith(const QString &entry, const QStringList &otherLines)
{
    QFile file(entry);
    // An empty result makes registerApplication() write an entry from scratch. That also covers
    // the empty path it passes when nothing is installed.
    if (!file.open(QIODevice::ReadOnly))
        return {};
    // Both go even when no line replaces them. A TryExec naming a program that isn't there would
    // hide the entry, and without MimeType the entry opens nothing, which is what unregistering
    // wants.
    QStringList replaced{ "TryExec", "MimeType" };
    for (const QString &line : otherLines)
        replaced << line.section('=', 0, 0);
    const QStringList before = QString::fromUtf8(file.readAll()).trimmed().split('\n');
    QStringList lines;
    bool inMainGroup = false;
    for (const QString &line : before) {
        const QString key = line.section('=', 0, 0).trimmed();
        if (line.startsWith('['))
            inMainGroup = key == "[Desktop Entry]";
        // Other groups keep all their lines, also an Exec of their own. In the main group
        // "Name[de]" is a different key from "Name".
        if (!inMainGroup || !replaced.contains(key))
            lines << line;
        // The new lines go right below the heading, ahead of any other group, where they would
        // have no effect on the entry itself.
        if (line.startsWith('[') && inMainGroup)
            lines << otherLines;
    }
    return lines;
}

bool registerApplication(
    const QString &program, const QString &name, const QString &comment, const QStringList &extensions)
{
    if (!declareOwnTypes(extensions))
        return false;
    QStringList types;
    for (const QString &extension : extensions) {
        // Slideshows are left to their own entry, which starts the program with another argument.
        if (extension != slideshowExtension)
            types << typeOf(extension);
    }
    const QStringList installed = installedEntries();
    // Types that only an installed entry lists are taken over, as the entry written here takes its
    // place.
    for (const QString &entry : installed)
        types += splitKeyList(readKeyGroup(entry, "Desktop Entry").value("MimeType"));
    types.removeDuplicates();

    // %F stands for all chosen files at once, while the %f of the slideshow entry stands for a
    // single one.
    const QString command = quotedArgument(program) + " %F";
    const QString own = applicationsFolder() + mainEntry;
    const QString registered = QString(registeredKey) + "=true";
    QStringList changes{ "Exec=" + escapedValue(command), "MimeType=" + types.join(';') + ';' };
    // An installation in the user's own folder is changed in place and not marked, so that
    // unregisterApplication() will keep it and only withdraw its types.
    if (!installed.contains(own))
        changes << registered;
    // The user's own entry hides one that was installed for all.
    const QStringList lines = entryLinesWith(installed.value(0), changes);
    bool written = lines.isEmpty() ? writeEntry(mainEntry, name, command, types,
                       { "Comment=" + escapedValue(comment), "Categories=Graphics;Viewer;", registered })
                                   : writeLines(own, lines);
    // The second entry is written only after the first has succeeded. The refresh below runs in
    // either case, since one of them may have been written.
    if (written && extensions.contains(slideshowExtension)) {
        written = writeEntry(slideshowEntry, name, quotedArgument(program) + " -slide %f",
            { typeOf(slideshowExtension) }, { "NoDisplay=true" });
    }
    refreshApplications();
    return written;
}

bool unregisterApplication()
{
    const QString own = applicationsFolder() + mainEntry;
    const bool isInstalled = QFile::exists(own) && !isRegistered(own);
    // An installed entry is written back without its types and stays in the menu, while one of
    // ours is deleted. The steps stop at the first failure, so files named later are then still
    // there.
    const bool removed = (isInstalled ? writeLines(own, entryLinesWith(own, {})) : removeIfPresent(own))
        && removeIfPresent(applicationsFolder() + slideshowEntry) && removeIfPresent(ownTypesFile());
    // An installation for all users stays the opener of its types, and what the user has withdrawn from it stays.
    if (installedEntries().isEmpty() || isInstalled) {
        AssociationsFile file;
        // The empty type stands for all types. Both groups are cleared, so no choice for or
        // against the main entry is left over.
        for (const char *group : { defaultsGroup, removedGroup })
            file.remove(group, QString(), mainEntry);
        file.save();
    }
    runTool("update-mime-database", { mimeFolder() });
    refreshApplications();
    return removed;
}

// Only the first entry of the type counts, which is the place where setDefaultFor() puts ours.
bool isDefaultFor(const QString &extension)
{
    // The system's own answer names any program that is registered when nothing is chosen.
    return splitKeyList(readKeyGroup(defaultsFile(), defaultsGroup).value(typeOf(extension))).value(0)
        == entryFor(extension);
}

bool setDefaultFor(const QString &extension)
{
    // The former opener stays behind ours, and is back once ours is cleared.
    AssociationsFile file;
    // An earlier clearDefaultFor() may have listed our entry as removed, which would contradict
    // the new choice. Both changes reach the file with the one save().
    file.remove(removedGroup, typeOf(extension), entryFor(extension));
    file.add(defaultsGroup, typeOf(extension), entryFor(extension));
    return file.save();
}

bool clearDefaultFor(const QString &extension)
{
    AssociationsFile file;
    // So far this is changed in memory only. hasInstalledDefault() reads the file on disk, where
    // our entry may still stand, and is therefore told to pass over it.
    file.remove(defaultsGroup, typeOf(extension), entryFor(extension));
    // Where nothing else is chosen, being registered would be enough to stay the opener.
    if (!hasInstalledDefault(typeOf(extension), entryFor(extension)))
        file.add(removedGroup, typeOf(extension), entryFor(extension));
    return file.save();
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
    // Classes without an entry of their own answer true, just as adding and removing report
    // success for them without doing anything.
    return !hasOwnEntry(className) || QFile::exists(applicationsFolder() + verbEntry(verb));
}

bool addFolderVerb(const QString &className, const QString &verb, const QString &label, const QString &program)
{
    if (!hasOwnEntry(className))
        return true;
    const auto folderOpener = [] { return runTool("xdg-mime", { "query", "default", folderType }); };
    // Has to be asked before the entry is written, since afterwards the answer may already be
    // ours.
    const QString former = folderOpener();
    if (!writeEntry(verbEntry(verb), label, quotedArgument(program) + " %f", { folderType }, { "NoDisplay=true" }))
        return false;
    refreshApplications();

    // Where no opener is named, the user's own entries come first, and ours would replace the file manager.
    if (former.isEmpty() || former == verbEntry(verb) || folderOpener() != verbEntry(verb))
        return true;
    // Reached only when our entry has displaced a known opener. That one is now named as the
    // default, so folders open as before and ours remains one of the choices.
    AssociationsFile file;
    file.add(defaultsGroup, folderType, former);
    return file.save();
}

bool removeFolderVerb(const QString &className, const QString &verb)
{
    if (!hasOwnEntry(className))
        return true;
    // Unlike with removeIfPresent(), a missing entry is a failure here. A default that
    // addFolderVerb() has named stays in the list.
    if (!QFile::remove(applicationsFolder() + verbEntry(verb)))
        return false;
    refreshApplications();
    return true;
}

bool openDefaultAppsPage()
{
    QVector<QPair<QString, QStringList>> pages{
        { "kcmshell5", { "filetypes" } },
        { "xfce4-mime-settings", {} },
    };
    // Elsewhere these settings end as soon as they are started.
    const QString desktop = qEnvironmentVariable("XDG_CURRENT_DESKTOP");
    // The variable may hold several names, such as "ubuntu:GNOME", so it is searched and not
    // compared.
    if (desktop.contains("GNOME") || desktop.contains("Unity")) {
        const QString panel = "gnome-default-apps-panel.desktop";
        const bool isOwnPanel = !QStandardPaths::locate(QStandardPaths::ApplicationsLocation, panel).isEmpty();
        // Newer ones have it on the page of all programs.
        pages.prepend({ "gnome-control-center", { isOwnPanel ? "default-apps" : "applications" } });
    }
    // The first program that is installed is started, and its result is final: if it can't be
    // started, the next one is not tried.
    for (const auto &[program, arguments] : qAsConst(pages)) {
        if (!QStandardPaths::findExecutable(program).isEmpty())
            return QProcess::startDetached(program, arguments);
    }
    return false;
}

} // namespace platform
