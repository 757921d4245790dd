// The window layouts that users save and restore by hand, one file each. A child of the browser.
#pragma once

#include <QObject>

class BrowserWindow;
class QAction;
class QMenu;

class LayoutMenu : public QObject {
    Q_OBJECT

public:
    // The menu holds the restore entries, a separator and as many save entries.
    LayoutMenu(QMenu *menu, BrowserWindow *browser);

    void restoreLayout(int number);
    void saveLayout(int number);

signals:
    void layoutRestored();

private:
    void onMenuShow();
    void onMenuItem(QAction *action);

    QMenu *const menu;
    BrowserWindow *const browser;
};
