// The commands of the three context menus that users can rearrange, from "default.cmenu". Windows
// ask at every opening, so a change needs no signal. GUI thread.
#pragma once

#include "core/mysingleton.h"

#include <QStringList>

#include <array>

class ContextMenuManager : public MySingleton<ContextMenuManager> {
public:
    enum Menu { BrowserThumbnailMenu, BrowserPreviewMenu, ViewerMenu };
    using Lists = std::array<QStringList, 3>; // by Menu

    // An empty name stands for the user's "default.cmenu".
    void load(const QString &name);
    bool readFile(const QString &path);
    static bool save(const QString &name, const Lists &lists);

    // For MainMenu::createMenu. The defaults count only while no file is in use.
    QStringList actionNames(int menu) const;
    static QStringList defaultActionNames(int menu);

    QString fileName; // empty when no file is in use
    Lists lists;
};

bool writeContextMenuFile(const QString &path, const ContextMenuManager::Lists &lists);
