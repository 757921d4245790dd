#include "views/filelist/filelistviewex.h"

#include "core/mythumbsettings.h"
#include "core/pathparts.h"
#include "items/model/itemmodel.h"
#include "items/model/itemselectionmodel.h"
#include "views/filelist/itemheaders.h"
#include "views/filelist/thumbfilelist.h"
#include "widgets/themedmenu.h"

#include <QClipboard>
#include <QHeaderView>
#include <QMimeData>

static const int columnsHiddenAtFirst[] = { ItemModel::NumberColumn, ItemModel::InfoColumn, ItemModel::RatingColumn,
    ItemModel::ColorLabelColumn, ItemModel::TagColumn };

FileListViewEx::FileListViewEx(QWidget *parent)
    : QStackedWidget(parent)
    , thumbnails(new ThumbFileList(this))
    , details(new DetailFileList(this))
{
    details->setModel(model());
    details->setSelectionModel(selectionModel());
    details->setRootIsDecorated(false);
    details->setSelectionMode(QAbstractItemView::ExtendedSelection);
    details->setUniformRowHeights(true);
    details->setAlternatingRowColors(true);
    details->setIconSize({ 16, 16 });
    details->setEditTriggers(QAbstractItemView::NoEditTriggers);
    details->setMinimumHeight(64);
    details->setDragDropMode(QAbstractItemView::DragDrop);
    details->header()->setSectionsClickable(true);
    arrangeColumnsByDefault(details->header());
    thumbnails->setHeaderVisible(true);

    headers = new ItemHeaders(thumbnails, details, this);
    headers->setColumnsHidden(false);
    for (int column : columnsHiddenAtFirst)
        headers->setColumnHidden(column, true);
    headers->showSortIndicator(ItemModel::NameColumn, Qt::AscendingOrder);
    connect(headers, &ItemHeaders::sortRequested, this, &FileListViewEx::sortBy);
    connect(model(), &ItemModel::sortHasChanged, this,
        [this](int column, Qt::SortOrder order) { headers->showSortIndicator(column, order); });

    for (QAbstractItemView *view : std::initializer_list<QAbstractItemView *>{ thumbnails, details }) {
        addWidget(view);
        view->setContextMenuPolicy(Qt::CustomContextMenu);
        connect(view, &QWidget::customContextMenuRequested, this, &FileListViewEx::onContextMenuRequested);
        connect(view, &QAbstractItemView::doubleClicked, this, &FileListViewEx::onDoubleClicked);
    }
    setFocusProxy(thumbnails);
    clear();
    setViewMode(Thumbnails);
}

ItemModel *FileListViewEx::model() const
{
    return thumbnails->itemModel();
}

ItemSelectionModel *FileListViewEx::selectionModel() const
{
    return static_cast<ItemSelectionModel *>(thumbnails->selectionModel());
}

QStringList FileListViewEx::fileNames() const
{
    QStringList files;
    for (const ItemData *item : model()->visibleItems())
        files.append(item->filePath());
    return files;
}

void FileListViewEx::setViewMode(int mode)
{
    shownMode = mode;
    if (mode == Details) {
        setCurrentWidget(details);
        setFocusProxy(details);
        model()->setThumbnailMode(false);
        model()->setThumbnailsEnabled(true); // which also reads what the columns show
        return;
    }
    setCurrentWidget(thumbnails);
    setFocusProxy(thumbnails);
    const bool asList = mode == List;
    thumbnails->setPresentation(asList ? QListView::ListMode : QListView::IconMode);
    thumbnails->setWrapping(true);
    thumbnails->setUniformItemSizes(!asList);
    QSize size = asList ? QSize(0, 0) : MyThumbSettings::instance()->thumbSize;
    if (mode == SmallThumbnails)
        size = { size.width() / 2, size.height() / 2 };
    else if (mode == LargeThumbnails)
        size *= 2;
    thumbnails->setThumbnailMode(size.width(), size.height());
}

QByteArray FileListViewEx::headerState() const
{
    return thumbnails->header()->saveState();
}

void FileListViewEx::restoreHeaderState(const QByteArray &state)
{
    const QHeaderView *header = thumbnails->header();
    // Files come in the order that they have where they were chosen, whatever an earlier list was sorted by.
    const QSignalBlocker unsorted(headers);
    if (state.isEmpty() || !thumbnails->header()->restoreState(state)) {
        thumbnails->header()->moveSection(header->visualIndex(ItemModel::NumberColumn), 0);
        headers->setColumnHidden(ItemModel::NumberColumn, true);
    }
    // The table's own widths aren't stored, but its columns are those that the menu shows as chosen.
    for (int column = 1; column < ItemModel::ColumnCount; ++column)
        details->setColumnHidden(column, header->isSectionHidden(column));
    thumbnails->fitHeaderSections();
    headers->showSortIndicator(-1, Qt::AscendingOrder);
}

void FileListViewEx::setAcceptsOtherViews(bool accepts)
{
    thumbnails->acceptsOtherViews = accepts;
}

void FileListViewEx::sortBy(int column, Qt::SortOrder order)
{
    headers->showSortIndicator(column, order);
    model()->sort(column < 0 ? ItemModel::NoSorting : column, order);
}

void FileListViewEx::keepOrder()
{
    sortBy(-1, Qt::AscendingOrder);
}

void FileListViewEx::setFiles(const QStringList &files)
{
    keepOrder();
    model()->setFileList(files, QString());
}

void FileListViewEx::insertFiles(const QStringList &files)
{
    model()->addFiles(files, selectionModel()->currentRow());
}

void FileListViewEx::clear()
{
    thumbnails->clear();
}

void FileListViewEx::removeSelectedFiles()
{
    thumbnails->removeSelectedFiles();
}

void FileListViewEx::selectAll()
{
    details->selectAll();
}

void FileListViewEx::onContextMenuRequested()
{
    const QMimeData *clipboard = QApplication::clipboard()->mimeData();
    const QStringList files = clipboard ? localPathsOf(clipboard->urls()) : QStringList();
    auto *menu = new ThemedMenu(this);
    menu->setAttribute(Qt::WA_DeleteOnClose);
    QAction *paste = menu->addAction(tr("Paste filenames"), this, [this, files] {
        keepOrder();
        model()->addFiles(files, -1, true);
    });
    paste->setEnabled(!files.isEmpty());
    menu->popup(QCursor::pos());
}

void FileListViewEx::onDoubleClicked(const QModelIndex &index)
{
    if (const ItemData *item = ItemModel::itemOf(index))
        emit doubleClicked(item->filePath());
}

#include "moc_filelistviewex.cpp"
