// Makes one window's actions, menus and tool bars from its command tables, and finds them again by
// name. All that it makes belongs to the window, as it does itself. GUI thread.
#pragma once

#include "widgets/commands/commandinfo.h"

#include <QHash>
#include <QObject>

class QAction;
class QActionGroup;
class QMenu;
class QMenuBar;
class QSignalMapper;
class QToolBar;
struct ToolBarEntry;

// By command name.
using ActionMap = QHash<QByteArray, QAction *>;

class MainMenu : public QObject {
    Q_OBJECT

public:
    // `inherited`: the main window's actions, and those that the window made itself.
    MainMenu(QWidget *window, const CommandSet &commands, const ActionMap &inherited = {});

    // Gives the commands of the colour labels the names that the user chose.
    void updateLabelActions();
    // Gives second keys to the commands that have one, as far as nothing else in the window uses them.
    void updateSecondKeys();

    // Unknown names answer null, false, -1 or nothing.
    QAction *action(const QByteArray &name) const { return actionsByName.value(name); }
    const ActionMap &actions() const { return actionsByName; }
    QMenu *menu(const QByteArray &name) const;
    bool isChecked(const QByteArray &name) const;
    void setChecked(const QByteArray &name, bool checked);
    // The reason goes into the tool tip of a command that is greyed.
    void setEnabled(const QByteArray &name, bool enabled, const QString &reason = QString());

    QActionGroup *actionGroup(const QByteArray &name) const { return groups.value(name); }
    QList<QAction *> groupActions(const QByteArray &name) const;
    int checkedValue(const QByteArray &group) const;
    void setCheckedValue(const QByteArray &group, int value);

    // Both are built at the first call. The caller adds the bars to the window.
    QMenuBar *menuBar();
    QList<QToolBar *> toolBars();

    // A context menu; the caller deletes it after use.
    QMenu *createMenu(const QStringList &names);

signals:
    // A menu of the menu bar opens.
    void aboutToShow();

public slots:
    void onToolbarChanged();
    void onShortcutChanged();

private:
    void createActions();
    QAction *createAction(const CommandInfo &command);
    void connectMember(QAction *action, const char *member, int id);
    QMenu *buildMenu(const char *title, const MenuItemInfo *items);
    QAction *createItem(QMenu *parent, const MenuItemInfo &item);
    void addCommand(QMenu *parent, const QByteArray &name) const;
    void createToolBars();
    QToolBar *createToolBar(int number) const;
    void addToToolBar(QToolBar *bar, const ToolBarEntry &entry);
    bool opensOnlyItsMenu(const QByteArray &name) const;

    QWidget *const window;
    const CommandSet &commands;
    const ActionMap inherited;
    ActionMap actionsByName;
    QHash<QByteArray, QActionGroup *> groups;
    QHash<QByteArray, QSignalMapper *> mappersByMember;
    QMenuBar *windowMenuBar = nullptr;
    QList<QToolBar *> bars;
};
