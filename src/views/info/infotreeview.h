// A tree of names and values under bold group rows: the base of the pane's text pages. Each view has a range of
// slots, which fix the order of its groups and remember for the next file which were collapsed. GUI thread.
#pragma once

#include <QMap>
#include <QWidget>

class ItemData;
class PreviewInfo;
class QLineEdit;
class QTreeWidget;
class QTreeWidgetItem;

class InfoTreeView : public QWidget {
    Q_OBJECT

public:
    static constexpr int FullTextRole = Qt::UserRole; // what is copied in place of a text that was cut

    ~InfoTreeView() override;

    virtual void fill(ItemData &item) = 0;
    virtual void clearGroups();

public slots:
    void onFilter(const QString &text);

protected:
    InfoTreeView(PreviewInfo *host, int firstSlot);

    // Replaces the slot's group. The rows that follow go into it.
    void addGroup(int slot, const QString &title);
    // An empty value makes no row.
    QTreeWidgetItem *addItem(const QString &name, const QString &value);
    void addNumberItem(const QString &name, unsigned value);
    void removeEmptyGroups();
    void showGroups();
    void showHeader(); // and the filter field
    QTreeWidgetItem *createGroupRow(const QString &title) const;

    PreviewInfo *const host;
    QLineEdit *const filterField; // above the tree, also for the Tab key
    QTreeWidget *const tree;

private slots:
    void onContextMenu(const QPoint &position);

private:
    void rememberExpanded(QTreeWidgetItem *row);
    void sizeColumns();

    const int firstSlot;
    QMap<int, QTreeWidgetItem *> groups; // ours until showGroups hands them to the tree
    QTreeWidgetItem *currentGroup = nullptr;
};

// The row and all below it, as lines of tab-separated columns.
QString itemToText(const QTreeWidgetItem *row);
QString infoDateText(const QDateTime &time);
