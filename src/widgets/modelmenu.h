// A menu that mirrors a tree of an item model. It is rebuilt whenever it opens, and a submenu is
// filled when that opens. The model is not owned.
#pragma once

#include <QMenu>
#include <QPersistentModelIndex>

class ModelMenu : public QMenu {
    Q_OBJECT

public:
    explicit ModelMenu(QWidget *parent = nullptr);

    QAbstractItemModel *model() const { return itemModel; }
    void setModel(QAbstractItemModel *model) { itemModel = model; }
    void setRootIndex(const QModelIndex &index) { root = index; }
    void setHoverRole(int role) { hoverRole = role; }
    // Each submenu starts with a bold entry for its own row.
    void setShowParentItem(bool show) { showParentItem = show; }

signals:
    void activated(const QModelIndex &index);
    void hovered(const QString &text);

protected:
    // Adds fixed entries in front of the rows; true puts a separator behind them.
    virtual bool prePopulated() { return false; }
    virtual void postPopulated() {}
    // Whether a row that has children becomes a submenu.
    virtual bool hasSubmenu(const QModelIndex &) { return true; }

private:
    void rebuild();
    void fill(QMenu *target, const QModelIndex &parent);
    void addSubmenu(QMenu *target, const QModelIndex &index);
    QAction *addEntry(QMenu *target, const QModelIndex &index);
    void onTriggered(QAction *action);
    void onHovered(QAction *action);

    int hoverRole = Qt::DisplayRole;
    QAbstractItemModel *itemModel = nullptr;
    QPersistentModelIndex root;
    bool showParentItem = false;
    QList<QMenu *> submenus; // of the top level; they own the deeper ones
};
