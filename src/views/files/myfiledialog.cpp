#include "views/files/myfiledialog.h"

#include "catalog/cdb.h"
#include "core/catalogsettings.h"
#include "core/displaytext.h"
#include "core/filenames.h"
#include "core/pathparts.h"
#include "items/model/itemmodel.h"
#include "items/model/itemmodelmanager.h"
#include "items/operations/anotherphoto.h"
#include "items/operations/catalogmarks.h"
#include "items/operations/markwriter.h"
#include "platform/filecopy.h"
#include "platform/paths.h"
#include "platform/trace.h"
#include "views/files/copier/qtcopydialog.h"
#include "views/files/copyplan.h"
#include "widgets/diskanswer.h"
#include "widgets/notice.h"

#include <QFileInfo>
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
    movedShots.clear();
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
    queue(requestsFor(selection),
        [=](CopyPlan &plan, const LongWork &work) { plan.addCopies(paths, sources, folder, work); });
    run();
}

void MyFileDialog::copyFilesAs(const ItemSelection &selection, const QStringList &targets)
{
    if (targets.size() != selection.size())
        return;
    begin(selection, false);
    const QStringList sources = selection.localFilePaths(), paths = selection.filePaths();
    queue(requestsFor(selection),
        [=](CopyPlan &plan, const LongWork &work) { plan.addCopiesAs(paths, sources, targets, work); });
    run();
}

void MyFileDialog::transferFiles(QVector<Transfer> *files, bool move)
{
    begin({}, move);
    const QVector<Transfer> asked = *files;
    QVector<Request> wanted;
    for (Transfer &file : *files)
        wanted.append({ nullptr, 0, move, &file });
    queue(wanted, [=](CopyPlan &plan, const LongWork &work) {
        for (int i = 0; i < asked.size() && !work.stop; ++i)
            plan.addTransfer(i, asked[i].source, asked[i].target, move, asked[i].stays);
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
    const QVector<int> places = queue(requestsFor(selection),
        [=](CopyPlan &plan, const LongWork &work) { plan.addMoves(paths, companions, archived, folder, work); });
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
    const QVector<Request> &files, const std::function<void(CopyPlan &, const LongWork &)> &makePlan)
{
    const auto plan = askDiskForMany(QString(), [makePlan](LongWork &work) {
        CopyPlan plan;
        makePlan(plan, work);
        plan.complete();
        return plan;
    });
    if (!plan)
        return {};
    descriptions = plan->descriptions;
    catalogFolders = plan->catalogFolders;
    movedShots.resize(plan->movedShotCount);
    QVector<int> places;
    for (const CopyPlan::File &file : plan->files) {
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
            request.shot = file.shot;
        }
        if (file.shot >= 0) {
            ++movedShots[file.shot].awaited;
            movedShots[file.shot].isNew[first.destinationPath] = file.isNew;
        }
        places.append(file.place);
    }
    return places;
}

// Joins the files of a shot that go to one folder, where they may meet another photo.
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
        left = endMoves();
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

// Sidecars of the replaced pictures whose successors have brought none.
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
QVector<MyFileDialog::Transfer> MyFileDialog::endMoves()
{
    QVector<Transfer> left;
    for (const MovedShot &shot : qAsConst(movedShots)) {
        const bool isWhole = std::none_of(shot.arrived.begin(), shot.arrived.end(), [this](const Arrival &file) {
            return file.request.moves
                && platform::isOutdated(file.target, file.source, formerly->asCopied(file.source));
        });
        for (const Arrival &file : shot.arrived) {
            if (!isNameTaken(file.source)) {
                // Memory cards know no second names.
                if (shot.awaited)
                    platform::renameEntry(file.target, file.source, false);
            } else if (shot.awaited) {
                if (shot.isNew.value(file.target))
                    removeCopy(file.target, file.source);
            } else if (file.request.moves && !(isWhole && removeCopy(file.source, file.target))) {
                giveMarksToCopy(file.target, file.source); // its catalog row has followed the copy
                left.append({ file.source, file.target });
            }
        }
    }
    movedShots.clear();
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
    const bool mayBeOneFile = request.transfer || request.shot >= 0;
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
    if (request.shot < 0) {
        follow({ request, source, target });
    } else {
        MovedShot &shot = movedShots[request.shot];
        shot.arrived.append({ request, source, target });
        if (--shot.awaited == 0)
            std::for_each(shot.arrived.cbegin(), shot.arrived.cend(), [this](const Arrival &file) { follow(file); });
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
