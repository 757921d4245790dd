#include "views/filelist/itemheaders.h"

#include "items/model/itemcolumns.h"
#include "items/model/itemmodel.h"
#include "views/filelist/mythumblistview.h"
#include "views/filelist/mythumbtreeview.h"
#include "widgets/themedmenu.h"

#include <QHeaderView>
#include <QScopedValueRollback>

void arrangeColumnsByDefault(QHeaderView *header)
{
    header->moveSection(ItemModel::NumberColumn, 0);
    for (int id = 0; id < ItemModel::ColumnCount; ++id) {
        if (const int letters = itemColumn(id)->widthInLetters)
            header->resizeSection(id, letters * header->fontMetrics().horizontalAdvance('0'));
    }
}

ItemHeaders::ItemHeaders(MyThumbListView *list, MyThumbTreeView *details, QObject *parent)
    : QObject(parent)
    , list(list)
    , details(details)
{
    for (QHeaderView *header : { details->header(), list->header() }) {
        header->setContextMenuPolicy(Qt::CustomContextMenu);
        connect(header, &QHeaderView::sortIndicatorChanged, this, &ItemHeaders::onSortIndicatorChanged);
        connect(header, &QHeaderView::customContextMenuRequested, this, &ItemHeaders::showColumnMenu);
    }
}

void ItemHeaders::showSortIndicator(int column, Qt::SortOrder order)
{
    const QScopedValueRollback<bool> guard(settingIndicator, true);
    for (QHeaderView *header : { details->header(), list->header() }) {
        header->setSortIndicator(qMax(column, -1), order);
        header->setSortIndicatorShown(column >= 0);
    }
}

void ItemHeaders::onSortIndicatorChanged(int column, Qt::SortOrder order)
{
    if (settingIndicator || column < 0)
        return;
    showSortIndicator(column, order);
    emit sortRequested(column, order);
}

void ItemHeaders::setColumnHidden(int column, bool hidden)
{
    details->setColumnHidden(column, hidden);
    list->setColumnHidden(column, hidden);
}

void ItemHeaders::setColumnsHidden(bool hidden)
{
    for (int column = 1; column < ItemModel::ColumnCount; ++column)
        details->setColumnHidden(column, hidden);
    if (hidden)
        list->onHeaderNone();
    else
        list->onHeaderAll();
}

void ItemHeaders::showColumnMenu()
{
    auto *menu = new ThemedMenu(list->window());
    menu->setAttribute(Qt::WA_DeleteOnClose);
    menu->addAction(tr("All"), this, [this] { setColumnsHidden(false); });
    menu->addAction(tr("None"), this, [this] { setColumnsHidden(true); });
    menu->addSeparator();

    QMenu *exif = new ThemedMenu(tr("EXIF"), menu), *iptc = new ThemedMenu(tr("IPTC"), menu);
    QMenu *const groups[] = { menu, exif, iptc }; // by ItemColumn::Group
    for (int column = 1; column < ItemModel::ColumnCount; ++column) {
        const bool shown = !details->isColumnHidden(column);
        QAction *entry = groups[itemColumn(column)->group]->addAction(
            itemColumn(column)->title(), this, [=] { setColumnHidden(column, shown); });
        entry->setCheckable(true);
        entry->setChecked(shown);
    }
    menu->addMenu(exif);
    menu->addMenu(iptc);
    menu->popup(QCursor::pos());
}

#include "moc_itemheaders.cpp"
