// Edits the keys of the commands of browser and viewer. Until store(), all changes stay here.
#pragma once

#include "widgets/commands/shortcutmanager.h"

#include <QWidget>

#include <memory>

class QTreeWidget;
class QTreeWidgetItem;

namespace Ui {
class ShortcutEditor;
}

class ShortcutEditor : public QWidget {
    Q_OBJECT

public:
    explicit ShortcutEditor(QWidget *parent = nullptr);
    ~ShortcutEditor() override;

    void load(bool viewerFirst);
    void store();

private:
    QTreeWidget *shownList() const;
    QTreeWidgetItem *selectedRow() const;
    bool takeFromOtherCommands(const QKeySequence &key);
    void assign(const QKeySequence &key);
    void refreshShortcutTrees();
    void onShortcutItemSelection();
    void onKeyChanged(const QKeySequence &key);
    void onFilter();
    void onLoadShortcuts();
    void onSaveShortcuts();
    void onDefaultShortcuts();

    std::unique_ptr<Ui::ShortcutEditor> ui;
    ShortcutManager draft; // what the lists were filled from
};
