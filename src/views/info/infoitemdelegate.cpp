/*
 * Serves a tree in which ordinary rows are drawn as usual, while the rating and label rows are
 * passed on to two specialised delegates. The row's kind picks the delegate, and the item pointer
 * stored in the row is looked up in the host's model at each call. That lookup decides whether
 * such a row is painted or can be edited at all.
 */
#include "views/info/infoitemdelegate.h"

#include "items/model/itemmodel.h"
#include "views/filelist/markdelegates.h"
#include "views/info/previewinfo.h"

InfoItemDelegate::InfoItemDelegate(PreviewInfo *host, QObject *parent)
    : QStyledItemDelegate(parent)
    , host(host)
    , rating(new RatingItemDelegate(this))
    , label(new ColourLabelItemDelegate(this))
{
    rating->fullCellRect = label->fullCell = false;
    rating->showName = label->showName = true;
    // A view listens only to the delegate set on it. The editors belong to the two parts, so
    // without this forwarding their edits would be neither committed nor closed.
    for (QStyledItemDelegate *part : std::initializer_list<QStyledItemDelegate *>{ rating, label }) {
        connect(part, &QAbstractItemDelegate::commitData, this, &QAbstractItemDelegate::commitData);
        connect(part, &QAbstractItemDelegate::closeEditor, this, &QAbstractItemDelegate::closeEditor);
    }
}

QStyledItemDelegate *InfoItemDelegate::delegateOf(const QModelIndex &index) const
{
    switch (index.data(RowKindRole).toInt()) {
    case RatingRow:
        return rating;
    case ColorLabelRow:
        return label;
    // A row without a kind yields 0 and lands here too.
    default:
        return nullptr;
    }
}

QModelIndex InfoItemDelegate::fileOf(const QModelIndex &index) const
{
    const void *item = index.data(ItemModel::ItemDataPointerRole).value<void *>();
    // A row without an item and a pane without a model both give an invalid index.
    return item && host->model() ? host->model()->indexOfItem(static_cast<const ItemData *>(item)) : QModelIndex();
}

void InfoItemDelegate::paint(QPainter *painter, const QStyleOptionViewItem &option, const QModelIndex &index) const
{
    // A rating or label row whose file has left the list is not painted at all.
    if (!delegateOf(index))
        QStyledItemDelegate::paint(painter, option, index);
    else if (fileOf(index).isValid())
        delegateOf(index)->paint(painter, option, index);
}

QSize InfoItemDelegate::sizeHint(const QStyleOptionViewItem &option, const QModelIndex &index) const
{
    const QSize plain = QStyledItemDelegate::sizeHint(option, index);
    // A valid file must imply a rating or label row, because delegateOf() is used unchecked here
    // and in the editor methods. The tree may therefore set the item pointer on no other kind of
    // row.
    return fileOf(index).isValid() ? plain.expandedTo(delegateOf(index)->sizeHint(option, index)) : plain;
}

QWidget *InfoItemDelegate::createEditor(
    QWidget *parent, const QStyleOptionViewItem &option, const QModelIndex &index) const
{
    // A null editor tells the view not to start editing, so ordinary rows are read-only.
    return fileOf(index).isValid() ? delegateOf(index)->createEditor(parent, option, index) : nullptr;
}

void InfoItemDelegate::setEditorData(QWidget *editor, const QModelIndex &index) const
{
    if (fileOf(index).isValid())
        delegateOf(index)->setEditorData(editor, index);
}

void InfoItemDelegate::setModelData(QWidget *editor, QAbstractItemModel *, const QModelIndex &index) const
{
    // The index is looked up again at this point, as the list may have changed while the editor
    // was open.
    if (const QModelIndex file = fileOf(index); file.isValid())
        delegateOf(index)->setModelData(editor, host->model(), file);
}

#include "moc_infoitemdelegate.cpp"
