#include "core/icons.h"
#include "tests/support/testing.h"
#include "widgets/commands/contextmenumanager.h"
#include "widgets/commands/customisationfile.h"
#include "widgets/commands/mainmenu.h"
#include "widgets/commands/shortcutmanager.h"
#include "widgets/commands/toolbarmanager.h"

#include <QMenuBar>
#include <QShortcut>
#include <QToolBar>

static const MenuItemInfo sizeMenu[] = {
    { nullptr, "Small", "2picked(int)", nullptr, "size", -4 },
    menuSeparator,
    { "cmd_large", "Large", "2picked(int)", nullptr, "size", 7 },
    {},
};
static const MenuItemInfo laterMenu[] = { { "cmd_plugins" }, menuSeparator, { "cmd_nowhere" }, {} };
static const CommandInfo rows[] = {
    { "cmd_open", "Open", "2opened()", "cmd_open.png", nullptr, Qt::CTRL | Qt::Key_O },
    { "cmd_sizeM", "Size", nullptr, nullptr, sizeMenu },
    { "cmd_laterM", "Later", nullptr, nullptr, laterMenu },
    { "cmd_plugins", "Add-ons", "2opened()", nullptr, nullptr, Qt::CTRL | Qt::Key_P },
    {},
};
static const char *const defaultBar[] = { "cmd_open", "", "cmd_plugins", "", "cmd_sizeM", nullptr };
static const CommandSet testCommands = { "MenuView", rows, nullptr, defaultBar };

class CommandWindow : public QMainWindow {
    Q_OBJECT

public:
    MainMenu *const menu = new MainMenu(this, testCommands);

signals:
    void opened();
    void picked(int id);
    void onUserAction();
};

class MainMenuTest : public QObject {
    Q_OBJECT

private slots:
    void cleanup()
    {
        ShortcutManager::destroyInstance();
        ToolBarManager::destroyInstance();
        ContextMenuManager::destroyInstance();
    }

    void itemsHandOverTheirIds()
    {
        CommandWindow window;
        QSignalSpy picked(&window, &CommandWindow::picked);
        window.menu->menu("cmd_sizeM")->actions().first()->trigger();
        QCOMPARE(window.menu->checkedValue("size"), -4);
        window.menu->action("cmd_large")->trigger();
        QCOMPARE(window.menu->checkedValue("size"), 7);
        QCOMPARE(picked, (QList<QVariantList>{ { -4 }, { 7 } }));
        window.menu->setCheckedValue("size", 99);
        QCOMPARE(window.menu->checkedValue("size"), -1);
    }

    void damagedToolBarFileLeavesTheDefaults()
    {
        const QTemporaryDir folder;
        QVERIFY(testing::writeFile(folder.filePath("x.bar"), QByteArray(100, '\0')));
        ToolBarManager::instance()->load(folder.filePath("x.bar"));
        QCOMPARE(CommandWindow().menu->toolBars().first()->actions().size(), 3);
    }

    void hiddenCommandsLeaveNoTrace()
    {
        CommandWindow window;
        QSignalSpy opened(&window, &CommandWindow::opened);
        window.menu->setEnabled("cmd_plugins", true);
        window.show();
        QVERIFY(QTest::qWaitForWindowActive(&window, testing::patienceMs));
        QTest::keyClick(&window, Qt::Key_P, Qt::ControlModifier);
        QCOMPARE(opened.size(), 0);
        QTest::keyClick(&window, Qt::Key_O, Qt::ControlModifier);
        QCOMPARE(opened.size(), 1);
        QVERIFY(!window.menu->action("cmd_laterM")->isVisible());
        QCOMPARE(window.menu->toolBars().first()->actions().size(), 3);
    }

    void tablesHaveTheirIconsAndNoKeyTwice()
    {
        for (const CommandSet *set : { &browserCommands, &viewerCommands }) {
            QSet<int> keys;
            for (const CommandInfo *table : { globalCommands.commands, set->commands }) {
                for (const CommandInfo *row = table; row->name; ++row) {
                    QVERIFY2(!row->icon || !namedIcon(row->icon).isNull(), row->icon);
                    QVERIFY2(!row->key || !keys.contains(row->key), row->name);
                    keys.insert(row->key);
                }
            }
        }
    }

    void usersKeysReplaceTheDefaults()
    {
        const QKeySequence chords("Ctrl+K, Ctrl+L");
        QVERIFY(ShortcutManager::save("mine.keys", { { "cmd_open", Qt::Key_B } },
            { { "cmd_sizeM", chords }, { "cmd_open", {} }, { "cmd_plugins", Qt::Key_Delete } }));
        ShortcutManager::instance()->load(customisationPath("mine.keys"));
        QCOMPARE(ShortcutManager::instance()->fileName, "mine.keys");

        const CommandWindow window;
        QVERIFY(window.menu->action("cmd_open")->shortcut().isEmpty());
        QCOMPARE(window.menu->action("cmd_sizeM")->shortcut(), chords);
        QCOMPARE(window.menu->action("cmd_plugins")->shortcut(), QKeySequence("Ctrl+P"));

        ShortcutManager::instance()->load("missing.keys");
        QCOMPARE(ShortcutManager::instance()->shortcut("MenuBrowser", "cmd_open"), QKeySequence(Qt::Key_B));
    }

    // Ctrl+Shift+2 is Ctrl+2 where digits need Shift.
    void labelsHaveASecondKeyUnlessItIsTaken()
    {
        const struct {
            ShortcutEntries own;
            const char *category, *keys;
        } cases[] = {
            { {}, "", "Ctrl+Shift+2; Ctrl+Alt+2" },
            { { { "cmd_label2", QKeySequence("Ctrl+Shift+2") } }, "", "Ctrl+Shift+2; Ctrl+Alt+2" },
            { { { "cmd_label2", QKeySequence("F9") } }, "", "F9" },
            { { { "cmd_label2", {} } }, "", "" },
            { { { "cmd_export", QKeySequence("Ctrl+Alt+2, X") } }, "", "Ctrl+Shift+2" },
            { {}, "Ctrl+Alt+2", "Ctrl+Shift+2" },
        };
        const auto keysOf
            = [](const MainMenu &menu) { return QKeySequence::listToString(menu.action("cmd_label2")->shortcuts()); };
        for (const auto &c : cases) {
            ShortcutManager::instance()->setKeys(c.own, c.own);
            for (const CommandSet *set : { &browserCommands, &viewerCommands }) {
                QMainWindow window;
                MainMenu menu(&window, *set);
                new QShortcut(QKeySequence(c.category), &window);
                menu.updateSecondKeys();
                QCOMPARE(keysOf(menu), c.keys);
            }
        }
        ShortcutManager::instance()->setKeys({}, {});
    }

    void toolBarFileKeepsProgramsAndArguments()
    {
        const QByteArray text
            = "[Browser]\n\n[View]\ncmd_open;/a b.png\n_bar_\n_cmd_=Edit;/opt/a=b/edit;;--size=3 %1\n";
        QVERIFY(testing::writeFile(customisationPath("mine.bar"), QByteArray(text).replace("\n", "\r\n")));
        const CommandWindow window;
        QCOMPARE(window.menu->toolBars().size(), 1);

        ToolBarManager *manager = ToolBarManager::instance();
        manager->load("mine.bar");
        QVERIFY(manager->definition("MenuBrowser", defaultBar).isEmpty());
        window.menu->onToolbarChanged();
        QCOMPARE(window.menu->toolBars().size(), 2);
        QCOMPARE(window.menu->toolBars().last()->actions().first()->data().toStringList(),
            (QStringList{ "/opt/a=b/edit", "--size=3 %1" }));

        QVERIFY(ToolBarManager::save("copy.bar", manager->browserEntries, manager->viewerEntries));
        QCOMPARE(testing::readFile(customisationPath("copy.bar")), text);
        QVERIFY(!ToolBarManager::save("/no/such/folder/copy.bar", {}, {}));
    }

    void contextMenusComeFromTheFileOnceThereIsOne()
    {
        ContextMenuManager *manager = ContextMenuManager::instance();
        manager->load({});
        QCOMPARE(manager->actionNames(ContextMenuManager::ViewerMenu).last(), "cmd_close");
        QVERIFY(ContextMenuManager::save("default.cmenu", { QStringList(), { "cmd_open" }, { "cmd_crop" } }));
        manager->load({});
        QVERIFY(manager->actionNames(ContextMenuManager::BrowserThumbnailMenu).isEmpty());
        QCOMPARE(manager->actionNames(ContextMenuManager::ViewerMenu), QStringList("cmd_crop"));
    }
};

TEST_CLASS(MainMenuTest)
#include "mainmenu_test.moc"
