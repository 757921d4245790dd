/*
 * Finds lenses by brand and id in a table read from a text resource. Initialize groups the entries
 * under the brand in lower case, and findLenses picks one group and searches its ids. instance
 * fills the shared table once and hands it out as const.
 */
#include "metadata/exif/mylensid.h"

#include "platform/trace.h"

const MyLensID *MyLensID::instance()
{
    // C++ runs this initializer once, even when several threads arrive together, and the others
    // wait for the filled table.
    static const MyLensID lenses = [] {
        MyLensID loaded;
        loaded.Initialize();
        return loaded;
    }();
    return &lenses;
}

void LensIDProperties::Initialize()
{
    QFile file(":/lumora/Resources/lensid.txt");
    if (!file.open(QIODevice::ReadOnly | QIODevice::Text)) {
        platform::trace("LensIDProperties::Initialize: Can't open %s\n", qPrintable(file.fileName()));
        // The table stays empty then, and each search finds nothing.
        return;
    }
    int count = 0;
    for (const QString &line : QString::fromUtf8(file.readAll()).split('\n')) {
        // Without a "#" left(-1) keeps the whole line.
        const QStringList cells = line.left(line.indexOf('#')).split(';');
        if (cells.size() != 3 && cells.size() != 4)
            continue;
        // A line of three cells has no type, and the empty default converts to 0.
        table[cells[1].toLower()].append({ cells[0], cells[1], cells[2], cells.value(3).toFloat() });
        ++count;
    }
    platform::trace("%d lenses in database\n", count);
}

QVector<LensEntry> LensIDProperties::findLenses(const QString &brand, const QString &id) const
{
    const QString wanted = id.endsWith(' ') ? id.chopped(1) : id;
    QVector<LensEntry> found;
    // "Canon EOS" is looked up as "canon"; a brand without a space is taken whole.
    for (const LensEntry &lens : table.value(brand.left(brand.indexOf(' ')).toLower())) {
        if (lens.id.contains(wanted, Qt::CaseInsensitive))
            found.append(lens);
    }
    // Callers take the first, and "50 50 1" is also a part of "50 50 149".
    std::stable_partition(found.begin(), found.end(), [&](const LensEntry &lens) { return lens.id == wanted; });
    return found;
}

QStringList LensIDProperties::lensNames(const QString &brand, const QString &id) const
{
    QStringList names;
    for (const LensEntry &lens : findLenses(brand, id))
        names.append(lens.name);
    return names;
}
