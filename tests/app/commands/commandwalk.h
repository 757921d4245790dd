// Finds the commands that a window offers, in its menus, buttons, context menus and keys, and gives
// them as a user would. It knows no command by name, so a new one is found by itself.
#pragma once

#include <QStringList>
#include <QVector>

class QWidget;

namespace testing {

// No pointers: menus are filled anew at every opening, and a command outlives its window.
struct Command {
    QString name;     // "cmd_open", "cmd_sortBy/Name", "MyFolderView/Rename", "MyTabBar/key Ctrl+Tab"
    QString place;    // what is asked for its menu, pressed or clicked
    QStringList path; // through the place's menus
};

struct Outcome {
    enum Result { Missing, Disabled, Given, KeyLost };
    Result result = Missing;
    // For what is ticked: the command that takes it back.
    Command opposite = {};
};

// Each once, however many ways lead to it.
QVector<Command> findCommands(QWidget *window);

// By its key, where it has one.
Outcome give(QWidget *window, const Command &command);

// Keys that two things of the window answer to, with the names of these.
QStringList ambiguousKeys(QWidget *window);

// A context menu that one of these functions has opened, and will close.
bool isWalkedMenu(const QWidget *widget);

} // namespace testing
