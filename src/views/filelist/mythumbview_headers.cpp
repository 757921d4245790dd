// The two headers of a MyThumbView, which show the same columns and the same sorting.
#include "views/filelist/mythumbview.h"

#include "core/appsettings.h"
#include "core/mythumbsettings.h"
#include "items/model/itemmodel.h"
#include "items/model/itemselectionmodel.h"
#include "views/filelist/itemheaders.h"
#include "views/filelist/mythumblistview.h"
#include "views/filelist/mythumbtreeview.h"

#include <QHeaderView>

// Keeps the headers of the list and the details view alike and connects them with the model's
// sorting. The details header is the one that is saved and restored; the list gets a copy of its
// state and then follows each move of a column. A click on a header sorts through ItemHeaders, a
// call from outside through setSort().
static const char headerStateKey[] = "Browser/header";
static const char listHeaderKey[] = "Browser/header2";

void MyThumbView::setUpHeaders()
{
    const QSettings &store = AppSettings::instance()->settings();
    // Fails when nothing usable is stored, as on a first start.
    if (!details->header()->restoreState(store.value(headerStateKey).toByteArray()))
        arrangeColumnsByDefault(details->header());
    details->header()->setSectionsClickable(true);
    details->header()->setFirstSectionMovable(true);
    list->copyHeaderState(details->header());
    list->setHeaderVisible(store.value(listHeaderKey, false).toBool());

    // Both positions are visual ones, so the move fits the list only while the two headers have
    // the same order. That is why the state is copied before.
    connect(details->header(), &QHeaderView::sectionMoved, this,
        [this](int, int from, int to) { list->header()->moveSection(from, to); });
    headers = new ItemHeaders(list, details, this);
    connect(headers, &ItemHeaders::sortRequested, this, [this](int column, Qt::SortOrder order) {
        files->sort(column, order);
        emit sortOrderChanged(column, order);
    });
}

void MyThumbView::saveHeaders() const
{
    // The settings may be gone already when the view is closed; they are not created anew for
    // this.
    if (const AppSettings *settings = AppSettings::existingInstance()) {
        settings->settings().setValue(headerStateKey, details->header()->saveState());
        settings->settings().setValue(listHeaderKey, isHeaderVisible());
    }
}

bool MyThumbView::isHeaderVisible() const
{
    return list->isHeaderVisible();
}

void MyThumbView::setHeaderVisible(bool visible)
{
    list->setHeaderVisible(visible);
}

int MyThumbView::currentSort() const
{
    return files->sortMode();
}

int MyThumbView::currentSortOrder() const
{
    return MyThumbSettings::instance()->view.sortOrder ? Descending : Ascending;
}

void MyThumbView::setSort(int column, int order)
{
    const int direction = order == StoredOrder ? currentSortOrder() : order;
    const Qt::SortOrder qtOrder = direction == Ascending ? Qt::AscendingOrder : Qt::DescendingOrder;
    // Not currentSort(): a folder without an order of its own would end that of the others.
    const int sortId = column == -1 ? files->viewSettings()->sort : column;
    files->sort(sortId, qtOrder);
    // For the stored column the indicator shows what the model reports after sorting, which may be
    // the folder's own order.
    headers->showSortIndicator(column == -1 ? currentSort() : column, qtOrder);
    if (sortId >= 0)
        emit sortOrderChanged(sortId, qtOrder);
    // Read after the sort, which gives the selected files new rows.
    if (const QVector<int> rows = selectedRowNumbers(selection); !rows.isEmpty())
        currentView()->scrollTo(files->index(rows.first()));
}
