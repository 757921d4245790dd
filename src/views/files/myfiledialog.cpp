#include "views/files/myfiledialog.h"

#include "catalog/cdb.h"
#include "core/catalogsettings.h"
#include "core/displaytext.h"
#include "core/extensions.h"
#include "core/filenames.h"
#include "core/filetypemanager.h"
#include "core/knownformats.h"
#include "core/pathparts.h"
#include "disk/sidefiles/shots.h"
#include "disk/sidefiles/sidefile.h"
#include "items/model/itemmodel.h"
#include "items/model/itemmodelmanager.h"
#include "items/operations/anotherphoto.h"
#include "items/operations/catalogmarks.h"
#include "items/operations/markwriter.h"
#include "metadata/writing/sidecars.h"
#include "platform/entrynames.h"
#include "platform/filecopy.h"
#include "platform/folderlisting.h"
#include "platform/lastslash.h"
#include "platform/paths.h"
#include "platform/trace.h"
#include "views/files/copier/qtcopydialog.h"
#include "widgets/diskanswer.h"
#include "widgets/notice.h"

#include <QDir>
#include <QItemSelectionModel>

// A folder that the catalog leaves out, such as any on a memory stick, still keeps what the user gave a photo.
static void moveRow(const QString &source, const QString &target, bool isCatalogFolder)
{
    CDB *catalog = CDB::instance();
    if (isCatalogFolder || catalog->isClassified(catalog->getImageId(source)))
        catalog->moveImage(source, target);
    else
        catalog->deleteImage(source);
}

// A disk that doesn't answer must not lock the catalog for other programs.
struct MyFileDialog::TimedTransaction : CatalogTransaction {
    TimedTransaction()
        : CatalogTransaction(CDB::instance())
    {
        connect(&commits, &QTimer::timeout, &commits, [this] { commitWhenOld(); });
        commits.start(1000);
    }

    QTimer commits;
};

MyFileDialog::MyFileDialog(QWidget *parent)
    : QObject(parent)
    , copier(new QtFileCopier(this))
    , progressDialog(new QtCopyDialog(copier, parent))
{
    progressDialog->setModal(true);
    progressDialog->setMinimumDuration(0);
    progressDialog->setAutoClose(true);
    connect(copier, &QtFileCopier::finished, this, &MyFileDialog::onFinished);
    connect(copier, &QtFileCopier::stateChanged, this, &MyFileDialog::onStateChanged);
}

MyFileDialog::~MyFileDialog()
{
    delete progressDialog;
}

void MyFileDialog::begin(const ItemSelection &selection, bool move)
{
    model = qobject_cast<ItemModel *>(selection.model());
    requests.clear();
    families.clear();
    arrivedPaths.clear();
    formerly = std::make_shared<Formerly>();
    copier->setBeforeArrival([all = formerly](const QString &file, const QString &target, bool replaces) {
        all->look(file, target, replaces);
    });
    progressDialog->setCopying(!move);
}

void MyFileDialog::Formerly::look(const QString &file, const QString &target, bool replaces)
{
    const bool wasAnother = replaces ? isAnotherPhoto(file, target) : isRowOfAnother(target, file);
    if (replaces) {
        replaced.insert(target);
        sidecars.insert(target, wasAnother ? finder.leftSidecars(target, replaced) : QStringList());
    }
    const auto asCopied = platform::WriteAs::thisFile(file);
    const QMutexLocker locker(&mutex);
    copied.insert(file, asCopied);
    if (wasAnother)
        others.insert(target);
    else
        others.remove(target);
}

bool MyFileDialog::Formerly::wasAnother(const QString &target)
{
    const QMutexLocker locker(&mutex);
    return others.contains(target);
}

platform::WriteAs MyFileDialog::Formerly::asCopied(const QString &file)
{
    const QMutexLocker locker(&mutex);
    return copied.value(file, platform::WriteAs::newFile());
}

static bool belongsToPhotos(const QString &name)
{
    // Cameras put a small picture, a small copy and subtitles beside a film or a raw file.
    const bool isFromCamera = hasExtension(name, { "thm", "lrv", "srt" });
    return hasSideFiles(name) || accompaniesPictures(name) || isFromCamera
        || FileTypeManager::instance()->is(name, FileTypeManager::Audio);
}

// The shots among the files, by their places in the list; what is no photo's goes by itself.
static QVector<QVector<int>> shotsAmong(const QStringList &paths)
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

static QStringList sidecarsBeside(const QStringList &paths, bool move, const LongWork &work)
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

ItemSelection MyFileDialog::withSidecars(const ItemSelection &chosen, bool move)
{
    MarkWriter::instance()->finish(); // it may be about to make some
    const auto sidecars = askDiskForMany(
        QString(), [=, paths = chosen.filePaths()](LongWork &work) { return sidecarsBeside(paths, move, work); });
    ItemSelection selection = chosen;
    if (!sidecars)
        selection.clear();
    for (const QString &path : sidecars.value_or(QStringList()))
        selection.append(ItemSelection::Item(path, true));
    return selection;
}

void MyFileDialog::copyFiles(const ItemSelection &chosen, const QString &folder)
{
    const ItemSelection selection = withSidecars(chosen, false);
    begin(selection, false);
    const QStringList sources = selection.localFilePaths(), paths = selection.filePaths();
    if (sources.size() != paths.size())
        return;
    const QString target = platform::withLastSlash(folder);
    queue(requestsFor(selection), [=](Plan &plan, const LongWork &work) {
        CompanionFinder finder;
        const QSet<QString> replaced = replacedBy(paths, target, finder);
        for (const QVector<int> &family : shotsAmong(paths)) {
            const QStringList names = namesOf(family, paths);
            for (int i : family) {
                const QString path = platform::withoutLastSlash(sources[i]);
                if (!work.stop && folderOfPath(path) != target)
                    plan.add(i, path, targetOf(path, names, target, replaced, finder), false);
            }
        }
    });
    run();
}

void MyFileDialog::copyFilesAs(const ItemSelection &selection, const QStringList &targets)
{
    if (targets.size() != selection.size())
        return;
    begin(selection, false);
    const QStringList sources = selection.localFilePaths(), paths = selection.filePaths();
    queue(requestsFor(selection), [=](Plan &plan, const LongWork &work) {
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
            plan.add(i, platform::withoutLastSlash(sources[i]), places[i], false);
    });
    run();
}

void MyFileDialog::transferFiles(QVector<Transfer> *files, bool move)
{
    begin({}, move);
    const QVector<Transfer> asked = *files;
    QVector<Request> wanted;
    for (Transfer &file : *files)
        wanted.append({ nullptr, 0, move, &file });
    queue(wanted, [=](Plan &plan, const LongWork &work) {
        for (int i = 0; i < asked.size() && !work.stop; ++i) {
            const Transfer &file = asked[i];
            if (QFileInfo(file.source).isDir())
                continue;
            plan.descriptions->pickUp(file.source);
            // What a link leads to stays where it is.
            const bool goes = move && !file.stays && !QFileInfo(file.source).isSymLink();
            const int flags = QtFileCopier::FollowLinks | (goes ? int(QtFileCopier::SourceWillGo) : 0);
            const CopyRequests request = QtFileCopier::plan(file.source, file.target, flags, false);
            plan.files.append({ i, plan.spelledAsOnDisk(request), move, -1, false });
        }
    });
    run();
}

void MyFileDialog::noteArrival(const Request &request, const QString &source, const QString &target)
{
    Transfer &file = *request.transfer;
    file.arrived = true;
    file.target = target;
    file.copied = formerly->asCopied(source);
    takeOver(file.source, target, request.moves);
    if (!request.moves) // else the row of the source follows in deleteSources()
        copyInCatalog(file.source, target);
}

QStringList MyFileDialog::deleteSources(const QVector<Transfer> &files)
{
    QStringList left, copies;
    runLongWork(tr("Moving..."), [&](LongWork &work) {
        work.count = files.size();
        {
            CatalogTransaction changes(CDB::instance());
            CatalogPathFilter filter;
            for (const Transfer &file : files) {
                if (!platform::outlasts(file.target, file.source) && QFileInfo::exists(file.source))
                    continue;
                moveRow(file.source, file.target, filter.isAllowed(folderOfPath(file.target)));
                changes.commitWhenOld();
            }
        }
        for (auto file = files.begin(); file != files.end();) {
            const auto end
                = std::find_if(file, files.end(), [&](const Transfer &next) { return next.shot != file->shot; });
            const bool isWhole = std::none_of(file, end, [](const Transfer &member) {
                return platform::isOutdated(member.target, member.source, member.copied);
            });
            for (; file != end; ++file, ++work.done) {
                const bool mayGo = !work.stop && isWhole && platform::outlasts(file->target, file->source);
                if (QFileInfo::exists(file->source) && !(mayGo && QFile::remove(file->source))) {
                    left.append(file->source);
                    copies.append(file->target);
                }
            }
        }
        const CatalogTransaction transaction(CDB::instance());
        for (int i = 0; i < left.size(); ++i)
            giveMarksToCopy(copies[i], left[i]);
    });
    return left;
}

void MyFileDialog::separate(const QVector<Transfer> &files)
{
    runLongWork(tr("Copying..."), [&](LongWork &work) {
        work.count = files.size();
        for (const Transfer &file : files) {
            ++work.done;
            const auto id = platform::fileId(file.target);
            if (id.second && id == platform::fileId(file.source) && platform::outlasts(file.target, file.source))
                platform::copyFile(file.source, file.target, platform::WriteAs::thisFile(file.target));
        }
    });
}

static bool removeCopy(const QString &path, const QString &kept)
{
    return (platform::outlasts(kept, path) || QFileInfo(kept).isSymLink()) && QFile::remove(path);
}

static bool leadsIntoItself(const QString &path, const QString &folder)
{
    const QFileInfo source(path);
    return source.isDir() && !source.isSymLink()
        && platform::pathBelow(QFileInfo(folder).canonicalFilePath(), source.canonicalFilePath());
}

void MyFileDialog::moveFiles(const ItemSelection &chosen, const QString &folder, bool keepCurrent)
{
    const ItemSelection selection = withSidecars(chosen, true);
    platform::trace("MOVE : <%s>\n", qPrintable(folder));
    begin(selection, true);
    const QPointer<QItemSelectionModel> viewSelection = selection.selectionModel();
    if (model)
        model->beginOperation(false);

    const QStringList paths = selection.filePaths();
    QSet<int> archived; // their paths are ones inside the archive, and might name any file on the disk
    QVector<bool> companions;
    for (int i = 0; i < selection.size(); ++i) {
        if (selection[i].itemData() && selection[i].itemData()->isArchiveEntry())
            archived.insert(i);
        companions.append(selection[i].companion);
    }
    const QVector<int> places = queue(requestsFor(selection), [=](Plan &plan, const LongWork &work) {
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
            const int family = members.size() > 1 ? plan.familyCount++ : -1;
            const QStringList names = namesOf(members, paths);
            for (int i : members) {
                const QString path = platform::withoutLastSlash(paths[i]);
                if (work.stop || archived.contains(i) || platform::samePath(folderOfPath(path), folder)
                    || leadsIntoItself(path, folder))
                    continue;
                // What belongs to a file that goes and to one that stays is copied. A chosen picture goes.
                const bool goesAlong = companions[i] || !isPictureOrFilm(path);
                const bool isShared = goesAlong && finder.belongsToAny(path, taken) && finder.isShared(path, leaving);
                plan.add(i, path, targetOf(path, names, place, replaced, finder), !isShared, family);
            }
        }
    });
    int row = -1;
    for (int i = 0; i < places.size() && row < 0; ++i)
        row = selection[places[i]].modelIndex().row();
    run();
    if (!arrivedPaths.isEmpty())
        ItemModelManager::instance()->onFilesMoved(model);
    if (!model)
        return;

    model->checkContentOfCurrent();
    if (keepCurrent && viewSelection) {
        row = qMin(row < 0 ? viewSelection->currentIndex().row() : row, model->rowCount() - 1);
        if (row >= 0)
            viewSelection->setCurrentIndex(
                model->index(row), QItemSelectionModel::ClearAndSelect | QItemSelectionModel::Rows);
    }
    model->endOperation();
}

// A target that ends with "/" is the folder to go into. It is completed here, so that a missing
// folder gives an error and never becomes the name of the file.
void MyFileDialog::Plan::add(int place, const QString &path, const QString &target, bool move, int family)
{
    if (path.isEmpty() || target.isEmpty() || fileNameOfPath(path) == "..")
        return;
    const bool isFolder = QFileInfo(path).isDir();
    const QString destination
        = target.endsWith('/') && !QFileInfo(target).isDir() ? target + fileNameOfPath(path) : target;
    descriptions->pickUp(path);

    const bool inFamily = family >= 0 && !isFolder;
    const int flags = move && inFamily ? int(QtFileCopier::SourceWillGo) : 0;
    const CopyRequests tree = spelledAsOnDisk(QtFileCopier::plan(path, destination, flags, move && !inFamily));
    for (const CopyRequest &request : tree) {
        if (!request.treeRoot.isEmpty())
            descriptions->pickUp(request.sourcePath);
        if (request.isFolder)
            descriptions->keepThoseIn(request.destinationPath);
    }
    const bool isNew = inFamily && !isNameTaken(tree.first().destinationPath);
    const bool describes = platform::sameEntry(path, folderOfPath(path) + descriptionFileName);
    files.append({ place, tree, move, inFamily ? family : -1, isNew, describes });
}

// Among others of its folder it is only a by-product: each of them brings its own description, and one that doesn't
// arrive keeps it. It replaces another only when it was chosen alone.
void MyFileDialog::Plan::leaveDescriptionFiles()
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
CopyRequests MyFileDialog::Plan::spelledAsOnDisk(CopyRequests tree)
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
void MyFileDialog::Plan::addSidecarsBehindLinks()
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
        if (sidecar && file.move && file.family < 0) {
            tree.first().isMove = false;
            tree.first().flags |= QtFileCopier::SourceWillGo;
            file.family = familyCount++;
            file.isNew = !isNameTaken(tree.first().destinationPath);
        }
        all.append(file);
        if (sidecar)
            all.append({ file.place, { { 0, *sidecar } }, false, file.family, !isNameTaken(sidecar->destinationPath) });
    }
    files = all;
}

QVector<MyFileDialog::Request> MyFileDialog::requestsFor(const ItemSelection &selection)
{
    QVector<Request> files;
    for (const ItemSelection::Item &entry : selection) {
        ItemData *item = entry.itemData();
        files.append({ item, item ? qMax(0, item->imageId()) : 0 });
    }
    return files;
}

QVector<int> MyFileDialog::queue(
    const QVector<Request> &files, const std::function<void(Plan &, const LongWork &)> &makePlan)
{
    const auto plan = askDiskForMany(QString(), [makePlan](LongWork &work) {
        Plan plan;
        makePlan(plan, work);
        plan.leaveDescriptionFiles();
        CompanionFinder finder;
        for (Plan::File &file : plan.files)
            tellSidecarsApart(file.requests, finder);
        plan.addSidecarsBehindLinks();
        CatalogPathFilter filter;
        for (const Plan::File &file : qAsConst(plan.files)) {
            for (const CopyRequest &request : file.requests) {
                const QString folder = folderOfPath(request.destinationPath);
                if (!plan.catalogFolders.contains(folder))
                    plan.catalogFolders.insert(folder, filter.isAllowed(folder));
            }
        }
        return plan;
    });
    if (!plan)
        return {};
    descriptions = plan->descriptions;
    catalogFolders = plan->catalogFolders;
    families.resize(plan->familyCount);
    QVector<int> places;
    for (const Plan::File &file : plan->files) {
        const CopyRequest &first = file.requests.first();
        platform::trace("%s : <%s> => <%s>\n", file.move ? "MOVE" : "COPY", qPrintable(first.sourcePath),
            qPrintable(first.destinationPath));
        if (file.move && first.isFolder)
            emit folderAboutToBeMoved(first.sourcePath);
        const QList<int> ids = copier->submit(file.requests);
        for (int id : ids)
            requests.insert(id, { nullptr, 0, file.requests[id - ids.first()].isMove });
        if (!first.isFolder) {
            Request &request = requests[ids.first()];
            request = files[file.place];
            request.moves = file.move;
            request.family = file.family;
        }
        if (file.family >= 0) {
            ++families[file.family].awaited;
            families[file.family].isNew[first.destinationPath] = file.isNew;
        }
        places.append(file.place);
    }
    return places;
}

// Those that go to one folder, where they may meet another photo.
void MyFileDialog::joinShots()
{
    QList<int> ids = requests.keys();
    ids.erase(std::remove_if(ids.begin(), ids.end(), [this](int id) { return copier->isDir(id); }), ids.end());
    std::sort(ids.begin(), ids.end());
    QStringList paths;
    for (int id : qAsConst(ids))
        paths.append(copier->shotPath(id));

    const auto targetFolder = [this](int id) { return folderOfPath(copier->destinationFilePath(id)); };
    QSet<QString> folders;
    for (int id : qAsConst(ids)) {
        if (!requests[id].moves)
            folders.insert(targetFolder(id));
    }
    const auto missing = askDisk([folders] {
        QSet<QString> missing = folders;
        for (const QString &folder : folders) {
            if (QFileInfo::exists(folder))
                missing.remove(folder);
        }
        return missing;
    });
    for (QVector<int> shot : shotsAmong(paths)) {
        std::sort(shot.begin(), shot.end());
        const int leader = ids[shot.first()];
        const QString folder = targetFolder(leader);
        const bool mayMeetOthers = requests[leader].moves || !missing || !missing->contains(folder);
        for (int i = 1; i < shot.size() && mayMeetOthers; ++i) {
            if (targetFolder(ids[shot[i]]) == folder)
                copier->setLeader(ids[shot[i]], leader);
        }
    }
}

void MyFileDialog::run()
{
    if (requests.isEmpty())
        return;
    joinShots();
    transaction = std::make_unique<TimedTransaction>();
    progressDialog->exec();
    transaction.reset();

    bool described = false;
    QVector<Transfer> left;
    runLongWork(QString(), [&](LongWork &) {
        described = descriptions->finish();
        left = endFamilies();
        discardWrongSidecars();
    });
    separate(left);
    auto *window = qobject_cast<QWidget *>(parent());
    if (!described)
        showNotice(window, tr("Error"), tr("The descriptions could not be written."));
    if (left.isEmpty())
        return;
    QStringList paths;
    for (const Transfer &file : qAsConst(left))
        paths.append(file.source);
    showNotice(window, tr("Error"),
        tr("%n file(s) were copied, but are still in their old folder, since they could not be removed or have changed:",
            nullptr, paths.size())
            + '\n' + firstNames(paths));
}

// Of the replaced pictures whose successors have brought none.
void MyFileDialog::discardWrongSidecars()
{
    // On a memory card "a.xmp" has arrived in the place of "a.XMP", and is there under both names.
    const auto hasArrived = [this](const QString &path) {
        const QStringList spellings = arrivedPaths.values(path.toLower());
        return std::any_of(spellings.begin(), spellings.end(),
            [&](const QString &arrived) { return platform::sameEntry(arrived, path); });
    };
    QStringList paths;
    for (auto entry = formerly->sidecars.cbegin(); entry != formerly->sidecars.cend(); ++entry) {
        if (hasArrived(entry.key()))
            std::copy_if(entry->begin(), entry->end(), std::back_inserter(paths), std::not_fn(hasArrived));
    }
    discardSidecars(paths);
}

// Only now, with the catalog and the descriptions on the disk, the old files go. Answers those that could not.
QVector<MyFileDialog::Transfer> MyFileDialog::endFamilies()
{
    QVector<Transfer> left;
    for (const Family &family : qAsConst(families)) {
        const bool isWhole = std::none_of(family.arrived.begin(), family.arrived.end(), [this](const Arrival &file) {
            return file.request.moves
                && platform::isOutdated(file.target, file.source, formerly->asCopied(file.source));
        });
        for (const Arrival &file : family.arrived) {
            if (!isNameTaken(file.source)) {
                // Memory cards know no second names.
                if (family.awaited)
                    platform::renameEntry(file.target, file.source, false);
            } else if (family.awaited) {
                if (family.isNew.value(file.target))
                    removeCopy(file.target, file.source);
            } else if (file.request.moves && !(isWhole && removeCopy(file.source, file.target))) {
                giveMarksToCopy(file.target, file.source); // its catalog row has followed the copy
                left.append({ file.source, file.target });
            }
        }
    }
    families.clear();
    return left;
}

// A question may stay open for hours. Meanwhile the ratings of what has been moved must be safe, and the
// catalog free for other programs.
void MyFileDialog::onStateChanged(QtFileCopier::State state)
{
    if (state != QtFileCopier::WaitingForAnswer || !transaction)
        return;
    transaction.reset();
    transaction = std::make_unique<TimedTransaction>();
}

void MyFileDialog::onFinished(int id, bool error)
{
    const QString source = copier->sourceFilePath(id), target = copier->destinationFilePath(id);
    Request request = requests.value(id);
    // What a transfer has moved may be one file under both names.
    const bool mayBeOneFile = request.transfer || request.family >= 0;
    // On a locked card the old file stays, and a move is a copy.
    const bool isCopy = error && copier->hasArrived(id);
    request.moves &= !isCopy;
    if ((error && !isCopy) || !transaction || (!mayBeOneFile && copier->wasSameFile(id)))
        return;
    arrivedPaths.insert(target.toLower(), target);
    if (request.transfer) {
        noteArrival(request, source, target);
        transaction->commitWhenOld();
        return;
    }
    if (request.family < 0) {
        follow({ request, source, target });
    } else {
        Family &family = families[request.family];
        family.arrived.append({ request, source, target });
        if (--family.awaited == 0)
            std::for_each(
                family.arrived.cbegin(), family.arrived.cend(), [this](const Arrival &file) { follow(file); });
    }
    transaction->commitWhenOld();
}

bool MyFileDialog::isCatalogFolder(const QString &folder)
{
    const auto known = catalogFolders.constFind(folder);
    return known != catalogFolders.cend() ? *known : catalogSettings().isPathAllowed(folder); // got another name
}

void MyFileDialog::follow(const Arrival &file)
{
    takeOver(file.source, file.target, file.request.moves);
    if (file.request.moves)
        moveInCatalog(file.request, file.source, file.target);
    else
        copyInCatalog(file.source, file.target);
}

// What the user gave another photo goes with it.
void MyFileDialog::takeOver(const QString &source, const QString &target, bool moved)
{
    const bool wasAnother = formerly->wasAnother(target);
    descriptions->arrived(source, target, moved, wasAnother);
    if (wasAnother)
        CDB::instance()->deleteImage(target);
}

void MyFileDialog::moveInCatalog(const Request &request, const QString &source, const QString &target)
{
    moveRow(source, target, isCatalogFolder(folderOfPath(target)));
    if (request.item && model && model->indexOfItem(request.item).isValid() && request.item->filePath() == source)
        request.item->setImageId(-1);
}

void MyFileDialog::copyInCatalog(const QString &source, const QString &target)
{
    if (isCatalogFolder(folderOfPath(target)))
        CDB::instance()->copyImage(source, target);
}

#include "moc_myfiledialog.cpp"
