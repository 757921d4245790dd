/*
 * Finds the files that belong to a picture or film, such as sidecars, a raw file's JPEG and
 * backups, and the pictures to which such a file belongs. CompanionFiles turns the user's rules
 * into suffixes for each extension, and CompanionFinder looks for these in folder listings that it
 * reads once and keeps. companions gives the files of one picture, ownersByName turns that round
 * for a whole folder, and followers, isShared and leftSidecars decide by the owners. A finder
 * doesn't notice later changes on the disk, so it should be short-lived.
 */
#include "disk/sidefiles/companionfiles.h"

#include "core/extensions.h"
#include "core/filetypemanager.h"
#include "core/jobsettings.h"
#include "core/knownformats.h"
#include "core/pathparts.h"
#include "disk/sidefiles/shots.h"
#include "disk/sidefiles/sidefile.h"
#include "platform/folderlisting.h"
#include "widgets/readerthread.h"

#include <QElapsedTimer>
#include <QRegularExpression>
#include <QSettings>

// What "{raw}" stands for in a rule. In lower case, as companionSuffixes looks them up that way.
static const char *const rawExtensions[] = { "crw", "nef", "mos", "raf", "mrw", "orf", "ori", "pef", "srf", "x3f",
    "cr2", "cr3", "dcr", "dng", "arw", "srw", "3fr", "rw2", "rwl", "rwz", "fff", "nrw" };

static QStringList partsOf(const QString &list)
{
    return list.split(';', Qt::SkipEmptyParts);
}

static QString withExtension(QString text, const QString &extension)
{
    return text.replace(QLatin1String("{ext}"), extension);
}

QList<CompanionRule> CompanionFiles::defaultRules()
{
    // The general rule has to stay first, since readSettings takes it from there.
    return { { "*", "{ext}.xmp;xmp" }, { "{raw}", "jpg" }, { "{raw}", "lmnr;pp3;on1;fp1" }, { "jpg", "exf" } };
}

void CompanionFiles::readSettings(QSettings &settings)
{
    // Read before beginGroup, which would put "Companion" in front of the key.
    const QString version = settings.value("General/version").toString();
    settings.beginGroup("Companion");
    useForDelete = settings.value("useForDelete", false).toBool();
    useForOther = settings.value("useForOther", false).toBool();
    // A stored empty list means that the user wants no rules; only a missing one gives the
    // defaults.
    const bool hasList = settings.contains("list");
    const QVariantList stored = settings.value("list").toList();
    settings.endGroup();

    QList<CompanionRule> rules;
    bool hasGeneralRule = false;
    for (const QVariant &element : stored) {
        const QStringList texts = element.toStringList();
        if (texts.size() != 2)
            continue;
        rules.append({ texts[0], texts[1] });
        hasGeneralRule |= texts[0] == "*";
    }
    // Settings marked as 0.99 may have a list without a "*" rule, and the default one is then put
    // in front.
    if (version.startsWith("0.99.") && !hasGeneralRule)
        rules.prepend(defaultRules().first());
    setRules(hasList ? rules : defaultRules());
}

void CompanionFiles::writeSettings(QSettings &settings) const
{
    QVariantList list;
    // Each rule becomes a list of two strings, the only shape that readSettings accepts.
    for (const CompanionRule &rule : rules())
        list.append(QVariant(QStringList{ rule.first, rule.second }));
    settings.beginGroup("Companion");
    settings.setValue("useForDelete", useForDelete);
    settings.setValue("useForOther", useForOther);
    settings.setValue("list", list);
    settings.endGroup();
}

void CompanionFiles::setRules(const QList<CompanionRule> &rules)
{
    // The rules are kept as given for saving; map and extensions are derived from them and rebuilt
    // here.
    ruleList = rules;
    map.clear();
    const auto merge = [this](const QString &key, const QString &list) {
        // Under "*" the "{ext}" must stay, because the extension is known only when a file is
        // asked about. Rules with the same key are joined: the defaults give "nef" the list
        // "jpg;lmnr;pp3;on1;fp1".
        const QString text = key == "*" ? list : withExtension(list, key);
        map[key] = map.contains(key) ? map.value(key) + ';' + text : text;
    };
    for (const CompanionRule &rule : qAsConst(ruleList)) {
        if (rule.first != "{raw}") {
            merge(rule.first, rule.second);
            continue;
        }
        for (const char *extension : rawExtensions)
            merge(extension, rule.second);
    }
    extensions.clear();
    for (const QString &list : qAsConst(map)) {
        // Only what follows the last dot counts: "{ext}.xmp" adds "xmp".
        for (const QString &suffix : partsOf(list))
            extensions.insert(suffix.section('.', -1).toLower());
    }
}

bool CompanionFiles::isCompanionExtension(const QString &extension) const
{
    return extensions.contains(extension.toLower());
}

QStringList CompanionFiles::companionSuffixes(const QString &extension) const
{
    QStringList suffixes;
    // Without an extension these are the suffixes of all rules, with "{ext}" still unreplaced.
    if (extension.isEmpty()) {
        for (const QString &list : map)
            suffixes += partsOf(list);
        suffixes.removeDuplicates();
        return suffixes;
    }

    suffixes = partsOf(withExtension(map.value("*"), extension));
    const QString lower = extension.toLower();
    for (const QString &part : partsOf(map.value(lower))) {
        // The map has "jpg.pp3" in lower case, so "JPG" gets "JPG.pp3" as well, spelled like the
        // file itself.
        if (part.startsWith(lower))
            suffixes.append(extension + part.mid(lower.size()));
        suffixes.append(part);
    }
    return suffixes;
}

QHash<QString, QStringList> CompanionFiles::extensionHash() const
{
    QHash<QString, QStringList> hash;
    for (auto list = map.begin(); list != map.end(); ++list) {
        const QStringList parts = partsOf(list.value());
        if (!parts.isEmpty())
            hash.insert(list.key(), parts);
    }
    return hash;
}

// What a phone has done to "IMG_1.HEIC" is kept in "IMG_1.AAE".
static bool isPhoneEdit(const QString &name)
{
    return hasExtension(name, { "aae" });
}

CompanionFinder::CompanionFinder(const QStringList &unlisted)
{
    // These count as present although the disk may no longer have them. That way the side files of
    // a deleted picture can still be traced to it.
    for (const QString &path : unlisted)
        this->unlisted[folderOfPath(path)].append(fileNameOfPath(path));
}

const CompanionFinder::Listing &CompanionFinder::listingOf(const QString &folder)
{
    auto known = folders.find(folder);
    if (known != folders.end())
        return *known;
    known = folders.insert(folder, {});
    // What is moved or renamed must not lose its sidecars, so the answer is waited for.
    runLongReading(QString(), [&](LongWork &) {
        QElapsedTimer timer;
        timer.start();
        QVector<platform::FolderEntry> entries;
        platform::listFolder(folder, &entries, true);
        // A path given as unlisted may still be on the disk, hence the removal of duplicates
        // below.
        QStringList names = unlisted.value(folder);
        for (const platform::FolderEntry &entry : qAsConst(entries)) {
            if (entry.facts.isFile)
                names.append(entry.name);
        }
        names.removeDuplicates();
        for (const QString &name : qAsConst(names)) {
            // The keys are in lower case and may occur several times, as "a.jpg" and "A.jpg" can
            // lie side by side on some disks.
            known->byName.insert(name.toLower(), name);
            known->byBaseName.insert(PathParts(folder + name).baseName.toLower(), name);
        }
        // Needs the complete byName, in which it looks for the pictures.
        addNamedPictures(folder, *known);
        spentMs += timer.elapsed();
    });
    return *known;
}

QStringList CompanionFinder::ownersByName(const QString &path)
{
    const QString folder = folderOfPath(path);
    listingOf(folder);
    Listing &listing = folders[folder];
    // Each photo only knows its own side files, so all are asked. Whoever reads a single sidecar doesn't need that.
    if (!std::exchange(listing.hasOwners, true)) {
        runLongReading(QString(), [&](LongWork &) {
            for (const QString &name : qAsConst(listing.byName)) {
                // Only files that can have side files are asked; for others companions would call
                // this method itself. Beside "a.nef" and "a.jpg", "a.xmp" gets both as owners.
                for (const QString &companion : hasSideFiles(name) ? companions(folder, name) : QStringList())
                    listing.owners[companion].append(folder + name);
            }
        });
    }
    return listing.owners.value(fileNameOfPath(path));
}

// Raw developers keep the edits of a second version of "a.jpg" in "a_01.jpg.xmp".
static const QRegularExpression &versionNumber()
{
    // Finds "_01" in "trip_01.jpg", but nothing in "trip_1.jpg" or "trip_01.jpg.xmp", as only the
    // last extension may follow.
    static const QRegularExpression number(R"(_\d\d(?=\.[^.]+$))");
    return number;
}

QString plainXmpProperty(const QByteArray &packet, const QByteArray &name)
{
    // Takes both spellings of a property, name="value" and <name>value</name>. Entities in the
    // value stay as they are.
    static const QRegularExpression value(R"re(^\s*(?:=\s*["']|>)([^"'<]*))re");
    constexpr int longest = 1024;
    // A text may hold the name, too.
    for (int found = packet.indexOf(name); found >= 0; found = packet.indexOf(name, found + 1)) {
        const auto match = value.match(QString::fromUtf8(packet.mid(found + name.size(), longest)));
        // After the name in a closing tag there is a ">" too, and what follows it isn't the value.
        const bool isEndOfElement = found > 0 && packet[found - 1] == '/';
        if (match.hasMatch() && !isEndOfElement)
            return match.captured(1);
    }
    return QString();
}

// There a sidecar notes what it knows of its picture.
static QByteArray beginningOf(const QString &sidecar)
{
    // Enough for a sidecar's notes, while a huge file isn't read whole. One that can't be opened
    // gives an empty array, as if it noted nothing.
    constexpr qint64 longest = 1 << 20;
    QFile file(sidecar);
    return file.open(QIODevice::ReadOnly) ? file.read(longest) : QByteArray();
}

// "trip_01.jpg.xmp" holds the edits of a second version of "trip.jpg", or those of a "trip_01.jpg" that has gone. Raw
// developers, who alone make versions, note the file from which one comes.
static bool isOfVersion(const QString &sidecar, const QString &picture)
{
    static const QRegularExpression origin(R"(\bDerivedFrom(?:="|>)([^"<\s][^"<]*))");
    const QString name = origin.match(QString::fromUtf8(beginningOf(sidecar))).captured(1);
    // If "trip_01.jpg.xmp" notes "trip.jpg", it is a version of that. If it notes "trip_01.jpg",
    // it belongs to the picture that has gone, not to "trip.jpg". For "trip_01_02.jpg.xmp" the
    // same note is right, as there the picture itself is "trip_01.jpg".
    return !name.isEmpty() && (!name.contains(versionNumber()) || !name.compare(picture, Qt::CaseInsensitive));
}

void CompanionFinder::addNamedPictures(const QString &folder, Listing &listing)
{
    // The name must be in lower case, like the keys of byName.
    const auto exists = [&](const QString &name) { return listing.byName.contains(name); };
    for (const QString &name : qAsConst(listing.byName)) {
        if (!hasExtension(name, { "xmp", "json" }) && !isPhoneEdit(name))
            continue;
        const QString picture = pictureNamedBy(name, exists);
        // The number takes three characters. For "trip_01.jpg.xmp" and "trip.jpg" the first 11 are
        // "trip_01.jpg", which without "_01" is the picture's name. "trip.jpg.xmp" gives
        // "trip.jpg.xm" and is no version.
        const bool isVersion
            = !name.left(picture.size() + 3).remove(versionNumber()).compare(picture, Qt::CaseInsensitive);
        if (picture.isEmpty() || (isVersion && !isOfVersion(folder + name, picture)))
            continue;
        listing.byPicture.insert(picture.toLower(), name);
        listing.pictures.insert(name, picture);
    }
}

QString CompanionFinder::find(const QString &folder, const QString &name)
{
    // The exact spelling wins, then one that differs in case; without either the result is empty,
    // which callers filter out.
    const QStringList spellings = listingOf(folder).byName.values(name.toLower());
    return spellings.contains(name) ? name : spellings.value(0);
}

bool CompanionFinder::isNamedAfterOther(const QString &folder, const QString &companion, const QString &fileName)
{
    // Where "A.jpg" and "a.jpg" both exist, "A.jpg.xmp" belongs to the first alone. If there is no
    // "A.jpg", "a.jpg" may have it.
    const QString owner = listingOf(folder).pictures.value(companion, companion.left(fileName.size()));
    return owner != fileName && !owner.compare(fileName, Qt::CaseInsensitive) && find(folder, owner) == owner;
}

QStringList CompanionFinder::companions(const QString &folder, const QString &fileName)
{
    const PathParts file(folder + fileName);
    QStringList names;
    if (file.extension.isEmpty())
        return names;
    for (const QString &suffix : CompanionFiles::instance()->companionSuffixes(file.extension)) {
        // For "a.nef" the default rules look for "a.nef.xmp", "a.xmp" and "a.jpg", among others.
        names.append(find(folder, file.baseName + '.' + suffix));
        // Raw developers don't agree on "a.pp3" and "a.dng.pp3".
        if (!isPictureOrFilm('.' + suffix))
            names.append(find(folder, fileName + '.' + suffix));
    }
    // Adds files that the rules don't know but that name this picture themselves, such as
    // "IMG_1.AAE" or "a.jpg.json".
    names += listingOf(folder).byPicture.values(fileName.toLower());
    names.removeDuplicates();
    names.removeAll(QString());
    // A general rule for "xmp" makes "a.xmp" find itself.
    names.removeAll(fileName);
    const auto isOthers = [&](const QString &name) { return isNamedAfterOther(folder, name, fileName); };
    names.erase(std::remove_if(names.begin(), names.end(), isOthers), names.end());
    // "a.txt" has "a.xmp" only where no photo has it.
    const auto isOfPhoto = [&](const QString &name) { return !ownersByName(folder + name).isEmpty(); };
    // This goes one level deep at most, since ownersByName asks only files that skip this step.
    if (!hasSideFiles(fileName))
        names.erase(std::remove_if(names.begin(), names.end(), isOfPhoto), names.end());
    return names;
}

QStringList CompanionFinder::followers(const QString &folder, const QString &fileName, const QSet<QString> &chosenPaths)
{
    QStringList names = companions(folder, fileName);
    if (!CompanionFiles::instance()->useForOther) {
        // With the option off, "a.nef" still takes its "a.xmp" along, but "a.jpg" stays, and a
        // file that can't have side files takes nothing.
        const auto stays = [&](const QString &name) { return !hasSideFiles(fileName) || isPictureOrFilm(name); };
        names.erase(std::remove_if(names.begin(), names.end(), stays), names.end());
    }
    const QString path = folder + fileName;
    // Holds its own copy of the companions, as names is thinned out below while this is still in
    // use.
    const auto leaves = [&, companions = names](const QString &other) {
        return other == path || chosenPaths.contains(other) || companions.contains(fileNameOfPath(other));
    };
    // Beside a raw file, a JPEG with an "a.jpg.xmp" doesn't read the raw file's "a.xmp". By itself it would.
    const bool hasOwnSidecar = names.contains(fileName + ".xmp", Qt::CaseInsensitive) && !isCameraRawFile(fileName)
        && !ownsBaseName(folder, fileName);
    const auto isOthers = [&](const QString &name) {
        const QStringList owners = ownersOf(folder + name, leaves);
        const int leaving = int(std::count_if(owners.begin(), owners.end(), leaves));
        // A companion without other owners goes along. A shared one goes too if one of its owners
        // leaves, except for the raw file's sidecar beside such a JPEG. If "a.xmp" notes that it
        // is meant for NEF, ownersOf gives just "a.nef", so it doesn't follow "a.jpg" alone.
        return leaving < owners.size() && (leaving == 0 || (hasOwnSidecar && hasExtension(name, { "xmp" })));
    };
    names.erase(std::remove_if(names.begin(), names.end(), isOthers), names.end());
    return names;
}

QStringList CompanionFinder::backups(const QString &folder, const QString &fileName)
{
    // This first place stays in the list even when it is empty, because the loop below counts from
    // the size.
    QStringList names{ find(folder, fileName + exifToolBackupEnding) };
    if (isNamedAfterOther(folder, names.first(), fileName))
        names.first().clear();
    const QString first = backupStem(fileName);
    // Tries the stem itself, then "_1", "_2" and so on: with two names in the list the next number
    // is 1. The first gap ends the series.
    for (QString stem = first; !stem.isEmpty(); stem = first + '_' + QString::number(names.size() - 1)) {
        // "a_1.lmbak.jpg" may also be the first one of "a_1.jpg".
        const bool isOthers = stem != first && !(find(folder, stem + ".jpg") + find(folder, stem + ".jpeg")).isEmpty();
        names.append(isOthers ? QString() : find(folder, stem + backupEnding));
        if (names.last().isEmpty())
            break;
    }
    names.removeAll(QString());
    return names;
}

QStringList CompanionFinder::ownersOf(const QString &path, const std::function<bool(const QString &path)> &leaves)
{
    const QStringList owners = ownersByName(path);
    const int leaving = int(std::count_if(owners.begin(), owners.end(), leaves));
    // The sidecar is opened only if its note can change the answer, that is when some owners leave
    // and others stay.
    if (leaving == 0 || leaving == owners.size() || !hasExtension(path, { "xmp" }))
        return owners;
    QString extension;
    runLongReading(QString(),
        [&](LongWork &) { extension = plainXmpProperty(beginningOf(path), "photoshop:SidecarForExtension"); });
    const auto isMeant = [&](const QString &owner) { return owner.endsWith('.' + extension, Qt::CaseInsensitive); };
    const auto meant = std::find_if(owners.begin(), owners.end(), isMeant);
    // A note that is missing or fits no owner leaves the sidecar to all of them.
    return meant == owners.end() ? owners : QStringList(*meant);
}

bool CompanionFinder::isShared(const QString &path, const QSet<QString> &leavingPaths)
{
    const auto leaves = [&](const QString &owner) { return leavingPaths.contains(owner); };
    const QStringList owners = ownersOf(path, leaves);
    // A file without owners isn't shared, as all_of is true for an empty list.
    return !std::all_of(owners.begin(), owners.end(), leaves);
}

bool CompanionFinder::belongsToAny(const QString &path, const QSet<QString> &pictures)
{
    const auto isGiven = [&](const QString &owner) { return pictures.contains(owner); };
    const QStringList owners = ownersOf(path, isGiven);
    return std::any_of(owners.begin(), owners.end(), isGiven);
}

QStringList CompanionFinder::namesakes(const QString &folder, const QString &fileName)
{
    // Includes the file itself, and names that differ in case.
    QStringList names = listingOf(folder).byBaseName.values(PathParts('/' + fileName).baseName.toLower());
    names.erase(std::remove_if(names.begin(), names.end(), std::not_fn(isPictureOrFilm)), names.end());
    return names;
}

bool CompanionFinder::ownsBaseName(const QString &folder, const QString &fileName)
{
    QStringList others = namesakes(folder, fileName);
    // Removes the file under the spelling that the disk has.
    others.removeAll(find(folder, fileName));
    if (others.isEmpty())
        return true;
    // A raw file owns "a" beside "a.jpg", but not beside another raw file. "a.jpg" owns it if
    // there are only films beside it; of "a.jpg" and "a.png" neither does.
    if (isCameraRawFile(fileName))
        return std::none_of(others.begin(), others.end(), isCameraRawFile);
    const auto isFilm
        = [](const QString &name) { return FileTypeManager::instance()->is(name, FileTypeManager::Video); };
    return !isFilm(fileName) && std::all_of(others.begin(), others.end(), isFilm);
}

QStringList CompanionFinder::leftSidecars(const QString &gonePath, const QSet<QString> &leavingPaths)
{
    const QString folder = folderOfPath(gonePath), name = fileNameOfPath(gonePath);
    QStringList paths;
    for (const QString &companion : hasSideFiles(name) ? companions(folder, name) : QStringList()) {
        // While "a.jpg" remains, the "a.xmp" of a deleted "a.nef" isn't left over, unless it notes
        // that it is meant for NEF.
        if (isSidecar(companion) && !isShared(folder + companion, leavingPaths))
            paths.append(folder + companion);
    }
    return paths;
}

QStringList leftSidecars(const QStringList &gonePaths)
{
    const QSet<QString> gone(gonePaths.begin(), gonePaths.end());
    // The finder must know all the gone files, or they would be missing among the owners.
    CompanionFinder finder(gonePaths);
    QStringList left;
    for (const QString &path : gonePaths)
        left += finder.leftSidecars(path, gone);
    // "a.nef" and "a.jpg" that went together both report "a.xmp".
    left.removeDuplicates();
    return left;
}

QString pictureNamedBy(const QString &sideFile, const std::function<bool(const QString &name)> &exists)
{
    if (isPictureOrFilm(sideFile))
        return QString();
    if (isPhoneEdit(sideFile)) {
        // The first that exists wins, so the order matters where a photo and a film share the
        // name.
        for (const char *extension : { "heic", "jpg", "jpeg", "png", "dng", "mov", "mp4" }) {
            const QString picture = sideFile.left(sideFile.size() - 3) + extension;
            if (exists(picture.toLower()))
                return picture;
        }
        return QString();
    }
    // A number may stand behind the picture's extension: "a.jpg(1).json" names "a(1).jpg". It is
    // taken out here and put back before the last dot once the picture is found.
    static const QRegularExpression number(R"((\(\d+\))\.json$)", QRegularExpression::CaseInsensitiveOption);
    const QRegularExpressionMatch counted = number.match(sideFile);
    QString name = sideFile;
    if (counted.hasMatch())
        name.remove(counted.capturedStart(1), counted.capturedLength(1));
    // Cuts off one ending after another until a picture's name is left. "a.xmp" names none this
    // way and is left to the rules.
    for (int dot = name.lastIndexOf('.'); dot > 0; dot = name.lastIndexOf('.', dot - 1)) {
        QString picture = name.left(dot);
        if (!isPictureOrFilm(picture))
            continue;
        picture.insert(picture.lastIndexOf('.'), counted.captured(1));
        // "trip_01.jpg.xmp" belongs to "trip_01.jpg" if that exists, else to "trip.jpg".
        if (!exists(picture.toLower()))
            picture.remove(versionNumber());
        return exists(picture.toLower()) ? picture : QString();
    }
    return QString();
}

QString companionNameFor(const QString &companion, const QString &oldFileName, const QString &newFileName)
{
    // Must come before the base name is tried, so that the extension changes too: from "a.jpg" to
    // "b.png", "a.jpg.xmp" becomes "b.png.xmp".
    if (companion.startsWith(oldFileName + '.', Qt::CaseInsensitive) || companion == oldFileName + exifToolBackupEnding)
        return newFileName + companion.mid(oldFileName.size());
    if (oldFileName == newFileName)
        return companion;
    const QString oldBase = PathParts(oldFileName).baseName;
    if (!companion.startsWith(oldBase, Qt::CaseInsensitive)) // "a.jpg(1).json" of "a(1).jpg"
        return newFileName + companion.mid(companion.lastIndexOf('.'));
    // Keeps all that follows the base name: "a.xmp" becomes "b.xmp", and "a_01.jpg.xmp" becomes
    // "b_01.jpg.xmp".
    return PathParts(newFileName).baseName + companion.mid(oldBase.size());
}

bool isSidecar(const QString &fileName)
{
    // Apart from "xmp", only files of no known type count, so a JPEG beside a raw file is never
    // taken for a leftover.
    return hasExtension(fileName, { "xmp" })
        || (!hasSideFiles(fileName) && !FileTypeManager::instance()->typeOf(fileName));
}

bool hasSideFiles(const QString &fileName)
{
    // Wider than isPictureOrFilm: files with these extensions can own companions even where that
    // says no.
    return isPictureOrFilm(fileName)
        || hasExtension(
            fileName, { "iiq", "eip", "cap", "gpr", "erf", "mef", "sr2", "dcs", "bay", "ari", "mfw", "ptx" });
}

bool isPictureOrFilm(const QString &fileName)
{
    constexpr uint types = FileTypeManager::Image | FileTypeManager::Video | FileTypeManager::Svg
        | FileTypeManager::PostScript | FileTypeManager::Mng | FileTypeManager::Krita | FileTypeManager::CorelDraw;
    return FileTypeManager::instance()->is(fileName, types) || isCameraRawFile(fileName);
}

bool accompaniesPictures(const QString &fileName)
{
    const auto isCompanion = [&] {
        return isSideFile(fileName) || isPhoneEdit(fileName)
            || CompanionFiles::instance()->isCompanionExtension(fileName.section('.', -1));
    };
    // The picture test comes first because the default rules make "jpg" a companion extension, and
    // a JPEG is still a picture of its own.
    return !isPictureOrFilm(fileName) && isCompanion();
}
