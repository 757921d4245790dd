// Where the editors of tool bars, context menus and shortcuts load from and save to.
#pragma once

#include <QString>

class QWidget;

// Both start in the user's data folder and answer an empty path on Cancel. The suffix has its dot.
QString askFileToLoad(QWidget *parent, const QString &title, const QString &suffix);
QString askFileToSave(QWidget *parent, const QString &title, const QString &suffix);
