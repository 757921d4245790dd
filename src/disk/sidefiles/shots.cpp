/*
 * Groups the file names of a folder into shots: a leading file and what belongs to it. shotsOf()
 * sorts the names by rank, so that possible leaders come first, and then lets each name join the
 * best fitting shot of the same base name or start its own. mayJoin() decides what is allowed and
 * fit() which shot is best. takeFilmsOfPictures() uses the result to separate films from the
 * pictures they go with.
 */
#include "disk/sidefiles/shots.h"

#include "core/extensions.h"
#include "core/filetypemanager.h"
#include "core/knownformats.h"
#include "core/pathparts.h"
#include "disk/sidefiles/companionfiles.h"
#include "disk/sidefiles/sidefile.h"
#include "platform/folderlisting.h"

#include <QHash>
#include <QRegularExpression>
#include <QSet>

#include <algorithm>

static QString baseNameOf(const QString &name)
{
    return PathParts('/' + name).baseName;
}

QString Shot::baseName() const
{
    // The first name is the leader. A shot must therefore never be empty; shotsOf() creates each
    // with one name.
    return baseNameOf(names.first());
}

QString Shot::nameOf(const QString &member, const QString &newBaseName) const
{
    // The leader keeps all that follows its base name: with "a.cr2" and the new base name "b", the
    // member is renamed as a companion of "b.cr2".
    return companionNameFor(member, names.first(), newBaseName + names.first().mid(baseName().size()));
}

// Films and sounds go with a picture, but a picture doesn't go with another.
static bool isPicture(const QString &name)
{
    return isPictureOrFilm(name) && !isBackup(name) && !FileTypeManager::instance()->is(name, FileTypeManager::Video);
}

QSet<QString> takenBaseNames(const QString &folder)
{
    QVector<platform::FolderEntry> entries;
    platform::listFolder(folder, &entries);
    QSet<QString> taken;
    for (const platform::FolderEntry &entry : qAsConst(entries)) {
        // The answer "true" for every name means that the picture needn't exist. A side file
        // "a.jpg.xmp" that was left alone still takes "a", so a new file of that name won't come
        // to share it.
        const QString name = entry.name.toLower(), picture = pictureNamedBy(name, [](const QString &) { return true; });
        if (!entry.facts.isDir)
            taken.insert(baseNameOf(picture.isEmpty() ? name : picture));
    }
    return taken;
}

static bool isPictureBesideRaw(const QString &name)
{
    return hasExtension(name, { "jpg", "jpeg", "jpe", "jif", "jfif", "heic", "heif", "hif" });
}

// "a.jpg" for "a.lmbak.jpg" and "a_1.lmbak.jpg". Without its photo, a backup would end up beside another one.
static QString photoOfBackup(const QString &name, const QSet<QString> &lowerNames)
{
    if (!name.endsWith(backupEnding))
        return QString();
    static const QRegularExpression number("_\\d+$");
    const QString stem = name.chopped(backupEnding.size());
    // The whole stem goes first: "a_1.lmbak.jpg" belongs to "a_1.jpg" if that is in the list, and
    // only otherwise to "a.jpg". The lookup ignores case, but the answer keeps the spelling of the
    // backup.
    for (const QString &base : { stem, QString(stem).remove(number) }) {
        for (const char *extension : { ".jpg", ".jpeg" }) {
            if (lowerNames.contains((base + extension).toLower()))
                return base + extension;
        }
    }
    return QString();
}

// The lower the rank, the earlier shotsOf() places a file, and the first one placed leads. Backups
// are tested first, since they would otherwise pass for pictures by their extension. The ranks are
// indexes into the five lists there.
static int rankOf(const QString &name)
{
    if (isBackup(name))
        return 4;
    if (isCameraRawFile(name))
        return 0;
    return isPictureBesideRaw(name) ? 1 : isPicture(name) ? 2 : isPictureOrFilm(name) ? 3 : 4;
}

static bool isCompanionByRule(const QString &name, const QString &leader)
{
    // What follows the base name and its dot: "jpg" for "a.jpg" beside the leader "a.cr2".
    const QString ending = name.mid(baseNameOf(leader).size() + 1);
    return CompanionFiles::instance()
        ->companionSuffixes(PathParts('/' + leader).extension)
        .contains(ending, Qt::CaseInsensitive);
}

static bool mayJoin(const QString &name, const Shot &shot)
{
    // Where names differ by case, "A.jpg" and "a.jpg" are two photos.
    const auto isTwin = [&](const QString &member) { return member.compare(name, Qt::CaseInsensitive) == 0; };
    // The same test keeps a name that is listed twice out of its own shot.
    if (std::any_of(shot.names.begin(), shot.names.end(), isTwin))
        return false;
    const QString &leader = shot.names.first();
    // Anything that isn't a picture may join. Two pictures need a raw leader with a JPEG or HEIF
    // file, or a rule of the user in either direction. Without such a rule, "a.jpg" and "a.png"
    // are two shots.
    return !isPicture(name) || !isPicture(leader) || (isCameraRawFile(leader) && isPictureBesideRaw(name))
        || isCompanionByRule(name, leader) || isCompanionByRule(leader, name);
}

// How well a file fits into a shot of the same base name; 0 when it doesn't.
static int fit(const QString &name, const QString &baseName, const QString &picture, const Shot &shot)
{
    if (PathParts('/' + name).extension.isEmpty() || !mayJoin(name, shot))
        return 0;
    // From 1 for the base name alone to 5. With the shots "a.jpg" and "A.JPG", a side file
    // "a.jpg.xmp" that names "a.jpg" gets 1 + 1 + 2 + 1 = 5 for the first and 1 + 0 + 2 + 0 = 3
    // for the second.
    return 1 + (shot.baseName() == baseName) + 2 * shot.names.contains(picture, Qt::CaseInsensitive)
        + shot.names.contains(picture);
}

QVector<Shot> shotsOf(const QStringList &names)
{
    QHash<QString, int> places;
    QSet<QString> lowerNames;
    QVector<QStringList> byRank(5);
    for (int i = 0; i < names.size(); ++i) {
        places.insert(names[i], i);
        lowerNames.insert(names[i].toLower());
        byRank[rankOf(names[i])].append(names[i]);
    }

    QVector<Shot> shots;
    // Holds indexes into shots, which stay valid while that vector grows.
    QHash<QString, QVector<int>> sameBase; // in lower case
    for (const QStringList &equals : qAsConst(byRank)) {
        for (const QString &name : equals) {
            QString picture = photoOfBackup(name, lowerNames);
            if (picture.isEmpty())
                picture = pictureNamedBy(name, [&](const QString &other) { return lowerNames.contains(other); });
            // The base name of the picture that is meant, not of the side file: "a.jpg(1).json" is
            // filed under "a(1)" if "a(1).jpg" is in the list.
            const QString base = baseNameOf(picture.isEmpty() ? name : picture);
            QVector<int> &candidates = sameBase[base.toLower()];
            const auto fits = [&](int shot) { return fit(name, base, picture, shots[shot]); };
            const auto best = std::max_element(
                candidates.begin(), candidates.end(), [&](int one, int other) { return fits(one) < fits(other); });
            // The best may still be 0, when no shot accepts the file. Among equals, max_element()
            // picks the shot that was created first.
            if (best != candidates.end() && fits(*best) > 0) {
                shots[*best].names.append(name);
                continue;
            }
            candidates.append(shots.size());
            shots.append(Shot{ { name } });
        }
    }
    // Ranking has changed the order, so shots are sorted by their earliest member in the input.
    // "a.jpg", "b.jpg", "a.cr2" gives the shot of "a.cr2" first, as its "a.jpg" was at place 0.
    const auto firstPlace = [&](const Shot &shot) {
        int first = names.size();
        for (const QString &name : shot.names)
            first = qMin(first, places.value(name));
        return first;
    };
    std::sort(shots.begin(), shots.end(),
        [&](const Shot &one, const Shot &other) { return firstPlace(one) < firstPlace(other); });
    return shots;
}

QStringList takeFilmsOfPictures(QStringList *paths)
{
    // Each folder is grouped by itself, since equal names in different folders don't belong
    // together.
    QHash<QString, QStringList> namesByFolder;
    for (const QString &path : qAsConst(*paths))
        namesByFolder[folderOfPath(path)].append(fileNameOfPath(path));
    QSet<QString> films;
    for (auto folder = namesByFolder.begin(); folder != namesByFolder.end(); ++folder) {
        for (const Shot &shot : shotsOf(*folder)) {
            // A film that leads its shot has no picture to go with and stays in the list.
            for (const QString &name : isPicture(shot.names.first()) ? shot.names : QStringList()) {
                if (FileTypeManager::instance()->is(name, FileTypeManager::Video))
                    films.insert(folder.key() + name);
            }
        }
    }
    // Both parts keep their order. The films are copied out before erase() drops them from the
    // caller's list.
    const auto first = std::stable_partition(
        paths->begin(), paths->end(), [&](const QString &path) { return !films.contains(path); });
    const QStringList taken(first, paths->end());
    paths->erase(first, paths->end());
    return taken;
}
