#include "views/files/myfiledialog.h"

#include "catalog/cdb.h"
#include "core/pathparts.h"
#include "items/model/itemmodel.h"
#include "platform/lastslash.h"
#include "platform/paths.h"
#include "platform/trace.h"
#include "views/files/copier/qtcopydialog.h"
#include "widgets/notice.h"

#include <QDir>
#include <QItemSelectionModel>

static QString storedFolderOf(const QString &path)
{
    return catalogSettings().toStoredPath(folderOfPath(path));
}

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
    moving = move;
    model = qobject_cast<ItemModel *>(selection.model());
    requests.clear();
    progressDialog->setCopying(!move);
}

void MyFileDialog::copyFiles(const ItemSelection &selection, const QString &folder)
{
    begin(selection, false);
    const QStringList sources = selection.localFilePaths();
    for (int i = 0; i < sources.size(); ++i) {
        if (folderOfPath(platform::withoutLastSlash(sources[i])) != platform::withLastSlash(folder))
            queue(platform::withoutLastSlash(sources[i]), selection[i].itemData(), platform::withLastSlash(folder));
    }
    run();
}

void MyFileDialog::copyFilesAs(const ItemSelection &selection, const QStringList &targets)
{
    if (targets.size() != selection.size())
        return;
    begin(selection, false);
    const QStringList sources = selection.localFilePaths();
    for (int i = 0; i < sources.size(); ++i)
        queue(platform::withoutLastSlash(sources[i]), selection[i].itemData(), targets[i]);
    run();
}

static bool leadsIntoItself(const QString &path, const QString &folder)
{
    const QFileInfo source(path);
    return source.isDir() && !source.isSymLink()
        && platform::pathBelow(QFileInfo(folder).canonicalFilePath(), source.canonicalFilePath());
}

void MyFileDialog::moveFiles(const ItemSelection &selection, const QString &folder, bool keepCurrent)
{
    platform::trace("MOVE : <%s>\n", qPrintable(folder));
    begin(selection, true);
    const QPointer<QItemSelectionModel> viewSelection = selection.selectionModel();
    if (model)
        model->beginOperation(false);

    int row = -1;
    for (const ItemSelection::Item &entry : selection) {
        const QString path = platform::withoutLastSlash(entry.filePath());
        if (folderOfPath(path) == platform::withLastSlash(folder) || leadsIntoItself(path, folder))
            continue;
        // Its path is one inside the archive, and might name any file on the disk.
        if (entry.itemData() && entry.itemData()->isArchiveEntry())
            continue;
        if (row < 0)
            row = entry.modelIndex().row();
        queue(path, entry.itemData(), platform::withLastSlash(folder));
    }
    run();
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
void MyFileDialog::queue(const QString &path, ItemData *item, const QString &target)
{
    const QFileInfo source(path);
    if (path.isEmpty() || fileNameOfPath(path) == "..")
        return;
    const QString destination
        = target.endsWith('/') && !QFileInfo(target).isDir() ? target + fileNameOfPath(path) : target;
    descriptions.pickUp(path);

    if (!source.isDir()) {
        if (moving)
            platform::trace("MOVE file : <%s> => <%s>\n", qPrintable(path), qPrintable(target));
        const int id = moving ? copier->move(path, destination) : copier->copy(path, destination);
        if (id >= 0)
            requests.insert(id, { item, item ? qMax(0, item->imageId()) : 0 });
        return;
    }

    if (moving) {
        emit folderAboutToBeMoved(path);
        platform::trace("MOVE folder : <%s> => <%s>\n", qPrintable(path), qPrintable(target));
    }
    const QList<int> ids = moving ? copier->moveFiles(path, destination) : copier->copyFiles(path, destination);
    for (int id : ids) {
        requests.insert(id, {});
        if (copier->isDir(id))
            descriptions.keepThoseIn(copier->destinationFilePath(id));
    }
}

void MyFileDialog::run()
{
    if (requests.isEmpty())
        return;
    transaction = std::make_unique<CatalogTransaction>(CDB::instance());
    progressDialog->exec();
    transaction.reset();
    if (!descriptions.finish(moving))
        showNotice(qobject_cast<QWidget *>(parent()), tr("Error"), tr("The descriptions could not be written."));
}

// A question may stay open for hours. Meanwhile the ratings of what has been moved must be safe, and the
// catalog free for other programs.
void MyFileDialog::onStateChanged(QtFileCopier::State state)
{
    if (state != QtFileCopier::WaitingForAnswer || !transaction)
        return;
    transaction.reset();
    transaction = std::make_unique<CatalogTransaction>(CDB::instance());
}

void MyFileDialog::onFinished(int id, bool error)
{
    const QString source = copier->sourceFilePath(id), target = copier->destinationFilePath(id);
    if (error || !transaction || platform::samePath(source, target))
        return;
    const Request request = requests.value(id);
    descriptions.arrived(source, target);
    if (moving) {
        moveInCatalog(request, source, target);
        emit fileMoved(request.imageId, source, target);
    } else {
        copyInCatalog(source, target);
    }
    transaction->commitWhenOld();
}

void MyFileDialog::moveInCatalog(const Request &request, const QString &source, const QString &target)
{
    CDB *catalog = CDB::instance();
    if (catalogFilter.isAllowed(folderOfPath(target)))
        catalog->moveImage(
            storedFolderOf(source), fileNameOfPath(source), storedFolderOf(target), fileNameOfPath(target));
    else if (request.item)
        catalog->deleteImage(storedFolderOf(source), fileNameOfPath(source));

    if (request.item && model && model->indexOfItem(request.item).isValid() && request.item->filePath() == source)
        request.item->setImageId(-1);
}

void MyFileDialog::copyInCatalog(const QString &source, const QString &target)
{
    if (catalogFilter.isAllowed(folderOfPath(target)))
        CDB::instance()->copyImage(
            storedFolderOf(source), fileNameOfPath(source), storedFolderOf(target), fileNameOfPath(target));
}

#include "moc_myfiledialog.cpp"
