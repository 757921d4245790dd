#include "views/filelist/detaildelegates.h"

#include "core/displaytext.h"
#include "core/mythumbsettings.h"
#include "items/model/itemlabels.h"
#include "items/model/itemmodel.h"
#include "views/filelist/mythumbitemdelegate.h"
#include "views/filelist/thumbpainting.h"

static QStyle *styleOf(const QStyleOptionViewItem &option)
{
    return option.widget ? option.widget->style() : QApplication::style();
}

MyDetailItemDelegate::MyDetailItemDelegate(ThumbAppearance *appearance, QObject *parent)
    : QStyledItemDelegate(parent)
    , appearance(appearance)
{
}

void MyDetailItemDelegate::resetLineHeight()
{
    lineHeight = 16;
}

int MyDetailItemDelegate::tagBoxWidth() const
{
    return appearance->overlayIcons & ThumbAppearance::TagIcon ? markerSize : 0;
}

QRect MyDetailItemDelegate::textRect(const QRect &cell) const
{
    return cell.adjusted(appearance->displayWidth + 4 * appearance->borderSize + 8 + tagBoxWidth(), 2, 0, -2);
}

QRect MyDetailItemDelegate::nameRect(const QRect &cell) const
{
    QRect rect = textRect(cell);
    rect.setHeight(lineHeight);
    return rect;
}

QSize MyDetailItemDelegate::sizeHint(const QStyleOptionViewItem &option, const QModelIndex &index) const
{
    QSize size = QStyledItemDelegate::sizeHint(option, index);
    if (thumbMode)
        size.setHeight(appearance->displayHeight + (appearance->useShadow ? 8 : 0));
    return size + QSize(tagBoxWidth() ? 11 : 0, 0);
}

void MyDetailItemDelegate::paint(QPainter *painter, const QStyleOptionViewItem &option, const QModelIndex &index) const
{
    const ItemData *item = ItemModel::itemOf(index);
    QStyleOptionViewItem cell = option;
    if (!thumbMode || !item) {
        if (item && item->isTagged())
            cell.palette.setColor(QPalette::Text, Qt::red);
        QStyledItemDelegate::paint(painter, cell, index);
        return;
    }

    initStyleOption(&cell, index);
    styleOf(cell)->drawPrimitive(QStyle::PE_PanelItemViewItem, &cell, painter, cell.widget);
    painter->save();
    painter->setClipRect(cell.rect, Qt::IntersectClip);
    const bool selected = cell.state & QStyle::State_Selected;
    const int border = appearance->borderSize;
    const QRect area(cell.rect.left() + border + tagBoxWidth(), cell.rect.top() + border, appearance->displayWidth,
        appearance->displayHeight);
    if (tagBoxWidth())
        drawTagBox(painter, cell.rect.left() + 1, area.center().y() - 5, item);
    if (item->thumbnail() && !item->thumbnail()->isNull())
        paintPicture(painter, area, item, selected);
    else
        drawItemIcon(painter, area, item, selected);
    drawItemStrip(painter, area.x(), area.y(), item, appearance->overlayIcons & ~ThumbAppearance::TagIcon, false);

    // With the format colours, initStyleOption has put the model's colour into the palette.
    const bool formatColors = MyThumbSettings::instance()->appearance.useFormatColor;
    const QColor plain = formatColors ? cell.palette.color(QPalette::Text) : appearance->defaultLabelColor;
    painter->setPen(selected ? cell.palette.color(QPalette::HighlightedText) : plain);
    paintTexts(painter, cell, item);
    painter->restore();
}

void MyDetailItemDelegate::paintPicture(QPainter *painter, const QRect &area, const ItemData *item, bool selected) const
{
    int fullWidth = 0, fullHeight = 0, bits = 0;
    item->imageSize(fullWidth, fullHeight, bits);
    QSize size = item->thumbnail()->size();
    const bool fits = size.width() <= area.width() && size.height() <= area.height();
    if (!fits || (fullWidth > area.width() && fullHeight > area.height()))
        size = fittedThumbSize(size, { fullWidth, fullHeight }, area.size());
    const QRect picture = QStyle::alignedRect(Qt::LeftToRight, Qt::AlignCenter, size, area);

    if (appearance->useShadow) {
        const QRect frame = picture.adjusted(0, item->isDir() ? 4 : 0, 0, 0);
        drawThumbShadow(painter, frame.x(), frame.y(), frame.width(), frame.height());
    }
    drawThumbPicture(painter, picture, item);
    if (appearance->useShadow && selected)
        drawSelectionFrame(painter, item->isDir() ? picture.adjusted(1, 8, -1, -2) : picture);
    const int right = area.right() + (appearance->useShadow ? 6 : 0);
    drawOverlayIcons(painter, right, area.bottom(), item, appearance->overlayIcons);
}

void MyDetailItemDelegate::paintTexts(QPainter *painter, const QStyleOptionViewItem &option, const ItemData *item) const
{
    QRect room = textRect(option.rect).adjusted(2, 0, -4, 0);
    const auto drawLine = [&](const QString &text) {
        painter->drawText(room, Qt::AlignLeft | Qt::TextSingleLine,
            painter->fontMetrics().elidedText(text, Qt::ElideRight, room.width()));
        room.translate(0, lineHeight + 1);
    };

    QFont bold = option.font;
    bold.setWeight(QFont::Bold);
    painter->setFont(bold);
    drawLine(item->fileName());

    painter->setFont(option.font);
    drawLine(dateTimeText(item->lastModified(), " "));
    drawLine(item->fileSize() ? formatFileSize(item->fileSize()) : QString());

    int width = 0, height = 0, bits = 0;
    painter->drawText(room, Qt::AlignRight, item->typeText());
    drawLine(item->imageSize(width, height, bits) ? sizeAndColorsText(width, height, bits) : QString());

    const QString comment = item->comment();
    drawLine(comment.isEmpty() ? item->description() : comment);
}

QWidget *MyDetailItemDelegate::createEditor(QWidget *parent, const QStyleOptionViewItem &, const QModelIndex &) const
{
    return new QLineEdit(parent);
}

// New data for the row, such as its thumbnail, must not undo what has been typed.
void MyDetailItemDelegate::setEditorData(QWidget *editor, const QModelIndex &index) const
{
    auto *field = qobject_cast<QLineEdit *>(editor);
    if (field && field->text().isEmpty())
        field->setText(index.data(Qt::EditRole).toString());
}

void MyDetailItemDelegate::setModelData(QWidget *editor, QAbstractItemModel *model, const QModelIndex &index) const
{
    if (const auto *field = qobject_cast<QLineEdit *>(editor))
        model->setData(index, field->text(), Qt::EditRole);
}

void MyDetailItemDelegate::updateEditorGeometry(
    QWidget *editor, const QStyleOptionViewItem &option, const QModelIndex &index) const
{
    const int margin = QApplication::style()->pixelMetric(QStyle::PM_FocusFrameHMargin) + 1;
    if (thumbMode)
        editor->setGeometry(nameRect(option.rect).adjusted(0, 0, 0, margin));
    else
        QStyledItemDelegate::updateEditorGeometry(editor, option, index);
}

void IconsItemDelegate::paint(QPainter *painter, const QStyleOptionViewItem &option, const QModelIndex &index) const
{
    QStyledItemDelegate::paint(painter, option, index);
    const ItemData *item = ItemModel::itemOf(index);
    if (!item)
        return;
    painter->save();
    painter->setClipRect(option.rect, Qt::IntersectClip);
    drawOverlayIcons(painter, option.rect.right() - 1, option.rect.center().y() + 6, item,
        MyThumbSettings::instance()->appearance.overlayIcons);
    painter->restore();
}

#include "moc_detaildelegates.cpp"
