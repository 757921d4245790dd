#include "widgets/colors/qtcolorpicker.h"

#include "widgets/colors/colorpickerpopup.h"

#include <QScreen>
#include <QStyle>

QtColorPicker::QtColorPicker(QWidget *parent, int columns, bool colorDialog)
    : QPushButton(parent)
    , popup(new ColorPickerPopup(columns, colorDialog, this))
    , withColorDialog(colorDialog)
{
    setFocusPolicy(Qt::StrongFocus);
    setSizePolicy(QSizePolicy::Minimum, QSizePolicy::Fixed);
    setAutoDefault(false);
    setAutoFillBackground(true);
    setCheckable(true);
    showColor(Qt::black, tr("Black"));

    connect(popup, &ColorPickerPopup::selected, this, &QtColorPicker::setCurrentColor);
    connect(popup, &ColorPickerPopup::hid, this, &QtColorPicker::popupClosed);
    connect(this, &QPushButton::toggled, this, &QtColorPicker::buttonPressed);
}

void QtColorPicker::addColor(const QColor &color, const QString &name, int index)
{
    popup->addColor(color, name, index);
    if (!std::exchange(hasColors, true))
        showColor(color, name);
}

void QtColorPicker::addStandardColors()
{
    static const struct {
        Qt::GlobalColor color;
        const char *name;
    } standard[] = {
        { Qt::black, QT_TR_NOOP("Black") },
        { Qt::white, QT_TR_NOOP("White") },
        { Qt::red, QT_TR_NOOP("Red") },
        { Qt::darkRed, QT_TR_NOOP("Dark red") },
        { Qt::green, QT_TR_NOOP("Green") },
        { Qt::darkGreen, QT_TR_NOOP("Dark green") },
        { Qt::blue, QT_TR_NOOP("Blue") },
        { Qt::darkBlue, QT_TR_NOOP("Dark blue") },
        { Qt::cyan, QT_TR_NOOP("Cyan") },
        { Qt::darkCyan, QT_TR_NOOP("Dark cyan") },
        { Qt::magenta, QT_TR_NOOP("Magenta") },
        { Qt::darkMagenta, QT_TR_NOOP("Dark magenta") },
        { Qt::yellow, QT_TR_NOOP("Yellow") },
        { Qt::darkYellow, QT_TR_NOOP("Dark yellow") },
        { Qt::gray, QT_TR_NOOP("Gray") },
        { Qt::darkGray, QT_TR_NOOP("Dark gray") },
        { Qt::lightGray, QT_TR_NOOP("Light gray") },
    };
    for (const auto &entry : standard)
        addColor(entry.color, tr(entry.name));
}

void QtColorPicker::setCurrentColor(const QColor &color)
{
    if (color == current || !color.isValid())
        return;
    addColor(color, tr("Custom"));
    showColor(color, popup->itemForColor(color)->name());
    popup->hide();
    emit colorChanged(color);
}

void QtColorPicker::showColor(const QColor &color, const QString &name)
{
    current = color;
    popup->markColor(color);

    const int side = style()->pixelMetric(QStyle::PM_SmallIconSize, nullptr, this);
    QPixmap swatch(side, side);
    swatch.fill(Qt::transparent);
    QPainter painter(&swatch);
    painter.setPen(Qt::gray);
    painter.setBrush(color);
    painter.drawRect(2, 2, side - 5, side - 5);
    painter.end();
    setIcon(swatch);
    setText(name);
}

void QtColorPicker::buttonPressed(bool checked)
{
    if (!checked)
        return;
    const QRect room = screen()->availableGeometry();
    const QSize size = popup->sizeHint();
    const QPoint below = mapToGlobal(rect().bottomLeft());
    popup->move(qBound(room.left(), below.x(), room.right() + 1 - size.width()),
        qBound(room.top(), below.y(), room.bottom() + 1 - size.height()));
    popup->show();
}

void QtColorPicker::popupClosed()
{
    setChecked(false);
    setFocus();
}

#include "moc_qtcolorpicker.cpp"
