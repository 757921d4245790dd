/*
 * Draws and measures the cells of a file list, either as thumbnails styled by a shared
 * ThumbAppearance or, with thumbMode off, in the plain manner of QStyledItemDelegate. In thumbnail
 * mode painting goes from back to front: background, picture or icon, count badge, rating strip,
 * labels. Hover and label settings are just stored here, so whoever changes them must have the
 * cells repainted. Label lines are stacked upwards from the bottom of the cell, and the name
 * editor is placed by the same line height, so the two calculations have to change together.
 */
#include "views/filelist/mythumbitemdelegate.h"

#include "core/displaytext.h"
#include "core/mythumbsettings.h"
#include "image/zovfileinfo.h"
#include "items/model/itemlabels.h"
#include "items/model/itemmodel.h"
#include "items/templates/infofields.h"
#include "items/templates/templatefieldtable.h"
#include "views/filelist/thumbpainting.h"

// In icon mode each cell has this width, however long its name, so no text needs to be measured.
static const int iconCellWidth = 104;

// An image smaller than the box in both directions is not enlarged beyond its own size: 40 x 30 in
// a box of 160 x 120 stays 40 x 30. In other cases, and when fullSize is empty, the box is the
// limit.
QSize fittedThumbSize(const QSize &thumbnail, const QSize &fullSize, const QSize &box)
{
    const bool small = !fullSize.isEmpty() && fullSize.width() < box.width() && fullSize.height() < box.height();
    const QSize room = small ? fullSize : box;
    // Rounding must not make a thumbnail that was made for this box be scaled by a pixel.
    if (room.boundedTo(thumbnail) == thumbnail
        && (thumbnail.width() == room.width() || thumbnail.height() == room.height()))
        return thumbnail;
    // QSize::scaled drops fractions: 256 x 171 in a box of 160 x 120 becomes 160 x 106, and 1000 x
    // 2 would become 160 x 0. The minimum of 1 keeps such a thin strip drawable.
    return thumbnail.scaled(room, Qt::KeepAspectRatio).expandedTo({ 1, 1 });
}

// The pointer is kept, so later changes to the appearance show at the next paint. Line height and
// small font are derived from it, and are set here so that both exist before the first cell is
// measured.
MyThumbItemDelegate::MyThumbItemDelegate(ThumbAppearance *appearance, QObject *parent)
    : QStyledItemDelegate(parent)
    , appearance(appearance)
{
    updateFonts();
}

void MyThumbItemDelegate::updateFonts()
{
    // thumbCellSize gets the appearance, while labels and editor are placed with the member, so
    // both must hold the same height.
    lineHeight = appearance->labelLineHeight = QFontMetrics(appearance->labelFont).height() + 2;
    smallFont = appearance->labelFont;
    smallFont.setPixelSize(10);
}

// labels goes before nameOnly: the name stands alone only when labels is false, and with both
// false a thumbnail has no text. Both also go into the cell size, so the view has to lay out its
// rows again.
void MyThumbItemDelegate::setLabelMode(bool labels, bool nameOnly)
{
    showLabels = labels;
    showName = nameOnly;
}

// A row of -1 matches no cell and so ends the hover. show_rating applies to all cells, not just
// the hovered one.
void MyThumbItemDelegate::enterItem(int idx, bool show_rating)
{
    hoverRow = idx;
    showRating = show_rating;
}

// A list asks for the size of every row. Laying out each name and fetching each icon would take seconds.
int MyThumbItemDelegate::quickTextWidth(const QString &text, const QStyleOptionViewItem &option) const
{
    // The cached widths belong to one font, so a different font empties the cache.
    if (measuredFont != option.font) {
        measuredFont = option.font;
        letterWidths.clear();
    }
    qreal width = 0;
    for (const QChar letter : text) {
        // Each character is measured once per font. Adding up single widths ignores kerning, so
        // the sum is an estimate.
        auto known = letterWidths.constFind(letter);
        if (known == letterWidths.constEnd())
            known = letterWidths.insert(letter, QFontMetricsF(option.font).horizontalAdvance(letter));
        width += *known;
    }
    return qRound(width);
}

QSize MyThumbItemDelegate::sizeHint(const QStyleOptionViewItem &option, const QModelIndex &index) const
{
    if (thumbMode)
        return thumbCellSize(showLabels, showName, *appearance);
    const QSize icon = option.decorationSize;
    const int textHeight = option.fontMetrics.height();
    if (option.decorationPosition == QStyleOptionViewItem::Top)
        return { iconCellWidth, icon.height() + textHeight + 12 };
    const ItemData *item = ItemModel::itemOf(index);
    if (!item)
        return QStyledItemDelegate::sizeHint(option, index);
    // A 16 x 16 icon beside a name 100 wide and 15 high gives 140 x 18.
    return { icon.width() + quickTextWidth(item->fileName(), option) + 24, qMax(icon.height(), textHeight) + 2 };
}

// Counts the lines from the file name down to the bottom of the cell. If the name is the second of
// three fields, lines is 2; with a cell bottom of 199, lines of 17 pixels and no spacing, top is
// 199 + 1 - 34 = 166, just where paintLabels puts the second line.
QRect MyThumbItemDelegate::editorRect(const QRect &cell) const
{
    int lines = showName;
    if (showLabels) {
        const QVector<int> &fields = appearance->thumbLabels;
        const auto name = std::find_if(fields.begin(), fields.end(), infoFieldIsFilename);
        // With no file name among the fields, all lines are counted and the editor opens over the
        // first.
        lines = name == fields.end() ? fields.size() : fields.end() - name;
    }
    const int border = appearance->borderSize;
    const int top = cell.bottom() + (appearance->useLabelSpacing ? -2 : 1) - lines * lineHeight;
    const int margin = QApplication::style()->pixelMetric(QStyle::PM_FocusFrameHMargin) + 1;
    return { cell.left() + border, top, cell.width() - 2 * border + 1,
        margin + lineHeight + appearance->useLabelSpacing };
}

void MyThumbItemDelegate::updateEditorGeometry(
    QWidget *editor, const QStyleOptionViewItem &option, const QModelIndex &index) const
{
    if (thumbMode)
        editor->setGeometry(editorRect(option.rect));
    else
        QStyledItemDelegate::updateEditorGeometry(editor, option, index);
}

void MyThumbItemDelegate::paint(QPainter *painter, const QStyleOptionViewItem &option, const QModelIndex &index) const
{
    const ItemData *item = ItemModel::itemOf(index);
    if (!thumbMode || !item) {
        QStyledItemDelegate::paint(painter, option, index);
        return;
    }

    const bool hovered = index.row() == hoverRow, selected = option.state & QStyle::State_Selected;
    const QRect area = thumbImageRect(option.rect, *appearance);
    painter->save();
    // The view repaints single cells, so nothing may spill over into a neighbour.
    painter->setClipRect(option.rect, Qt::IntersectClip);
    paintBackground(painter, option, hovered);
    if (item->thumbnail() && !item->thumbnail()->isNull())
        paintPicture(painter, area, item, selected);
    else
        drawItemIcon(painter, area, item, selected);
    if (appearance->overlayIcons & ThumbAppearance::FrameCountIcon)
        paintCountBadge(painter, area, item);
    if (showRating) {
        const int frame = appearance->thumbBorderSize;
        drawItemStrip(painter, area.left() - frame, area.top() - frame, item, appearance->overlayIcons, hovered);
    }
    paintLabels(painter, option, item);
    painter->restore();
}

// Each cell has the upper and the left border; its neighbours supply the other two.
void MyThumbItemDelegate::paintBackground(QPainter *painter, const QStyleOptionViewItem &option, bool hovered) const
{
    const QRect cell = option.rect;
    if (appearance->useThumbBackColor) {
        // Focus goes before hover: the focused cell is darker even under the mouse. Channels are
        // clamped, so 250 + 10 gives 255; QColor would be invalid with 260.
        const int step = option.state & QStyle::State_HasFocus ? -10 : hovered ? 10 : 0;
        const auto shifted = [step](int channel) { return qBound(0, channel + step, 255); };
        const QColor back = appearance->thumbBackColor;
        painter->fillRect(cell, QColor(shifted(back.red()), shifted(back.green()), shifted(back.blue())));
    }
    if (appearance->borderSize > 0) {
        painter->save();
        // The outline lies partly outside the cell, where the clip set in paint would cut it off.
        // A width of 3 is split into 1 pixel before and 2 after. The inner save and restore bring
        // the clip back for the picture and labels.
        painter->setClipping(false);
        const int width = appearance->borderSize, before = width / 2, after = width - before;
        drawOutline(painter, cell.adjusted(-before, -before, after, after), width, appearance->borderColor);
        painter->restore();
    }
}

bool MyThumbItemDelegate::hasWideFrame() const
{
    return appearance->thumbBorderSize >= 4 || appearance->useShadow;
}

void MyThumbItemDelegate::paintPicture(QPainter *painter, const QRect &area, const ItemData *item, bool selected) const
{
    int fullWidth = 0, fullHeight = 0, bits = 0;
    item->imageSize(fullWidth, fullHeight, bits);
    const QSize size = fittedThumbSize(item->thumbnail()->size(), { fullWidth, fullHeight }, area.size());
    // A picture 107 high in an area of 160 leaves 53 spare, so it starts at 0 for alignment 0, at
    // 53 for 2 and at 26 for other values.
    const int spare = area.height() - size.height(), align = appearance->imageAlign;
    const int top = align == 0 ? 0 : align == 2 ? spare : spare / 2;
    const QRect picture(area.topLeft() + QPoint((area.width() - size.width()) / 2, top), size);

    const int border = appearance->thumbBorderSize;
    const QRect frame
        = item->isDir() ? picture.adjusted(0, 4, 0, 0) : picture.adjusted(-border, -border, border, border);
    // The shadow comes first because frame and picture are painted over it. Pictures of 12 pixels
    // or less in either direction get none.
    if (appearance->useShadow && size.width() > 12 && size.height() > 12)
        drawThumbShadow(painter, frame.x(), frame.y(), frame.width(), frame.height());
    if (border > 0 && !item->isDir()) {
        if (appearance->useThumbBackColor)
            painter->fillRect(frame, appearance->thumbBackColor);
        drawOutline(painter, frame, 1, appearance->thumbBorderColor);
    }
    drawThumbPicture(painter, picture, item);
    if (selected)
        drawSelectionFrame(painter, (item->isDir() ? picture.adjusted(3, 8, -3, -2) : picture).adjusted(-2, -2, 2, 2));

    // Measured from the area and not from the picture, so the icons keep their place in the cell
    // whatever the picture's shape.
    const QPoint corner = area.bottomRight() + (hasWideFrame() ? QPoint(5, 6) : QPoint(2, 0));
    drawOverlayIcons(painter, corner.x(), corner.y(), item, appearance->overlayIcons);
}

// A duration takes the place of the count. Without one, 12 images give "12 F" for a GIF and "12 P"
// for other files, and a single image gets no badge.
void MyThumbItemDelegate::paintCountBadge(QPainter *painter, const QRect &area, const ItemData *item) const
{
    const qint64 duration = item->imageInfo().duration;
    if (item->imageCount() <= 1 && duration == 0)
        return;
    const QString text
        = duration ? formatDuration(duration) : QString(item->isGif() ? "%1 F" : "%1 P").arg(item->imageCount());
    const int left = area.left() - appearance->thumbBorderSize, top = area.bottom() + (hasWideFrame() ? -5 : -11);
    // The height of 12 goes with the offsets above: starting at bottom - 11 the badge ends on the
    // last row of the area, and starting at bottom - 5 it hangs 6 pixels below it.
    painter->fillRect(left, top, QFontMetrics(smallFont).boundingRect(text).width() + 4, 12, QColor(0, 0, 0, 178));
    painter->setFont(smallFont);
    painter->setPen(Qt::white);
    painter->drawText(left + 2, top + 10, text);
}

void MyThumbItemDelegate::paintLabels(QPainter *painter, const QStyleOptionViewItem &option, const ItemData *item) const
{
    if (!showLabels && !showName)
        return;
    const QVector<QString> texts = showLabels ? item->labelLines() : QVector<QString>{ item->fileName() };
    const int count = texts.size(), border = appearance->borderSize;
    // Spacing puts one pixel between lines, and top rises by as much, so the last line still ends
    // at the cell's bottom. For bottom 199 and three lines of 17, top is 149 without spacing; with
    // it the lines start at 147, 165 and 183.
    const int top = option.rect.bottom() + (appearance->useLabelSpacing ? 2 - count : 1) - count * lineHeight;
    QRect line(option.rect.left() + border, top, option.rect.width() - 2 * border + 1, lineHeight);

    const bool selected = option.state & QStyle::State_Selected;
    const auto group = option.state & QStyle::State_Active ? QPalette::Active : QPalette::Inactive;
    const int align = showLabels ? appearance->labelAlign : 1;
    const int alignment = Qt::AlignVCenter
        | (align == 0        ? Qt::AlignLeft
                : align == 1 ? Qt::AlignHCenter
                             : Qt::AlignRight);
    painter->setFont(appearance->labelFont);
    for (int i = 0; i < count; ++i, line.translate(0, lineHeight + appearance->useLabelSpacing)) {
        // back starts out invalid, which means no fill, so the cell's background shows through
        // unless a colour is set below.
        QColor back, fore = appearance->defaultLabelColor;
        if (selected) {
            back = option.palette.color(group, QPalette::Highlight);
            fore = option.palette.color(group, QPalette::HighlightedText);
        } else if (MyThumbSettings::instance()->appearance.useFormatColor) {
            labelLineColors(i, item->suffix(), item->formatIndex(), back, fore, *appearance);
        }
        if (back.isValid())
            painter->fillRect(line, back);

        // Tested before the text, so rating and colour label are drawn even if the line's text is
        // empty. value() returns a default when there is no field for this line.
        if (showLabels && item->labelFields().value(i) == FieldRatingAndLabel) {
            drawRatingAndLabel(painter, line, item->rating(), item->colorLabel());
        } else if (!texts[i].isEmpty()) {
            const QRect room = line.adjusted(2, 0, -2, 0);
            painter->setPen(fore);
            painter->drawText(room, alignment | Qt::TextSingleLine,
                painter->fontMetrics().elidedText(texts[i], Qt::ElideRight, room.width()));
        }
    }
}

#include "moc_mythumbitemdelegate.cpp"
