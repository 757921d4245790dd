// The tabs that are open at the end of a run and come back at the next start. GUI thread.
#pragma once

#include <QCoreApplication>
#include <QStringList>

class PageManager;
class PageTabs;

class Session {
    Q_DECLARE_TR_FUNCTIONS(Lumora)

public:
    // A user who wants to be asked, and can't be, gets the tabs back.
    static void save(PageTabs *tabs, bool mayAsk);
    // After a save, when the user logs out. The program may go on, or the next login starts this window again.
    static void keepForLogin();
    // layout: for the browser, or -1.
    static void restore(PageManager *pages, PageTabs *tabs, int layout);

private:
    static bool isWanted(QWidget *window, bool mayAsk);
};
