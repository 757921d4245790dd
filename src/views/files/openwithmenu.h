// Keeps a menu filled with the programs of OpenWith and those that are installed for the file, and reports the chosen
// entry. GUI thread; its parent owns it.
#pragma once

#include <QObject>
#include <QPointer>
#include <QStringList>

#include <functional>

class QAction;
class QMenu;

class OpenWithMenu : public QObject {
    Q_OBJECT

public:
    // `currentFile` is asked when the menu opens. Of two menus in one window only one may have the shortcuts, or Qt
    // runs neither.
    OpenWithMenu(QMenu *menu, QObject *parent, std::function<QString()> currentFile, bool withShortcuts = true);

signals:
    void openWith(const QStringList &entry);

private:
    void fill(bool opening);
    void addInstalledApplications();
    void addEntry(const QIcon &icon, const QString &text, const QStringList &entry, const QKeySequence &shortcut);
    void onConfig();

    QPointer<QMenu> menu;
    const std::function<QString()> currentFile;
    const bool withShortcuts;
};
