// The drawing surface of the paint editor: the picture with the items over it. The mouse creates, selects, moves and
// reshapes them, the Return key creates one in the middle, and everything can be undone. The panel beside it chooses
// the tool and makes the items. GUI thread; the undo steps own the items.
#pragma once

#include "tools/paint/paintitem.h"
#include "views/picture/mybitmapview.h"

#include <QUndoStack>

#include <optional>

class PaintCallback;

// All that can be changed of an item.
struct PaintState {
    explicit PaintState(const PaintItem &item)
        : properties(item.properties(true))
        , shape(item.shape())
    {
    }
    bool operator==(const PaintState &other) const { return properties == other.properties && shape == other.shape; }

    PaintProperties properties;
    QPolygon shape;
};

class PaintBitmapView : public MyBitmapView {
    Q_OBJECT

public:
    explicit PaintBitmapView(QWidget *parent = nullptr);
    ~PaintBitmapView() override;

    // Undo steps. What the same control changes in a row, as letters are typed, is one step.
    enum Repetition { Never, Soon, Always };
    void addItem(PaintItem *item);
    void deleteCurrentItem();
    void changeCurrentItem(
        const std::function<void()> &change, const QObject *control = nullptr, Repetition joined = Never);
    // For the undo steps.
    enum { NotInDrawing = -1 };
    void placeItem(PaintItem *item, int place);
    void restoreItem(PaintItem *item, const PaintState &state);

    bool hasItems() const { return !items.isEmpty(); }
    const QList<PaintItem *> &paintItems() const { return items; } // the first is at the back
    PaintItem *currentItem() const { return current; }

    // The next click makes an item.
    void setCreateMode();
    // The next clicks report the pixels under them. Switching it off also ends the create mode.
    void setPickerMode(bool on);
    // Invalid outside the picture.
    QColor pickColor(const QPoint &pixel) const;
    // The part of the picture that is in sight.
    QRect visibleItemRect() const;

    PaintCallback *creationCallback = nullptr;
    QUndoStack undoStack;

public slots:
    void undo();
    void redo();

signals:
    void selectionChanged(PaintItem *item);
    // These two while picking, in picture pixels.
    void positionChanged(QPoint pixel);
    void clicked(QPoint pixel);

protected:
    void paintEvent(QPaintEvent *event) override;
    void mousePressEvent(QMouseEvent *event) override;
    void mouseMoveEvent(QMouseEvent *event) override;
    void mouseReleaseEvent(QMouseEvent *event) override;
    // Short strokes follow each other quickly.
    void mouseDoubleClickEvent(QMouseEvent *event) override { mousePressEvent(event); }
    void keyPressEvent(QKeyEvent *event) override;

private:
    QPointF itemScale() const;
    QPoint toItem(const QPoint &position, double factor = 1) const;
    QPoint toPixel(const QPoint &position) const { return toItem(position, devicePixelRatioF()); }
    QRectF handleRect(const QPoint &handle) const;
    int handleAt(const QPoint &position) const;
    bool isOn(const PaintItem *item, const QPoint &position) const;
    void select(PaintItem *item);
    bool createItemAt(const QPoint &point);
    void createItemInMiddle();
    void selectAt(const QPoint &position);
    void finishDrag();
    void moveCurrentItem(int place);
    void updateCursor(const QPoint &position);
    void openContextMenu(const QPoint &globalPosition);
    void paintLayer(QPainter &painter, QImage &layer, const QList<PaintItem *> &part);
    void dropLayers();

    QList<PaintItem *> items;
    QPointer<PaintItem> current;
    int handle = PaintItem::NoHandle; // that the mouse drags
    bool createMode = false;
    bool pickerMode = false;
    bool justCreated = false; // the current item, by the press that is still going on
    std::optional<PaintState> beforeDrag;

    // Only the current item changes. Those below and above it are painted once, as they look in the widget.
    QImage lowerLayer, upperLayer;
    QTransform layerTransform;
};

// What the view asks of the panel that chooses the tools.
class PaintCallback : public QObject {
    Q_OBJECT

public:
    using QObject::QObject;

    // For the current tool, and owned by the caller. Null when the tool makes nothing.
    PaintItem *createItem() const;
    bool isNotPencil() const;
};
