// The scrolling list of the category set panels, which the user puts in order by dragging their headers.
// An item's ownerData is its id. GUI thread.
#pragma once

#include "widgets/actionpanel.h"

class CategorySetPanelView : public ActionPanel {
    Q_OBJECT

public:
    explicit CategorySetPanelView(QWidget *parent = nullptr);

    void clearItems();
    // Shows these items, in the order that restoreState has left waiting.
    void applyOrder(QList<ActionPanelItem *> unordered);
    void moveItem(int from, int to);

    // The items' order and which are expanded. An empty view keeps the state for the next applyOrder.
    QByteArray saveState() const;
    void restoreState(const QByteArray &state);

signals:
    void layoutChanged(); // by the user

protected:
    void mousePressEvent(QMouseEvent *event) override;
    void dragEnterEvent(QDragEnterEvent *event) override;
    void dragMoveEvent(QDragMoveEvent *event) override;
    void dropEvent(QDropEvent *event) override;

private:
    struct PanelItemState {
        int id;
        bool expanded;
    };

    int positionAt(const QPoint &globalPosition) const;
    void layOutItems();

    QList<ActionPanelItem *> items;
    QList<PanelItemState> pendingOrder;
};
