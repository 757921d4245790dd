// What the editors of tool bars, context menus and shortcuts have in common.
#pragma once

#include <QIcon>

class QTreeWidgetItem;
struct CommandInfo;

// A transparent one when the command has none, so that the texts line up.
QIcon commandIcon(const CommandInfo &command);
// A menu's text without the mark of its access key.
QString plainCommandText(const CommandInfo &command, const char *menuName);
bool rowContains(const QTreeWidgetItem *row, int columns, const QString &text);

// Both start in the user's data folder and answer an empty path on Cancel. The suffix has its dot.
QString askFileToLoad(QWidget *parent, const QString &title, const QString &suffix);
QString askFileToSave(QWidget *parent, const QString &title, const QString &suffix);
