/*
 * Saves the window's geometry and the browser's state to numbered files and brings them back from
 * a menu. Each entry carries its layout number as data, positive to restore and negative to save,
 * and onMenuItem() acts on that sign.
 */
#include "browser/layoutmenu.h"

#include "browser/browserwindow.h"
#include "core/appsettings.h"
#include "widgets/notice.h"

static QString layoutFile(int number)
{
    return AppSettings::instance()->userDataFolder() + QString("layout%1.dat").arg(number);
}

LayoutMenu::LayoutMenu(QMenu *menu, BrowserWindow *browser)
    : QObject(browser)
    , menu(menu)
    , browser(browser)
{
    const QList<QAction *> actions = menu->actions();
    const int count = actions.size() / 2;
    // With five layouts the menu has 11 actions and count is 5: actions 0 to 4 get 1 to 5, the
    // separator at 5 gets nothing, and 6 to 10 get -1 to -5.
    for (int i = 1; i <= count; ++i) {
        actions[i - 1]->setData(i);
        actions[count + i]->setData(-i);
    }
    connect(menu, &QMenu::aboutToShow, this, &LayoutMenu::onMenuShow);
    connect(menu, &QMenu::triggered, this, &LayoutMenu::onMenuItem);
}

void LayoutMenu::onMenuShow()
{
    for (QAction *action : menu->actions()) {
        if (const int number = action->data().toInt(); number > 0)
            action->setEnabled(QFile::exists(layoutFile(number)));
    }
}

void LayoutMenu::onMenuItem(QAction *action)
{
    const int number = action->data().toInt();
    const QString question = tr("A layout is stored there already. Do you want to replace it?");
    // For a save entry, the question comes only if the file exists.
    if (number > 0)
        restoreLayout(number);
    else if (!QFile::exists(layoutFile(-number))
        || confirmWarning(browser, action->iconText(), question, QMessageBox::Yes))
        saveLayout(-number);
}

void LayoutMenu::saveLayout(int number)
{
    QSettings file(layoutFile(number), QSettings::IniFormat);
    file.setValue("geom", browser->window()->saveGeometry());
    browser->saveGeometryState(file);
}

void LayoutMenu::restoreLayout(int number)
{
    // A missing file leaves the window as it is and emits no layoutRestored.
    if (!QFile::exists(layoutFile(number)))
        return;
    QSettings file(layoutFile(number), QSettings::IniFormat);
    browser->window()->restoreGeometry(file.value("geom").toByteArray());
    browser->restoreState(file, true);
    emit layoutRestored();
}

#include "moc_layoutmenu.cpp"
