// The steps of a batch script, each with its option panel. The user switches them on and off and puts
// them in order, by their buttons or by dragging their headers. The actions belong to the window's
// registry, which outlives this panel. GUI thread.
#pragma once

#include "tools/actions/processbase.h"
#include "widgets/actionpanel.h"

class ActionRegistry;
class QMenu;

class ConvertActionPanelItem : public ActionPanelItem {
    Q_OBJECT

public:
    explicit ConvertActionPanelItem(ProcessBase *process);

    ProcessBase *const process;
    QWidget *const panel; // with the options

private:
    ConvertActionPanelItem(ProcessBase *process, QWidget *panel);
};

class ConvertActionPanel : public ActionPanel {
    Q_OBJECT

public:
    explicit ConvertActionPanel(QWidget *parent = nullptr);

    int count() const { return items.size(); }
    int checkedCount() const;
    // The checked steps, with copies of their options: workers may use them.
    QList<ProcessEntry> entries() const;
    // All steps; those that are off hold "active".
    QList<ScriptEntry> scriptEntries() const;

    void setActions(const QList<ProcessEntry> &actions);
    void addActions(const QList<ProcessEntry> &actions);
    // With options that suit a picture of this size.
    void addAction(ProcessBase *process, const QSize &picture = QSize());
    void moveItem(int from, int to);

signals:
    void settingsChanged();
    void itemCountChanged(int count);

public slots:
    void clearAll();
    void onDeleteItem(ActionPanelItem *item);
    void onUpItem(ActionPanelItem *item);
    void onDownItem(ActionPanelItem *item);

protected:
    void mousePressEvent(QMouseEvent *event) override;
    void dragEnterEvent(QDragEnterEvent *event) override;
    void dragMoveEvent(QDragMoveEvent *event) override;
    void dropEvent(QDropEvent *event) override;

private:
    ConvertActionPanelItem *append(ProcessBase *process);
    void removeAll();
    void showLastItem();
    int indexOf(ActionPanelItem *item) const;
    int itemAt(int y) const;

    QList<ConvertActionPanelItem *> items;
};

// All actions, each in the submenu of its category; triggered(QAction *) comes with a ProcessBase * as data.
QMenu *createAddMenu(const ActionRegistry &registry, QWidget *parent);
