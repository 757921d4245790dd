#include "tools/rename/renamenames.h"

#include "core/pathparts.h"
#include "disk/sidefiles/companionfiles.h"
#include "disk/sidefiles/shots.h"
#include "items/templates/templatedata.h"
#include "items/templates/templateengine.h"
#include "items/templates/templatefilecache.h"

#include <QRegExp>
#include <QSet>

#include <algorithm>
#include <cmath>
#include <numeric>

static void replaceInName(QString &name, const RenameOptions &options)
{
    const int dot = options.keepExtension ? name.lastIndexOf('.') : -1;
    const QString kept = dot > 0 ? name.mid(dot) : QString();
    name.chop(kept.size());
    if (options.regularExpression)
        name.replace(QRegExp(options.replaced), options.replacement);
    else
        name.replace(
            options.replaced, options.replacement, options.caseSensitive ? Qt::CaseSensitive : Qt::CaseInsensitive);
    name += kept;
}

static QString nameFromTemplate(
    const RenameEntry &entry, int counter, const RenameOptions &options, TemplateFileCache *cache)
{
    TemplateData data;
    data.flags = TemplateData::ForFileName;
    data.counter = counter;
    data.fileCache = cache;
    QString name;
    expandTemplate(name, options.nameTemplate, entry.folder, entry.name, data);
    return name.trimmed().isEmpty() ? QString() : withoutForbiddenCharacters(name);
}

// `templateName` is what the template has given, if there is one.
static QString buildNewName(const RenameEntry &entry, const QString &templateName, const RenameOptions &options)
{
    const int dot = entry.name.lastIndexOf('.');
    QString extension = dot < 0 ? QString() : entry.name.mid(dot + 1);
    const bool usesOldName = options.nameTemplate.isEmpty() || (options.keepUnnamed && templateName.isEmpty());
    QString name = usesOldName ? entry.name.left(dot) : templateName;
    if (!options.extension.isEmpty())
        extension = options.extension.mid(options.extension.startsWith('.'));
    changeCase(options.nameCase, name, extension);
    if (name.isEmpty())
        name = "file";
    if (!extension.isEmpty())
        name += '.' + extension;
    if (!options.replaced.isEmpty()) {
        replaceInName(name, options);
        if (name.startsWith('.') && !entry.name.startsWith('.'))
            name.prepend("file");
    }
    name = withoutForbiddenCharacters(name);
    return options.foldAccents ? foldAccents(name) : name;
}

namespace {

// The part of a suffix that counts: "_##" is "_", two places and nothing behind.
struct DuplicateSuffix {
    DuplicateSuffix(const DuplicateNameOptions &options, bool upperCase)
        : useNumbers(options.useNumbers)
        , firstLetter(upperCase ? 'A' : 'a')
        , start(options.suffix.indexOf('#'))
    {
        if (!isValid())
            return;
        int end = start;
        while (end < options.suffix.size() && options.suffix[end] == '#')
            ++end;
        places = end - start;
        before = options.suffix.left(start);
        behind = options.suffix.mid(end);
    }

    bool isValid() const { return start >= 0; }

    // So many names need so many letters. Later groups keep the width, so that the list looks even.
    void makeRoomFor(int count)
    {
        double capacity = std::pow(26.0, places);
        for (; !useNumbers && count >= capacity; capacity *= 26)
            ++places;
    }

    QString insertInto(const QString &name, int value) const
    {
        const int dot = name.lastIndexOf('.');
        if (dot < 0)
            return name;
        QString text;
        if (useNumbers) {
            text = QString::number(value + 1).rightJustified(places, '0');
        } else {
            for (int i = 0; i < places; ++i, value /= 26)
                text.prepend(QChar(firstLetter + value % 26));
        }
        return name.left(dot) + before + text + behind + name.mid(dot);
    }

    bool useNumbers;
    char firstLetter;
    int start;
    int places = 0;
    QString before, behind;
};

} // namespace

namespace {

// Files that keep one name: those of a shot, and whatever else has had the same.
struct NameUnit {
    QVector<int> entries;
    QStringList names; // the new ones
    QString folder;
    bool hasPicture = false;
    bool changes = false;

    // What nobody else may have, in lower case. A sidecar speaks for all pictures of its base name.
    QStringList claims(const QStringList &wanted) const
    {
        QStringList claims;
        for (const QString &name : wanted) {
            const QString path = folder + name.toLower();
            claims.append(path);
            if (hasPicture && name.contains('.'))
                claims.append(path.left(path.lastIndexOf('.') + 1));
        }
        return claims;
    }
};

} // namespace

static QVector<NameUnit> unitsOf(const QVector<RenameEntry> &entries, const QStringList &names)
{
    QVector<NameUnit> units;
    QHash<QString, int> homes;
    for (int i = 0; i < entries.size(); ++i) {
        const QString &folder = entries[i].folder;
        const QString oldBase = PathParts(folder + entries[i].name).baseName,
                      newBase = PathParts('/' + names[i]).baseName;
        // Two files of one old name may get the same new one, with another extension.
        int unit = -1;
        for (int layer = 0; unit < 0; ++layer) {
            const QString key
                = QStringList{ folder, oldBase.toLower(), newBase.toLower(), QString::number(layer) }.join('/');
            if (!homes.contains(key)) {
                homes.insert(key, units.size());
                units.append(NameUnit());
                units.last().folder = folder;
            }
            if (!units[homes.value(key)].names.contains(names[i], Qt::CaseInsensitive))
                unit = homes.value(key);
        }
        units[unit].entries.append(i);
        units[unit].names.append(names[i]);
        units[unit].hasPicture |= isPictureOrFilm(entries[i].name);
        units[unit].changes |= names[i] != entries[i].name;
    }
    return units;
}

static void resolveDuplicateNames(
    const QVector<RenameEntry> &entries, QStringList &names, const DuplicateNameOptions &options, bool upperCase)
{
    DuplicateSuffix suffix(options, upperCase);
    if (!suffix.isValid())
        return;
    QVector<NameUnit> units = unitsOf(entries, names);
    // Who has the name already keeps it.
    std::stable_partition(units.begin(), units.end(), [](const NameUnit &unit) { return !unit.changes; });
    QHash<QString, int> owners; // by claim: the first of those that want the same
    QMap<int, QVector<int>> rivals;
    for (int i = 0; i < units.size(); ++i) {
        const QStringList claims = units[i].claims(units[i].names);
        int first = i;
        for (const QString &claim : claims)
            first = qMin(first, owners.value(claim, i));
        for (const QString &claim : claims) {
            if (!owners.contains(claim))
                owners.insert(claim, first);
        }
        rivals[first].append(i);
    }
    for (const QVector<int> &equals : qAsConst(rivals)) {
        suffix.makeRoomFor(equals.size());
        int value = options.alwaysAdded ? 0 : 1;
        for (int place = value; place < equals.size() && equals.size() > 1; ++place) {
            const NameUnit &unit = units[equals[place]];
            if (!unit.changes && !options.alwaysAdded)
                continue;
            QStringList numbered, claims;
            const auto isTaken = [&](const QString &claim) { return owners.contains(claim); };
            // Another file may be about to get the name with this number.
            do {
                numbered = unit.names;
                for (QString &name : numbered)
                    name = suffix.insertInto(name, value);
                ++value;
                claims = unit.claims(numbered);
            } while (numbered != unit.names && std::any_of(claims.begin(), claims.end(), isTaken));
            for (int i = 0; i < numbered.size(); ++i)
                names[unit.entries[i]] = numbered[i];
            for (const QString &claim : qAsConst(claims))
                owners.insert(claim, equals[place]);
        }
    }
}

namespace {

struct ShotOfEntry {
    int number = 0;
    QString leader; // whose facts name the shot: the files beside a photo have no date of their own
};

} // namespace

static QVector<ShotOfEntry> shotsOfEntries(const QVector<RenameEntry> &entries)
{
    QHash<QString, QStringList> byFolder;
    for (const RenameEntry &entry : entries)
        byFolder[entry.folder].append(entry.name);
    QHash<QString, ShotOfEntry> found;
    int number = 0;
    for (auto folder = byFolder.cbegin(); folder != byFolder.cend(); ++folder) {
        for (const Shot &shot : shotsOf(*folder)) {
            for (const QString &name : shot.names)
                found.insert(folder.key() + name, { number, shot.names.first() });
            ++number;
        }
    }
    QVector<ShotOfEntry> inOrder;
    for (const RenameEntry &entry : entries)
        inOrder.append(found.value(entry.folder + entry.name));
    return inOrder;
}

QStringList buildNewNames(const QVector<RenameEntry> &entries, const RenameOptions &options, TemplateFileCache *cache,
    const std::atomic<bool> *stop, QStringList *unnamed)
{
    struct Name {
        int counter;
        QString text;
    };
    QStringList names;
    const QVector<ShotOfEntry> shots = shotsOfEntries(entries);
    QHash<int, Name> namesOfShots;
    int counter = 0, next = options.start;
    PathParts previous;
    for (int i = 0; i < entries.size(); ++i) {
        if (stop && *stop)
            return {};
        const RenameEntry &entry = entries[i];
        const PathParts parts(entry.folder + entry.name);
        const bool isNeighbour = i > 0 && parts.folder == previous.folder && parts.baseName == previous.baseName;
        auto known = options.ignoreExtension ? namesOfShots.end() : namesOfShots.find(shots[i].number);
        if (known == namesOfShots.end()) {
            if (options.ignoreExtension || !isNeighbour)
                counter = std::exchange(next, next + options.step);
            const QString text = options.nameTemplate.isEmpty()
                ? QString()
                : nameFromTemplate({ entry.folder, shots[i].leader }, counter, options, cache);
            known = namesOfShots.insert(shots[i].number, { counter, text });
        }
        counter = known->counter;
        if (unnamed && !options.nameTemplate.isEmpty() && known->text.isEmpty())
            unnamed->append(entry.name);
        names.append(buildNewName(entry, known->text, options));
        previous = parts;
    }
    const bool lower = options.nameCase == NameCase::AllLower || options.nameCase == NameCase::NameLower;
    resolveDuplicateNames(entries, names, options.duplicates, !lower);
    return names;
}

QString templateFromFileName(const QString &fileName, int *start)
{
    QString name = fileName.left(fileName.lastIndexOf('.'));
    int end = name.size();
    while (end > 0 && !(name[end - 1] >= '0' && name[end - 1] <= '9'))
        --end;
    int begin = end;
    while (begin > 0 && name[begin - 1] >= '0' && name[begin - 1] <= '9')
        --begin;
    *start = begin < end ? name.mid(begin, end - begin).toInt() : 1;
    if (begin == end)
        return name + '#';
    return name.replace(begin, end - begin, QString(end - begin, '#'));
}
