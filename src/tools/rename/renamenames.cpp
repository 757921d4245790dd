#include "tools/rename/renamenames.h"

#include "core/filenames.h"
#include "core/pathparts.h"
#include "items/templates/templatedata.h"
#include "items/templates/templateengine.h"
#include "items/templates/templatefilecache.h"

#include <QRegExp>
#include <QSet>

#include <algorithm>
#include <cmath>
#include <numeric>

static QString firstLettersUpper(QString name)
{
    QChar previous = ' ';
    for (QChar &character : name) {
        const bool starts = previous.isSpace() || QStringLiteral("(_.!)").contains(previous);
        if (character.isLetter())
            character = starts ? character.toUpper() : character.toLower();
        previous = character;
    }
    return name;
}

static void changeCase(int mode, QString &name, QString &extension)
{
    switch (mode) {
    case RenameOptions::AllLower:
    case RenameOptions::NameLower:
        name = name.toLower();
        break;
    case RenameOptions::AllUpper:
    case RenameOptions::NameUpper:
        name = name.toUpper();
        break;
    case RenameOptions::FirstLettersUpper:
        name = firstLettersUpper(name);
        break;
    }
    switch (mode) {
    case RenameOptions::AllLower:
    case RenameOptions::ExtensionLower:
    case RenameOptions::FirstLettersUpper:
        extension = extension.toLower();
        break;
    case RenameOptions::AllUpper:
    case RenameOptions::ExtensionUpper:
        extension = extension.toUpper();
        break;
    }
}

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

static QString buildNewName(
    const RenameEntry &entry, int counter, const RenameOptions &options, TemplateFileCache *cache)
{
    const int dot = entry.name.lastIndexOf('.');
    QString extension = dot < 0 ? QString() : entry.name.mid(dot + 1);
    QString name = entry.name.left(dot);
    if (!options.nameTemplate.isEmpty()) {
        TemplateData data;
        data.flags = TemplateData::ForFileName;
        data.counter = counter;
        data.fileCache = cache;
        name.clear();
        expandTemplate(name, options.nameTemplate, entry.folder, entry.name, data);
        name = withoutForbiddenCharacters(name);
    }
    if (!options.extension.isEmpty())
        extension = options.extension;
    changeCase(options.caseMode, name, extension);
    if (name.isEmpty())
        name = "file";
    if (!extension.isEmpty())
        name += '.' + extension;
    if (!options.replaced.isEmpty())
        replaceInName(name, options);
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

static void resolveDuplicateNames(QStringList &names, const DuplicateNameOptions &options, bool upperCase)
{
    DuplicateSuffix suffix(options, upperCase);
    if (!suffix.isValid())
        return;
    std::vector<int> order(names.size());
    std::iota(order.begin(), order.end(), 0);
    std::stable_sort(order.begin(), order.end(),
        [&](int one, int other) { return names[one].compare(names[other], Qt::CaseInsensitive) < 0; });

    QSet<QString> taken;
    for (const QString &name : qAsConst(names))
        taken.insert(name.toLower());
    for (size_t first = 0, next; first < order.size(); first = next) {
        const QString name = names[order[first]];
        for (next = first + 1; next < order.size() && !names[order[next]].compare(name, Qt::CaseInsensitive);)
            ++next;
        suffix.makeRoomFor(int(next - first));
        if (next - first < 2)
            continue;
        int value = options.alwaysAdded ? 0 : 1;
        for (size_t i = first + value; i < next; ++i) {
            // Another file may be about to get the name with this number.
            QString numbered = suffix.insertInto(names[order[i]], value++);
            while (numbered != names[order[i]] && taken.contains(numbered.toLower()))
                numbered = suffix.insertInto(names[order[i]], value++);
            taken.insert(numbered.toLower());
            names[order[i]] = numbered;
        }
    }
}

QStringList buildNewNames(const QVector<RenameEntry> &entries, const RenameOptions &options, TemplateFileCache *cache,
    const std::atomic<bool> *stop)
{
    QStringList names;
    int counter = options.start - options.step;
    PathParts previous;
    for (const RenameEntry &entry : entries) {
        if (stop && *stop)
            return {};
        const PathParts parts(entry.folder + entry.name);
        const bool sharesNumber = !names.isEmpty() && !options.ignoreExtension && parts.folder == previous.folder
            && parts.baseName == previous.baseName;
        if (!sharesNumber)
            counter += options.step;
        names.append(buildNewName(entry, counter, options, cache));
        previous = parts;
    }
    const bool lower = options.caseMode == RenameOptions::AllLower || options.caseMode == RenameOptions::NameLower;
    resolveDuplicateNames(names, options.duplicates, !lower);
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
