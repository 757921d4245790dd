/*
 * Shows an ItemModel through QListView and adds a header above the viewport, hover handling,
 * cheaper selection and reports to the model about the rows in view. Scroll bar changes, model
 * changes and showing the view restart one timer; when it runs out, a binary search finds the
 * visible rows and the model is told. The thumbnail parts need a MyThumbItemDelegate with
 * thumbMode on and do nothing without it. Set the item model before the selection model, since
 * QAbstractItemView makes a new selection model whenever its model is replaced.
 */
#include "views/filelist/mythumblistview.h"

#include "core/mythumbsettings.h"
#include "items/model/itemmodel.h"
#include "items/model/itemselectionmodel.h"
#include "items/model/thumbnailmemory.h"
#include "views/filelist/accessiblefilelist.h"
#include "views/filelist/mythumbitemdelegate.h"

#include <QAccessible>
#include <QHeaderView>
#include <QScrollBar>

// In milliseconds. Each restart begins the wait again, so steady scrolling leads to one report,
// after it stops.
static const int visibleRangeDelay = 150;

MyThumbListView::MyThumbListView(QWidget *parent)
    : QListView(parent)
    , appearance(&MyThumbSettings::instance()->appearance)
{
    setObjectName("MyThumbListView");
    QAccessible::installFactory(createAccessibleFileList);
    // Without tracking, mouse moves arrive only while a button is held, and hovering would not be
    // noticed.
    setMouseTracking(true);
    setDropIndicatorShown(false);
    for (QScrollBar *bar : { verticalScrollBar(), horizontalScrollBar() }) {
        connect(bar, &QScrollBar::valueChanged, this, &MyThumbListView::onModelHasChanged);
        connect(bar, &QScrollBar::rangeChanged, this, &MyThumbListView::onModelHasChanged);
    }
    verticalScrollBar()->installEventFilter(new ScrollBarEvent(this));
    visibleRangeTimer.setSingleShot(true);
    connect(&visibleRangeTimer, &QTimer::timeout, this, &MyThumbListView::onVisualChangedTimer);
    createHeader();
    connect(ThumbnailMemory::instance(), &ThumbnailMemory::restored, viewport(), qOverload<>(&QWidget::update));
}

ItemModel *MyThumbListView::itemModel() const
{
    return qobject_cast<ItemModel *>(model());
}

void MyThumbListView::setItemModel(ItemModel *files)
{
    // The timer is the receiver of the connections made below, so this removes just those. The
    // view's own connections to the old model are left to setModel.
    if (ItemModel *old = itemModel())
        disconnect(old, nullptr, &visibleRangeTimer, nullptr);
    setModel(files);
    headerView->setModel(files);
    if (!files)
        return;
    // The header needs its model first, because it has no sections to hide without one.
    restoreHeaderState({});
    const auto onRowsChanged = [this] { onModelHasChanged(); };
    connect(files, &ItemModel::modelReset, &visibleRangeTimer, [this] {
        // After a reset the model may be in another mode, and the delegate has to learn whether to
        // show the rating strip.
        showHover();
        onModelHasChanged();
    });
    connect(files, &ItemModel::rowsInserted, &visibleRangeTimer, onRowsChanged);
    connect(files, &ItemModel::layoutChanged, &visibleRangeTimer, onRowsChanged);
}

// The header keeps a selection of its own: it would walk through all rows to paint a section.
void MyThumbListView::setItemSelectionModel(QItemSelectionModel *selectionModel)
{
    setSelectionModel(selectionModel);
}

void MyThumbListView::setPresentation(ViewMode mode)
{
    const bool drags = dragEnabled(), drops = acceptDrops();
    setViewMode(mode);
    // setViewMode and setMovement both change the drag and drop settings, so the saved values go
    // back only after the two calls. The viewport has a flag of its own, and it is the widget that
    // receives the drops.
    setMovement(Static);
    setDragEnabled(drags);
    setAcceptDrops(drops);
    viewport()->setAcceptDrops(drops);
    setSelectionRectVisible(selectionMode() != SingleSelection);
}

MyThumbItemDelegate *MyThumbListView::thumbDelegate() const
{
    return qobject_cast<MyThumbItemDelegate *>(itemDelegate());
}

bool MyThumbListView::showsThumbnails() const
{
    return thumbDelegate() && thumbDelegate()->thumbMode;
}

void MyThumbListView::createHeader()
{
    headerView = new QHeaderView(Qt::Horizontal, this);
    headerView->setSectionsClickable(true);
    headerView->setSectionResizeMode(QHeaderView::Fixed);
    headerView->setDefaultAlignment(Qt::AlignLeft | Qt::AlignVCenter);
    headerView->setSortIndicatorShown(true);
    headerView->hide();
}

// An empty state selects the default columns; any other state is applied as it stands.
bool MyThumbListView::restoreHeaderState(const QByteArray &state)
{
    if (!state.isEmpty()) {
        headerView->restoreState(state);
        return true;
    }
    const QList<int> shown = { ItemModel::NameColumn, ItemModel::SizeColumn, ItemModel::ModifiedColumn,
        ItemModel::DateTakenColumn, ItemModel::ExifModifiedColumn };
    for (int column = 0; column < headerView->count(); ++column)
        headerView->setSectionHidden(column, !shown.contains(column));
    return true;
}

void MyThumbListView::setHeaderVisible(bool visible)
{
    // Set before the calls below: fitHeaderSections returns at once while it is false, and
    // updateGeometries takes the header's height from it.
    headerVisible = visible;
    headerView->setVisible(visible);
    fitHeaderSections();
    updateGeometries();
}

bool MyThumbListView::copyHeaderState(const QHeaderView *other)
{
    if (other->model() != headerView->model())
        return false;
    // The state brings the other header's flags and widths along, so this header's own settings
    // must be made again afterwards.
    headerView->restoreState(other->saveState());
    headerView->setSectionsMovable(false);
    headerView->setSectionsClickable(true);
    headerView->setSortIndicatorShown(true);
    headerView->setSectionResizeMode(QHeaderView::Fixed);
    fitHeaderSections();
    return true;
}

void MyThumbListView::fitHeaderSections()
{
    if (!model() || !headerVisible)
        return;
    for (int column = 0; column < headerView->count(); ++column) {
        const QString title = model()->headerData(column, Qt::Horizontal).toString();
        // A title 60 pixels wide gets a section of 92. Hidden headers are skipped above, which is
        // why setHeaderVisible calls this again.
        headerView->resizeSection(column, fontMetrics().horizontalAdvance(title) + 32);
    }
}

void MyThumbListView::setColumnHidden(int column, bool hidden)
{
    headerView->setSectionHidden(column, hidden);
    fitHeaderSections();
}

void MyThumbListView::setSectionsHidden(bool hidden)
{
    // Column 0 is left as it is, whether the others are shown or hidden.
    for (int column = 1; column < headerView->count(); ++column)
        headerView->setSectionHidden(column, hidden);
    fitHeaderSections();
}

void MyThumbListView::onHeaderAll()
{
    setSectionsHidden(false);
}

void MyThumbListView::onHeaderNone()
{
    setSectionsHidden(true);
}

void MyThumbListView::updateGeometries()
{
    // Changing the margins resizes the viewport, which leads back into this method. The flag keeps
    // the inner call from placing the header again, while QListView still updates its scroll bars.
    if (headerView && !placingHeader) {
        placingHeader = true;
        const int height = headerVisible ? headerView->sizeHint().height() : 0;
        if (viewportMargins().top() != height)
            setViewportMargins(0, height, 0, 0);
        const QRect area = viewport()->geometry();
        // The top margin has moved the viewport down by the header's height, so the header fills
        // the gap above it.
        headerView->setGeometry(area.left(), area.top() - height, area.width(), height);
        placingHeader = false;
    }
    QListView::updateGeometries();
}

// The rows lie in order along the direction of scrolling, so they can be searched by halves.
template <class Predicate>
static int firstRowWhere(const QListView *view, Predicate isReached)
{
    // Flow and wrapping together decide the direction: rows running left to right with wrapping
    // scroll vertically, and so does a single column from top to bottom. The other two pairs
    // scroll sideways.
    const bool vertical = (view->flow() == QListView::LeftToRight) == view->isWrapping();
    int low = 0, high = view->model()->rowCount();
    // Finds the first row for which isReached holds, provided that it also holds for all later
    // rows. Among 10,000 rows this takes about 14 rectangles. If it holds for none, the result is
    // the row count, which is not a valid row, so callers must limit it.
    while (low < high) {
        const int middle = (low + high) / 2;
        const QRect rect = view->visualRect(view->model()->index(middle, 0));
        if (vertical ? isReached(rect.top(), rect.bottom(), view->viewport()->height())
                     : isReached(rect.left(), rect.right(), view->viewport()->width()))
            high = middle;
        else
            low = middle + 1;
    }
    return low;
}

int MyThumbListView::firstVisibleRow() const
{
    return firstRowWhere(this, [](int, int end, int) { return end >= 0; });
}

int MyThumbListView::firstRowBeyondView() const
{
    return firstRowWhere(this, [](int start, int, int extent) { return start >= extent; });
}

void MyThumbListView::onModelHasChanged()
{
    updateVisibleRange(true);
}

void MyThumbListView::updateVisibleRange(bool restartTimer)
{
    // Reporting at once does not stop a timer that is already running, so a second report may
    // follow.
    if (!restartTimer)
        onVisualChangedTimer();
    else if (showsThumbnails())
        visibleRangeTimer.start(visibleRangeDelay);
}

void MyThumbListView::onVisualChangedTimer()
{
    ItemModel *files = itemModel();
    // A hidden view reports nothing; showEvent starts the timer again once it appears.
    if (!files || !showsThumbnails() || !isVisible() || files->rowCount() == 0)
        return;
    const int lastRow = files->rowCount() - 1, first = qMin(firstVisibleRow(), lastRow);
    // The range goes one screenful beyond the view: with first 40 and the first row beyond at 60,
    // it ends at 2 * 60 - 40 = 80, or at 74 if there are only 75 rows. The current row is -1 when
    // there is none.
    files->setFirstVisualItem(first, qMin(2 * firstRowBeyondView() - first, lastRow), currentIndex().row());
}

void MyThumbListView::showEvent(QShowEvent *event)
{
    QListView::showEvent(event);
    updateVisibleRange(true);
}

void MyThumbListView::setHoverRow(int row)
{
    if (row == hoverRow || !thumbDelegate() || !itemModel() || !appearance->interactive)
        return;
    const int before = std::exchange(hoverRow, row);
    showHover();
    // The old cell has to lose its highlight and the new one to gain it, so both are repainted.
    for (int changed : { before, row })
        update(model()->index(changed, 0));
}

// Files in an archive have no marks.
void MyThumbListView::showHover()
{
    // Callers must make sure that there is an ItemModel, as it is used here unchecked.
    if (thumbDelegate())
        thumbDelegate()->enterItem(hoverRow, itemModel()->mode() != ItemModel::ArchiveMode);
}

// Gives one index per row, in column 0, so a file with many columns is not counted more than once.
QModelIndexList MyThumbListView::selectedIndexes() const
{
    QModelIndexList indexes;
    for (int row : selectedRowNumbers(selectionModel()))
        indexes.append(model()->index(row, 0));
    return indexes;
}

// With Shift, Qt gathers the rows from their rectangles, into thousands of ranges.
void MyThumbListView::setSelection(const QRect &rect, QItemSelectionModel::SelectionFlags command)
{
    // The corners may come in either order: with Shift from row 12 up to row 4, the ends are
    // swapped to select 4 to 12 as one range. A rubber band, or a corner that lies on no cell,
    // still goes to QListView.
    const int from = indexAt(rect.topLeft()).row(), to = indexAt(rect.bottomRight()).row();
    if (state() == DragSelectingState || from < 0 || to < 0)
        QListView::setSelection(rect, command);
    else
        selectionModel()->select({ model()->index(qMin(from, to), 0), model()->index(qMax(from, to), 0) }, command);
}

QRegion MyThumbListView::visualRegionForSelection(const QItemSelection &selection) const
{
    const int fewRows = 32;
    QRegion region;
    for (const QItemSelectionRange &range : selection) {
        // Adding up many rectangles costs more than repainting, so beyond 32 ranges, or 32 rows in
        // one range, the whole viewport is returned. A region that is too large only repaints
        // more.
        if (selection.size() > fewRows || range.height() > fewRows)
            return viewport()->rect();
        for (int row = range.top(); range.isValid() && row <= range.bottom(); ++row)
            region += visualRect(model()->index(row, 0));
    }
    return region;
}

// The model reports whole rows, for which Qt repaints the whole view and resets an open editor.
void MyThumbListView::dataChanged(const QModelIndex &topLeft, const QModelIndex &bottomRight, const QVector<int> &)
{
    // Nothing needs to be marked for repainting here, since the view is painted anyway when it is
    // shown.
    if (!isVisible())
        return;
    if (topLeft.row() == bottomRight.row())
        update(topLeft.siblingAtColumn(0));
    else
        viewport()->update();
}

bool ScrollBarEvent::eventFilter(QObject *watched, QEvent *event)
{
    auto *slider = qobject_cast<QAbstractSlider *>(watched);
    const QMouseEvent *press = event->type() == QEvent::MouseButtonPress ? asClick(event) : nullptr;
    // Shift must be the only modifier; any other press goes on to the scroll bar as usual.
    if (!slider || !press || press->button() != Qt::LeftButton || press->modifiers() != Qt::ShiftModifier)
        return false;
    // On a bar 400 pixels high, a press at 199 goes to the start and one at 200 to the end.
    // Returning true afterwards keeps the bar from handling the same press.
    const bool upperHalf = press->y() < slider->height() / 2;
    slider->triggerAction(upperHalf ? QAbstractSlider::SliderToMinimum : QAbstractSlider::SliderToMaximum);
    return true;
}

#include "moc_mythumblistview.cpp"
