#include "views/files/copyplan.h"

#include "core/catalogsettings.h"
#include "core/extensions.h"
#include "core/filenames.h"
#include "core/filetypemanager.h"
#include "core/knownformats.h"
#include "core/pathparts.h"
#include "disk/sidefiles/companionfiles.h"
#include "disk/sidefiles/shots.h"
#include "disk/sidefiles/sidefile.h"
#include "items/operations/anotherphoto.h"
#include "metadata/writing/sidecars.h"
#include "platform/entrynames.h"
#include "platform/filecopy.h"
#include "platform/lastslash.h"
#include "platform/paths.h"
#include "widgets/longwork.h"

#include <QFileInfo>

#include <optional>

static bool belongsToPhotos(const QString &name)
{
    // Cameras put a small picture, a small copy and subtitles beside a film or a raw file.
    const bool isFromCamera = hasExtension(name, { "thm", "lrv", "srt" });
    return hasSideFiles(name) || accompaniesPictures(name) || isFromCamera
        || FileTypeManager::instance()->is(name, FileTypeManager::Audio);
}

QVector<QVector<int>> shotsAmong(const QStringList &paths)
{
    QHash<QString, int> places;
    QVector<QPair<QString, QStringList>> folders;
    QHash<QString, int> folderPlaces;
    QVector<QVector<int>> shots;
    for (int i = 0; i < paths.size(); ++i) {
        const QString folder = folderOfPath(paths[i]), name = fileNameOfPath(paths[i]);
        if (places.contains(paths[i]) || !belongsToPhotos(name)) {
            shots.append(QVector<int>{ i });
            continue;
        }
        places.insert(paths[i], i);
        if (!folderPlaces.contains(folder)) {
            folderPlaces.insert(folder, folders.size());
            folders.append({ folder, {} });
        }
        folders[folderPlaces.value(folder)].second.append(name);
    }
    for (const auto &[folder, names] : qAsConst(folders)) {
        for (const Shot &shot : shotsOf(names)) {
            shots.append(QVector<int>());
            for (const QString &name : shot.names)
                shots.last().append(places.value(folder + name));
        }
    }
    std::sort(shots.begin(), shots.end(), [](const QVector<int> &one, const QVector<int> &other) {
        return *std::min_element(one.begin(), one.end()) < *std::min_element(other.begin(), other.end());
    });
    return shots;
}

// The pictures whose places are taken by those that come into the folder.
static QSet<QString> replacedBy(const QStringList &paths, const QString &folder, CompanionFinder &finder)
{
    QSet<QString> replaced;
    for (const QString &path : paths) {
        const QString name = fileNameOfPath(path);
        const QString present = isPictureOrFilm(name) ? finder.find(folder, name) : QString();
        if (!present.isEmpty() && folderOfPath(path) != folder)
            replaced.insert(folder + present);
    }
    return replaced;
}

// Where a member of a shot goes. When the JPEG beside a raw file is replaced alone, the raw file keeps its "a.xmp", and
// what the new JPEG brings becomes "a.jpg.xmp". So it does beside another raw photo, as two cards may have counted
// alike. Raw developers look for "a.xmp" alone. Empty: it stays, as the picture has a sidecar of its own.
static QString targetOf(const QString &path, const QStringList &shot, const QString &folder,
    const QSet<QString> &replaced, CompanionFinder &finder)
{
    const QString name = fileNameOfPath(path);
    if (!isSidecar(name)) {
        makeRoomForRawFile(path, folder + name, replaced, finder);
        return folder;
    }
    const auto replaces
        = [&](const QString &member) { return replaced.contains(folder + finder.find(folder, member)); };
    auto picture = std::find_if(shot.begin(), shot.end(), replaces);
    // Beside a film alone, "a.xmp" is that of the photo.
    if (picture == shot.end() && isPictureOrFilm(shot.first()) && !isCameraRawFile(shot.first())
        && !finder.ownsBaseName(folder, shot.first()))
        picture = shot.begin();
    if (picture == shot.end())
        return folder;
    const QString taken = finder.find(folder, name);
    const auto isOthers = [&] {
        const QStringList present = finder.namesakes(folder, name);
        return std::any_of(present.begin(), present.end(), [&](const QString &other) {
            return !replaced.contains(folder + other) && isAnotherPhoto(folderOfPath(path) + *picture, folder + other);
        });
    };
    // Subtitles and a phone's edits speak for no other photo, and are found by their names alone.
    const bool mayMislead = CompanionFiles::instance()->isCompanionExtension(name.section('.', -1));
    if (taken.isEmpty() ? !mayMislead || !isOthers() : !finder.isShared(folder + taken, replaced))
        return folder;
    const QString ownName = *picture + name.mid(name.lastIndexOf('.'));
    if (name == ownName || !shot.contains(ownName, Qt::CaseInsensitive))
        return folder + ownName;
    return isCameraRawFile(shot.first()) ? folder : QString();
}

static QStringList namesOf(const QVector<int> &shot, const QStringList &paths)
{
    QStringList names;
    for (int i : shot)
        names.append(fileNameOfPath(paths[i]));
    return names;
}

// Where folders are merged, their photos meet, too.
static void tellSidecarsApart(CopyRequests &tree, CompanionFinder &finder)
{
    QHash<QString, QVector<int>> folders; // by what they are merged into
    if (tree.first().isFolder && QFileInfo(tree.first().destinationPath).isDir()) {
        for (auto request = tree.begin(); request != tree.end(); ++request) {
            if (!request->isFolder)
                folders[folderOfPath(request->destinationPath)].append(request.key());
        }
    }
    for (auto folder = folders.begin(); folder != folders.end(); ++folder) {
        QStringList paths;
        for (int id : *folder)
            paths.append(tree[id].sourcePath);
        const QSet<QString> replaced = replacedBy(paths, folder.key(), finder);
        for (const QVector<int> &shot : shotsAmong(paths)) {
            for (int i : shot) {
                const QString target = targetOf(paths[i], namesOf(shot, paths), folder.key(), replaced, finder);
                if (!target.isEmpty() && target != folder.key())
                    tree[folder->at(i)].destinationPath = target;
            }
        }
    }
}

QStringList sidecarsBeside(const QStringList &paths, bool move, const LongWork &work)
{
    QStringList sidecars;
    const QSet<QString> chosen(paths.begin(), paths.end());
    QSet<QString> held = chosen;
    CompanionFinder finder;
    for (const QString &path : paths) {
        const QString folder = folderOfPath(path);
        if (work.stop)
            break;
        if (!QFileInfo(path).isFile())
            continue;
        const QString photo = fileNameOfPath(path);
        QStringList names = finder.followers(folder, photo, chosen);
        names.erase(std::remove_if(names.begin(), names.end(), isPictureOrFilm), names.end());
        for (const QString &name : names + (move ? finder.backups(folder, photo) : QStringList())) {
            if (held.contains(folder + name))
                continue;
            sidecars.append(folder + name);
            held.insert(folder + name);
        }
    }
    return sidecars;
}

void CopyPlan::addCopies(
    const QStringList &paths, const QStringList &sources, const QString &folder, const LongWork &work)
{
    const QString target = platform::withLastSlash(folder);
    CompanionFinder finder;
    const QSet<QString> replaced = replacedBy(paths, target, finder);
    for (const QVector<int> &shot : shotsAmong(paths)) {
        const QStringList names = namesOf(shot, paths);
        for (int i : shot) {
            const QString path = platform::withoutLastSlash(sources[i]);
            if (!work.stop && folderOfPath(path) != target)
                add(i, path, targetOf(path, names, target, replaced, finder), false);
        }
    }
}

void CopyPlan::addCopiesAs(
    const QStringList &paths, const QStringList &sources, const QStringList &targets, const LongWork &work)
{
    QStringList places = targets;
    CompanionFinder finder;
    // The others get new names.
    const auto folder
        = std::find_if(targets.begin(), targets.end(), [](const QString &target) { return target.endsWith('/'); });
    const QSet<QString> replaced = folder == targets.end() ? QSet<QString>() : replacedBy(paths, *folder, finder);
    for (const QVector<int> &shot : shotsAmong(paths)) {
        const QStringList names = namesOf(shot, paths);
        for (int i : shot) {
            if (targets[i].endsWith('/'))
                places[i] = targetOf(paths[i], names, targets[i], replaced, finder);
        }
    }
    for (int i = 0; i < sources.size() && !work.stop; ++i)
        add(i, platform::withoutLastSlash(sources[i]), places[i], false);
}

static bool leadsIntoItself(const QString &path, const QString &folder)
{
    const QFileInfo source(path);
    return source.isDir() && !source.isSymLink()
        && platform::pathBelow(QFileInfo(folder).canonicalFilePath(), source.canonicalFilePath());
}

void CopyPlan::addMoves(const QStringList &paths, const QVector<bool> &companions, const QSet<int> &archived,
    const QString &folder, const LongWork &work)
{
    const QSet<QString> taken(paths.begin(), paths.end());
    const QString place = platform::withLastSlash(folder);
    CompanionFinder finder;
    // A JPEG that also belongs to a raw file that stays is copied, and keeps its sidecar.
    QSet<QString> leaving = taken;
    for (int i = 0; i < paths.size(); ++i) {
        if (companions[i] && isPictureOrFilm(paths[i]) && finder.isShared(paths[i], leaving))
            leaving.remove(paths[i]);
    }
    const QSet<QString> replaced = replacedBy(paths, place, finder);
    for (const QVector<int> &members : shotsAmong(paths)) {
        const int shot = members.size() > 1 ? movedShotCount++ : -1;
        const QStringList names = namesOf(members, paths);
        for (int i : members) {
            const QString path = platform::withoutLastSlash(paths[i]);
            if (work.stop || archived.contains(i) || platform::samePath(folderOfPath(path), folder)
                || leadsIntoItself(path, folder))
                continue;
            // What belongs to a file that goes and to one that stays is copied. A chosen picture goes.
            const bool goesAlong = companions[i] || !isPictureOrFilm(path);
            const bool isShared = goesAlong && finder.belongsToAny(path, taken) && finder.isShared(path, leaving);
            add(i, path, targetOf(path, names, place, replaced, finder), !isShared, shot);
        }
    }
}

void CopyPlan::addTransfer(int place, const QString &source, const QString &target, bool move, bool stays)
{
    if (QFileInfo(source).isDir())
        return;
    descriptions->pickUp(source);
    // What a link leads to stays where it is.
    const bool goes = move && !stays && !QFileInfo(source).isSymLink();
    const int flags = QtFileCopier::FollowLinks | (goes ? int(QtFileCopier::SourceWillGo) : 0);
    const CopyRequests request = QtFileCopier::plan(source, target, flags, false);
    files.append({ place, spelledAsOnDisk(request), move, -1, false });
}

// A target that ends with "/" is the folder to go into. It is completed here, so that a missing
// folder gives an error and never becomes the name of the file.
void CopyPlan::add(int place, const QString &path, const QString &target, bool move, int shot)
{
    if (path.isEmpty() || target.isEmpty() || fileNameOfPath(path) == "..")
        return;
    const bool isFolder = QFileInfo(path).isDir();
    const QString destination
        = target.endsWith('/') && !QFileInfo(target).isDir() ? target + fileNameOfPath(path) : target;
    descriptions->pickUp(path);

    const bool inShot = shot >= 0 && !isFolder;
    const int flags = move && inShot ? int(QtFileCopier::SourceWillGo) : 0;
    const CopyRequests tree = spelledAsOnDisk(QtFileCopier::plan(path, destination, flags, move && !inShot));
    for (const CopyRequest &request : tree) {
        if (!request.treeRoot.isEmpty())
            descriptions->pickUp(request.sourcePath);
        if (request.isFolder)
            descriptions->keepThoseIn(request.destinationPath);
    }
    const bool isNew = inShot && !isNameTaken(tree.first().destinationPath);
    const bool describes = platform::sameEntry(path, folderOfPath(path) + descriptionFileName);
    files.append({ place, tree, move, inShot ? shot : -1, isNew, describes });
}

// Among others of its folder it is only a by-product: each of them brings its own description, and one that doesn't
// arrive keeps it. It replaces another only when it was chosen alone.
void CopyPlan::leaveDescriptionFiles()
{
    QHash<QString, int> counts; // by source folder
    for (const File &file : qAsConst(files))
        ++counts[folderOfPath(file.requests.first().sourcePath)];
    const bool isAlone = files.size() == 1;
    const auto stays = [&](const File &file) {
        const CopyRequest &request = file.requests.first();
        return file.describes
            && (counts.value(folderOfPath(request.sourcePath)) > 1
                || (!isAlone && isNameTaken(request.destinationPath)));
    };
    files.erase(std::remove_if(files.begin(), files.end(), stays), files.end());
}

// On a memory card "A.JPG" takes the place of "a.jpg". It gets that spelling, so that the catalog goes on knowing it.
CopyRequests CopyPlan::spelledAsOnDisk(CopyRequests tree)
{
    QHash<QString, QString> folders; // in the spelling of the source
    for (CopyRequest &request : tree) {
        const QString planned = request.destinationPath, name = fileNameOfPath(planned), key = name.toLower();
        const QString folder = folders.value(folderOfPath(planned), folderOfPath(planned));
        if (!namesIn.contains(folder)) {
            QMultiHash<QString, QString> &names = namesIn[folder];
            for (const QString &entry : platform::entryNames(folder))
                names.insert(entry.toLower(), entry);
        }
        const QMultiHash<QString, QString> &names = *namesIn.constFind(folder);
        const bool isSpelledSo = !names.contains(key) || names.contains(key, name) || !isNameTaken(folder + name);
        request.destinationPath = folder + (isSpelledSo ? name : names.value(key));
        if (request.isFolder)
            folders.insert(planned + '/', request.destinationPath + '/');
    }
    return tree;
}

static std::optional<CopyRequest> sidecarBehind(
    const CopyRequest &link, const QSet<QString> &replaced, CompanionFinder &finder)
{
    const QString photo = QFileInfo(link.sourcePath).canonicalFilePath(), path = sidecarOf(photo).path;
    if (path.isEmpty() || path != sidecarOf(link.sourcePath).path) // the link has its own
        return std::nullopt;
    const auto pathBeside = [&](const QString &file) {
        return folderOfPath(file) + companionNameFor(fileNameOfPath(path), fileNameOfPath(photo), fileNameOfPath(file));
    };
    CopyRequest sidecar;
    sidecar.sourcePath = path;
    sidecar.shotPath = pathBeside(link.sourcePath);
    sidecar.size = QFileInfo(path).size();
    const QString folder = folderOfPath(link.destinationPath);
    const QStringList shot{ fileNameOfPath(link.sourcePath), fileNameOfPath(sidecar.shotPath) };
    const QString target = targetOf(sidecar.shotPath, shot, folder, replaced, finder);
    sidecar.destinationPath = target == folder ? pathBeside(link.destinationPath) : target;
    return sidecar;
}

// Memory cards know no links, and get the photos behind them. The sidecars lie beside those.
void CopyPlan::addSidecarsBehindLinks()
{
    const auto hasLink = [](const File &file) {
        return std::any_of(
            file.requests.begin(), file.requests.end(), [](const auto &request) { return request.isLink; });
    };
    if (std::none_of(files.cbegin(), files.cend(), hasLink))
        return;
    CompanionFinder finder;
    QHash<QString, QStringList> sources; // by target folder
    for (const File &file : qAsConst(files)) {
        for (const CopyRequest &request : file.requests)
            sources[folderOfPath(request.destinationPath)].append(request.sourcePath);
    }
    QHash<QString, std::optional<QSet<QString>>> replaced; // by target folder, if that knows no links
    QSet<QPair<QString, QString>> planned;                 // a raw photo and its JPEG may share one
    const auto sidecarFor = [&](const CopyRequest &link) -> std::optional<CopyRequest> {
        if (!link.isLink || link.isFolder)
            return std::nullopt;
        const QString folder = folderOfPath(link.destinationPath);
        if (!replaced.contains(folder))
            replaced[folder] = platform::knowsLinks(folder)
                ? std::nullopt
                : std::optional(replacedBy(sources[folder], folder, finder));
        if (!replaced[folder])
            return std::nullopt;
        const auto sidecar = sidecarBehind(link, *replaced[folder], finder);
        if (!sidecar || planned.contains({ sidecar->sourcePath, sidecar->destinationPath }))
            return std::nullopt;
        planned.insert({ sidecar->sourcePath, sidecar->destinationPath });
        return spelledAsOnDisk({ { 0, *sidecar } }).first();
    };
    QVector<File> all;
    for (File &file : files) {
        CopyRequests &tree = file.requests;
        for (int id : tree.keys()) {
            const QList<int> children = std::exchange(tree[id].children, {});
            for (int child : children) {
                tree[id].children.append(child);
                if (const auto sidecar = sidecarFor(tree[child])) {
                    tree[id].children.append(tree.lastKey() + 1);
                    tree.insert(tree.lastKey() + 1, *sidecar);
                }
            }
        }
        const auto sidecar = sidecarFor(tree.first());
        // The link goes when both have arrived.
        if (sidecar && file.move && file.shot < 0) {
            tree.first().isMove = false;
            tree.first().flags |= QtFileCopier::SourceWillGo;
            file.shot = movedShotCount++;
            file.isNew = !isNameTaken(tree.first().destinationPath);
        }
        all.append(file);
        if (sidecar)
            all.append({ file.place, { { 0, *sidecar } }, false, file.shot, !isNameTaken(sidecar->destinationPath) });
    }
    files = all;
}

void CopyPlan::complete()
{
    leaveDescriptionFiles();
    CompanionFinder finder;
    for (File &file : files)
        tellSidecarsApart(file.requests, finder);
    addSidecarsBehindLinks();
    CatalogPathFilter filter;
    for (const File &file : qAsConst(files)) {
        for (const CopyRequest &request : file.requests) {
            const QString folder = folderOfPath(request.destinationPath);
            if (!catalogFolders.contains(folder))
                catalogFolders.insert(folder, filter.isAllowed(folder));
        }
    }
}
