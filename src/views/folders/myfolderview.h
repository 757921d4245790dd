// The folder tree of the browser and of the folder choosers. It owns its model.
#pragma once

#include <QBasicTimer>
#include <QTimer>
#include <QTreeView>

class MyDirModel;

class MyFolderView : public QTreeView {
    Q_OBJECT

public:
    explicit MyFolderView(QWidget *parent = nullptr);

    MyDirModel *dirModel() const { return folders; }
    // On the top row that of the desktop's folder, which is listed for it.
    QString currentPathname() const;
    // Makes a folder below this one and opens the editor for its name.
    QModelIndex newFolderAt(const QModelIndex &parent);
    QModelIndex newFolderAtCurrent() { return newFolderAt(currentIndex()); }
    // To the recycle bin, after asking when the user wants that.
    void deleteFolder(const QPersistentModelIndex &folder);
    bool renameWithDialog(const QModelIndex &index);
    using QAbstractItemView::edit;
    void scrollTo(const QModelIndex &index, ScrollHint hint = EnsureVisible) override;

signals:
    // Not for setPathname. The path is empty for a virtual folder.
    void changeFolder(const QString &pathname);
    // The folder under the mouse is the current one for as long as the receiver runs.
    void contextMenu(const QPoint &globalPos, const QModelIndex &index);
    void extraButtonClicked(Qt::MouseButton button);

public slots:
    // A hidden tree, or one that waits for a slow volume, gets there later.
    void setPathname(const QString &pathname);
    void setShowHiddenFolder(bool f);
    void expandRoot();
    void checkCurrentFolder();
    void checkDrives();
    void deleteCurrent();
    void renameCurrent();

protected:
    bool edit(const QModelIndex &index, EditTrigger trigger, QEvent *event) override;
    void resizeEvent(QResizeEvent *event) override;
    void contextMenuEvent(QContextMenuEvent *event) override;
    void mousePressEvent(QMouseEvent *event) override;
    void mouseReleaseEvent(QMouseEvent *event) override;
    void keyPressEvent(QKeyEvent *event) override;
    void dragEnterEvent(QDragEnterEvent *event) override;
    void dragMoveEvent(QDragMoveEvent *event) override;
    void dragLeaveEvent(QDragLeaveEvent *event) override;
    void dropEvent(QDropEvent *event) override;
    void startDrag(Qt::DropActions supportedActions) override;
    void timerEvent(QTimerEvent *event) override;
    void showEvent(QShowEvent *event) override;
    void updateGeometries() override;
    void rowsAboutToBeRemoved(const QModelIndex &parent, int start, int end) override;
    void dataChanged(const QModelIndex &topLeft, const QModelIndex &bottomRight, const QVector<int> &roles) override;
    void closeEditor(QWidget *editor, QAbstractItemDelegate::EndEditHint hint) override;

private:
    bool isTop(const QModelIndex &index) const;
    void goToWantedPath();
    void onSelectionChanged(const QItemSelection &selected);
    void checkVisibleFolders();
    void makeCurrentSilently(const QModelIndex &index);
    void returnFromMenu();
    void warn(const QString &text);

    MyDirModel *folders;
    QString wantedPath;
    QString listedPath;  // what the window shows, which need not be in the tree
    QString desktopPath; // empty until it is asked for, and if there is none
    bool silent = false; // the current folder changes, but not by the user's choice
    bool inMenu = false; // or in the editor that the menu opened
    QPersistentModelIndex currentBeforeMenu;
    QBasicTimer renameDelay;
    EditTrigger lastTrigger = NoEditTriggers;
    bool dropAsMove = false;
    bool hoverTakesDrop = false;
    bool hoverOnSameVolume = false;
    QPersistentModelIndex hoverIndex;
    QTimer expandTimer;
    QTimer visibleRowsTimer;
};
