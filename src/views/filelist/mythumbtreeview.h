// Shows an ItemModel as a table of details or, with a MyDetailItemDelegate on its first column, as rows
// with thumbnails. Its owner sets it up.
#pragma once

#include "views/filelist/itemviewparts.h"

#include <QTimer>
#include <QTreeView>

class ItemModel;
class ItemSelection;
class MyDetailItemDelegate;

class MyThumbTreeView : public QTreeView {
    Q_OBJECT

public:
    explicit MyThumbTreeView(QWidget *parent = nullptr);

    ItemModel *itemModel() const;
    using QAbstractItemView::edit;

signals:
    void keyPressed();
    void keyReleased();
    void enterKeyPressed(const QModelIndex &index);
    void middleClicked(const QModelIndex &index);
    void middleDoubleClicked(const QModelIndex &index);
    void extraButtonClicked(Qt::MouseButton button);

protected:
    void keyPressEvent(QKeyEvent *event) override;
    void keyReleaseEvent(QKeyEvent *event) override;
    void mousePressEvent(QMouseEvent *event) override;
    void mouseMoveEvent(QMouseEvent *event) override;
    void mouseReleaseEvent(QMouseEvent *event) override;
    void mouseDoubleClickEvent(QMouseEvent *event) override;
    void wheelEvent(QWheelEvent *event) override;
    void dragMoveEvent(QDragMoveEvent *event) override;
    void dropEvent(QDropEvent *event) override;
    void startDrag(Qt::DropActions supportedActions) override;
    bool edit(const QModelIndex &index, EditTrigger trigger, QEvent *event) override;
    QModelIndexList selectedIndexes() const override;
    void updateGeometries() override;
    void currentChanged(const QModelIndex &current, const QModelIndex &previous) override;

public:
    void dataChanged(const QModelIndex &topLeft, const QModelIndex &bottomRight, const QVector<int> &roles) override;

private:
    MyDetailItemDelegate *thumbDelegate() const;
    bool pressTagBox(const QModelIndex &index, const QPoint &pos);
    bool isOnName(const QModelIndex &index, const QPoint &pos) const;
    void carryOutDrop(const QDropEvent *event, const ItemSelection &files);
    void tellVisibleRange();

    bool tagBoxPressed = false;
    bool forcedMove = false;
    QTimer visibleRangeTimer;
    EditGuard editGuard;
};
