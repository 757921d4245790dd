// The two headers of a MyThumbView, which show the same columns and the same sorting.
#include "views/filelist/mythumbview.h"

#include "core/appsettings.h"
#include "core/mythumbsettings.h"
#include "items/model/itemmodel.h"
#include "items/model/itemselectionmodel.h"
#include "views/filelist/mythumblistview.h"
#include "views/filelist/mythumbtreeview.h"
#include "widgets/themedmenu.h"

#include <QHeaderView>
#include <QScopedValueRollback>

static const char headerStateKey[] = "Browser/header";
static const char listHeaderKey[] = "Browser/header2";

static bool isExifColumn(int column)
{
    return column == ItemModel::DateTakenColumn || column == ItemModel::ExifModifiedColumn
        || column == ItemModel::ExposureTimeColumn
        || (column >= ItemModel::MakerColumn && column <= ItemModel::LongitudeColumn);
}

static bool isIptcColumn(int column)
{
    return column > ItemModel::LongitudeColumn && column < ItemModel::ExifModifiedColumn;
}

static void arrangeColumnsByDefault(QHeaderView *header)
{
    header->moveSection(ItemModel::NumberColumn, 0);
    const std::pair<int, int> widthsInLetters[] = { { ItemModel::NumberColumn, 7 }, { ItemModel::NameColumn, 34 },
        { ItemModel::ModifiedColumn, 23 }, { ItemModel::CreatedColumn, 23 }, { ItemModel::DateTakenColumn, 23 },
        { ItemModel::ExifModifiedColumn, 23 }, { ItemModel::PropertiesColumn, 16 } };
    for (const auto &[column, letters] : widthsInLetters)
        header->resizeSection(column, letters * header->fontMetrics().horizontalAdvance('0'));
}

void MyThumbView::setUpHeaders()
{
    const QSettings &store = AppSettings::instance()->settings();
    if (!details->header()->restoreState(store.value(headerStateKey).toByteArray()))
        arrangeColumnsByDefault(details->header());
    details->header()->setSectionsClickable(true);
    details->header()->setFirstSectionMovable(true);
    list->copyHeaderState(details->header());
    list->setHeaderVisible(store.value(listHeaderKey, false).toBool());

    connect(details->header(), &QHeaderView::sectionMoved, this,
        [this](int, int from, int to) { list->header()->moveSection(from, to); });
    for (QHeaderView *header : { details->header(), list->header() }) {
        header->setContextMenuPolicy(Qt::CustomContextMenu);
        connect(header, &QHeaderView::sortIndicatorChanged, this, &MyThumbView::onSortIndicatorChanged);
        connect(
            header, &QHeaderView::customContextMenuRequested, this, &MyThumbView::onHeaderCustomContextMenuRequested);
    }
}

void MyThumbView::saveHeaders() const
{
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
    return MyThumbSettings::instance()->view.sort;
}

int MyThumbView::currentSortOrder() const
{
    return MyThumbSettings::instance()->view.sortOrder ? Descending : Ascending;
}

int MyThumbView::currentSortNameMethod() const
{
    return MyThumbSettings::instance()->view.sortNameMethod;
}

// A negative column hides it; the next click on a section then sorts ascending.
void MyThumbView::showSortIndicator(int column, Qt::SortOrder order)
{
    const QScopedValueRollback<bool> guard(settingIndicator, true);
    for (QHeaderView *header : { details->header(), list->header() }) {
        header->setSortIndicator(qMax(column, -1), order);
        header->setSortIndicatorShown(column >= 0);
    }
}

void MyThumbView::setSort(int column, int order)
{
    const int direction = order == StoredOrder ? currentSortOrder() : order;
    const Qt::SortOrder qtOrder = direction == Ascending ? Qt::AscendingOrder : Qt::DescendingOrder;
    const int sortId = column == -1 ? currentSort() : column;
    showSortIndicator(sortId, qtOrder);
    files->sort(sortId, qtOrder);
    if (sortId >= 0)
        emit sortOrderChanged(sortId, qtOrder);
    if (const QVector<int> rows = selectedRowNumbers(selection); !rows.isEmpty())
        currentView()->scrollTo(files->index(rows.first()));
}

void MyThumbView::onSortIndicatorChanged(int column, Qt::SortOrder order)
{
    if (settingIndicator || column < 0)
        return;
    showSortIndicator(column, order);
    files->sort(column, order);
    emit sortOrderChanged(column, order);
}

void MyThumbView::setColumnsHidden(bool hidden)
{
    for (int column = 1; column < ItemModel::ColumnCount; ++column)
        details->setColumnHidden(column, hidden);
    if (hidden)
        list->onHeaderNone();
    else
        list->onHeaderAll();
}

void MyThumbView::onHeaderCustomContextMenuRequested()
{
    auto *menu = new ThemedMenu(this);
    menu->setAttribute(Qt::WA_DeleteOnClose);
    menu->addAction(tr("All"), this, [this] { setColumnsHidden(false); });
    menu->addAction(tr("None"), this, [this] { setColumnsHidden(true); });
    menu->addSeparator();

    QMenu *exif = new ThemedMenu(tr("EXIF"), menu), *iptc = new ThemedMenu(tr("IPTC"), menu);
    for (int column = 1; column < ItemModel::ColumnCount; ++column) {
        QMenu *group = isExifColumn(column) ? exif : isIptcColumn(column) ? iptc : menu;
        const bool shown = !details->isColumnHidden(column);
        QAction *entry = group->addAction(files->headerData(column, Qt::Horizontal).toString(), this, [=] {
            details->setColumnHidden(column, shown);
            list->setColumnHidden(column, shown);
        });
        entry->setCheckable(true);
        entry->setChecked(shown);
    }
    menu->addMenu(exif);
    menu->addMenu(iptc);
    menu->popup(QCursor::pos());
}
