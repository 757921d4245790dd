#include "views/edit/palettewidget.h"

static constexpr int columns = 16;
static constexpr int gap = 3;

PaletteWidget::PaletteWidget(QWidget *parent)
    : QWidget(parent)
{
    setMouseTracking(true);
}

void PaletteWidget::setPalette(const BitmapPalette &palette)
{
    colors = palette;
    selected = std::max(palette.transparentIndex, -1);
    update();
}

void PaletteWidget::setColor(int index, const QColor &color)
{
    if (index < 0 || index > 255)
        return;
    colors.red[index] = uchar(color.red());
    colors.green[index] = uchar(color.green());
    colors.blue[index] = uchar(color.blue());
    update();
}

int PaletteWidget::cellPitch() const
{
    return std::max(std::min(width(), height()) / columns, gap + 1);
}

int PaletteWidget::indexAt(const QPoint &point) const
{
    return qBound(0, point.x() / cellPitch() + columns * (point.y() / cellPitch()), 255);
}

QColor PaletteWidget::colorAt(int index) const
{
    return QColor(colors.red[index], colors.green[index], colors.blue[index]);
}

void PaletteWidget::paintEvent(QPaintEvent *)
{
    QPainter painter(this);
    const int pitch = cellPitch();
    for (int index = 0; index < std::min(colors.colorCount, 256); ++index) {
        const int x = index % columns * pitch, y = index / columns * pitch;
        painter.fillRect(x + gap, y + gap, pitch - gap, pitch - gap, colorAt(index));
        if (index == selected)
            painter.drawRect(x + 1, y + 1, pitch, pitch);
    }
}

void PaletteWidget::mousePressEvent(QMouseEvent *event)
{
    const int index = indexAt(event->pos());
    if (index >= colors.colorCount)
        return;
    selected = index;
    update();
    emit colorSelected(index, colorAt(index));
}

void PaletteWidget::mouseDoubleClickEvent(QMouseEvent *event)
{
    if (const int index = indexAt(event->pos()); index < colors.colorCount)
        emit colorDoubleClicked(index, colorAt(index));
}

void PaletteWidget::mouseMoveEvent(QMouseEvent *event)
{
    const int index = indexAt(event->pos());
    if (std::exchange(hovered, index) == index)
        return;
    if (index < colors.colorCount)
        emit colorHovered(index, colorAt(index));
    else
        emit colorHovered(-1, QColor());
}

#include "moc_palettewidget.cpp"
