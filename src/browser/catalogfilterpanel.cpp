#include "browser/catalogfilterpanel.h"

#include "browser/browserwindow.h"
#include "core/mythumbsettings.h"
#include "views/categories/categoryview.h"
#include "views/categories/dbfiltermodel.h"
#include "widgets/themedmenu.h"

#include <QActionGroup>
#include <QToolBar>

CatalogFilterPanel::CatalogFilterPanel(ItemModel *files, QWidget *parent)
    : QWidget(parent)
    , tree(new CategoryView(this, MyThumbSettings::instance()->catFirst))
{
    const MyThumbSettings *settings = MyThumbSettings::instance();
    tree->restoreTreeExpandedState(settings->categoryStatus);
    if (settings->catMatchAll)
        tree->setMatchAll();
    tree->setMode(settings->catMode);
    tree->filterModel()->setItemModel(files);

    auto *match = new QToolButton(this);
    match->setText(BrowserWindow::tr("Match"));
    match->setToolTip(BrowserWindow::tr("Click to filter - use Shift and Control for multiple selections.\n"
                                        "Right Click on different items for pop-up menus with actions.\n"
                                        "\"Exclude\" in the menu of a category leaves its files out.\n"
                                        "Drag and Drop over the desired node to assign."));
    match->setPopupMode(QToolButton::MenuButtonPopup);
    match->setMenu(createMatchMenu());
    connect(match, &QToolButton::clicked, match, &QToolButton::showMenu);
    auto *bar = new QToolBar(this);
    bar->addWidget(match);

    auto *layout = new QVBoxLayout(this);
    layout->setContentsMargins(0, 0, 0, 0);
    layout->setSpacing(2);
    layout->addWidget(bar);
    layout->addWidget(tree);
}

QMenu *CatalogFilterPanel::createMatchMenu()
{
    const MyThumbSettings *settings = MyThumbSettings::instance();
    auto *menu = new ThemedMenu(this);
    const auto addChoice = [menu](QActionGroup *group, const QString &text, bool checked) {
        QAction *choice = group->addAction(menu->addAction(text));
        choice->setCheckable(true);
        choice->setChecked(checked);
        return choice;
    };

    auto *matching = new QActionGroup(menu);
    connect(addChoice(matching, BrowserWindow::tr("Match any selected entry (OR)"), !settings->catMatchAll),
        &QAction::triggered, tree, &CategoryView::setMatchAny);
    connect(addChoice(matching, BrowserWindow::tr("Match all selected entries (AND)"), settings->catMatchAll),
        &QAction::triggered, tree, &CategoryView::setMatchAll);
    connect(matching, &QActionGroup::triggered, this, [matching](QAction *choice) {
        MyThumbSettings::instance()->catMatchAll = choice == matching->actions().last();
    });
    menu->addSeparator();

    auto *scope = new QActionGroup(menu);
    const QStringList scopes = { BrowserWindow::tr("Global"), BrowserWindow::tr("Current folder"),
        BrowserWindow::tr("Current folder (Recursive)") };
    for (int mode = 0; mode < scopes.size(); ++mode) {
        connect(addChoice(scope, scopes[mode], mode == settings->catMode), &QAction::triggered, tree,
            [this, mode] { tree->setMode(MyThumbSettings::instance()->catMode = mode); });
    }
    return menu;
}
