#include "widgets/commands/toolbarmanager.h"

#include "core/extensions.h"
#include "core/icons.h"
#include "platform/shell.h"
#include "widgets/commands/commandinfo.h"
#include "widgets/commands/customisationfile.h"

ToolBarEntry ToolBarEntry::parse(const QString &line)
{
    ToolBarEntry entry;
    for (const char *kind : { iptcName, xmpName, programName }) {
        if (!line.startsWith(kind))
            continue;
        entry.name = kind;
        if (line.section('=', 0, 0) == kind) {
            const QStringList texts = line.section('=', 1).split(';');
            entry.label = texts.value(0).trimmed();
            entry.target = texts.value(1);
            entry.icon = texts.value(2);
            entry.arguments = texts.value(3);
        }
        return entry;
    }

    const QStringList texts = line.split(';');
    entry.name = (texts.size() == 2 ? texts[0] : line).toLatin1();
    if (texts.size() == 2)
        entry.icon = texts[1].trimmed();
    return entry;
}

QString ToolBarEntry::toLine() const
{
    const QString kind = QString::fromLatin1(name);
    if (!isCustom())
        return icon.isEmpty() ? kind : kind + ';' + icon;
    const QString line = QString("%1=%2;%3;%4").arg(kind, label, target, icon);
    return arguments.isEmpty() ? line : line + ';' + arguments;
}

static ToolBarEntries entriesOf(const QStringList &lines)
{
    ToolBarEntries entries;
    std::transform(lines.begin(), lines.end(), std::back_inserter(entries), ToolBarEntry::parse);
    return entries;
}

static QStringList linesOf(const ToolBarEntries &entries)
{
    QStringList lines;
    for (const ToolBarEntry &entry : entries)
        lines.append(entry.toLine());
    return lines;
}

void ToolBarManager::load(const QString &name)
{
    if (name.isEmpty())
        fileName.clear();
    else if (readFile(customisationPath(name)))
        fileName = customisationName(name);
}

bool ToolBarManager::readFile(const QString &path)
{
    const auto sections = readSections(path, { "[Browser]", "[View]" }, LineRule::exact);
    if (!sections)
        return false;
    browserEntries = entriesOf(sections->at(0));
    viewerEntries = entriesOf(sections->at(1));
    return true;
}

bool ToolBarManager::writeFile(const QString &path, const ToolBarEntries &browser, const ToolBarEntries &viewer)
{
    return writeSections(path, { { "[Browser]", linesOf(browser) }, { "[View]", linesOf(viewer) } });
}

bool ToolBarManager::save(const QString &name, const ToolBarEntries &browser, const ToolBarEntries &viewer)
{
    return writeFile(customisationPath(name), browser, viewer);
}

ToolBarEntries ToolBarManager::definition(const char *menuName, const char *const *defaultList)
{
    ToolBarEntries &entries = usesBrowserSection(menuName) ? browserEntries : viewerEntries;
    if (fileName.isEmpty() && entries.isEmpty()) {
        for (const char *const *name = defaultList; name && *name; ++name)
            entries.append(ToolBarEntry::parse(**name ? *name : separatorName));
    }
    return entries;
}

QIcon ToolBarManager::entryIcon(const ToolBarEntry &entry, int width, int height)
{
    if (hasExtension(entry.icon, { "png" }))
        return QIcon(entry.icon);
    if (!entry.icon.isEmpty())
        return shellIconPixmap(entry.icon, width, height);
    if (entry.name == ToolBarEntry::iptcName || entry.name == ToolBarEntry::xmpName)
        return namedIcon("cmd_editMetadata.png");
    if (entry.name == ToolBarEntry::programName && hasExtension(entry.target, { "lbs" }))
        return namedIcon("cmd_batchConvert.png");
    return {};
}

void ToolBarManager::setIconSet(const QString &name)
{
    if (name.isEmpty())
        return;
    const QString interfaceFolder = QCoreApplication::applicationDirPath() + "/UI/";
    const QSettings sets(interfaceFolder + "toolbar.ini", QSettings::IniFormat);
    const QString folder = interfaceFolder + sets.value(name + "/folder").toString();
    const int size = sets.value(name + "/size").toInt();
    if (size < 16 || !QFileInfo(folder).isDir())
        return;
    iconSize = size;
    iconSetFolder = folder;
}

QPixmap shellIconPixmap(const QString &path, int width, int height)
{
    return platform::fileIcon(path, width, height);
}

#include "moc_toolbarmanager.cpp"
