#include "widgets/tabs/mytabwidgetex.h"

#include <QScopedValueRollback>
#include <QTabBar>

MyTabWidgetEx::MyTabWidgetEx(QWidget *parent)
    : QTabWidget(parent)
{
}

void MyTabWidgetEx::tabInserted(int index)
{
    if (!internal)
        entries.append({ widget(index), tabText(index) });
}

void MyTabWidgetEx::setTabVisible(QWidget *page, bool visible)
{
    if (!page || visible == (indexOf(page) >= 0))
        return;
    if (!visible) {
        removeTab(indexOf(page));
        return;
    }

    const QScopedValueRollback<bool> ownInsertion(internal, true);
    int position = 0;
    for (const TabEntry &entry : qAsConst(entries)) {
        if (entry.page == page) {
            insertTab(position, page, entry.text);
            return;
        }
        if (entry.page && indexOf(entry.page) >= 0)
            ++position;
    }
}

void MyTabWidgetEx::setTabBarVisible(bool visible)
{
    tabBar()->setVisible(visible);
}

#include "moc_mytabwidgetex.cpp"
