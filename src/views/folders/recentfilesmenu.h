// The files that were opened last, and every menu that offers them. GUI thread.
// The main window loads it at start, and saves and destroys it at the end.
#pragma once

#include "core/mysingleton.h"

#include <QObject>
#include <QStringList>

class QAction;
class QMenu;
class QSettings;

class RecentFilesMenu : public QObject, public MySingleton<RecentFilesMenu> {
    Q_OBJECT

public:
    void load(QSettings &settings);
    void save(QSettings &settings);
    void add(const QString &path);
    // The menu is filled whenever it opens.
    void install(QMenu *menu);

    QStringList files;   // newest first
    bool enabled = true; // false: add() records nothing

signals:
    void open(const QString &path);

public slots:
    void clear();

private:
    void onMenuShow(QMenu *menu);
    void onAction(QAction *action);

    QStringList loaded;
};
