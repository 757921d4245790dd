#include "views/filelist/markdelegates.h"

#include "core/mythumbsettings.h"
#include "items/model/itemmodel.h"
#include "views/filelist/thumbpainting.h"

static const int labelCount = 10;

// Background, selection and focus, without the text. Answers where the mark goes.
static QRect paintEmptyCell(QPainter *painter, QStyleOptionViewItem cell, bool fullCell)
{
    cell.text.clear();
    (cell.widget ? cell.widget->style() : QApplication::style())
        ->drawControl(QStyle::CE_ItemViewItem, &cell, painter, cell.widget);
    return fullCell ? cell.rect : QRect(cell.rect.x() + 4, cell.rect.y(), markerSize - 4, cell.rect.height() - 2);
}

static void paintName(QPainter *painter, const QStyleOptionViewItem &cell, int left, const QString &name)
{
    const bool selected = cell.state & QStyle::State_Selected;
    painter->save();
    painter->setPen(cell.palette.color(selected ? QPalette::HighlightedText : QPalette::Text));
    painter->drawText(
        QRect(left, cell.rect.y(), cell.rect.width() - 12, cell.rect.height()), Qt::AlignLeft | Qt::AlignVCenter, name);
    painter->restore();
}

static QComboBox *comboOfNames(QWidget *parent, const QStringList &names, QIcon (*iconOf)(int))
{
    auto *combo = new QComboBox(parent);
    for (int value = 0; value < names.size(); ++value)
        combo->addItem(value > 0 ? iconOf(value) : QIcon(), names[value]);
    // The cell is only as wide as its mark.
    combo->view()->setMinimumWidth(
        combo->view()->sizeHintForColumn(0) + 2 * combo->style()->pixelMetric(QStyle::PM_ScrollBarExtent));
    return combo;
}

// The editor's choice when it differs from the stored value, else -1: storing may rewrite the file.
static int newChoice(QWidget *editor, int stored)
{
    const auto *combo = qobject_cast<QComboBox *>(editor);
    return combo && combo->currentIndex() != stored ? combo->currentIndex() : -1;
}

RatingItemDelegate::RatingItemDelegate(QObject *parent, bool starRow)
    : QStyledItemDelegate(parent)
    , starRow(starRow)
{
}

void RatingItemDelegate::paint(QPainter *painter, const QStyleOptionViewItem &option, const QModelIndex &index) const
{
    const ItemData *item = ItemModel::itemOf(index);
    if (!item) {
        QStyledItemDelegate::paint(painter, option, index);
        return;
    }
    QStyleOptionViewItem cell = option;
    initStyleOption(&cell, index);
    const QRect rect = paintEmptyCell(painter, cell, fullCellRect);
    if (starRow)
        drawRatingRow(painter, rect, item);
    else
        drawRatingOrLabelIcon(painter, rect, item, 0);
    if (showName) {
        const QString name = MyThumbSettings::instance()->ratingNames().value(item->rating());
        paintName(painter, cell, rect.left() + (item->hasRating() ? markerStep : 2), name);
    }
}

QSize RatingItemDelegate::sizeHint(const QStyleOptionViewItem &option, const QModelIndex &index) const
{
    return ItemModel::itemOf(index) ? ratingIconSize() : QStyledItemDelegate::sizeHint(option, index);
}

QWidget *RatingItemDelegate::createEditor(QWidget *parent, const QStyleOptionViewItem &, const QModelIndex &) const
{
    return comboOfNames(parent, MyThumbSettings::instance()->ratingNames().mid(0, 6), ratingIcon);
}

void RatingItemDelegate::setEditorData(QWidget *editor, const QModelIndex &index) const
{
    auto *combo = qobject_cast<QComboBox *>(editor);
    if (const ItemData *item = combo ? ItemModel::itemOf(index) : nullptr)
        combo->setCurrentIndex(item->rating());
}

void RatingItemDelegate::setModelData(QWidget *editor, QAbstractItemModel *model, const QModelIndex &index) const
{
    auto *files = qobject_cast<ItemModel *>(model);
    const ItemData *item = files ? files->itemAt(index.row()) : nullptr;
    if (const int rating = item ? newChoice(editor, item->rating()) : -1; rating >= 0)
        files->setRatingAt(index.row(), rating);
}

void ColourLabelItemDelegate::paint(
    QPainter *painter, const QStyleOptionViewItem &option, const QModelIndex &index) const
{
    const ItemData *item = ItemModel::itemOf(index);
    if (!item) {
        QStyledItemDelegate::paint(painter, option, index);
        return;
    }
    QStyleOptionViewItem cell = option;
    initStyleOption(&cell, index);
    const QRect rect = paintEmptyCell(painter, cell, fullCell);
    drawRatingOrLabelIcon(painter, rect, item, 1);
    if (showName) {
        const QString name = MyThumbSettings::instance()->labelName(item->colorLabel());
        paintName(painter, cell, rect.left() + (item->hasColorLabel() ? markerStep : 2), name);
    }
}

QSize ColourLabelItemDelegate::sizeHint(const QStyleOptionViewItem &option, const QModelIndex &index) const
{
    return ItemModel::itemOf(index) ? ratingIconSize() : QStyledItemDelegate::sizeHint(option, index);
}

QWidget *ColourLabelItemDelegate::createEditor(QWidget *parent, const QStyleOptionViewItem &, const QModelIndex &) const
{
    QStringList names;
    for (int label = 0; label < labelCount; ++label)
        names.append(MyThumbSettings::instance()->labelName(label));
    return comboOfNames(parent, names, colourLabelIcon);
}

void ColourLabelItemDelegate::setEditorData(QWidget *editor, const QModelIndex &index) const
{
    auto *combo = qobject_cast<QComboBox *>(editor);
    if (const ItemData *item = combo ? ItemModel::itemOf(index) : nullptr)
        combo->setCurrentIndex(item->colorLabel());
}

void ColourLabelItemDelegate::setModelData(QWidget *editor, QAbstractItemModel *model, const QModelIndex &index) const
{
    auto *files = qobject_cast<ItemModel *>(model);
    const ItemData *item = files ? files->itemAt(index.row()) : nullptr;
    if (const int label = item ? newChoice(editor, item->colorLabel()) : -1; label >= 0)
        files->setColorLabelAt(index.row(), label);
}

#include "moc_markdelegates.cpp"
