// The tree in the browser's favourites dock, where favourites are opened, grouped, renamed and removed.
#pragma once

#include <QTreeView>

class BookmarksManager;
class BookmarksModel;

class FavoritesView : public QTreeView {
    Q_OBJECT

public:
    explicit FavoritesView(BookmarksManager *manager, QWidget *parent = nullptr);

signals:
    void pathSelected(const QString &path);

public slots:
    // These work on the entry of the last context menu.
    void removeOne();
    void addSubFolder();
    void rename();
    void onEditPath();

    void removeAll();

protected:
    bool event(QEvent *event) override;
    void mousePressEvent(QMouseEvent *event) override;
    void keyPressEvent(QKeyEvent *event) override;
    void contextMenuEvent(QContextMenuEvent *event) override;

private:
    void onSelectionChanged();
    void onClicked();
    void removeEntry(const QModelIndex &entry);

    BookmarksModel *favorites;
    QPersistentModelIndex contextEntry;
    bool pressKeptSelection = false;
    bool removing = false;
};
