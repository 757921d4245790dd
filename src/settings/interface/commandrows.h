// How the editors of tool bars, context menus and shortcuts list a command.
#pragma once

#include <QIcon>

class QTreeWidgetItem;
struct CommandInfo;

// A transparent one when the command has none, so that the texts line up.
QIcon commandIcon(const CommandInfo &command);
// A menu's text without the mark of its access key.
QString plainCommandText(const CommandInfo &command, const char *menuName);
bool rowContains(const QTreeWidgetItem *row, int columns, const QString &text);
