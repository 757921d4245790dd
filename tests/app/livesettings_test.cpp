// What is changed in the settings dialog must reach the windows that are open.
#include "browser/browserwindow.h"
#include "tests/settings/settingsrun.h"
#include "tests/support/mainwindow.h"
#include "tests/support/testing.h"
#include "viewer/baseviewwindow.h"
#include "widgets/commands/mainmenu.h"
#include "widgets/fields/myshortcutedit.h"
#include "widgets/theme/theme.h"

#include <QMenuBar>
#include <QToolBar>
#include <QTreeWidget>

// receivers() is protected in QObject. The using declaration makes it public in Peephole, and the
// pointer taken there still is one to a member of QObject, so it works on any sender. The signal
// has to be written with SIGNAL().
static int listeners(const QObject *sender, const char *signal)
{
    struct Peephole : QObject {
        using QObject::receivers;
    };
    return (sender->*&Peephole::receivers)(signal);
}

// Tells whether something beyond the widgets that show the action reacts to it. An action in a
// menu, on a toolbar and in a group has three listeners of its own, so only a fourth one proves a
// handler. A slot for toggled(), or one for the whole menu, is enough as well.
static bool isConnected(const QAction *action, const QWidget *menu)
{
    // Every menu and button listens to its actions, and so does a group.
    const QWidgetList places = action->associatedWidgets();
    const auto own = std::count_if(places.begin(), places.end(),
        [](const QWidget *place) { return place->inherits("QMenu") || place->inherits("QToolBar"); });
    return listeners(action, SIGNAL(triggered())) > own + bool(action->actionGroup())
        || listeners(action, SIGNAL(toggled(bool))) > 0 || listeners(menu, SIGNAL(triggered(QAction *))) > 0;
}

// The texts of entries that would do nothing, from submenus too. Hidden entries, separators and
// embedded widgets are passed over, as nobody can choose them like a command.
static QStringList deadEntries(const QWidget *menu)
{
    QStringList dead;
    for (const QAction *action : menu->actions()) {
        if (!action->isVisible() || action->isSeparator() || action->inherits("QWidgetAction"))
            continue;
        if (action->menu())
            dead += deadEntries(action->menu());
        else if (!isConnected(action, menu))
            dead << action->text();
    }
    return dead;
}

class LiveSettingsTest : public MainWindowTestBase {
    Q_OBJECT

    QTemporaryDir folder;
    // Belongs to the window of the current test and dangles after cleanup(), so each test has to
    // call openBrowserAndViewer() before using it.
    BaseViewWindow *viewer = nullptr;

    void openBrowserAndViewer()
    {
        openWindow();
        pages->browse(folder.filePath("a.png"));
        pages->open(folder.filePath("a.png"));
        viewer = tabs->viewers().first();
        // Keys pressed in a test need a file that has been loaded and a window that is active.
        QTRY_VERIFY(!viewer->isEmpty());
        QVERIFY(QTest::qWaitForWindowActive(window.get(), testing::patienceMs));
    }

    // Runs the real dialog with `edit` in place of the user. The timer has to be set first: it
    // fires in the event loop of the dialog, while onSettings() has not returned yet. That is also
    // why it may hold references to the arguments.
    void changeSettings(QDialog::DialogCode answer, const std::function<void(DlgSettings &)> &edit)
    {
        QTimer::singleShot(0, this, [&] {
            auto *dialog = window->findChild<DlgSettings *>();
            edit(*dialog);
            dialog->done(answer);
        });
        window->onSettings();
        // Lets posted events arrive before the window becomes active again, which the next key
        // strokes rely on.
        QCoreApplication::processEvents();
        window->activateWindow();
        QVERIFY(QTest::qWaitForWindowActive(window.get(), testing::patienceMs));
    }

    // Finds the command by its name in the third column and sends the signal that the key field
    // gives after typing. An unknown command would leave first() without an item, so the name must
    // match exactly.
    static void giveKey(const DlgSettings &dialog, const QString &command, const QKeySequence &key)
    {
        showRow(dialog, "Shortcuts");
        auto *list = control<QTreeWidget>(dialog, "twShortcutViewer");
        list->setCurrentItem(list->findItems(command, Qt::MatchExactly, 2).first());
        emit control<MyShortcutEdit>(dialog, "leShortcut")->keyChanged(key);
    }

    QString shownFile() const { return QFileInfo(viewer->currentFilename()).fileName(); }

private slots:
    void initTestCase()
    {
        QImage picture(64, 48, QImage::Format_RGB32);
        picture.fill(Qt::red);
        for (const char *name : { "a.png", "b.png", "c.png" })
            QVERIFY(picture.save(folder.filePath(name)));
        startServices();
    }

    void cleanup()
    {
        // The window goes before the defaults come back, so the next test opens a new one with
        // them.
        window.reset();
        startWithDefaults();
    }

    void cleanupTestCase() { services.reset(); }

    void cancelEndsThePreviewButNotTheTheme()
    {
        openBrowserAndViewer();
        changeSettings(QDialog::Rejected, [](DlgSettings &dialog) {
            showRow(dialog, "Appearance");
            control<QSpinBox>(dialog, "sbPadding")->setValue(33);
            showRow(dialog, "General");
            control<QComboBox>(dialog, "cbTheme")->setCurrentText("Dark");
        });
        // Read while the dark theme is still on. The default theme then comes back before anything
        // is compared, because a failed comparison leaves the function and the next tests would
        // run in the dark.
        const QColor cell = MyThumbSettings::instance()->appearance.thumbBackColor;
        applyTheme(Theme::Default);
        QCOMPARE(MyThumbSettings::instance()->appearance.thumbPadding, ThumbAppearance().thumbPadding);
        QCOMPARE(cell, QColor(38, 38, 38));
    }

    void spaceKeyFollowsItsSettingAndGivesWay()
    {
        // Starts with another value than the one chosen below, so the dialog really has something
        // to change.
        ViewSettings::instance()->spaceKey = 2;
        openBrowserAndViewer();
        changeSettings(QDialog::Accepted, [](DlgSettings &dialog) {
            showRow(dialog, "Keyboard");
            control<QComboBox>(dialog, "cbSpaceKey")->setCurrentText("Next file");
        });
        QTest::keyClick(viewer, Qt::Key_Space);
        QTRY_COMPARE(shownFile(), "b.png");

        // The space bar now has two meanings, and the shortcut wins over the setting: from b.png
        // it goes back to a.png instead of on to c.png.
        changeSettings(
            QDialog::Accepted, [](DlgSettings &dialog) { giveKey(dialog, "cmd_filePrevious", Qt::Key_Space); });
        QTest::keyClick(viewer, Qt::Key_Space);
        QTRY_COMPARE(shownFile(), "a.png");
    }

    void keysOfTheMainWindowAreRefused()
    {
        openBrowserAndViewer();
        const MessageLog messages;
        changeSettings(QDialog::Accepted, [](DlgSettings &dialog) {
            // Five keys are tried and four are refused. Only Ctrl+J is free, and it must survive
            // the attempts after it, which the step to the last file shows.
            for (const char *key : { "Ctrl+J", "F12", "Ctrl+Q", "Del", "Esc" })
                giveKey(dialog, "cmd_fileLast", QKeySequence(key));
        });
        QCOMPARE(messages.texts.filter("already assigned for").size(), 4);
        QTest::keyClick(viewer, Qt::Key_J, Qt::ControlModifier);
        QTRY_COMPARE(shownFile(), "c.png");
    }

    void untouchedEditorsChangeNoBarAndNoKey()
    {
        openBrowserAndViewer();
        // Moves a bar away from its usual place, so that bars being set up anew would be noticed.
        viewer->addToolBar(Qt::LeftToolBarArea, viewer->toolBars().first());
        // Everything about the bars and keys of all pages as one list: the side each bar is on,
        // the texts of its buttons, and the shortcut of each command.
        const auto describe = [this] {
            QStringList facts;
            for (AbstractWindow *page : tabs->pages<AbstractWindow>()) {
                for (QToolBar *bar : page->toolBars()) {
                    facts << QString::number(page->toolBarArea(bar));
                    for (const QAction *action : bar->actions())
                        facts << action->text();
                }
                for (const QAction *action : page->findChild<MainMenu *>()->actions())
                    facts << action->objectName() + action->shortcut().toString();
            }
            return facts;
        };
        const QStringList before = describe();
        changeSettings(QDialog::Accepted, [](DlgSettings &dialog) { showRow(dialog, "Interface"); });
        QCOMPARE(describe(), before);
    }

    void everyMenuEntryIsConnected()
    {
        openBrowserAndViewer();
        for (const AbstractWindow *page : tabs->pages<AbstractWindow>()) {
            const QMenuBar *bar = page->findChild<MainMenu *>()->menuBar();
            // An entry without a slot is added on purpose. It must be the only one found, which
            // proves at the same time that the search can find one.
            bar->actions().first()->menu()->addAction("Idle");
            QCOMPARE(deadEntries(bar).join(", "), "Idle");
        }
    }

    void policyMayTakeHelpCommandsAway()
    {
        // Set before the window is opened, since the command must not even be created.
        AppSettings::instance()->policy = AppOptions::NoHelpMenu;
        openBrowserAndViewer();
        QVERIFY(!window->findChild<QAction *>("cmd_donate"));
    }

    void damagedNumbersReadAsDefaults()
    {
        // Text that is no number, written straight to the stored settings as a damaged file would
        // have it.
        for (const char *key : { "Viewer/zoomRelative", "Viewer/maxViewTab", "Browser/thumbSize" })
            AppSettings::instance()->settings().setValue(key, "x?");
        restart();
        // Compared with new objects, so the test stays right when a default is changed.
        QCOMPARE(ViewSettings::instance()->zoomRelative, ViewSettings().zoomRelative);
        QCOMPARE(ViewSettings::instance()->maxViewTab, ViewSettings().maxViewTab);
        QCOMPARE(MyThumbSettings::instance()->thumbSize, MyThumbSettings().thumbSize);
    }
};

TEST_CLASS(LiveSettingsTest)
#include "livesettings_test.moc"
