// The static tables that every window's actions, menus and tool bars are made from. A new command
// is one row in commands_*.cpp and one slot of its window.
#pragma once

#include <QKeySequence>
#include <QSet>

constexpr int noCommandId = -999999;
constexpr int checkable = 1;

// An entry of a menu: a command by its name alone, a separator, a submenu, or an item of its own.
// A list ends with {}.
struct MenuItemInfo {
    const char *name = nullptr;
    const char *text = nullptr;
    const char *member = nullptr;
    const char *icon = nullptr;
    const char *group = nullptr;
    int id = noCommandId;
    int key = 0;
    const MenuItemInfo *submenu = nullptr;
};

constexpr MenuItemInfo menuSeparator = { "", "" };

// A table ends with {}.
struct CommandInfo {
    const char *name = nullptr;   // what the shortcut, tool-bar and context-menu files call it
    const char *text = nullptr;   // "##label##" stands for the name of a colour label
    const char *member = nullptr; // "1slot()" or "2signal()" of the window; null: the window connects it itself
    const char *icon = nullptr;
    const MenuItemInfo *submenu = nullptr;
    int key = 0;
    int flags = 0;
    const char *group = nullptr; // of actions that exclude each other
    int id = noCommandId;        // the member's argument and the action's data
};

struct MenuBarInfo {
    const char *title = nullptr;
    const MenuItemInfo *items = nullptr;
};

// All tables of one kind of window.
struct CommandSet {
    const char *menuName; // the translation context; it also picks the section of the user's files
    const CommandInfo *commands;
    const MenuBarInfo *menuBar = nullptr;
    const char *const *defaultToolBar = nullptr; // "" is a separator; ends with null
};

extern const CommandSet globalCommands, browserCommands, viewerCommands;

// In the lists of tool bars and context menus.
constexpr char separatorName[] = "_separator_";

// Stands for the name of a colour label.
constexpr char labelPlaceholder[] = "##label##";

// The name of a colour label for a menu, where "&" alone would mark an access key.
QString labelText(int label);
// Translated, with the colour label's name filled in.
QString commandText(const CommandInfo &command, const char *menuName);

// All keys of a command that has this one. `taken`: the first keys of the other commands.
QList<QKeySequence> keysWith(const QKeySequence &key, int tableKey, const QSet<int> &taken);

// An add-on or a server that the command needs is not there. Its action is, but no menu, button or key shows it.
bool isHiddenCommand(const QByteArray &name);
