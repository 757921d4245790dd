// Edits copies of the three context menus.
#pragma once

#include "widgets/commands/contextmenumanager.h"

#include <QWidget>

#include <memory>

namespace Ui {
class ContextMenuEditor;
}

class ContextMenuEditor : public QWidget {
    Q_OBJECT

public:
    explicit ContextMenuEditor(QWidget *parent = nullptr);
    ~ContextMenuEditor() override;

    void load(bool viewerFirst);
    // Writes the file too, but only when a menu has changed.
    void store();

private:
    void showMenu();
    void keepShownMenu();

    std::unique_ptr<Ui::ContextMenuEditor> ui;
    ContextMenuManager::Lists menus; // the shown one is out of date until keepShownMenu()
    int shown = ContextMenuManager::BrowserThumbnailMenu;
    QStringList namesAsShown;
    bool modified = false;
};
