#include "widgets/commands/shortcutmanager.h"

#include "widgets/commands/commandinfo.h"
#include "widgets/commands/customisationfile.h"

static ShortcutEntries entriesOf(const QStringList &lines)
{
    ShortcutEntries entries;
    for (const QString &line : lines) {
        const QString key = line.section(' ', 1);
        // The windows handle the Delete key themselves, by what has the focus.
        if (key != "Del")
            entries.append({ line.section(' ', 0, 0).toLatin1(), QKeySequence(key, QKeySequence::NativeText) });
    }
    return entries;
}

static QStringList linesOf(const ShortcutEntries &entries)
{
    QStringList lines;
    for (const auto &[command, key] : entries)
        lines.append(QString::fromLatin1(command) + ' ' + key.toString(QKeySequence::PortableText));
    return lines;
}

void ShortcutManager::load(const QString &name)
{
    if (name.isEmpty())
        fileName.clear();
    else if (readFile(customisationPath(name)))
        fileName = customisationName(name);
}

bool ShortcutManager::readFile(const QString &path)
{
    const auto sections = readSections(path, { "[Browser]", "[View]" }, LineRule::simplified);
    if (sections)
        setKeys(entriesOf(sections->at(0)), entriesOf(sections->at(1)));
    return sections.has_value();
}

bool ShortcutManager::writeFile(const QString &path, const ShortcutEntries &browser, const ShortcutEntries &viewer)
{
    return writeSections(path, { { "[Browser]", linesOf(browser) }, { "[View]", linesOf(viewer) } });
}

bool ShortcutManager::save(const QString &name, const ShortcutEntries &browser, const ShortcutEntries &viewer)
{
    return writeFile(customisationPath(name), browser, viewer);
}

void ShortcutManager::setKeys(const ShortcutEntries &browser, const ShortcutEntries &viewer)
{
    browserKeys = browser;
    viewerKeys = viewer;
    std::sort(browserKeys.begin(), browserKeys.end());
    std::sort(viewerKeys.begin(), viewerKeys.end());
}

const ShortcutEntries &ShortcutManager::keys(const char *menuName) const
{
    return usesBrowserSection(menuName) ? browserKeys : viewerKeys;
}

const ShortcutEntry *ShortcutManager::find(const char *menuName, const QByteArray &command) const
{
    const ShortcutEntries &entries = keys(menuName);
    const auto found = std::lower_bound(entries.begin(), entries.end(), command,
        [](const ShortcutEntry &entry, const QByteArray &name) { return entry.first < name; });
    return found != entries.end() && found->first == command ? &*found : nullptr;
}

const QKeySequence &ShortcutManager::shortcut(const char *menuName, const QByteArray &command) const
{
    static const QKeySequence none;
    const ShortcutEntry *entry = find(menuName, command);
    return entry ? entry->second : none;
}

bool ShortcutManager::contains(const char *menuName, const QByteArray &command) const
{
    return find(menuName, command);
}

QKeySequence ShortcutManager::keyInUse(const CommandSet &commands, const QByteArray &command) const
{
    if (const ShortcutEntry *entry = find(commands.menuName, command))
        return entry->second;
    const CommandInfo *row = commands.commands;
    while (row->name && command != row->name)
        ++row;
    return row->key ? QKeySequence(row->key) : QKeySequence();
}

#include "moc_shortcutmanager.cpp"
