// The tree of the "Catalog Filter" dock. What the user selects in it becomes a CatalogRequest; its menus manage
// albums and categories. GUI thread.
#pragma once

#include "items/categories/catalogrequest.h"

#include <QTreeView>

class DBFilterModel;

class CategoryView : public QTreeView {
    Q_OBJECT

public:
    explicit CategoryView(QWidget *parent = nullptr, bool categoriesFirst = false);

    DBFilterModel *filterModel() const { return entries; }
    // The browser's current folder, for the requests that are limited to it.
    void setFolder(const QString &path) { folder = path; }

    // One flag for each top-level row.
    QVector<bool> treeExpandedState() const;
    void restoreTreeExpandedState(const QVector<bool> &state);

signals:
    // Shares its name with a slot of QTreeView: connect it as qOverload<const CatalogRequest &>.
    void selectionChanged(const CatalogRequest &request);

public slots:
    void setMatchAny();
    void setMatchAll();
    void setMode(int scope);
    void deleteCurrent();

protected:
    using QTreeView::selectionChanged;
    void contextMenuEvent(QContextMenuEvent *event) override;
    void mousePressEvent(QMouseEvent *event) override;
    void mouseMoveEvent(QMouseEvent *event) override;
    void mouseReleaseEvent(QMouseEvent *event) override;

private slots:
    void onSelectionChanged(const QItemSelection &selected, const QItemSelection &deselected);

private:
    using Entries = QList<QPersistentModelIndex>;

    void unmarkWhatGoesUnheeded(const QItemSelection &newlySelected);
    void emitRequest();
    void repeatRequest();
    void setExcluded(const Entries &chosen, bool exclude);
    bool canExclude(const Entries &chosen) const;
    QItemSelection descendants(const QModelIndex &index) const;
    void startEditing(const QModelIndex &index);
    Entries chosenEntries() const;
    void fillAlbumMenu(QMenu *menu, const QPersistentModelIndex &album);
    void fillCategoryMenu(QMenu *menu, const Entries &chosen);
    bool areEditableCategories(const Entries &chosen) const;
    void deleteCategories(const Entries &chosen);
    void importCollection();
    void exportCollection(const QModelIndex &album);

    DBFilterModel *entries;
    bool matchAll = false;
    int mode = 0;
    QString folder;
    Entries excluded; // they are selected, too
    bool selectingQuietly = false;
    bool pressHandled = false;
};
