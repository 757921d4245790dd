/*
 * Lines up the files of another model in one row or column and sizes the thumbnails to fill it.
 * The proxy model holds only borrowed pointers to the source's visible items, so it gives them up
 * before the source resets, goes away or removes rows, and builds its list anew after other
 * changes. A new position, a resize and a new model all lead to fitThumbnails(), which writes the
 * picture size into the strip's own appearance record.
 */
#include "views/filelist/thumbstrip.h"

#include "core/mythumbsettings.h"
#include "items/model/itemselectionmodel.h"
#include "views/filelist/mythumbitemdelegate.h"
#include "views/filelist/thumbpainting.h"

#include <QScrollBar>

MyFilterStripModel::MyFilterStripModel(ItemModel *source, QObject *parent)
    : ItemModel(parent)
    , sourceModel(source)
{
    connect(source, &ItemModel::modelAboutToBeReset, this, &MyFilterStripModel::giveUpItems);
    connect(source, &ItemModel::aboutToBeDestroyed, this, &MyFilterStripModel::giveUpItems);
    connect(source, &ItemModel::rowsAboutToBeRemoved, this, &MyFilterStripModel::onRowsRemoved);
    connect(source, &ItemModel::modelReset, this, &MyFilterStripModel::update);
    connect(source, &ItemModel::rowsInserted, this, &MyFilterStripModel::update);
    connect(source, &ItemModel::layoutChanged, this, &MyFilterStripModel::update);
    connect(source, &ItemModel::dataChanged, this, &MyFilterStripModel::onSourceDataChanged);
    update();
}

void MyFilterStripModel::giveUpItems()
{
    setBorrowedItems({});
}

void MyFilterStripModel::update()
{
    Items items;
    for (ItemData *item : sourceModel ? sourceModel->visibleItems() : Items()) {
        if (!item->isDir())
            items.append(item);
    }
    // The same files in the same order need no new list. An empty list goes through even when
    // nothing has changed.
    if (items == visibleItems() && !items.isEmpty())
        return;
    setBorrowedItems(items);
    startLoading();
}

void MyFilterStripModel::onRowsRemoved(const QModelIndex &, int first, int last)
{
    QSet<const ItemData *> leaving;
    // The rows count the source's folders too, so they are translated into items: with a folder in
    // row 0 and files in rows 1 and 2, the loss of source row 1 takes out row 0 here.
    for (int row = first; row <= last; ++row)
        leaving.insert(sourceModel->itemAt(row));
    stopLoading();
    removeRowsIf([&](const ItemData *item) { return leaving.contains(item); });
    // Later: the source may go on removing rows.
    if (thumbnailsEnabled())
        setThumbnailsEnabled(true);
}

void MyFilterStripModel::onSourceDataChanged(const QModelIndex &topLeft, const QModelIndex &bottomRight)
{
    // Row numbers differ between the two models, so a single row is found again through its item.
    if (topLeft.row() == bottomRight.row())
        refreshRow(indexOfItem(itemOf(topLeft)).row());
    else
        refreshLabels();
}

ThumbStrip::ThumbStrip(QWidget *parent)
    : MyThumbListView(parent)
    , ownAppearance(MyThumbSettings::instance()->appearance)
{
    setSelectionMode(SingleSelection);
    setDragDropMode(NoDragDrop);
    setPresentation(IconMode);
    setUniformItemSizes(true);
    setResizeMode(Adjust);
    setWrapping(false);
    setEditTriggers(NoEditTriggers);
    setMinimumHeight(96);
    setPosition(Horizontal);

    // From here on the view reads the strip's copy, so fitting the thumbnails leaves the size in
    // the shared settings alone.
    appearance = &ownAppearance;
    auto *delegate = new MyThumbItemDelegate(&ownAppearance, this);
    delegate->setLabelMode(false, true);
    delegate->thumbMode = true;
    setItemDelegate(delegate);
}

ThumbStrip::~ThumbStrip()
{
    setModel(nullptr, nullptr);
}

void ThumbStrip::setPosition(int newPosition)
{
    position = newPosition;
    const bool horizontal = position == Horizontal;
    // Fixed policies keep the viewport independent of the contents. A scroll bar that came and
    // went would change the very size that the thumbnails are fitted to.
    setHorizontalScrollBarPolicy(horizontal ? Qt::ScrollBarAlwaysOn : Qt::ScrollBarAlwaysOff);
    setVerticalScrollBarPolicy(horizontal ? Qt::ScrollBarAlwaysOff : Qt::ScrollBarAlwaysOn);
    setFlow(horizontal ? LeftToRight : TopToBottom);
    fitThumbnails();
}

void ThumbStrip::setModel(ItemModel *source, QItemSelectionModel *selectionModel)
{
    // The old proxy lives until this function returns, when the view has already moved to the new
    // model. Its selection model is its child and goes with it.
    const std::unique_ptr<MyFilterStripModel> previous(std::exchange(proxyModel, nullptr));
    if (source && !selectionModel) {
        source = proxyModel = new MyFilterStripModel(source, this);
        selectionModel = new ItemSelectionModel(proxyModel, proxyModel);
    }
    setItemModel(source);
    if (!source)
        return;
    setItemSelectionModel(selectionModel);
    fitThumbnails();
    source->setThumbnailMode(true);
    source->setThumbnailsEnabled(true);
}

QSize ThumbStrip::sizeHint() const
{
    const int cellHeight = itemDelegate()->sizeHint({}, {}).height();
    return { MyThumbListView::sizeHint().width(),
        cellHeight + horizontalScrollBar()->sizeHint().height() + ownAppearance.itemSpacing + 6 };
}

void ThumbStrip::resizeEvent(QResizeEvent *event)
{
    MyThumbListView::resizeEvent(event);
    fitThumbnails();
}

void ThumbStrip::fitThumbnails()
{
    if (!itemModel())
        return;
    const QSize shape = MyThumbSettings::instance()->thumbSize.expandedTo({ 1, 1 });
    const int gap = MyThumbSettings::instance()->appearance.itemSpacing;
    const QSize frame = thumbCellSize(false, true, ownAppearance, 0, 0) + QSize(2 * gap, 2 * gap);
    QSize size = viewport()->size() - frame;
    if (position == Horizontal) {
        // The strip's height decides: a shape of 200 x 150 in 90 free pixels gives a width of 90 *
        // 200 / 150 = 120. The shape is at least 1 x 1, so neither branch divides by zero.
        size.setWidth(size.height() * shape.width() / shape.height());
    } else {
        size.rwidth() -= 2;
        size.setHeight(size.width() * shape.height() / shape.width() - 16);
    }
    // A viewport smaller than the frame gives negative sizes, which end here at 8.
    ownAppearance.displayWidth = qMax(size.width(), 8);
    ownAppearance.displayHeight = qMax(size.height(), 8);
    setSpacing(gap);
}

#include "moc_thumbstrip.cpp"
