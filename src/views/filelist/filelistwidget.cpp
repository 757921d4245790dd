#include "views/filelist/filelistwidget.h"
#include "ui_filelistwidget.h"

#include "core/pathparts.h"
#include "disk/folderwalk.h"
#include "items/model/itemmodel.h"
#include "items/model/itemselectionmodel.h"
#include "items/model/temporaryfilelist.h"
#include "widgets/diskanswer.h"
#include "widgets/filedialogs.h"
#include "widgets/themedmenu.h"

#include <QActionGroup>
#include <QStandardPaths>

FileListWidget::FileListWidget(QWidget *parent)
    : QWidget(parent)
    , ui(std::make_unique<Ui::FileListWidget>())
    , viewModes(new QActionGroup(this))
{
    ui->setupUi(this);
    ui->filter->hide();
    addMenus();
    connect(ui->pbAddFiles, &QPushButton::clicked, this, &FileListWidget::onAddFiles);
    connect(ui->pbAddFolder, &QPushButton::clicked, this, &FileListWidget::onAddFolder);
    connect(ui->pbRemove, &QPushButton::clicked, this, &FileListWidget::onRemove);
    connect(ui->pbRemoveAll, &QPushButton::clicked, this, &FileListWidget::onRemoveAll);
    connect(ui->filter, &QLineEdit::textChanged, this, &FileListWidget::onFilter);
    connect(ui->wFilelist, &FileListViewEx::doubleClicked, this, &FileListWidget::doubleClicked);
    const ItemSelectionModel *selection = ui->wFilelist->selectionModel();
    connect(selection, &ItemSelectionModel::selectionChanged, ui->pbRemove,
        [this, selection] { ui->pbRemove->setEnabled(selection->hasSelection()); });
    connect(model(), &ItemModel::modelReset, ui->pbRemove,
        [this, selection] { ui->pbRemove->setEnabled(selection->hasSelection()); });
}

FileListWidget::~FileListWidget() = default;

void FileListWidget::addViewMode(const QString &text, int mode)
{
    QAction *action = ui->tbView->menu()->addAction(text);
    action->setCheckable(true);
    action->setData(mode);
    viewModes->addAction(action);
}

void FileListWidget::addMenus()
{
    ui->tbView->setMenu(new ThemedMenu(this));
    addViewMode(tr("Thumbnails small"), FileListViewEx::SmallThumbnails);
    addViewMode(tr("Thumbnails"), FileListViewEx::Thumbnails);
    addViewMode(tr("Thumbnails large"), FileListViewEx::LargeThumbnails);
    addViewMode(tr("List"), FileListViewEx::List);
    addViewMode(tr("Details"), FileListViewEx::Details);
    connect(viewModes, &QActionGroup::triggered, this,
        [this](const QAction *action) { ui->wFilelist->setViewMode(action->data().toInt()); });

    auto *filterMenu = new ThemedMenu(this);
    filterMenu->addAction(tr("Remove filtered"), this, [this] { removeByFilter(true); });
    filterMenu->addAction(tr("Remove unfiltered"), this, [this] { removeByFilter(false); });
    ui->tbFilter->setMenu(filterMenu);
}

ItemModel *FileListWidget::model() const
{
    return ui->wFilelist->model();
}

QStringList FileListWidget::fileNames() const
{
    return ui->wFilelist->fileNames();
}

void FileListWidget::addFiles(const QStringList &files)
{
    ui->wFilelist->setFiles(files);
}

PictureSources FileListWidget::pictures() const
{
    PictureSources found = pictureSources(fileNames());
    for (PictureSource &picture : found)
        picture = given.value(picture.path, picture);
    return found;
}

void FileListWidget::addPictures(const PictureSources &pictures)
{
    QStringList files;
    given.clear();
    for (const PictureSource &picture : pictures) {
        files += picture.path;
        given.insert(picture.path, picture);
    }
    addFiles(files);
}

void FileListWidget::restoreSettings(QSettings *settings)
{
    lastFolder = settings->value("list_folder").toString();
    if (TemporaryFileList::isTemporaryFolder(lastFolder))
        lastFolder.clear();
    if (lastFolder.isEmpty() && model()->rowCount() > 0)
        lastFolder = TemporaryFileList::instance()->folderForResults(model()->itemAt(0)->filePath());
    if (lastFolder.isEmpty())
        lastFolder = QStandardPaths::writableLocation(QStandardPaths::PicturesLocation);

    ui->wFilelist->setViewMode(settings->value("list_mode").toInt());
    for (QAction *action : viewModes->actions())
        action->setChecked(action->data().toInt() == ui->wFilelist->viewMode());
    ui->wFilelist->restoreHeaderState(settings->value("list_header").toByteArray());
}

void FileListWidget::saveSettings(QSettings *settings) const
{
    settings->setValue("list_folder", lastFolder);
    settings->setValue("list_mode", ui->wFilelist->viewMode());
    settings->setValue("list_header", ui->wFilelist->headerState());
}

void FileListWidget::setFilterVisible(bool visible)
{
    ui->filter->setVisible(visible);
}

void FileListWidget::setViewFlag(bool acceptsOtherViews)
{
    ui->wFilelist->setAcceptsOtherViews(acceptsOtherViews);
}

void FileListWidget::onRemove()
{
    ui->wFilelist->removeSelectedFiles();
}

void FileListWidget::onRemoveAll()
{
    ui->wFilelist->clear();
}

void FileListWidget::onAddFiles()
{
    const QStringList files = openImages(this, lastFolder);
    if (files.isEmpty())
        return;
    lastFolder = folderOfPath(files.first());
    ui->wFilelist->insertFiles(files);
}

void FileListWidget::onAddFolder()
{
    const QPointer<FileListWidget> alive = this;
    const QString folder = chooseDirectory(this, lastFolder);
    if (!alive || folder.isEmpty())
        return;
    const auto collect
        = [folder](LongWork &work) { return imageFilesInFolder(folder, true, [&] { return work.stop.load(); }); };
    const QStringList files = askDiskForMany(tr("Reading %1").arg(folder), collect).value_or(QStringList());
    if (alive && !files.isEmpty())
        ui->wFilelist->insertFiles(files);
}

void FileListWidget::onFilter(const QString &text)
{
    ui->wFilelist->selectionModel()->clearSelection();
    model()->setTextFilter(text);
}

void FileListWidget::removeByFilter(bool shown)
{
    if (shown)
        model()->removeShownItems();
    else
        model()->removeHiddenItems();
    ui->filter->clear();
}

#include "moc_filelistwidget.cpp"
