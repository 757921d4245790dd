// The tabs that are open at the end of a run and come back at the next start. GUI thread.
#pragma once

#include <QCoreApplication>
#include <QStringList>

class PageManager;
class PageTabs;

class TabSession {
    Q_DECLARE_TR_FUNCTIONS(Lumora)

public:
    // Only when the user closes the window he is asked whether he wants the tabs back; else he gets them. After a
    // logout the program may go on, or the next login starts this window again.
    enum Occasion { Closing, Ending, Logout };
    static void save(PageTabs *tabs, Occasion occasion);
    // layout: for the browser, or -1. opensOthers: the user has named what he wants to see.
    static void restore(PageManager *pages, PageTabs *tabs, int layout, bool opensOthers);

private:
    static bool isWanted(QWidget *window, bool mayAsk);
};
