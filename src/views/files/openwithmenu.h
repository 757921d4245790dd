// Keeps a menu filled with the programs of OpenWith and reports the chosen entry. GUI thread; its
// parent owns it.
#pragma once

#include <QObject>
#include <QPointer>
#include <QStringList>

class QAction;
class QMenu;

class OpenWithMenu : public QObject {
    Q_OBJECT

public:
    // Of two menus in one window only one may have the shortcuts, or Qt runs neither.
    OpenWithMenu(QMenu *menu, QObject *parent, bool withShortcuts = true);

signals:
    void openWith(const QStringList &entry);

private:
    void fill(bool withIcons);
    void addEntry(const QIcon &icon, const QString &text, const QStringList &entry, const QKeySequence &shortcut);
    void onConfig();

    QPointer<QMenu> menu;
    const bool withShortcuts;
};
