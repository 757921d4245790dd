#include "views/filelist/myhistogram.h"

#include "core/recordstream.h"
#include "libzov/core/zov.h"
#include "libzov/ops/zovops.h"
#include "platform/trace.h"

#include <QActionGroup>
#include <QPainterPath>

static const int levels = 256;
static const QColor tableColors[] = { { 128, 128, 128 }, { 255, 0, 0 }, { 0, 255, 0 }, { 0, 0, 255 } };

MyHistogram::MyHistogram(QWidget *parent)
    : QWidget(parent)
{
}

void MyHistogram::setPicture(const ZOV_BITMAP *bitmap)
{
    picture = bitmap;
    valid = false;
    update();
}

void MyHistogram::setStyle(int style)
{
    if (style == plotStyle)
        return;
    plotStyle = style;
    update();
    emit styleChanged(style);
}

void MyHistogram::setBackgroundMode(int newMode)
{
    if (newMode == mode)
        return;
    mode = newMode;
    setBackgroundColor(mode == Dark ? QColor(Qt::black) : mode == Light ? QColor(Qt::white) : QColor());
    emit modeChanged(mode);
}

void MyHistogram::setBackgroundColor(const QColor &color)
{
    background = color;
    update();
}

void MyHistogram::setOpacity(int alpha)
{
    opacity = alpha;
    update();
}

void MyHistogram::setRoundedFrame(bool on)
{
    roundedFrame = on;
    update();
}

void MyHistogram::setMargins(int horizontal, int vertical)
{
    horizontalMargin = horizontal;
    verticalMargin = vertical;
    update();
}

QSize MyHistogram::naturalSize() const
{
    return QSize(2 * horizontalMargin + levels, 2 * verticalMargin + levels / 2);
}

bool MyHistogram::isColorPicture() const
{
    return picture && picture->type & (ZOV_TRUE_COLOR | ZOV_COLORS);
}

void MyHistogram::buildHistogram()
{
    platform::trace("##### BUILD HISTO\n");
    zovComputeHistogram(picture, counts);
    tableCount = isColorPicture() ? 4 : 2;
    for (int table = 0; table < tableCount; ++table)
        maxima[table] = *std::max_element(counts[table], counts[table] + levels);
    overallMaximum = *std::max_element(maxima, maxima + tableCount);
    valid = true;
    platform::trace("##### BUILD HISTO ok\n");
}

QRect MyHistogram::plotRect() const
{
    return rect().adjusted(horizontalMargin, verticalMargin, -horizontalMargin, -verticalMargin);
}

void MyHistogram::paintEvent(QPaintEvent *)
{
    if (!picture)
        return;
    if (!valid)
        buildHistogram();
    QPainter painter(this);
    paintBackground(painter);

    const QRect plot = plotRect();
    painter.setPen(QPen(tableColors[0], 1, Qt::DashLine));
    for (int fifth = 1; fifth < 5; ++fifth) {
        const int x = plot.x() + fifth * 51 * plot.width() / levels;
        painter.drawLine(x, plot.y(), x, plot.y() + plot.height());
    }
    if (!overallMaximum)
        return;
    paintBars(painter, plot);
    if (plotStyle == Rgb || plotStyle == RgbAndLuminance)
        paintCurves(painter, plot);
}

void MyHistogram::paintBackground(QPainter &painter) const
{
    if (!background.isValid())
        return;
    QColor color = background;
    color.setAlpha(qBound(0, opacity, 255));
    if (!roundedFrame) {
        painter.fillRect(rect(), color);
        return;
    }
    painter.setRenderHint(QPainter::Antialiasing);
    painter.setPen(tableColors[0]);
    painter.setBrush(color);
    painter.drawRoundedRect(rect().adjusted(0, 0, -1, -1), 5, 5);
}

static int barHeight(const QRect &plot, unsigned count, unsigned maximum)
{
    return int(qint64(plot.height()) * count / maximum);
}

void MyHistogram::paintBars(QPainter &painter, const QRect &plot) const
{
    const int style = isColorPicture() ? plotStyle : Luminance;
    const int table = style >= Red && style <= Blue ? style - Red + 1 : 0;
    const unsigned maximum = style == RgbAndLuminance ? overallMaximum : maxima[table];
    if (style == Rgb || !maximum || plot.width() < 2)
        return;
    for (int column = 0; column < plot.width(); ++column) {
        const int height = barHeight(plot, counts[table][column * (levels - 1) / (plot.width() - 1)], maximum);
        painter.fillRect(
            plot.x() + plot.x() / 2 + column, plot.y() + plot.height() - height, 1, height, tableColors[table]);
    }
}

void MyHistogram::paintCurves(QPainter &painter, const QRect &plot) const
{
    const int bottom = plot.y() + plot.height();
    painter.setRenderHint(QPainter::Antialiasing);
    for (int table = 1; table < tableCount; ++table) {
        QPainterPath curve(QPoint(plot.x(), bottom - barHeight(plot, counts[table][0], overallMaximum)));
        for (int level = 1; level < levels; ++level) {
            curve.lineTo(plot.x() + level * plot.width() / levels,
                bottom - barHeight(plot, counts[table][level], overallMaximum));
        }
        curve.lineTo(plot.x() + plot.width(), bottom);
        curve.lineTo(plot.x(), bottom);
        QColor fill = tableColors[table];
        fill.setAlpha(160);
        painter.setPen(tableColors[table]);
        painter.setBrush(fill);
        painter.drawPath(curve);
    }
}

// Each action's data is its place in the list.
static QActionGroup *addChoices(QMenu *menu, const QStringList &texts, int current)
{
    auto *group = new QActionGroup(menu);
    for (int i = 0; i < texts.size(); ++i) {
        QAction *action = group->addAction(menu->addAction(texts[i]));
        action->setCheckable(true);
        action->setChecked(i == current);
        action->setData(i);
    }
    return group;
}

void MyHistogram::contextMenuEvent(QContextMenuEvent *event)
{
    if (!menuEnabled)
        return;
    auto *menu = new QMenu(this);
    menu->setAttribute(Qt::WA_DeleteOnClose);
    const bool grey = picture && !isColorPicture();
    QActionGroup *styles
        = addChoices(menu, { tr("Luminance"), tr("RGB"), tr("RGB+Luminance"), tr("Red"), tr("Green"), tr("Blue") },
            grey ? Luminance : plotStyle);
    for (QAction *action : styles->actions().mid(1))
        action->setEnabled(!grey);
    connect(styles, &QActionGroup::triggered, this, &MyHistogram::onType);

    menu->addSeparator();
    QActionGroup *backgrounds = addChoices(menu, { tr("Dark background"), tr("Light background"), tr("Transparent") },
        mode == Light || mode == Transparent ? mode : Dark);
    connect(backgrounds, &QActionGroup::triggered, this, &MyHistogram::onBackground);

    if (closable) {
        menu->addSeparator();
        menu->addAction(tr("Close"), this, [this] {
            hide();
            emit closed();
        });
    }
    menu->popup(event->globalPos());
}

void MyHistogram::onType(QAction *action)
{
    setStyle(action->data().toInt());
}

void MyHistogram::onBackground(QAction *action)
{
    setBackgroundMode(action->data().toInt());
}

void MyHistogram::mousePressEvent(QMouseEvent *event)
{
    pressPosition = event->pos();
}

void MyHistogram::mouseMoveEvent(QMouseEvent *event)
{
    if (!movable || !parentWidget() || parentWidget()->size().isEmpty() || !event->buttons())
        return;
    const QSize parent = parentWidget()->size();
    const QSize spare = parent - size();
    const QPoint wanted = pos() + event->pos() - pressPosition;
    move(qMax(0, qMin(wanted.x(), spare.width())), qMax(0, qMin(wanted.y(), spare.height())));

    anchors = (x() > parent.width() / 2 ? FromRight : 0) | (y() > parent.height() / 2 ? FromBottom : 0);
    horizontalOffset = (anchors & FromRight ? spare.width() - x() : x()) * 100.0f / parent.width();
    verticalOffset = (anchors & FromBottom ? spare.height() - y() : y()) * 100.0f / parent.height();
    emit moved();
}

void MyHistogram::placeInParent()
{
    if (!parentWidget())
        return;
    const QSize parent = parentWidget()->size();
    const QSize spare = parent - size();
    const double across = parent.width() * qBound(0.0, double(horizontalOffset), 100.0) / 100;
    const double down = parent.height() * qBound(0.0, double(verticalOffset), 100.0) / 100;
    move(int(anchors & FromRight ? spare.width() - across : across),
        int(anchors & FromBottom ? spare.height() - down : down));
}

QByteArray MyHistogram::saveState() const
{
    QByteArray state;
    RecordStream out(&state);
    out << qint32(2) << !isHidden() << plotStyle << opacity << roundedFrame << background << horizontalOffset
        << verticalOffset << anchors << mode;
    return state;
}

bool MyHistogram::restoreState(const QByteArray &state)
{
    RecordStream in(state);
    qint32 version = 0;
    in >> version;
    if (version != 1 && version != 2)
        return false;
    bool visible = false;
    int storedMode = Dark;
    in >> visible >> plotStyle >> opacity >> roundedFrame >> background >> horizontalOffset >> verticalOffset
        >> anchors;
    if (version == 2)
        in >> storedMode;
    mode = -1;
    setBackgroundMode(storedMode);
    placeInParent();
    setVisible(visible);
    return true;
}

HistogramWidget::HistogramWidget(QWidget *parent)
    : MyHistogram(parent)
{
    setMovable(false);
}

#include "moc_myhistogram.cpp"
