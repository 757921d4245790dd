/*
 * Runs the toolbar, context menu and shortcut pages of the settings dialog and checks what OK and
 * Cancel leave behind. Before each test the stored settings are reset; a test then edits through
 * runSettings and looks at the managers, after restart() where the result has to survive a reload.
 * A failed check inside an edit callback returns from that callback alone, so the dialog still
 * closes and the test goes on.
 */
#include "tests/settings/settingsrun.h"
#include "tests/support/testing.h"
#include "widgets/commands/commandinfo.h"
#include "widgets/fields/myshortcutedit.h"

#include <QTreeWidget>

// Searches the top level only and gives null when nothing matches. The command name is in column 1
// of the menu lists and in column 2 of the shortcut list.
static QTreeWidgetItem *rowOf(const QTreeWidget *list, const QString &command, int column)
{
    return list->findItems(command, Qt::MatchExactly, column).value(0);
}

static QStringList linesOf(const ToolBarEntries &entries)
{
    QStringList lines;
    for (const ToolBarEntry &entry : entries)
        lines << entry.toLine();
    return lines;
}

class InterfaceEditorsTest : public QObject {
    Q_OBJECT

private slots:
    void initTestCase() { zovInit(1); }
    void init() { startWithDefaults(); }

    void okKeepsBarsAndMenusAsTheyAre()
    {
        ToolBarManager *bars = ToolBarManager::instance();
        const QStringList viewer = linesOf(bars->definition(viewerCommands.menuName, viewerCommands.defaultToolBar));
        bars->definition(browserCommands.menuName, browserCommands.defaultToolBar);
        // Equals signs in the name and the arguments and an empty field between two semicolons put
        // the splitting to the test as well: the line must read the same after being saved and
        // loaded.
        bars->browserEntries << ToolBarEntry::parse("_cmd_=a=b;/bin/true;;--size=3 %file%");
        const QStringList browser = linesOf(bars->browserEntries);

        runSettings(
            QDialog::Accepted,
            [](DlgSettings &dialog) {
                QCOMPARE(control<QComboBox>(dialog, "cbTbChoice")->currentText(), "Viewer");
                control<QComboBox>(dialog, "cbTbChoice")->setCurrentText("Browser");
            },
            DlgSettings::ViewerToolBarRequest);
        // The toolbar manager is replaced here, so bars is no longer usable and instance() is
        // asked again.
        restart();
        QCOMPARE(linesOf(ToolBarManager::instance()->browserEntries), browser);
        QCOMPARE(linesOf(ToolBarManager::instance()->viewerEntries), viewer);
        QVERIFY(ContextMenuManager::instance()->fileName.isEmpty());
    }

    void hiddenCommandsLeaveNoRunOfSeparators()
    {
        runSettings(
            QDialog::Rejected,
            [](DlgSettings &dialog) {
                QString names;
                for (QTreeWidgetItemIterator row(
                         control<QTreeWidget>(dialog, "twDst"), QTreeWidgetItemIterator::NotHidden);
                     *row; ++row)
                    names += (*row)->text(1);
                // Without a separator in the list the next check would pass for nothing. Joining
                // the names of the visible rows puts neighbouring separators side by side, so a
                // doubled name betrays a run.
                QVERIFY(names.contains(separatorName));
                QVERIFY(!names.contains(QByteArray(separatorName).repeated(2)));
            },
            DlgSettings::BrowserToolBarRequest);
    }

    void menuIsRearranged()
    {
        QStringList expected = ContextMenuManager::defaultActionNames(ContextMenuManager::BrowserThumbnailMenu);
        expected.removeOne("cmd_open");
        // One place before the end: with five entries left, the new one goes to index 4 and the
        // old last one moves to 5. Adding the command and pressing Up once must give the same.
        expected.insert(expected.size() - 1, "cmd_selectAll");

        runSettings(QDialog::Accepted, [](DlgSettings &dialog) {
            showRow(dialog, "Context menu");
            auto menu = control<QTreeWidget>(dialog, "twDst"), offered = control<QTreeWidget>(dialog, "twSrc");
            for (QTreeWidgetItemIterator row(offered, QTreeWidgetItemIterator::NotHidden); *row; ++row)
                QVERIFY(!isHiddenCommand((*row)->text(1).toLatin1()));
            // The offered list must hide cmd_open while the menu has it and show it again once it
            // is deleted there.
            QVERIFY(rowOf(offered, "cmd_open", 1)->isHidden());
            menu->setCurrentItem(rowOf(menu, "cmd_open", 1));
            control<QToolButton>(dialog, "tbDel")->click();
            QVERIFY(!rowOf(offered, "cmd_open", 1)->isHidden());
            offered->setCurrentItem(rowOf(offered, "cmd_selectAll", 1));
            control<QToolButton>(dialog, "tbAdd")->click();
            control<QToolButton>(dialog, "tbUp")->click();
        });
        restart();
        QCOMPARE(ContextMenuManager::instance()->actionNames(ContextMenuManager::BrowserThumbnailMenu), expected);
    }

    void keysAreReassignedOrRefused()
    {
        const QKeySequence chords("Ctrl+K, Ctrl+L");
        const MessageLog messages;
        runSettings(QDialog::Accepted, [&](DlgSettings &dialog) {
            showRow(dialog, "Shortcuts");
            const auto record = [&](const char *command, const QKeySequence &key) {
                auto list = control<QTreeWidget>(dialog, "twShortcutBrowser");
                list->setCurrentItem(rowOf(list, command, 2));
                // Emitting the signal stands in for typing the keys. The message counts below add
                // up over all calls.
                emit control<MyShortcutEdit>(dialog, "leShortcut")->keyChanged(key);
            };
            record("cmd_open", chords);
            QCOMPARE(messages.texts.size(), 0);
            // The chords now belong to cmd_open. The question is answered with Yes, and
            // cmd_newFolder takes them over.
            record("cmd_newFolder", chords);
            QCOMPARE(messages.texts.size(), 1);
            // Alt+3 brings a message too but is not taken: cmd_newFolder must still have the
            // chords after the restart.
            record("cmd_newFolder", QKeySequence("Alt+3"));
            QCOMPARE(messages.texts.size(), 2);

            const auto keys = [&](const char *command) {
                return rowOf(control<QTreeWidget>(dialog, "twShortcutBrowser"), command, 2)->text(3);
            };
            QCOMPARE(keys("cmd_label2"), "Ctrl+Shift+2; Ctrl+Alt+2");
            // Only the key in question changes hands: cmd_label2 loses Ctrl+Alt+2 and keeps
            // Ctrl+Shift+2.
            record("cmd_compare", QKeySequence("Ctrl+Alt+2"));
            QCOMPARE(messages.texts.size(), 3);
            QCOMPARE(keys("cmd_label2"), "Ctrl+Shift+2");
            QCOMPARE(keys("cmd_compare"), "Ctrl+Alt+2");
        });
        restart();
        QCOMPARE(ShortcutManager::instance()->shortcut("MenuBrowser", "cmd_newFolder"), chords);
        // The command that lost its keys must still be known, with an empty shortcut, and not fall
        // back to a default after loading.
        QVERIFY(ShortcutManager::instance()->contains("MenuBrowser", "cmd_open"));
        QVERIFY(ShortcutManager::instance()->shortcut("MenuBrowser", "cmd_open").isEmpty());
    }

    void keysAndBarsChangeOnlyWithOk()
    {
        const QKeySequence own("Ctrl+J"), later("Ctrl+Shift+J");
        ShortcutManager *manager = ShortcutManager::instance();
        manager->setKeys({ { "cmd_ofALaterVersion", later }, { "cmd_open", own } }, {});
        manager->fileName = "mine.keys";
        ToolBarManager::instance()->browserEntries = { ToolBarEntry::parse("cmd_open") };
        ToolBarManager::instance()->fileName = "mine.bar";
        // Cancel comes first, with both Defaults buttons pressed, and must leave no trace of them.
        // OK follows without any edit and must keep the keys, the file names and the single bar
        // entry as they are.
        for (QDialog::DialogCode answer : { QDialog::Rejected, QDialog::Accepted }) {
            const auto edit = [&](DlgSettings &dialog) {
                if (answer == QDialog::Rejected)
                    control<QPushButton>(dialog, "pbTbDefaults")->click();
                // control() finds only what is visible, so the toolbar button has to be pressed
                // before the page changes.
                showRow(dialog, "Shortcuts");
                if (answer == QDialog::Rejected)
                    control<QPushButton>(dialog, "pbShDefaults")->click();
            };
            runSettings(answer, edit, DlgSettings::BrowserToolBarRequest);
            QCOMPARE(manager->fileName + ToolBarManager::instance()->fileName, "mine.keysmine.bar");
            QCOMPARE(manager->shortcut("MenuBrowser", "cmd_open"), own);
            QCOMPARE(manager->shortcut("MenuBrowser", "cmd_ofALaterVersion"), later);
            QCOMPARE(ToolBarManager::instance()->browserEntries.size(), 1);
        }
    }
};

TEST_CLASS(InterfaceEditorsTest)
#include "interfaceeditors_test.moc"
