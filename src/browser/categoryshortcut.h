// The keys that users gave their categories, as shortcuts of one window, which owns it.
#pragma once

#include <QList>
#include <QObject>

class MainMenu;
class QShortcut;

class CategoryShortcut : public QObject {
    Q_OBJECT

public:
    CategoryShortcut(QWidget *window, MainMenu *menu);

signals:
    // Several categories may share a key.
    void shortcutActivated(const QList<int> &tagIds);

private:
    void createShortcuts();
    void onCategoryShortcut(const QString &shortcut);

    QWidget *const window;
    MainMenu *const menu; // the window's
    QList<QShortcut *> shortcuts;
};
