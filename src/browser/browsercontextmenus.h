// The menus of a right click on the browser's list, preview and folder tree. With Shift, the
// desktop's own menu for the files opens instead.
#pragma once

#include "browser/browserparts.h"

#include <QObject>

class QMenu;

class BrowserContextMenus : public QObject {
public:
    explicit BrowserContextMenus(const BrowserParts &parts);

private:
    void onThumbContextMenu(const QPoint &position);
    void onPreviewContextMenu(const QPoint &globalPosition);
    void onFolderContextMenu(const QPoint &globalPosition, const QModelIndex &index);
    void showCommands(const QStringList &names, const QPoint &globalPosition);

    void addEditEntries(QMenu *menu, const QPersistentModelIndex &folder);
    void addBrowseEntries(QMenu *menu, const QString &path);
    void transferFolder(const QString &path, bool move);

    const BrowserParts &parts;
};
