#include "browser/categoryshortcut.h"

#include "catalog/cdb.h"
#include "items/categories/categorymanager.h"
#include "platform/trace.h"
#include "widgets/commands/mainmenu.h"

#include <QShortcut>

CategoryShortcut::CategoryShortcut(QWidget *window, MainMenu *menu)
    : QObject(window)
    , window(window)
    , menu(menu)
{
    connect(CategoryManager::instance(), &CategoryManager::shortcutChanged, this, &CategoryShortcut::createShortcuts);
    createShortcuts();
}

void CategoryShortcut::createShortcuts()
{
    qDeleteAll(std::exchange(shortcuts, {}));
    for (const QString &text : CategoryManager::instance()->shortcuts()) {
        shortcuts.append(new QShortcut(QKeySequence(text), window));
        connect(shortcuts.last(), &QShortcut::activated, this, [this, text] { onCategoryShortcut(text); });
    }
    menu->updateSecondKeys();
}

void CategoryShortcut::onCategoryShortcut(const QString &shortcut)
{
    platform::trace("=> %s \n", qPrintable(shortcut));
    const QList<int> tagIds = CDB::instance()->getTagIdByShortcut(shortcut);
    if (!tagIds.isEmpty())
        emit shortcutActivated(tagIds);
}

#include "moc_categoryshortcut.cpp"
