// Shows an ItemModel as thumbnails, icons or a list, under an optional header for sorting, and tells
// the model which rows are on screen. The owner gives it the model, the delegate and the appearance.
#pragma once

#include "views/filelist/itemviewparts.h"

#include <QListView>
#include <QTimer>

class ItemData;
class ItemModel;
class ItemSelection;
class MyThumbItemDelegate;
class QHeaderView;
class QRubberBand;
struct ThumbAppearance;

class MyThumbListView : public QListView {
    Q_OBJECT

public:
    explicit MyThumbListView(QWidget *parent = nullptr);

    void setItemModel(ItemModel *model);
    ItemModel *itemModel() const;
    void setItemSelectionModel(QItemSelectionModel *selectionModel);
    // In place of setViewMode, which lets the user push icons off the grid and resets drag and drop.
    void setPresentation(ViewMode mode);

    QHeaderView *header() const { return headerView; }
    bool isHeaderVisible() const { return headerVisible; }
    void setHeaderVisible(bool visible);
    // False when the other header shows another model.
    bool copyHeaderState(const QHeaderView *other);
    bool restoreHeaderState(const QByteArray &state);
    void setColumnHidden(int column, bool hidden);
    void fitHeaderSections();

    using QAbstractItemView::edit;
    void setHoverRow(int row);
    // Tells the model at once, or a moment after the last call.
    void updateVisibleRange(bool restartTimer);

    ThumbAppearance *appearance; // the browser's at first; not owned

signals:
    void keyPressed();
    void keyReleased();
    void enterKeyPressed(const QModelIndex &index);
    void middleClicked(const QModelIndex &index);
    void middleDoubleClicked(const QModelIndex &index);
    void extraButtonClicked(Qt::MouseButton button);

public slots:
    void onVisualChangedTimer();
    void onModelHasChanged();
    void onHeaderAll();
    void onHeaderNone();

protected:
    bool eventFilter(QObject *watched, QEvent *event) override;
    void mousePressEvent(QMouseEvent *event) override;
    void mouseReleaseEvent(QMouseEvent *event) override;
    void mouseDoubleClickEvent(QMouseEvent *event) override;
    void mouseMoveEvent(QMouseEvent *event) override;
    void wheelEvent(QWheelEvent *event) override;
    void keyPressEvent(QKeyEvent *event) override;
    void keyReleaseEvent(QKeyEvent *event) override;
    void showEvent(QShowEvent *event) override;
    void leaveEvent(QEvent *event) override;
    void dragEnterEvent(QDragEnterEvent *event) override;
    void dragMoveEvent(QDragMoveEvent *event) override;
    void dragLeaveEvent(QDragLeaveEvent *event) override;
    void dropEvent(QDropEvent *event) override;
    bool edit(const QModelIndex &index, EditTrigger trigger, QEvent *event) override;
    void updateGeometries() override;
    QModelIndexList selectedIndexes() const override;
    void startDrag(Qt::DropActions supportedActions) override;
    QModelIndex moveCursor(CursorAction action, Qt::KeyboardModifiers modifiers) override;
    void setSelection(const QRect &rect, QItemSelectionModel::SelectionFlags command) override;
    QRegion visualRegionForSelection(const QItemSelection &selection) const override;
    void dataChanged(const QModelIndex &topLeft, const QModelIndex &bottomRight, const QVector<int> &roles) override;

private:
    enum DropKind { RefusedDrop, ProposedDrop, MoveDrop };

    void createHeader();
    void setSectionsHidden(bool hidden);
    MyThumbItemDelegate *thumbDelegate() const;
    bool showsThumbnails() const;
    void showHover();
    int firstVisibleRow() const;
    int firstRowBeyondView() const;
    bool pressMarker(const QModelIndex &index, const QPoint &pos);
    void chooseRating(const QPersistentModelIndex &index);
    void chooseColourLabel(const QPersistentModelIndex &index);
    void scrollByLines(int lines);
    QRect nameArea(const QModelIndex &index) const;
    DropKind dropKindAt(const QDragMoveEvent *event, const QModelIndex &index) const;
    QRect orderBarAt(const QDropEvent *event, const QModelIndex &index) const;
    void carryOutDrop(const QDropEvent *event, const ItemSelection &files);
    void endDrag();

    bool suppressClick = false;
    QPersistentModelIndex dragStartIndex;
    QRubberBand *dropIndicator = nullptr;
    bool moveDrop = false;
    bool dragFromSameVolume = false;
    int hoverRow = -1;
    QTimer visibleRangeTimer;
    QHeaderView *headerView = nullptr;
    bool headerVisible = false;
    bool placingHeader = false;
    EditGuard editGuard;
};

// A click with Shift on a scroll bar jumps to its start or its end.
class ScrollBarEvent : public QObject {
    Q_OBJECT

public:
    using QObject::QObject;

protected:
    bool eventFilter(QObject *watched, QEvent *event) override;
};
