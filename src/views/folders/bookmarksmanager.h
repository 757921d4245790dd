// Owns the favourites, saves them soon after every change, and makes the menus that offer them.
// GUI thread. The main window destroys it at the end, which saves what is left.
#pragma once

#include "core/mysingleton.h"
#include "widgets/modelmenu.h"

#include <QPointer>
#include <QTimer>

class BookmarksModel;

class BookmarksMenu : public ModelMenu {
    Q_OBJECT

public:
    explicit BookmarksMenu(QWidget *parent = nullptr);

    // The actions stand above the favourites and stay the caller's, who must not make the menu their parent.
    void setInitialActions(const QList<QAction *> &actions);

signals:
    void open(const QString &url);

protected:
    bool prePopulated() override;
    bool hasSubmenu(const QModelIndex &index) override;

private:
    QList<QAction *> initialActions;
};

class BookmarksManager : public QObject, public MySingleton<BookmarksManager> {
    Q_OBJECT

public:
    BookmarksManager();

    BookmarksModel *bookmarksModel();
    void addBookmark(const QString &title, const QString &path);
    // Before a favourite of a menu is opened. False when its folder is gone and the user had it deleted.
    bool checkFavorite(QWidget *parent, const QString &path);
    BookmarksMenu *createMenu(QWidget *parent);

    // Asks whether a favourite whose folder is gone shall be deleted.
    static bool confirmDeletion(QWidget *parent, const QString &label);

private:
    void onSaveTimer();

    QPointer<BookmarksModel> model;
    QTimer saveTimer;
};

// Asks for a name and adds the folder.
void promptAddFavorite(QWidget *parent, const QString &path);
