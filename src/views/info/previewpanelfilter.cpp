/*
 * Lies as a child along the bottom edge of a viewport and turns clicks into a new rating or label.
 * Moves over the viewport arrive through eventFilter() and start the fade and a three-second
 * timer, whose end runs the same animation backwards. setValues() loads the values of a file; an
 * edit goes through change(), which stores the value, marks it in a bit mask and emits edited(),
 * and takeChanges() hands that mask over and clears it. Painting, hovering and editing all need
 * isUsable(), so a negative rating or setActive(false) stops them together.
 */
#include "views/info/previewpanelfilter.h"

#include "core/displaytext.h"
#include "core/icons.h"
#include "core/mythumbsettings.h"
#include "views/filelist/thumbpainting.h"

#include <QGraphicsOpacityEffect>
#include <QPropertyAnimation>

static constexpr int stripWidth = 140;
static constexpr int cellSize = 20;
// The 125 pixels are the label (20), a gap (5) and five stars (100). 15 / 2 gives a left edge of
// 7, so the stars start at 32 and end at 132.
static constexpr int labelLeft = (stripWidth - 125) / 2;
static constexpr int starsLeft = labelLeft + cellSize + 5;

PreviewPanelFilter::PreviewPanelFilter(QWidget *viewport)
    : QWidget(viewport)
{
    hide();
    setMouseTracking(true);
    setCursor(Qt::PointingHandCursor);
    resize(stripWidth, cellSize);
    fadeTimer.setSingleShot(true);
    fadeTimer.setInterval(3000);
    connect(&fadeTimer, &QTimer::timeout, this, &PreviewPanelFilter::onTimer);
    // Without tracking, Qt reports moves only while a button is held down.
    viewport->setMouseTracking(true);
    viewport->installEventFilter(this);
}

void PreviewPanelFilter::setActive(bool on)
{
    active = on;
    if (!on)
        hide();
}

void PreviewPanelFilter::setValues(int newRating, int newLabel)
{
    stars = newRating;
    label = newLabel;
    // Marks left from the file before would otherwise be taken for edits of this one, so they have
    // to be fetched with takeChanges() before new values are set.
    changes = 0;
    // Without a file, clicks go through to the viewport.
    setAttribute(Qt::WA_TransparentForMouseEvents, stars < 0);
    update();
}

bool PreviewPanelFilter::eventFilter(QObject *, QEvent *event)
{
    if (event->type() == QEvent::MouseMove && isUsable())
        fadeIn();
    else if (event->type() == QEvent::Resize)
        place();
    // The viewport still gets each event; the strip only listens.
    return false;
}

void PreviewPanelFilter::place()
{
    move((parentWidget()->width() - width()) / 2, parentWidget()->height() - height());
}

void PreviewPanelFilter::fadeIn()
{
    // Made at the first move and set to Backward, which stands for "faded out", so the test below
    // starts it. Once it runs forward, further moves only restart the timer. A fade turned round
    // halfway goes on from the opacity it has reached.
    if (!animation) {
        auto *effect = new QGraphicsOpacityEffect(this);
        effect->setOpacity(0);
        setGraphicsEffect(effect);
        animation = new QPropertyAnimation(effect, "opacity", this);
        animation->setDuration(500);
        animation->setStartValue(0.0);
        animation->setEndValue(1.0);
        animation->setDirection(QAbstractAnimation::Backward);
    }
    show();
    fadeTimer.start();
    if (animation->direction() == QAbstractAnimation::Backward) {
        animation->setDirection(QAbstractAnimation::Forward);
        animation->start();
    }
}

void PreviewPanelFilter::onTimer()
{
    if (!animation)
        return;
    // At the end the strip is transparent but not hidden.
    animation->setDirection(QAbstractAnimation::Backward);
    animation->start();
}

void PreviewPanelFilter::paintEvent(QPaintEvent *)
{
    if (!isUsable())
        return;
    QPainter painter(this);
    painter.setRenderHints(QPainter::Antialiasing | QPainter::SmoothPixmapTransform);
    const QColor dotColor(228, 228, 228);
    // Light dots alone would vanish on a light picture.
    painter.setPen(Qt::NoPen);
    painter.setBrush(QColor(0, 0, 0, 110));
    painter.drawRoundedRect(rect(), 4, 4);
    painter.setPen(dotColor);
    painter.setBrush(dotColor);

    const auto drawIcon = [&](const QRect &cell, const QString &name) {
        namedIcon(name + ".png").paint(&painter, cell.adjusted(2, 2, -2, -2));
    };
    drawIcon(QRect(labelLeft, 0, cellSize, cellSize), QString("label%1").arg(label));
    for (int star = 1; star <= 5; ++star) {
        const QRect cell(starsLeft + (star - 1) * cellSize, 0, cellSize, cellSize);
        // The hovered star counts before the stored rating. With a rating of 4 and the pointer on
        // star 2, cell 1 shows "rating0", cell 2 "rating2", and the other three are dots.
        if (star <= (hoveredStar > 0 ? hoveredStar : stars))
            drawIcon(cell, QString("rating%1").arg(star == hoveredStar ? star : 0));
        else
            painter.drawEllipse(cell.center() + QPoint(0, 1), 1, 1);
    }
}

void PreviewPanelFilter::mouseMoveEvent(QMouseEvent *event)
{
    if (!isUsable())
        return;
    const int offset = event->x() - starsLeft;
    // At x = 75 the offset is 43, and 43 / 20 + 1 gives star 3. The lower bound is tested because
    // integer division would make star 1 of an offset of -5.
    const int star = offset >= 0 && offset < 5 * cellSize ? offset / cellSize + 1 : -1;
    if (std::exchange(hoveredStar, star) != star)
        update();
    fadeIn();
    // fadeIn() has just started the timer, but the strip should stay while the pointer is on it;
    // leaveEvent() starts it again.
    fadeTimer.stop();
}

void PreviewPanelFilter::mousePressEvent(QMouseEvent *event)
{
    pressedOnLabel = event->x() >= labelLeft && event->x() < labelLeft + cellSize;
}

void PreviewPanelFilter::mouseReleaseEvent(QMouseEvent *event)
{
    const bool onLabel = std::exchange(pressedOnLabel, false);
    if (!isUsable() || event->button() != Qt::LeftButton)
        return;
    // A click on the star that equals the rating removes it: 3 on 3 gives 0. Resetting hoveredStar
    // lets the new rating show until the pointer moves again.
    if (onLabel)
        showLabelMenu(event->globalPos());
    else if (const int star = std::exchange(hoveredStar, -1); star > 0)
        change(stars, star == stars ? 0 : star, RatingChanged);
}

void PreviewPanelFilter::leaveEvent(QEvent *)
{
    hoveredStar = -1;
    fadeTimer.start();
    update();
}

void PreviewPanelFilter::showLabelMenu(const QPoint &globalPosition)
{
    auto *menu = new QMenu(this);
    menu->setAttribute(Qt::WA_DeleteOnClose);
    const MyThumbSettings *settings = MyThumbSettings::instance();
    for (int i = 0; i < settings->metadataOptions.colorLabels.size(); ++i) {
        QAction *action = menu->addAction(colourLabelIcon(i), withoutAccessKey(settings->labelName(i)), this,
            [this, i] { change(label, i, LabelChanged); });
        if (i == label)
            menu->setDefaultAction(action);
    }
    menu->popup(globalPosition);
}

void PreviewPanelFilter::change(int &value, int newValue, Change what)
{
    if (!isUsable() || value == newValue)
        return;
    // The value and its mark are in place before the signal, so a slot can read both at once. A
    // rating and a label changed in turn add up to 0x3.
    value = newValue;
    changes |= what;
    update();
    emit edited();
}

#include "moc_previewpanelfilter.cpp"
