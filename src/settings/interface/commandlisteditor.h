// Arranges the entries of a tool bar or a menu: the list being edited on the left, all that can still be
// added on the right. Hidden commands are not offered, but keep their places in the list.
#pragma once

#include "widgets/commands/toolbarmanager.h"

#include <QWidget>

#include <memory>

class QTreeWidgetItem;
struct CommandSet;

namespace Ui {
class CommandListEditor;
}

class CommandListEditor : public QWidget {
    Q_OBJECT

public:
    explicit CommandListEditor(QWidget *parent = nullptr);
    ~CommandListEditor() override;

    // `extras` are offered besides the separator and the commands, any number of times.
    void edit(const CommandSet &commands, const QList<QByteArray> &extras, const ToolBarEntries &entries);
    ToolBarEntries entries() const;

    // Without a name when nothing is selected.
    ToolBarEntry selectedEntry() const;
    void replaceSelectedEntry(const ToolBarEntry &entry);

signals:
    void selectionChanged();
    // The new entry is the selected one.
    void entryAdded();

private:
    void fillCommandTree(const CommandSet &commands, const QList<QByteArray> &extras);
    QTreeWidgetItem *append(const ToolBarEntry &entry);
    void showEntry(QTreeWidgetItem *row, const ToolBarEntry &entry) const;
    void showAvailable();
    void onAdd();
    void onDel();
    void moveSelected(int step);

    std::unique_ptr<Ui::CommandListEditor> ui;
    QHash<QByteArray, QTreeWidgetItem *> sourceRows;
};
