// The headers of the two views of one list: they show the same columns and the same sorting, and each
// has the menu that chooses the columns. Owned by the views' host; GUI thread.
#pragma once

#include <QObject>

class MyThumbListView;
class MyThumbTreeView;
class QHeaderView;

class ItemHeaders : public QObject {
    Q_OBJECT

public:
    // The views have their model already.
    ItemHeaders(MyThumbListView *list, MyThumbTreeView *details, QObject *parent);

    // A negative column hides it; the next click on a section then sorts ascending.
    void showSortIndicator(int column, Qt::SortOrder order);
    void setColumnHidden(int column, bool hidden);
    void setColumnsHidden(bool hidden); // all but the name

signals:
    void sortRequested(int column, Qt::SortOrder order); // the user has clicked on a section

private:
    void onSortIndicatorChanged(int column, Qt::SortOrder order);
    void showColumnMenu();

    MyThumbListView *list;
    MyThumbTreeView *details;
    bool settingIndicator = false;
};

// Wide enough for names and dates.
void arrangeColumnsByDefault(QHeaderView *header);
