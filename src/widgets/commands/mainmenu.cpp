#include "widgets/commands/mainmenu.h"

#include "core/appsettings.h"
#include "core/icons.h"
#include "core/mythumbsettings.h"
#include "platform/trace.h"
#include "widgets/commands/shortcutmanager.h"
#include "widgets/commands/toolbarmanager.h"
#include "widgets/themedmenu.h"

#include <QActionGroup>
#include <QMenuBar>
#include <QShortcut>
#include <QSignalMapper>
#include <QToolBar>

// The icon that an action had before it got one of the user's.
static const char usualIconProperty[] = "usualIcon";

static void replaceIcon(QAction *action, const QIcon &icon)
{
    if (icon.isNull())
        return;
    if (!action->property(usualIconProperty).isValid())
        action->setProperty(usualIconProperty, action->icon());
    action->setIcon(icon);
}

static bool hasPolicy(AppOptions::Policy policy)
{
    return AppSettings::instance()->policy & policy;
}

static bool isSeparator(const MenuItemInfo &item)
{
    return item.name && !*item.name && !item.icon;
}

// An empty menu is one that the window fills later.
static bool holdsOnlyHiddenCommands(const QMenu *menu)
{
    const QList<QAction *> actions = menu->actions();
    return !actions.isEmpty() && std::all_of(actions.begin(), actions.end(), [](const QAction *action) {
        return action->isSeparator() || !action->isVisible();
    });
}

MainMenu::MainMenu(QWidget *window, const CommandSet &commands, const ActionMap &inherited)
    : QObject(window)
    , window(window)
    , commands(commands)
    , inherited(inherited)
    , actionsByName(inherited)
{
    createActions();
    updateLabelActions();
    connect(ToolBarManager::instance(), &ToolBarManager::toolbarChanged, this, &MainMenu::onToolbarChanged,
        Qt::QueuedConnection);
    connect(ShortcutManager::instance(), &ShortcutManager::shortcutChanged, this, &MainMenu::onShortcutChanged,
        Qt::QueuedConnection);
}

void MainMenu::updateLabelActions()
{
    for (const CommandInfo *command = commands.commands; command->name; ++command) {
        QAction *named = command->text && strstr(command->text, labelPlaceholder) ? action(command->name) : nullptr;
        if (named)
            named->setText(commandText(*command, commands.menuName));
    }
    for (int label = 1; label <= 9; ++label) {
        if (QAction *filter = action(QString("##label%1##").arg(label).toLatin1()))
            filter->setText(labelText(label));
    }
}

QMenu *MainMenu::menu(const QByteArray &name) const
{
    const QAction *found = action(name);
    return found ? found->menu() : nullptr;
}

bool MainMenu::isChecked(const QByteArray &name) const
{
    const QAction *found = action(name);
    return found && found->isChecked();
}

void MainMenu::setChecked(const QByteArray &name, bool checked)
{
    if (QAction *found = action(name))
        found->setChecked(checked);
}

void MainMenu::setEnabled(const QByteArray &name, bool enabled, const QString &reason)
{
    QAction *found = action(name);
    if (!found)
        return;
    found->setEnabled(enabled);
    found->setToolTip(enabled || reason.isEmpty() ? QString() : found->iconText() + '\n' + reason);
}

QList<QAction *> MainMenu::groupActions(const QByteArray &name) const
{
    const QActionGroup *group = actionGroup(name);
    return group ? group->actions() : QList<QAction *>();
}

int MainMenu::checkedValue(const QByteArray &group) const
{
    for (const QAction *member : groupActions(group)) {
        if (member->isChecked())
            return member->data().toInt();
    }
    return -1;
}

void MainMenu::setCheckedValue(const QByteArray &group, int value)
{
    for (QAction *member : groupActions(group))
        member->setChecked(member->data().toInt() == value);
}

void MainMenu::createActions()
{
    for (const CommandInfo *command = commands.commands; command->name; ++command) {
        const QByteArray name = command->name;
        if (!hasPolicy(AppOptions::NoHelpMenu) || (name != "cmd_donate" && name != "cmd_checkUpdate"))
            actionsByName.insert(name, createAction(*command));
    }

    // After all rows, so that a submenu can name any command of the table.
    for (const CommandInfo *command = commands.commands; command->name; ++command) {
        if (!command->submenu)
            continue;
        QMenu *submenu = buildMenu("", command->submenu);
        QAction *owner = action(command->name);
        owner->setMenu(submenu);
        if (holdsOnlyHiddenCommands(submenu))
            owner->setVisible(false);
    }
    updateSecondKeys();
}

QAction *MainMenu::createAction(const CommandInfo &command)
{
    const QByteArray name = command.name;
    auto *action = new QAction(namedIcon(command.icon), commandText(command, commands.menuName), window);
    action->setObjectName(name);
    action->setVisible(!isHiddenCommand(name));
    action->setCheckable(command.group || command.flags & checkable);
    if (name == "cmd_quit")
        action->setMenuRole(QAction::QuitRole);
    else if (name == "cmd_about")
        action->setMenuRole(QAction::AboutRole);
    else if (name == "cmd_settings")
        action->setMenuRole(QAction::PreferencesRole);
    connectMember(action, command.member, command.id);

    if (command.group) {
        QActionGroup *&group = groups[command.group];
        if (!group)
            group = new QActionGroup(window);
        group->addAction(action);
    }

    const ShortcutManager *keys = ShortcutManager::instance();
    if (keys->contains(commands.menuName, name))
        action->setShortcut(keys->shortcut(commands.menuName, name));
    else if (command.key)
        action->setShortcut(command.key);
    window->addAction(action);
    return action;
}

void MainMenu::connectMember(QAction *action, const char *member, int id)
{
    if (id != noCommandId)
        action->setData(id);
    if (!member)
        return;

    bool connected = true;
    if (id == noCommandId) {
        connected = connect(action, SIGNAL(triggered()), window, member);
    } else {
        QSignalMapper *&mapper = mappersByMember[member];
        if (!mapper) {
            mapper = new QSignalMapper(window);
            connected = connect(mapper, SIGNAL(mappedInt(int)), window, member);
        }
        mapper->setMapping(action, id);
        connect(action, &QAction::triggered, mapper, qOverload<>(&QSignalMapper::map));
    }
    if (!connected)
        platform::trace("##PB connect <%s>\n", member);
}

QMenu *MainMenu::buildMenu(const char *title, const MenuItemInfo *items)
{
    auto *built = new ThemedMenu(QCoreApplication::translate(commands.menuName, title), window);
    built->setWindowFlags(built->windowFlags() | Qt::Popup | Qt::FramelessWindowHint);
    built->setToolTipsVisible(true);

    // A group spans a run of one menu; the same name elsewhere is another group.
    QByteArray groupName;
    for (const MenuItemInfo *item = items; item->name || item->text || item->icon || item->submenu; ++item) {
        if (item->submenu) {
            built->addMenu(buildMenu(item->text, item->submenu))->setIcon(namedIcon(item->icon));
            groupName.clear();
        } else if (isSeparator(*item)) {
            built->addSeparator();
        } else if (!item->text || action(item->name)) {
            addCommand(built, item->name);
        } else {
            QAction *created = createItem(built, *item);
            if (!item->group)
                continue;
            if (groupName != item->group)
                groups.insert(groupName = item->group, new QActionGroup(window));
            created->setCheckable(true);
            groups[groupName]->addAction(created);
        }
    }
    return built;
}

QAction *MainMenu::createItem(QMenu *parent, const MenuItemInfo &item)
{
    QAction *created
        = parent->addAction(namedIcon(item.icon), QCoreApplication::translate(commands.menuName, item.text));
    connectMember(created, item.member, item.id);
    if (item.key)
        created->setShortcut(item.key);
    if (item.name) {
        created->setObjectName(item.name);
        actionsByName.insert(item.name, created);
    }
    return created;
}

void MainMenu::addCommand(QMenu *parent, const QByteArray &name) const
{
    const bool forbidden = (name == "cmd_removeAllCat" && hasPolicy(AppOptions::NoRemoveAllCategories))
        || (name == "cmd_category" && hasPolicy(AppOptions::NoSetCategory));
    if (QAction *found = action(name); found && !forbidden)
        parent->addAction(found);
}

QMenuBar *MainMenu::menuBar()
{
    if (windowMenuBar)
        return windowMenuBar;
    windowMenuBar = new QMenuBar(window);
    windowMenuBar->setObjectName("menuBar");
    windowMenuBar->setGeometry(0, 0, 652, 19);
    for (const MenuBarInfo *entry = commands.menuBar; entry && entry->title; ++entry) {
        QMenu *built = buildMenu(entry->title, entry->items);
        connect(built, &QMenu::aboutToShow, this, &MainMenu::aboutToShow);
        windowMenuBar->addMenu(built)->setVisible(!holdsOnlyHiddenCommands(built));
    }
    return windowMenuBar;
}

QMenu *MainMenu::createMenu(const QStringList &names)
{
    const MenuItemInfo nothing;
    QMenu *built = buildMenu("dummy", &nothing);
    for (const QString &name : names) {
        if (name.isEmpty() || name == separatorName)
            built->addSeparator();
        else
            addCommand(built, name.toLatin1());
    }
    return built;
}

QList<QToolBar *> MainMenu::toolBars()
{
    if (bars.isEmpty())
        createToolBars();
    return bars;
}

void MainMenu::createToolBars()
{
    const ToolBarEntries entries = ToolBarManager::instance()->definition(commands.menuName, commands.defaultToolBar);
    const auto startsBar = [](const ToolBarEntry &entry) { return entry.name == ToolBarEntry::newBarName; };
    const int wanted = 1 + int(std::count_if(entries.begin(), entries.end(), startsBar));
    if (wanted != bars.size()) {
        qDeleteAll(std::exchange(bars, {}));
        while (bars.size() < wanted)
            bars.append(createToolBar(bars.size() + 1));
    }

    const int iconSize = ToolBarManager::instance()->iconSize;
    for (QToolBar *bar : qAsConst(bars)) {
        // The bar's own actions are its separators and the user's buttons.
        for (QAction *placed : bar->actions()) {
            if (placed->parent() == bar)
                placed->deleteLater();
        }
        bar->clear();
        if (iconSize)
            bar->setIconSize({ iconSize, iconSize });
    }

    auto current = bars.begin();
    for (const ToolBarEntry &entry : entries) {
        if (startsBar(entry))
            ++current;
        else
            addToToolBar(*current, entry);
    }
}

QToolBar *MainMenu::createToolBar(int number) const
{
    const QString title = tr("ToolBar %1").arg(number);
    auto *bar = new QToolBar(title, window);
    bar->setObjectName(title);
    return bar;
}

void MainMenu::addToToolBar(QToolBar *bar, const ToolBarEntry &entry)
{
    constexpr int iconSide = 48;
    if (entry.name == separatorName) {
        // Hidden commands would leave two of them side by side.
        if (!bar->actions().isEmpty() && !bar->actions().last()->isSeparator())
            bar->addSeparator();
    } else if (entry.isCustom()) {
        QAction *custom = bar->addAction(ToolBarManager::entryIcon(entry, iconSide, iconSide), entry.label);
        custom->setData(QStringList{ entry.target, entry.arguments });
        connectMember(custom, "1onUserAction()", noCommandId);
    } else if (QAction *command = action(entry.name); command && !isHiddenCommand(entry.name)) {
        if (!entry.icon.isEmpty())
            replaceIcon(command, ToolBarManager::entryIcon(entry, iconSide, iconSide));
        bar->addAction(command);
        auto *button = qobject_cast<QToolButton *>(bar->widgetForAction(command));
        if (button && opensOnlyItsMenu(entry.name))
            button->setPopupMode(QToolButton::InstantPopup);
    }
}

// Otherwise the button is split, and its larger half would do nothing.
bool MainMenu::opensOnlyItsMenu(const QByteArray &name) const
{
    const CommandInfo *command = commands.commands;
    while (command->name && name != command->name)
        ++command;
    return menu(name) && !command->member;
}

void MainMenu::onToolbarChanged()
{
    // The main window's commands stand on the bars of all pages. Its menu was made first, so it hears of this first.
    for (QAction *command : qAsConst(actionsByName)) {
        if (const QVariant icon = command->property(usualIconProperty); icon.isValid() && command->parent() == window)
            command->setIcon(icon.value<QIcon>());
    }
    if (bars.isEmpty())
        return;
    const bool switchedOff = std::all_of(bars.begin(), bars.end(), [](const QToolBar *bar) {
        return bar->isHidden() && bar->testAttribute(Qt::WA_WState_ExplicitShowHide) && !bar->isFloating();
    });
    createToolBars();
    auto *mainWindow = qobject_cast<QMainWindow *>(window);
    for (QToolBar *bar : qAsConst(bars)) {
        // A bar that was kept stays where the user has put it.
        if (mainWindow && mainWindow->toolBarArea(bar) == Qt::NoToolBarArea) {
            mainWindow->addToolBar(Qt::TopToolBarArea, bar);
            bar->setHidden(switchedOff);
        }
    }
}

void MainMenu::onShortcutChanged()
{
    if (&commands == &globalCommands)
        return;
    for (auto entry = actionsByName.cbegin(); entry != actionsByName.cend(); ++entry) {
        const QKeySequence &key = ShortcutManager::instance()->shortcut(commands.menuName, entry.key());
        if (!key.isEmpty() || !inherited.contains(entry.key()))
            entry.value()->setShortcut(key);
    }
    updateSecondKeys();
}

void MainMenu::updateSecondKeys()
{
    QSet<int> taken;
    for (const QAction *command : qAsConst(actionsByName))
        taken.insert(command->shortcut()[0]);
    for (const QShortcut *shortcut : window->findChildren<QShortcut *>())
        taken.insert(shortcut->key()[0]);
    for (const CommandInfo *command = commands.commands; command->name; ++command) {
        if (QAction *made = action(command->name))
            made->setShortcuts(keysWith(made->shortcut(), command->key, taken));
    }
}

#include "moc_mainmenu.cpp"
