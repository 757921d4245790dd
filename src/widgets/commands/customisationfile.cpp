#include "widgets/commands/customisationfile.h"

#include "core/appsettings.h"
#include "platform/text.h"
#include "platform/wholefile.h"
#include "widgets/commands/commandinfo.h"

QString customisationName(const QString &path)
{
    const QString folder = AppSettings::instance()->userDataFolder();
    return path.startsWith(folder) ? path.mid(folder.size()) : path;
}

QString customisationPath(const QString &name)
{
    return QDir::isAbsolutePath(name) ? name : AppSettings::instance()->userDataFolder() + name;
}

std::optional<QVector<QStringList>> readSections(const QString &path, const QStringList &headings, LineRule rule)
{
    QFile file(path);
    if (path.isEmpty() || !file.open(QIODevice::ReadOnly | QIODevice::Text))
        return std::nullopt;

    const bool exact = rule == LineRule::exact;
    QVector<QStringList> sections(headings.size());
    QStringList *current = nullptr;
    for (const QString &stored : platform::textFromLocal(file.readAll()).split('\n')) {
        const QString line = exact ? stored : stored.simplified();
        const auto heading = std::find_if(headings.begin(), headings.end(),
            [&](const QString &text) { return exact ? line == text : line.startsWith(text); });
        if (heading != headings.end())
            current = &sections[int(heading - headings.begin())];
        else if (current && !line.isEmpty())
            current->append(line);
    }
    // Without any heading it is damaged or another kind of file, and would leave the user with nothing.
    return current ? std::optional(sections) : std::nullopt;
}

bool writeSections(const QString &path, const QVector<FileSection> &sections)
{
    QStringList blocks;
    for (const FileSection &section : sections)
        blocks.append((QStringList(section.heading) + section.lines).join('\n') + '\n');
    return !path.isEmpty()
        && platform::writeWholeFile(path, platform::WriteAs::ownFile(), platform::textToLocal(blocks.join('\n')));
}

bool usesBrowserSection(const char *menuName)
{
    return qstrcmp(menuName, browserCommands.menuName) == 0;
}
