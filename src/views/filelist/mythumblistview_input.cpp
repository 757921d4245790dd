// Mouse, keys and renaming in a MyThumbListView.
#include "views/filelist/mythumblistview.h"

#include "core/mythumbsettings.h"
#include "items/model/itemmodel.h"
#include "views/filelist/mythumbitemdelegate.h"
#include "views/filelist/thumbpainting.h"
#include "widgets/themedmenu.h"
#include "widgets/touchpad.h"

#include <QScrollBar>

// The value that the user chose instead of the current one, else -1.
static int chooseValue(QWidget *parent, const QStringList &names, QIcon (*iconOf)(int), int current)
{
    const QPointer<QMenu> menu = new ThemedMenu(parent);
    for (int value = 0; value < names.size(); ++value)
        menu->addAction(iconOf(value), names[value])->setData(value);
    menu->setDefaultAction(menu->actions().value(current));
    const QAction *action = menu->exec(QCursor::pos());
    const int chosen = menu && action ? action->data().toInt() : -1;
    delete menu;
    return chosen == current ? -1 : chosen;
}

void MyThumbListView::chooseRating(const QPersistentModelIndex &index)
{
    const QStringList names = MyThumbSettings::instance()->ratingNames().mid(0, 6);
    const int rating = chooseValue(this, names, ratingIcon, ItemModel::itemOf(index)->rating());
    if (rating >= 0 && index.isValid())
        itemModel()->setRatingAt(index.row(), rating);
}

void MyThumbListView::chooseColourLabel(const QPersistentModelIndex &index)
{
    QStringList names;
    for (int label = 0; label < 10; ++label)
        names.append(MyThumbSettings::instance()->labelName(label));
    const int label = chooseValue(this, names, colourLabelIcon, ItemModel::itemOf(index)->colorLabel());
    if (label >= 0 && index.isValid())
        itemModel()->setColorLabelAt(index.row(), label);
}

bool MyThumbListView::pressMarker(const QModelIndex &index, const QPoint &pos)
{
    const ItemData *item = ItemModel::itemOf(index);
    if (!item || !showsThumbnails() || !itemModel())
        return false;
    const int frame = appearance->thumbBorderSize;
    const QPoint origin = thumbImageRect(visualRect(index), *appearance).topLeft() - QPoint(frame, frame);
    const int marker = itemStripMarkerAt(pos, origin, item, appearance->overlayIcons, true);
    const bool offersMenus = index.row() == hoverRow && itemModel()->mode() != ItemModel::ArchiveMode;
    if (marker == ThumbAppearance::TagIcon) {
        itemModel()->toggleTagged({ index.row() });
        suppressClick = true;
    } else if (offersMenus && marker == ThumbAppearance::RatingIcon) {
        chooseRating(index);
    } else if (offersMenus && marker == ThumbAppearance::ColorLabelIcon) {
        chooseColourLabel(index);
    } else {
        return false;
    }
    return true;
}

void MyThumbListView::mousePressEvent(QMouseEvent *event)
{
    suppressClick = false;
    if (isExtraButton(event->button()))
        return;
    const QModelIndex index = indexAt(event->pos());
    if (index.isValid() && event->button() == Qt::RightButton && (event->modifiers() & Qt::ControlModifier)) {
        if (index.row() != currentIndex().row())
            selectionModel()->setCurrentIndex(index, QItemSelectionModel::ClearAndSelect);
        return;
    }
    if (const ItemData *item = event->button() == Qt::MiddleButton ? ItemModel::itemOf(index) : nullptr) {
        const bool opensHere = item->isDir() || item->isArchive();
        emit middleClicked(index);
        if (opensHere)
            return;
    }
    if (event->button() == Qt::LeftButton && pressMarker(index, event->pos()))
        return;
    beginRangeAtSelected(this, event);
    QListView::mousePressEvent(event);
}

void MyThumbListView::mouseReleaseEvent(QMouseEvent *event)
{
    if (std::exchange(suppressClick, false))
        return;
    if (isExtraButton(event->button()))
        emit extraButtonClicked(event->button());
    else
        QListView::mouseReleaseEvent(event);
}

void MyThumbListView::mouseDoubleClickEvent(QMouseEvent *event)
{
    const QModelIndex index = indexAt(event->pos());
    if (index.isValid() && event->button() == Qt::MiddleButton)
        emit middleDoubleClicked(index);
    else if (!isExtraButton(event->button())
        && !(event->button() == Qt::LeftButton && pressMarker(index, event->pos())))
        QListView::mouseDoubleClickEvent(event);
}

void MyThumbListView::mouseMoveEvent(QMouseEvent *event)
{
    if (isExtraButton(event->buttons()) || (suppressClick && (event->buttons() & Qt::LeftButton)))
        return;
    QListView::mouseMoveEvent(event);
    if (event->buttons() == Qt::NoButton)
        setHoverRow(indexAt(event->pos()).row());
}

void MyThumbListView::leaveEvent(QEvent *event)
{
    QListView::leaveEvent(event);
    setHoverRow(-1);
}

// Positive is down. It ends with a whole line at the top.
void MyThumbListView::scrollByLines(int lines)
{
    const QRect first = visualRect(model()->index(firstVisibleRow(), 0));
    const int offset = first.top() - spacing();
    if (lines < 0 && offset < 0)
        ++lines;
    verticalScrollBar()->setSliderPosition(
        verticalScrollBar()->value() + offset + lines * (first.height() + spacing()));
}

void MyThumbListView::wheelEvent(QWheelEvent *event)
{
    const bool grid = isWrapping() && flow() == LeftToRight;
    if ((flow() == LeftToRight) != isWrapping()) {
        QApplication::sendEvent(horizontalScrollBar(), event);
        event->accept(); // at the bar's end, too
    } else if (grid && model() && MyThumbSettings::instance()->scrollPerThumb && isMouseWheel(event)) {
        if (const int lines = notches(event))
            scrollByLines(-lines);
    } else {
        QListView::wheelEvent(event);
    }
    setHoverRow(indexAt(event->position().toPoint()).row());
}

// At the end of a line the arrow keys go on in the next one.
QModelIndex MyThumbListView::moveCursor(CursorAction action, Qt::KeyboardModifiers modifiers)
{
    const QModelIndex current = currentIndex();
    // In a folder that has just been opened, the toolkit takes every key to the first file.
    if (action == MoveEnd && !current.isValid())
        return model()->index(model()->rowCount() - 1, 0);
    const CursorAction back = flow() == TopToBottom ? MoveUp : isRightToLeft() ? MoveRight : MoveLeft;
    const CursorAction forward = flow() == TopToBottom ? MoveDown : isRightToLeft() ? MoveLeft : MoveRight;
    if (viewMode() != IconMode || !current.isValid() || (action != back && action != forward))
        return QListView::moveCursor(action, modifiers);
    return model()->index(qBound(0, current.row() + (action == back ? -1 : 1), model()->rowCount() - 1), 0);
}

void MyThumbListView::keyPressEvent(QKeyEvent *event)
{
    const bool ownKey = state() != EditingState && !(focusWidget() && focusWidget() != this);
    if (ownKey)
        emit keyPressed();
    if (ownKey && selectCurrentFirst(this, event))
        return;
    beginRangeAtSelected(this, event);
    QListView::keyPressEvent(event);
    if (ownKey && isEnterKey(event) && currentIndex().isValid() && state() != EditingState) {
        event->accept();
        emit enterKeyPressed(currentIndex());
    }
}

void MyThumbListView::keyReleaseEvent(QKeyEvent *event)
{
    if (hasFocus())
        emit keyReleased();
    QListView::keyReleaseEvent(event);
}

QRect MyThumbListView::nameArea(const QModelIndex &index) const
{
    const QRect cell = visualRect(index);
    if (showsThumbnails())
        return thumbDelegate()->editorRect(cell);
    return viewMode() == IconMode ? cell.adjusted(0, iconSize().height() + 4, 0, 0)
                                  : cell.adjusted(iconSize().width() + 4, 0, 0, 0);
}

bool MyThumbListView::edit(const QModelIndex &index, EditTrigger trigger, QEvent *event)
{
    const QMouseEvent *click = asClick(event);
    if (!editGuard.allows(index, trigger, event) || (click && !nameArea(index).contains(click->pos())))
        return false;
    if (!QListView::edit(index, trigger, event))
        return false;
    if (auto *field = qobject_cast<QLineEdit *>(indexWidget(index))) {
        prepareNameEditor(field, index);
        field->setAlignment(viewMode() == IconMode ? Qt::AlignCenter : Qt::AlignLeft | Qt::AlignVCenter);
        field->installEventFilter(this);
    }
    return true;
}

// Tab stores the name and goes on to the next one, after the last row to the first.
bool MyThumbListView::eventFilter(QObject *watched, QEvent *event)
{
    auto *field = qobject_cast<QLineEdit *>(watched);
    if (!field || event->type() != QEvent::KeyPress || static_cast<QKeyEvent *>(event)->key() != Qt::Key_Tab)
        return QListView::eventFilter(watched, event);
    if (!field->hasAcceptableInput())
        return true;

    // Taken first: the new name may sort the row elsewhere.
    const QPersistentModelIndex next = model()->index((currentIndex().row() + 1) % model()->rowCount(), 0);
    const QPointer<QLineEdit> editor = field;
    commitData(editor);
    if (editor)
        closeEditor(editor, QAbstractItemDelegate::NoHint);
    selectionModel()->setCurrentIndex(next, QItemSelectionModel::ClearAndSelect);
    edit(next, AllEditTriggers, nullptr);
    return true;
}
