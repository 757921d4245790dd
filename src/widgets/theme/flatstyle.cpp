#include "widgets/theme/flatstyle.h"

#include "core/icons.h"
#include "widgets/filedialogs.h"

#include <QComboBox>
#include <QFileDialog>
#include <QListView>
#include <QMainWindow>
#include <QSpinBox>
#include <QStyleOption>
#include <QStyledItemDelegate>
#include <QTabBar>
#include <QTimer>

static constexpr qreal cornerRadius = 4;
static constexpr int scrollBarWidth = 12;
static constexpr int minScrollHandle = 32;
static constexpr int fieldPadding = 3;
static constexpr QPoint groupTitleOffset(11, 7); // in line with what the box holds

static bool isDark(const QStyleOption *option)
{
    return option->palette.color(QPalette::Window).lightness() < 128;
}

// A veil in the colour of the text: it darkens a light theme and lightens a dark one.
static QColor veil(const QStyleOption *option, int alpha)
{
    return isDark(option) ? QColor(255, 255, 255, alpha) : QColor(0, 0, 0, alpha);
}

static QColor accent(const QStyleOption *option, int alpha = 255)
{
    QColor color = option->palette.color(QPalette::Active, QPalette::Highlight);
    color.setAlpha(alpha);
    return color;
}

static bool has(const QStyleOption *option, QStyle::State states)
{
    return option->state & states;
}

static bool isHovered(const QStyleOption *option)
{
    return has(option, QStyle::State_MouseOver) && has(option, QStyle::State_Enabled);
}

static bool hasKeyboardFocus(const QStyleOption *option)
{
    return has(option, QStyle::State_HasFocus) && has(option, QStyle::State_KeyboardFocusChange);
}

static void drawBox(QPainter *painter, const QRectF &rect, const QColor &fill, const QColor &border = Qt::transparent,
    qreal radius = cornerRadius)
{
    painter->save();
    painter->setRenderHint(QPainter::Antialiasing);
    painter->setPen(Qt::NoPen);
    painter->setBrush(fill);
    painter->drawRoundedRect(rect, radius, radius);
    painter->setPen(border);
    painter->setBrush(Qt::NoBrush);
    painter->drawRoundedRect(rect.adjusted(0.5, 0.5, -0.5, -0.5), radius - 0.5, radius - 0.5);
    painter->restore();
}

static void drawStroke(QPainter *painter, const QVector<QPointF> &points, const QColor &color, qreal width)
{
    painter->save();
    painter->setRenderHint(QPainter::Antialiasing);
    painter->setPen(QPen(color, width, Qt::SolidLine, Qt::RoundCap, Qt::RoundJoin));
    painter->drawPolyline(points);
    painter->restore();
}

// Points down; the angle turns it clockwise.
static void drawChevron(const QStyleOption *option, QPainter *painter, const QRectF &rect, int angle)
{
    const qreal half = qBound(2.0, std::min(rect.width(), rect.height()) / 2 - 1, 3.5);
    const QTransform place = QTransform::fromTranslate(rect.center().x(), rect.center().y()).rotate(angle);
    const QPolygonF points({ { -half, -half / 2 }, { 0, half / 2 }, { half, -half / 2 } });
    const bool onHighlight = has(option, QStyle::State_Selected)
        && (option->type == QStyleOption::SO_MenuItem || option->type == QStyleOption::SO_ViewItem);
    drawStroke(painter, place.map(points),
        onHighlight ? option->palette.color(QPalette::HighlightedText)
                    : veil(option, has(option, QStyle::State_Enabled) ? 180 : 70),
        1.4);
}

static void drawButton(const QStyleOption *option, QPainter *painter)
{
    const auto *button = qstyleoption_cast<const QStyleOptionButton *>(option);
    const bool enabled = has(option, QStyle::State_Enabled);
    const bool isDefault = enabled && button && (button->features & QStyleOptionButton::DefaultButton);
    const QColor face = option->palette.color(QPalette::Button);

    drawBox(painter, option->rect,
        !enabled             ? face
            : isDark(option) ? QColor(face.red() + 18, face.green() + 18, face.blue() + 18)
                             : face.lighter(106));
    const QColor shade = has(option, QStyle::State_Sunken | QStyle::State_On) ? veil(option, 36)
        : isDefault ? accent(option, isHovered(option) ? 70 : 40)
                    : veil(option, isHovered(option) ? 14 : 0);
    drawBox(painter, option->rect, shade,
        isDefault || hasKeyboardFocus(option) ? accent(option) : veil(option, enabled ? 44 : 22));
}

static void drawToolButton(const QStyleOption *option, QPainter *painter)
{
    if (!has(option, QStyle::State_AutoRaise))
        drawButton(option, painter);
    else if (has(option, QStyle::State_On))
        drawBox(painter, option->rect, accent(option, isHovered(option) ? 100 : 70));
    else if (has(option, QStyle::State_Sunken) || isHovered(option))
        drawBox(painter, option->rect, veil(option, has(option, QStyle::State_Sunken) ? 48 : 26));
}

static QColor fieldBorder(const QStyleOption *option)
{
    return has(option, QStyle::State_HasFocus) ? accent(option)
                                               : veil(option, has(option, QStyle::State_Enabled) ? 52 : 24);
}

static void drawIndicator(const QStyleOption *option, QPainter *painter, bool round)
{
    const int side = std::min(option->rect.width(), option->rect.height());
    const QRectF box = QStyle::alignedRect(option->direction, Qt::AlignCenter, QSize(side, side), option->rect);
    const qreal radius = round ? side / 2.0 : 3;
    const bool enabled = has(option, QStyle::State_Enabled);
    if (!has(option, QStyle::State_On | QStyle::State_NoChange)) {
        const QColor border
            = isHovered(option) || hasKeyboardFocus(option) ? accent(option) : veil(option, enabled ? 110 : 45);
        drawBox(painter, box, option->palette.color(QPalette::Base), border, radius);
        return;
    }

    drawBox(painter, box, enabled ? accent(option) : veil(option, 60), Qt::transparent, radius);
    const auto at = [&](qreal x, qreal y) { return box.topLeft() + QPointF(x, y) * side; };
    if (round)
        drawBox(painter, QRectF(at(0.3, 0.3), at(0.7, 0.7)), Qt::white, Qt::transparent, side * 0.2);
    else if (has(option, QStyle::State_NoChange))
        drawStroke(painter, { at(0.28, 0.5), at(0.72, 0.5) }, Qt::white, 1.8);
    else
        drawStroke(painter, { at(0.25, 0.52), at(0.43, 0.7), at(0.75, 0.32) }, Qt::white, 1.8);
}

static void drawSeparator(const QStyleOption *option, QPainter *painter, Qt::Orientation orientation)
{
    const QRect r = option->rect;
    const QRect line = orientation == Qt::Vertical ? QRect(r.center().x(), r.top() + 5, 1, r.height() - 10)
                                                   : QRect(r.left() + 5, r.center().y(), r.width() - 10, 1);
    painter->fillRect(line, veil(option, 34));
}

// The side of a tab or of its bar that faces the pages.
static QRect pageEdge(const QRect &r, QTabBar::Shape shape, int thickness)
{
    switch (shape) {
    case QTabBar::RoundedSouth:
    case QTabBar::TriangularSouth:
        return QRect(r.left(), r.top(), r.width(), thickness);
    case QTabBar::RoundedWest:
    case QTabBar::TriangularWest:
        return QRect(r.right() + 1 - thickness, r.top(), thickness, r.height());
    case QTabBar::RoundedEast:
    case QTabBar::TriangularEast:
        return QRect(r.left(), r.top(), thickness, r.height());
    default:
        return QRect(r.left(), r.bottom() + 1 - thickness, r.width(), thickness);
    }
}

static void drawTab(const QStyleOptionTab *tab, QPainter *painter)
{
    if (has(tab, QStyle::State_Selected)) {
        painter->fillRect(tab->rect, QColor(255, 255, 255, isDark(tab) ? 20 : 190));
        painter->fillRect(pageEdge(tab->rect, tab->shape, 2), accent(tab));
    } else if (isHovered(tab)) {
        painter->fillRect(tab->rect, veil(tab, 14));
    }
}

static void drawTabClose(const QStyleOption *option, QPainter *painter)
{
    const QPointF middle = QRectF(option->rect).center();
    const bool hovered = has(option, QStyle::State_Raised | QStyle::State_Sunken);
    if (hovered)
        drawBox(painter, QRectF(middle - QPointF(8, 8), QSizeF(16, 16)), veil(option, 36));
    for (qreal rise : { -3.2, 3.2 })
        drawStroke(painter, { middle - QPointF(3.2, rise), middle + QPointF(3.2, rise) },
            veil(option, hovered ? 220 : 140), 1.3);
}

static void drawHeader(const QStyleOption *option, QPainter *painter, bool withDivider)
{
    const QRect r = option->rect;
    painter->fillRect(r, option->palette.window());
    painter->fillRect(r.left(), r.bottom(), r.width(), 1, veil(option, 34));
    if (withDivider)
        painter->fillRect(r.right(), r.top() + 4, 1, r.height() - 8, veil(option, 34));
}

static void drawScrollBar(const QStyleOptionSlider *bar, const QRect &handle, QPainter *painter)
{
    painter->fillRect(bar->rect, bar->palette.window());
    if (bar->minimum == bar->maximum)
        return;
    const qreal inset = isHovered(bar) ? 2 : 3;
    const QColor color = has(bar, QStyle::State_Sunken) ? accent(bar) : veil(bar, isHovered(bar) ? 130 : 80);
    drawBox(painter, QRectF(handle).adjusted(inset, inset, -inset, -inset), color, Qt::transparent,
        scrollBarWidth / 2.0 - inset);
}

// There are no arrow buttons: the groove is the whole bar.
static QRect scrollBarPart(const QStyleOptionSlider *bar, QStyle::SubControl part)
{
    const bool horizontal = bar->orientation == Qt::Horizontal;
    const int length = horizontal ? bar->rect.width() : bar->rect.height();
    const qint64 total = qint64(bar->maximum) - bar->minimum + bar->pageStep;
    const int proportional = total > 0 ? int(qint64(length) * bar->pageStep / total) : length;
    const int handle = std::min(std::max(proportional, minScrollHandle), length);
    const int start = QStyle::sliderPositionFromValue(
        bar->minimum, bar->maximum, bar->sliderPosition, length - handle, bar->upsideDown);

    const auto span = [&](int from, int size) {
        const QRect rect
            = horizontal ? QRect(from, 0, size, bar->rect.height()) : QRect(0, from, bar->rect.width(), size);
        return QStyle::visualRect(bar->direction, bar->rect, rect);
    };
    switch (part) {
    case QStyle::SC_ScrollBarGroove:
        return span(0, length);
    case QStyle::SC_ScrollBarSlider:
        return span(start, handle);
    case QStyle::SC_ScrollBarSubPage:
        return span(0, start);
    case QStyle::SC_ScrollBarAddPage:
        return span(start + handle, length - start - handle);
    default:
        return QRect();
    }
}

static void drawComboBox(const QStyleOptionComboBox *combo, const QRect &arrow, QPainter *painter)
{
    if (combo->frame && combo->editable)
        drawBox(painter, combo->rect, combo->palette.color(QPalette::Base), fieldBorder(combo));
    else if (combo->frame)
        drawButton(combo, painter);
    drawChevron(combo, painter, arrow, 0);
}

static void drawSpinBox(const QStyleOptionSpinBox *spin, const QRect &up, const QRect &down, QPainter *painter)
{
    drawBox(painter, spin->rect, spin->palette.color(QPalette::Base),
        spin->frame ? fieldBorder(spin) : QColor(Qt::transparent));
    if (spin->buttonSymbols == QAbstractSpinBox::NoButtons)
        return;
    for (bool isUp : { true, false }) {
        QStyleOption button = *spin;
        if (!(spin->stepEnabled & (isUp ? QAbstractSpinBox::StepUpEnabled : QAbstractSpinBox::StepDownEnabled)))
            button.state &= ~QStyle::State_Enabled;
        const QRect area = isUp ? up : down;
        if (isHovered(&button) && spin->activeSubControls == (isUp ? QStyle::SC_SpinBoxUp : QStyle::SC_SpinBoxDown))
            drawBox(painter, area, veil(spin, 26), Qt::transparent, 2);
        drawChevron(&button, painter, area.adjusted(0, 1, 0, -1), isUp ? 180 : 0);
    }
}

static void drawSlider(const QStyleOptionSlider *slider, const QRectF &groove, const QRectF &handle, QPainter *painter)
{
    const bool horizontal = slider->orientation == Qt::Horizontal;
    const QPointF knob = handle.center();
    const QRectF track = horizontal ? QRectF(groove.left(), knob.y() - 2, groove.width(), 4)
                                    : QRectF(knob.x() - 2, groove.top(), 4, groove.height());
    QRectF filled = track;
    if (horizontal)
        slider->upsideDown ? filled.setLeft(knob.x()) : filled.setRight(knob.x());
    else
        slider->upsideDown ? filled.setTop(knob.y()) : filled.setBottom(knob.y());

    const bool enabled = has(slider, QStyle::State_Enabled);
    if (slider->subControls & QStyle::SC_SliderGroove) {
        drawBox(painter, track, veil(slider, 50), Qt::transparent, 2);
        drawBox(painter, filled, enabled ? accent(slider) : veil(slider, 40), Qt::transparent, 2);
    }
    if (slider->subControls & QStyle::SC_SliderHandle) {
        const QColor face = !enabled ? slider->palette.color(QPalette::Window)
            : isDark(slider)         ? QColor(225, 225, 225)
                                     : QColor(Qt::white);
        const QColor border = isHovered(slider) || hasKeyboardFocus(slider) ? accent(slider) : veil(slider, 90);
        drawBox(painter, QRectF(knob - QPointF(7, 7), QSizeF(14, 14)), face, border, 7);
    }
}

static QFont boldFont(QFont font)
{
    font.setBold(true);
    return font;
}

static QRect groupBoxTitlePart(const QStyleOptionGroupBox *box, QStyle::SubControl part, int indicator)
{
    const int height = std::max(box->fontMetrics.height(), indicator);
    QRect rect(box->rect.topLeft() + groupTitleOffset, box->rect.topRight() + QPoint(0, groupTitleOffset.y() + height));
    if (part == QStyle::SC_GroupBoxCheckBox)
        rect = QRect(rect.left() + 1, rect.top() + (height - indicator + 1) / 2, indicator, indicator);
    else if (box->subControls & QStyle::SC_GroupBoxCheckBox)
        rect.setLeft(rect.left() + indicator + 6);
    return QStyle::visualRect(box->direction, box->rect, rect);
}

// In a grey that reads on every theme, since the buttons keep their icons.
static QIcon titleButtonIcon(bool close)
{
    QPixmap picture(32, 32);
    picture.fill(Qt::transparent);
    QPainter painter(&picture);
    const QColor grey(140, 140, 140);
    if (close) {
        drawStroke(&painter, { { 8, 8 }, { 24, 24 } }, grey, 3);
        drawStroke(&painter, { { 8, 24 }, { 24, 8 } }, grey, 3);
    } else {
        drawStroke(&painter, { { 8, 8 }, { 24, 8 }, { 24, 24 }, { 8, 24 }, { 8, 8 } }, grey, 2.6);
    }
    painter.end();
    return picture;
}

static void drawProgress(const QStyleOptionProgressBar *bar, QPainter *painter)
{
    const double done = (double(bar->progress) - bar->minimum) / (double(bar->maximum) - bar->minimum);
    const QRect filled(bar->rect.topLeft(), QSize(qRound(bar->rect.width() * std::min(done, 1.0)), bar->rect.height()));
    if (done > 0)
        drawBox(painter, QStyle::visualRect(bar->direction, bar->rect, filled), accent(bar));
}

FlatStyle::FlatStyle()
    : QProxyStyle("fusion")
{
    setObjectName("fusion");
}

void FlatStyle::drawPrimitive(
    PrimitiveElement element, const QStyleOption *option, QPainter *painter, const QWidget *widget) const
{
    switch (element) {
    case PE_PanelButtonCommand:
        return drawButton(option, painter);
    case PE_PanelButtonTool:
    case PE_IndicatorButtonDropDown:
        return drawToolButton(option, painter);
    case PE_IndicatorCheckBox:
    case PE_IndicatorRadioButton:
        return drawIndicator(option, painter, element == PE_IndicatorRadioButton);
    case PE_IndicatorArrowDown:
        return drawChevron(option, painter, option->rect, 0);
    case PE_IndicatorArrowLeft:
        return drawChevron(option, painter, option->rect, 90);
    case PE_IndicatorArrowUp:
        return drawChevron(option, painter, option->rect, 180);
    case PE_IndicatorArrowRight:
        return drawChevron(option, painter, option->rect, 270);
    case PE_IndicatorHeaderArrow:
        if (const auto *header = qstyleoption_cast<const QStyleOptionHeader *>(option))
            drawChevron(option, painter, option->rect, header->sortIndicator == QStyleOptionHeader::SortDown ? 0 : 180);
        return;
    case PE_IndicatorBranch:
        if (has(option, State_Children))
            drawChevron(option, painter, option->rect,
                has(option, State_Open)                    ? 0
                    : option->direction == Qt::RightToLeft ? 90
                                                           : 270);
        return;
    case PE_IndicatorTabClose:
        return drawTabClose(option, painter);
    case PE_IndicatorToolBarSeparator:
        return drawSeparator(option, painter, has(option, State_Horizontal) ? Qt::Vertical : Qt::Horizontal);
    case PE_PanelLineEdit:
        if (const auto *frame = qstyleoption_cast<const QStyleOptionFrame *>(option); frame && frame->lineWidth > 0)
            return drawBox(painter, option->rect, option->palette.color(QPalette::Base), fieldBorder(option));
        break;
    case PE_PanelMenu:
        painter->fillRect(option->rect, option->palette.color(QPalette::Base).lighter(isDark(option) ? 160 : 108));
        [[fallthrough]];
    case PE_FrameMenu:
        return drawBox(painter, option->rect, Qt::transparent, veil(option, 64), 0.5);
    case PE_FrameFocusRect:
        if (has(option, State_KeyboardFocusChange))
            drawBox(painter, option->rect, Qt::transparent, accent(option, 170), 2);
        return;
    case PE_FrameGroupBox:
        return drawBox(painter, option->rect, veil(option, 6), veil(option, 26));
    case PE_Frame:
        // Tells which of several lists and trees has the keys.
        if (has(option, State_HasFocus))
            return drawBox(painter, option->rect, Qt::transparent, accent(option), 0.5);
        [[fallthrough]];
    case PE_FrameTabWidget:
        return drawBox(painter, option->rect, Qt::transparent, veil(option, 34), 0.5);
    case PE_FrameTabBarBase:
        if (const auto *base = qstyleoption_cast<const QStyleOptionTabBarBase *>(option))
            painter->fillRect(pageEdge(base->rect, base->shape, 1), veil(option, 34));
        return;
    default:
        break;
    }
    QProxyStyle::drawPrimitive(element, option, painter, widget);
}

void FlatStyle::drawControl(
    ControlElement element, const QStyleOption *option, QPainter *painter, const QWidget *widget) const
{
    switch (element) {
    case CE_ToolBar:
    case CE_MenuBarEmptyArea:
        return painter->fillRect(option->rect, option->palette.window());
    case CE_MenuBarItem:
        painter->fillRect(option->rect, option->palette.window());
        if (has(option, State_Selected))
            drawBox(painter, option->rect.adjusted(0, 1, 0, -1), veil(option, has(option, State_Sunken) ? 48 : 26));
        return QCommonStyle::drawControl(element, option, painter, widget);
    case CE_MenuItem:
        if (const auto *item = qstyleoption_cast<const QStyleOptionMenuItem *>(option);
            item && item->menuItemType == QStyleOptionMenuItem::Separator && item->text.isEmpty())
            return drawSeparator(option, painter, Qt::Horizontal);
        break;
    case CE_TabBarTabShape:
        if (const auto *tab = qstyleoption_cast<const QStyleOptionTab *>(option))
            return drawTab(tab, painter);
        break;
    case CE_ProgressBarGroove:
        return drawBox(painter, option->rect, veil(option, 26));
    case CE_ProgressBarContents:
        // Fusion animates the bar that has no range.
        if (const auto *bar = qstyleoption_cast<const QStyleOptionProgressBar *>(option);
            bar && bar->maximum > bar->minimum && has(bar, State_Horizontal) && !bar->invertedAppearance)
            return drawProgress(bar, painter);
        break;
    case CE_HeaderSection:
    case CE_HeaderEmptyArea:
        return drawHeader(option, painter, element == CE_HeaderSection);
    case CE_RubberBand:
        // That of a list. The list paints no more than the band's place again, and at a scale such as 125 %, the soft
        // edge would stay in the pixels that lie only partly in it.
        if (const auto *band = qstyleoption_cast<const QStyleOptionRubberBand *>(option); band && !widget) {
            QStyleOptionRubberBand smaller = *band;
            smaller.rect.adjust(1, 1, -1, -1);
            if (!smaller.rect.isEmpty())
                QProxyStyle::drawControl(element, &smaller, painter, widget);
            return;
        }
        break;
    default:
        break;
    }
    QProxyStyle::drawControl(element, option, painter, widget);
}

void FlatStyle::drawComplexControl(
    ComplexControl control, const QStyleOptionComplex *option, QPainter *painter, const QWidget *widget) const
{
    const auto part = [&](SubControl which) { return proxy()->subControlRect(control, option, which, widget); };
    const auto *slider = qstyleoption_cast<const QStyleOptionSlider *>(option);
    if (slider && control == CC_ScrollBar) {
        drawScrollBar(slider, part(SC_ScrollBarSlider), painter);
    } else if (slider && control == CC_Slider) {
        QStyleOptionSlider ticks = *slider;
        ticks.subControls &= SC_SliderTickmarks;
        QProxyStyle::drawComplexControl(control, &ticks, painter, widget);
        drawSlider(slider, part(SC_SliderGroove), part(SC_SliderHandle), painter);
    } else if (const auto *combo = qstyleoption_cast<const QStyleOptionComboBox *>(option)) {
        drawComboBox(combo, part(SC_ComboBoxArrow), painter);
    } else if (const auto *spin = qstyleoption_cast<const QStyleOptionSpinBox *>(option)) {
        drawSpinBox(spin, part(SC_SpinBoxUp), part(SC_SpinBoxDown), painter);
    } else if (const auto *box = qstyleoption_cast<const QStyleOptionGroupBox *>(option)) {
        painter->save();
        painter->setFont(boldFont(painter->font()));
        QProxyStyle::drawComplexControl(control, box, painter, widget);
        painter->restore();
    } else if (const auto *button = qstyleoption_cast<const QStyleOptionToolButton *>(option);
               button && (button->subControls & SC_ToolButtonMenu) && !has(button, State_AutoRaise)) {
        // One frame around both halves.
        drawButton(button, painter);
        QStyleOptionToolButton halves = *button;
        halves.state |= State_AutoRaise;
        QProxyStyle::drawComplexControl(control, &halves, painter, widget);
    } else {
        QProxyStyle::drawComplexControl(control, option, painter, widget);
    }
}

QRect FlatStyle::subControlRect(
    ComplexControl control, const QStyleOptionComplex *option, SubControl part, const QWidget *widget) const
{
    if (const auto *bar = qstyleoption_cast<const QStyleOptionSlider *>(option); bar && control == CC_ScrollBar)
        return scrollBarPart(bar, part);
    // The first time, the height of the list would be worked out before polish() sets that of its rows.
    if (const auto *combo = qobject_cast<const QComboBox *>(widget); combo && part == SC_ComboBoxListBoxPopup)
        combo->view()->ensurePolished();
    const QRect rect = QProxyStyle::subControlRect(control, option, part, widget);
    if (const auto *box = qstyleoption_cast<const QStyleOptionGroupBox *>(option);
        box && (part == SC_GroupBoxLabel || part == SC_GroupBoxCheckBox)) {
        const QRect title = groupBoxTitlePart(box, part, pixelMetric(PM_IndicatorWidth, option, widget));
        if (part == SC_GroupBoxCheckBox)
            return title;
        const int width = QFontMetrics(boldFont(widget ? widget->font() : QFont())).horizontalAdvance(box->text) + 2;
        return alignedRect(box->direction, Qt::AlignLeft, QSize(width, title.height()), title);
    }
    if ((control == CC_ComboBox && part == SC_ComboBoxEditField)
        || (control == CC_SpinBox && part == SC_SpinBoxEditField))
        return option->direction == Qt::LeftToRight ? rect.adjusted(fieldPadding, 0, 0, 0)
                                                    : rect.adjusted(0, 0, -fieldPadding, 0);
    return rect;
}

QRect FlatStyle::subElementRect(SubElement element, const QStyleOption *option, const QWidget *widget) const
{
    const QRect rect = QProxyStyle::subElementRect(element, option, widget);
    const auto *frame = qstyleoption_cast<const QStyleOptionFrame *>(option);
    if (element == SE_LineEditContents && frame && frame->lineWidth > 0)
        return rect.adjusted(fieldPadding, 0, -fieldPadding, 0);
    return rect;
}

QSize FlatStyle::sizeFromContents(
    ContentsType type, const QStyleOption *option, const QSize &contents, const QWidget *widget) const
{
    const QSize size = QProxyStyle::sizeFromContents(type, option, contents, widget);
    const int line = option ? option->fontMetrics.height() : 0;
    const QSize field(0, line + 12); // one height in a row of fields
    switch (type) {
    case CT_PushButton: {
        const auto *button = qstyleoption_cast<const QStyleOptionButton *>(option);
        const int padded = button && !button->text.isEmpty() ? contents.width() + 24 : 0;
        return size.expandedTo(QSize(padded, field.height()));
    }
    case CT_ToolButton:
        if (const auto *button = qstyleoption_cast<const QStyleOptionToolButton *>(option);
            button && !has(button, State_AutoRaise) && button->toolButtonStyle == Qt::ToolButtonTextOnly)
            return (size + QSize(contents.width() > 2 * line ? 2 * fieldPadding : 0, 0)).expandedTo(field);
        return size;
    case CT_ComboBox:
    case CT_LineEdit:
        return (size + QSize(2 * fieldPadding, 0)).expandedTo(field);
    case CT_SpinBox:
        return QSize(size.width() + fieldPadding, field.height());
    case CT_GroupBox:
        if (const auto *box = qstyleoption_cast<const QStyleOptionGroupBox *>(option)) {
            const int title = subControlRect(CC_GroupBox, box, SC_GroupBoxLabel, widget).width();
            const int check = box->subControls & SC_GroupBoxCheckBox ? line + 6 : 0;
            return size.expandedTo(QSize(title + check + 2 * groupTitleOffset.x(), 0));
        }
        return size;
    case CT_ItemViewItem:
        return size.expandedTo(QSize(0, line + 6));
    default:
        return size;
    }
}

int FlatStyle::pixelMetric(PixelMetric metric, const QStyleOption *option, const QWidget *widget) const
{
    switch (metric) {
    case PM_ScrollBarExtent:
        return scrollBarWidth;
    case PM_TabBarTabShiftVertical:
    case PM_TabBarTabOverlap:
        return 0;
    case PM_TabBarTabHSpace:
        return 18;
    case PM_MenuVMargin:
        return 3;
    case PM_HeaderMargin:
        return 4;
    default:
        return QProxyStyle::pixelMetric(metric, option, widget);
    }
}

int FlatStyle::styleHint(
    StyleHint hint, const QStyleOption *option, const QWidget *widget, QStyleHintReturn *result) const
{
    switch (hint) {
    case SH_ComboBox_Popup: // a list below the box; a menu of all formats would fill the screen
    case SH_EtchDisabledText:
    case SH_DialogButtonBox_ButtonsHaveIcons:
        return false;
    default:
        return QProxyStyle::styleHint(hint, option, widget, result);
    }
}

// Fusion's own grey is too faint to read what a disabled option would do.
void FlatStyle::polish(QPalette &palette)
{
    QProxyStyle::polish(palette);
    for (QPalette::ColorRole role : { QPalette::WindowText, QPalette::Text, QPalette::ButtonText })
        palette.setColor(QPalette::Disabled, role, QColor(145, 145, 145));
}

// In the field with which a dialog opens. Who typed 300 before the 72 that stands there would get 30072.
static void selectNumber(QWidget *field)
{
    if (qobject_cast<QSpinBox *>(field) || qobject_cast<QDoubleSpinBox *>(field))
        static_cast<QAbstractSpinBox *>(field)->selectAll();
}

void FlatStyle::polish(QWidget *widget)
{
    QProxyStyle::polish(widget);
    // The toolkit's delegate for the list of a combo box doesn't ask the style how high a row is.
    auto *list = qobject_cast<QListView *>(widget);
    if (list && list->itemDelegate() && list->itemDelegate()->inherits("QComboBoxDelegate"))
        list->setItemDelegate(new QStyledItemDelegate(list));
    // The tabs of a low dock would all read "F..."; whole names that scroll tell more.
    if (auto *tabs = qobject_cast<QTabBar *>(widget); tabs && qobject_cast<QMainWindow *>(tabs->parentWidget()))
        tabs->setElideMode(Qt::ElideNone);
    if (qobject_cast<QDialog *>(widget))
        widget->installEventFilter(this); // it is polished before it sets its own sizes
}

bool FlatStyle::eventFilter(QObject *watched, QEvent *event)
{
    if (auto *dialog = event->type() == QEvent::Show ? qobject_cast<QFileDialog *>(watched) : nullptr) {
        dialog->removeEventFilter(this);
        improveFileDialog(dialog);
    }
    if (event->type() == QEvent::WindowActivate) {
        watched->removeEventFilter(this);
        QTimer::singleShot(
            0, watched, [dialog = static_cast<QWidget *>(watched)] { selectNumber(dialog->focusWidget()); });
    }
    return false;
}

QIcon FlatStyle::standardIcon(StandardPixmap which, const QStyleOption *option, const QWidget *widget) const
{
    if (which == SP_TitleBarCloseButton || which == SP_DockWidgetCloseButton || which == SP_TitleBarNormalButton)
        return titleButtonIcon(which != SP_TitleBarNormalButton);
    static const QHash<int, const char *> pictures = {
        { SP_ArrowBack, "previousFile" },
        { SP_ArrowForward, "nextFile" },
        { SP_FileDialogToParent, "standard_up" },
        { SP_FileDialogNewFolder, "cmd_newFolder" },
        { SP_FileDialogListView, "cmd_viewas6" },
        { SP_FileDialogDetailedView, "cmd_viewas4" },
        { SP_DirIcon, "standard_folder" },
        { SP_DirLinkIcon, "standard_folder" },
        { SP_DirHomeIcon, "standard_home" },
        { SP_FileIcon, "standard_file" },
        { SP_FileLinkIcon, "standard_file" },
        { SP_DesktopIcon, "standard_desktop" },
        { SP_ComputerIcon, "standard_computer" },
        { SP_DriveHDIcon, "standard_drive" },
        { SP_LineEditClearButton, "standard_clear" },
        { SP_MessageBoxInformation, "standard_information" },
        { SP_MessageBoxQuestion, "standard_question" },
        { SP_MessageBoxWarning, "standard_warning" },
        { SP_MessageBoxCritical, "standard_error" },
    };
    const QIcon own = pictures.contains(which) ? namedIcon(pictures[which] + QString(".png")) : QIcon();
    return own.isNull() ? QProxyStyle::standardIcon(which, option, widget) : own;
}

#include "moc_flatstyle.cpp"
