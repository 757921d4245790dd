#include "views/fields/folderfieldparts.h"

#include "core/icons.h"
#include "views/folders/bookmarksmanager.h"

QString displayedFolder(const QString &folder)
{
    return QDir::toNativeSeparators(folder.size() > 1 && folder.endsWith('/') ? folder.chopped(1) : folder);
}

QToolButton *createBrowseButton(QWidget *parent)
{
    auto *button = new QToolButton(parent);
    button->setText("...");
    button->setMinimumHeight(22);
    return button;
}

QToolButton *createFavoritesButton(QWidget *parent, const std::function<void(const QString &folder)> &onChosen)
{
    auto *menu = BookmarksManager::instance()->createMenu(parent);
    QObject::connect(menu, &BookmarksMenu::open, parent, [onChosen](const QString &folder) {
        if (!folder.isEmpty())
            onChosen(folder);
    });

    auto *button = new QToolButton(parent);
    button->setIcon(namedIcon("fav.png"));
    button->setToolTip(QCoreApplication::translate("FolderField", "Favorites"));
    button->setPopupMode(QToolButton::MenuButtonPopup);
    button->setMenu(menu);
    QObject::connect(button, &QToolButton::clicked, button, &QToolButton::showMenu);
    return button;
}
