/*
 * Shows colours as a grid of checkable cells, with an optional last cell for the colour dialog. A
 * click, a key or the dialog all end in choose(), which marks the cell, hides the grid and then
 * emits selected(). The cells pass their key presses up to the popup, which works out the
 * neighbour and moves the focus. lastSelected outlives each showing: it decides which cell gets
 * the focus and where the dialog starts.
 */
#include "widgets/colors/colorpickerpopup.h"

#include <QColorDialog>
#include <qdrawutil.h>

#include <cmath>

static constexpr QSize cellSize(24, 21);

static void drawFocusFrame(QPainter &painter, const QWidget *cell)
{
    painter.setPen(cell->palette().color(QPalette::WindowText));
    // drawRect() covers one pixel more than its width and height, hence the -1 to stay inside the
    // cell.
    if (cell->hasFocus())
        painter.drawRect(cell->rect().adjusted(0, 0, -1, -1));
}

ColorPickerItem::ColorPickerItem(const QColor &color, const QString &name, QWidget *parent)
    : QAbstractButton(parent)
    , swatch(color)
{
    setText(name);
    setToolTip(name);
    setCheckable(true);
    setFixedSize(cellSize);
}

void ColorPickerItem::paintEvent(QPaintEvent *)
{
    QPainter painter(this);
    painter.setPen(Qt::gray);
    // The frames nest without touching: focus on the outermost pixel, the checked mark one pixel
    // in, the black outline at 3 and the colour from 4. In a cell 24 wide the colour covers 4 to
    // 19.
    if (isChecked())
        painter.drawRect(1, 1, width() - 3, height() - 3);
    painter.setPen(Qt::black);
    painter.drawRect(3, 3, width() - 7, height() - 7);
    painter.fillRect(4, 4, width() - 8, height() - 8, swatch);
    drawFocusFrame(painter, this);
}

void ColorPickerItem::keyPressEvent(QKeyEvent *event)
{
    // An ignored key event goes on to the parent widget. QAbstractButton would handle the arrows
    // and Space by itself.
    event->ignore(); // the popup knows the grid
}

ColorPickerButton::ColorPickerButton(QWidget *parent)
    : QAbstractButton(parent)
{
    setFixedSize(cellSize);
}

void ColorPickerButton::paintEvent(QPaintEvent *)
{
    QPainter painter(this);
    qDrawShadePanel(&painter, rect().adjusted(2, 2, -2, -2), palette(), isDown(), 1, &palette().button());
    // The dots move by a pixel along with the pressed panel.
    const QPoint middle = rect().center() + (isDown() ? QPoint(1, 1) : QPoint());
    for (int offset : { -4, 0, 4 })
        painter.fillRect(middle.x() + offset, middle.y(), 2, 2, palette().buttonText());
    drawFocusFrame(painter, this);
}

void ColorPickerButton::keyPressEvent(QKeyEvent *event)
{
    event->ignore();
}

ColorPickerPopup::ColorPickerPopup(int columns, bool withColorDialog, QWidget *parent)
    : QFrame(parent, Qt::Popup)
    , givenColumns(columns)
{
    setFrameStyle(QFrame::StyledPanel);
    setFocusPolicy(Qt::StrongFocus);
    setAttribute(Qt::WA_NoMouseReplay); // a click on the picker closes the grid, and doesn't open it again
    if (withColorDialog) {
        moreButton = new ColorPickerButton(this);
        connect(moreButton, &QAbstractButton::clicked, this, &ColorPickerPopup::getColorFromDialog);
    }
    layoutItems();
}

void ColorPickerPopup::addColor(const QColor &color, const QString &name, int index)
{
    if (itemForColor(color))
        return;
    auto *item = new ColorPickerItem(color, name, this);
    // The colour is captured by value, so the cell's position in the list doesn't matter when
    // others are inserted.
    connect(item, &QAbstractButton::clicked, this, [this, color] { choose(color); });
    // A negative index, or one past the end, appends.
    items.insert(index < 0 || index > items.size() ? items.size() : index, item);
    layoutItems();
}

ColorPickerItem *ColorPickerPopup::itemForColor(const QColor &color) const
{
    for (ColorPickerItem *item : items) {
        // QColor compares the alpha too, so the same red at another opacity counts as a different
        // colour.
        if (item->color() == color)
            return item;
    }
    return nullptr;
}

void ColorPickerPopup::markColor(const QColor &color)
{
    // Kept even when no cell has this colour; the dialog still opens with it.
    lastSelected = color;
    // The click has already toggled the cell, so choosing the marked colour again would leave it
    // unchecked without this. At most one cell matches, as addColor() refuses duplicates.
    for (ColorPickerItem *item : qAsConst(items))
        item->setChecked(item->color() == color);
}

// Row by row.
QList<QAbstractButton *> ColorPickerPopup::cells() const
{
    QList<QAbstractButton *> all(items.begin(), items.end());
    if (moreButton)
        all.append(moreButton);
    return all;
}

int ColorPickerPopup::columnCount() const
{
    // Without a given count the grid is about square: ten colours give ceil(3.16) = 4 columns. The
    // dialog's cell isn't counted, and an empty grid still has one column, which keeps the
    // divisions valid.
    return givenColumns > 0 ? givenColumns : std::max(1, int(std::ceil(std::sqrt(items.size()))));
}

void ColorPickerPopup::layoutItems()
{
    // A widget takes no second layout while it has one. Deleting the layout leaves the cells
    // alone, and they are placed anew because one more colour may change the number of columns.
    delete layout();
    auto *grid = new QGridLayout(this);
    grid->setContentsMargins(1, 1, 1, 1);
    grid->setSpacing(0);
    // Makes the popup follow the size of its grid.
    grid->setSizeConstraint(QLayout::SetFixedSize);
    int place = 0;
    for (QAbstractButton *cell : cells()) {
        grid->addWidget(cell, place / columnCount(), place % columnCount());
        ++place;
    }
}

int ColorPickerPopup::cellAfterKey(int cell, int key) const
{
    const int columns = columnCount();
    const int last = cells().size() - 1;
    switch (key) {
    case Qt::Key_Left:
        // Left and Right run on across the ends of rows, and stop at the first and last cell.
        return std::max(cell - 1, 0);
    case Qt::Key_Right:
        return std::min(cell + 1, last);
    case Qt::Key_Up:
        return std::max(cell - columns, 0);
    case Qt::Key_Down:
        // Down moves while there is a row below, if need be to its last cell. With ten cells in
        // four columns, cell 7 goes to 11, cut to 9, while cell 8 is in the last row and stays.
        return cell / columns < last / columns ? std::min(cell + columns, last) : cell;
    default:
        return cell;
    }
}

void ColorPickerPopup::keyPressEvent(QKeyEvent *event)
{
    const QList<QAbstractButton *> all = cells();
    // When no cell has the focus, indexOf() gives -1 and the first cell is used.
    const int cell = qMax(0, all.indexOf(qobject_cast<QAbstractButton *>(focusWidget())));
    const int key = event->key();
    // Comes before the test for an empty grid, so that Escape closes that as well.
    if (key == Qt::Key_Escape)
        hide();
    else if (all.isEmpty())
        event->ignore();
    else if (key == Qt::Key_Space || key == Qt::Key_Return || key == Qt::Key_Enter)
        all[cell]->click();
    else
        all[cellAfterKey(cell, key)]->setFocus();
}

void ColorPickerPopup::showEvent(QShowEvent *)
{
    if (ColorPickerItem *item = itemForColor(lastSelected))
        item->setFocus();
    else if (!items.isEmpty())
        items.first()->setFocus();
}

void ColorPickerPopup::hideEvent(QHideEvent *)
{
    // Sent for every hiding, so after a choice it arrives before selected().
    emit hid();
}

void ColorPickerPopup::choose(const QColor &color)
{
    markColor(color);
    hide();
    emit selected(color);
}

void ColorPickerPopup::getColorFromDialog()
{
    // The popup has to be gone before the modal dialog opens, as it holds the mouse and keyboard.
    hide();
    // exec() runs an event loop in which the parent may be destroyed, and the dialog with it. The
    // QPointer then turns null, and the code below touches nothing.
    QPointer<QColorDialog> dialog = new QColorDialog(parentWidget());
    dialog->setOption(QColorDialog::ShowAlphaChannel);
    dialog->setCurrentColor(lastSelected);
    if (dialog->exec() == QDialog::Accepted && dialog) {
        // Added first, so that choose() finds a cell to mark. A colour already in the grid adds
        // none.
        addColor(dialog->selectedColor(), tr("Custom"));
        choose(dialog->selectedColor());
    }
    delete dialog;
}

#include "moc_colorpickerpopup.cpp"
