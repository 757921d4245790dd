#include "views/filelist/mythumbview.h"

#include "core/appsettings.h"
#include "core/mythumbsettings.h"
#include "items/model/itemmodel.h"
#include "items/model/itemselectionmodel.h"
#include "items/model/selectionsource.h"
#include "items/thumbnails/thumbloader.h"
#include "views/filelist/detaildelegates.h"
#include "views/filelist/itemheaders.h"
#include "views/filelist/markdelegates.h"
#include "views/filelist/mythumbitemdelegate.h"
#include "views/filelist/mythumblistview.h"
#include "views/filelist/mythumbtreeview.h"
#include "views/files/dlgfilereplace.h"

#include <QHeaderView>
#include <QScrollBar>

MyThumbView::MyThumbView(QWidget *parent)
    : QStackedWidget(parent)
    , thumbDelegate(new MyThumbItemDelegate(&MyThumbSettings::instance()->appearance, this))
    , detailDelegate(new MyDetailItemDelegate(&MyThumbSettings::instance()->appearance, this))
    , list(new MyThumbListView(this))
    , details(new MyThumbTreeView(this))
    , thumbDetails(new MyThumbTreeView(this))
    , files(new ItemModel(this))
    , selection(new ItemSelectionModel(files, this))
{
    thumbnailUpdateTimer.setSingleShot(true);
    connect(&thumbnailUpdateTimer, &QTimer::timeout, this, &MyThumbView::onThumbSizeUpdate);
    statusTimer.setSingleShot(true);
    connect(&statusTimer, &QTimer::timeout, this, &MyThumbView::onUpdateItemInfo);

    setUpViews();
    setUpHeaders();
    connectView(list);
    connectView(details);
    connectView(thumbDetails);
    connectModel();
    connectLoader();

    MyThumbSettings *settings = MyThumbSettings::instance();
    settings->appearance.displayWidth = settings->appearance.displayHeight = 0;
    applyViewMode(viewAs());
    applyThumbSize(settings->thumbSize.width(), settings->thumbSize.height(), true);
    setSort(-1, currentSortOrder());
}

// The views go first, so that none of them follows a model that is being taken apart.
MyThumbView::~MyThumbView()
{
    saveHeaders();
    files->disconnect(this);
    selection->disconnect(this);
    delete list;
    delete details;
    delete thumbDetails;
    delete selection;
    delete files;
}

void MyThumbView::setUpViews()
{
    files->askBeforeReplacing = DlgFileReplace::askOnce;
    for (QAbstractItemView *view : std::initializer_list<QAbstractItemView *>{ list, details, thumbDetails }) {
        view->setSelectionMode(QAbstractItemView::ExtendedSelection);
        view->setDragDropMode(QAbstractItemView::DragDrop);
        view->setEditTriggers(QAbstractItemView::SelectedClicked);
        view->setContextMenuPolicy(Qt::CustomContextMenu);
        view->setMinimumHeight(64);
        view->setAccessibleName(tr("Files"));
        addWidget(view);
    }

    list->setPresentation(QListView::IconMode);
    list->setUniformItemSizes(true);
    list->setResizeMode(QListView::Adjust);
    list->setItemDelegate(thumbDelegate);
    list->setItemModel(files);
    list->setItemSelectionModel(selection);
    list->viewport()->installEventFilter(this);

    for (MyThumbTreeView *tree : { details, thumbDetails }) {
        tree->setRootIsDecorated(false);
        tree->setItemsExpandable(false);
        tree->setUniformRowHeights(true);
        tree->setAlternatingRowColors(true);
        tree->setAllColumnsShowFocus(true);
        tree->setModel(files);
        tree->setSelectionModel(selection);
    }

    auto *ratings = new RatingItemDelegate(this, !MyThumbSettings::instance()->appearance.detailColoredRating);
    auto *labels = new ColourLabelItemDelegate(this);
    ratings->fullCellRect = labels->fullCell = false;
    details->setItemDelegateForColumn(ItemModel::RatingColumn, ratings);
    details->setItemDelegateForColumn(ItemModel::ColorLabelColumn, labels);
    details->setItemDelegateForColumn(ItemModel::InfoColumn, new IconsItemDelegate(this));
    details->setIconSize({ 16, 16 });

    detailDelegate->thumbMode = true;
    thumbDetails->setItemDelegateForColumn(ItemModel::NameColumn, detailDelegate);
    thumbDetails->setHeaderHidden(true);
    for (int column = 1; column < ItemModel::ColumnCount; ++column)
        thumbDetails->hideColumn(column);
}

template <class View>
void MyThumbView::connectView(View *view)
{
    connect(view, &View::customContextMenuRequested, this, &MyThumbView::contextMenuRequested);
    connect(view, &View::doubleClicked, this, &MyThumbView::onItemDoubleClicked);
    connect(view, &View::middleDoubleClicked, this, &MyThumbView::itemMiddleDoubleClicked);
    connect(view, &View::extraButtonClicked, this, &MyThumbView::itemExtraButtonClicked);
    connect(view, &View::keyPressed, this, [this] { keyHeld = true; });
    connect(view, &View::keyReleased, this, [this] { keyHeld = false; });
    // What the program scrolls goes by setValue() and triggers nothing.
    for (const QScrollBar *bar : { view->verticalScrollBar(), view->horizontalScrollBar() })
        connect(bar, &QScrollBar::actionTriggered, this, [this, bar] {
            if (bar->sliderPosition() != bar->value()) // where it goes, and where it is
                sinceScroll.start();
        });
    connect(view, &View::enterKeyPressed, this, [this](const QModelIndex &index) {
        if (activateItem(index))
            emit itemKeyPressed(index.row());
    });
    connect(view, &View::middleClicked, this, [this](const QModelIndex &index) {
        if (activateItem(index))
            emit itemMiddleClicked(index);
    });
}

void MyThumbView::connectModel()
{
    connect(selection, &ItemSelectionModel::selectionChanged, this, &MyThumbView::onSelectionChanged);
    // With Ctrl, the arrow keys move through the list and select nothing.
    connect(selection, &QItemSelectionModel::currentChanged, this, [this] {
        if (keyHeld)
            sinceScroll.start();
    });
    connect(files, &ItemModel::modelReset, this, &MyThumbView::onModelResetted);
    connect(files, &ItemModel::unreadableChanged, this, &MyThumbView::updateNotice);
    connect(files, &ItemModel::modelReset, this, &MyThumbView::updateNotice);
    connect(files, &ItemModel::rowsInserted, this, &MyThumbView::updateNotice);
    connect(&statusTimer, &QTimer::timeout, this, &MyThumbView::updateNotice);
    connect(files, &ItemModel::itemsAdded, this, &MyThumbView::onItemsAdded);
    connect(files, &ItemModel::layoutAboutToBeChanged, this, &MyThumbView::onAboutToSort);
    connect(files, &ItemModel::layoutChanged, this, &MyThumbView::onSorted);
    connect(files, &ItemModel::beginChangeItems, this, [this] { sinceChoice.start(); });
    connect(files, &ItemModel::folderChanged, this, &MyThumbView::onFolderChanged);
    connect(files, &ItemModel::folderAboutToBeRemoved, this, &MyThumbView::folderAboutToBeMoved);
    connect(files, qOverload<const QString &>(&ItemModel::folderAboutToBeRenamed), this,
        &MyThumbView::folderAboutToBeRenamed);
    connect(files, &ItemModel::folderContentHasChanged, this, &MyThumbView::folderContentHasChanged);
    connect(files, &ItemModel::sortHasChanged, this, [this](int sortId, Qt::SortOrder order) {
        if (sortId == ItemModel::CustomOrder)
            headers->showSortIndicator(sortId, order);
    });

    // Qt scrolls to the row that takes over from a removed current one while the others are still there.
    connect(files, &ItemModel::endFileOperation, this, &MyThumbView::scrollToCurrent, Qt::QueuedConnection);

    // Rows come and go in bursts, and the status lines add up all of them.
    const auto soon = qOverload<>(&QTimer::start);
    connect(files, &ItemModel::modelReset, &statusTimer, soon);
    connect(files, &ItemModel::endFileOperation, &statusTimer, soon);
    connect(files, &ItemModel::rowsInserted, &statusTimer, soon);
    connect(files, &ItemModel::rowsRemoved, &statusTimer, soon);
}

void MyThumbView::connectLoader()
{
    const ThumbLoaderThread *loader = files->loaderObject();
    connect(loader, &ThumbLoaderThread::loadStarted, this, &MyThumbView::thumbUpdateStarted);
    connect(loader, &ThumbLoaderThread::loaded, this, [this](int row) {
        if (row == selection->currentRow())
            statusTimer.start();
        emit thumbUpdated(row);
    });
    connect(loader, &ThumbLoaderThread::loadFinished, this, [this] {
        emit thumbUpdateFinished();
        emitSelectionChanged();
    });
}

SelectionSource MyThumbView::selectionSource() const
{
    return SelectionSource(selection);
}

QAbstractItemView *MyThumbView::currentView() const
{
    return static_cast<QAbstractItemView *>(currentWidget());
}

int MyThumbView::viewAs() const
{
    return MyThumbSettings::instance()->view.viewAs;
}

bool MyThumbView::showsThumbnailGrid() const
{
    return shownMode == Thumbnails || shownMode == ThumbnailsWithLabels || shownMode == ThumbnailsWithNames;
}

void MyThumbView::setViewAs(int mode)
{
    files->stopLoading();
    applyViewMode(mode);
    files->startLoading();
    scrollToCurrent();
}

void MyThumbView::applyViewMode(int mode)
{
    MyThumbSettings::instance()->view.viewAs = shownMode = mode;
    const bool grid = showsThumbnailGrid(), listed = grid || mode == Icons || mode == List;
    if (listed) {
        thumbDelegate->thumbMode = grid;
        thumbDelegate->setLabelMode(mode == ThumbnailsWithLabels, mode == ThumbnailsWithNames);
        list->setPresentation(mode == List ? QListView::ListMode : QListView::IconMode);
        list->setWrapping(!(grid && singleRow));
        list->setUniformItemSizes(mode != List);
        list->setIconSize(mode == List ? QSize(16, 16) : QSize(32, 32));
        updateSpacing();
    }
    QWidget *page = listed ? static_cast<QWidget *>(list) : mode == ThumbnailsWithDetails ? thumbDetails : details;
    setCurrentWidget(page);
    setFocusProxy(page);
    updateNotice();
    files->setThumbnailMode(grid || mode == ThumbnailsWithDetails);
}

// Setting the spacing also lays the cells out again.
void MyThumbView::updateSpacing()
{
    list->setSpacing(showsThumbnailGrid() ? MyThumbSettings::instance()->appearance.itemSpacing : 0);
}

void MyThumbView::scrollToCurrent()
{
    const QModelIndex current = selection->currentIndex();
    if (current.isValid())
        currentView()->scrollTo(current.siblingAtColumn(ItemModel::NameColumn));
}

void MyThumbView::updateHiddenFiles()
{
    thumbDelegate->updateFonts();
    detailDelegate->resetLineHeight();
    updateSpacing();
    const QString current = currentFilename();
    const QStringList selected = selectedItemPaths();
    files->setFilterType(MyThumbSettings::instance()->view.filter);
    // Looking the file up by name would bring it back even when the new settings hide it.
    if (const QModelIndex index = files->indexOfFilePath(current); index.isValid())
        selection->setCurrentIndex(index, QItemSelectionModel::NoUpdate);
    selection->selectFiles(selected);
    files->refreshLabels();
    if (shownMode == ThumbnailsWithDetails)
        thumbDetails->doItemsLayout();
}

#include "moc_mythumbview.cpp"
