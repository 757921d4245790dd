#include "tools/search/window/searchlist.h"

#include "catalog/cdb.h"
#include "core/appsettings.h"
#include "core/catalogsettings.h"
#include "platform/wholefile.h"

#include <QFile>
#include <QRegularExpression>

static QString filePath()
{
    return AppSettings::instance()->userDataFolder() + "search.ini";
}

// A name may hold "=", and so may the criteria.
static int endOfName(const QString &line)
{
    static const QRegularExpression firstCriterion("=(filename|pathname|recurse) ");
    const int end = line.indexOf(firstCriterion);
    return end >= 0 ? end : line.indexOf('=');
}

// An empty line ends an entry.
QVector<SearchList::Entry> SearchList::parse(const QString &text)
{
    QVector<Entry> entries;
    bool inside = false;
    for (QString line : text.split('\n')) {
        if (line.endsWith('\r'))
            line.chop(1);
        const int end = inside ? 0 : endOfName(line);
        if (line.isEmpty() || end < 0) {
            inside = false;
            continue;
        }
        if (!inside)
            entries.append({ line.left(end), {} });
        entries.last().criteria += line.mid(inside ? 0 : end + 1) + '\n';
        inside = true;
    }
    return entries;
}

QString SearchList::text(const QVector<Entry> &entries)
{
    QString text;
    for (const Entry &entry : entries)
        text += entry.name + '=' + entry.criteria + '\n';
    return text;
}

// False when there is one that can't be read.
bool SearchList::readFile()
{
    QFile file(filePath());
    if (!file.open(QIODevice::ReadOnly))
        return !file.exists();
    QString text = QString::fromUtf8(file.readAll());
    list = parse(text.remove(QChar(QChar::ByteOrderMark)));
    return true;
}

void SearchList::load()
{
    list.clear();
    if (!readFile() || QFile::exists(filePath()) || !catalogSettings().useCatalog)
        return;
    const QList<TextNumber> stored = CDB::instance()->getSavedSearches();
    for (const TextNumber &search : stored)
        list.append({ search.text, CDB::instance()->getSavedSearch(search.number).trimmed() + '\n' });
    if (stored.isEmpty() || !save())
        return;
    for (const TextNumber &search : stored)
        CDB::instance()->deleteSavedSearch(search.number);
}

// The search window of another tab may have stored some since.
bool SearchList::change(const QString &name, const std::function<void(Entry *)> &how)
{
    const bool mayWrite = !isStored || readFile();
    const auto found = std::find_if(list.begin(), list.end(), [&](const Entry &entry) { return entry.name == name; });
    how(found == list.end() ? nullptr : &*found);
    return mayWrite && (isStored = save());
}

bool SearchList::set(const QString &name, const QString &criteria)
{
    return change(name, [&](Entry *entry) {
        if (entry)
            entry->criteria = criteria;
        else
            list.append({ name, criteria });
    });
}

bool SearchList::remove(const QString &name)
{
    return change(name, [&](Entry *entry) {
        if (entry)
            list.removeAt(int(entry - list.constData()));
    });
}

bool SearchList::save() const
{
    return platform::writeWholeFile(filePath(), platform::WriteAs::ownFile(), "\xEF\xBB\xBF" + text(list).toUtf8());
}
