/*
 * Slides a bar of buttons in and out at the bottom edge of its parent. Two timers drive it:
 * motionTimer moves it step by step in onUpdate, and hideTimer starts the way out once the mouse
 * has rested. slidingOut holds the direction, and showBar may turn the bar round at any moment.
 * The buttons only pass their clicks on as signals; whoever receives them calls play or stop to
 * swap the middle button.
 */
#include "views/picture/playbar.h"

#include "core/icons.h"

static const int firstStepDelay = 100;
static const int stepDelay = 20;
static const int stepPixels = 6;
static const int idleDelay = 2000;

namespace {

class PlayBarButton : public QAbstractButton {
public:
    PlayBarButton(const QString &picture, QWidget *parent)
        : QAbstractButton(parent)
        , normal(namedIcon(picture + ".png"))
        , hovered(namedIcon(picture + "_over.png"))
    {
        // Makes Qt repaint the button when the mouse enters or leaves, which the choice of picture
        // in paintEvent relies on.
        setAttribute(Qt::WA_Hover);
        setFocusPolicy(Qt::NoFocus);
        resize(32, 32);
    }

private:
    void paintEvent(QPaintEvent *) override
    {
        QPainter painter(this);
        (isEnabled() && underMouse() && !isDown() ? hovered : normal).paint(&painter, rect());
    }

    QIcon normal;
    QIcon hovered;
};

} // namespace

PlayBar::PlayBar(QWidget *parent)
    : QWidget(parent)
{
    hide();
    resize(183, 42);
    setMouseTracking(true);
    addButton("bar_PreviousFile", 43, &PlayBar::previousPressed);
    playButton = addButton("bar_Play", 75, &PlayBar::playPressed);
    pauseButton = addButton("bar_Pause", 75, &PlayBar::stopPressed);
    addButton("bar_NextFile", 107, &PlayBar::nextPressed);
    // Play and pause lie at the same place, so one of them has to be hidden from the start.
    stop();

    hideTimer.setSingleShot(true);
    hideTimer.setInterval(idleDelay);
    connect(&motionTimer, &QTimer::timeout, this, &PlayBar::onUpdate);
    connect(&hideTimer, &QTimer::timeout, this, &PlayBar::onHide);
}

QAbstractButton *PlayBar::addButton(const QString &picture, int x, void (PlayBar::*signal)())
{
    auto *button = new PlayBarButton(picture, this);
    button->move(x, 5);
    connect(button, &QAbstractButton::clicked, this, signal);
    return button;
}

void PlayBar::play()
{
    playButton->hide();
    pauseButton->show();
}

void PlayBar::stop()
{
    pauseButton->hide();
    playButton->show();
}

int PlayBar::restingTop() const
{
    // In a parent 600 pixels high, bottom() is 599 and the bar rests at 552. It is 42 high, which
    // leaves 6 pixels free below it.
    return parentWidget()->rect().bottom() - 47;
}

void PlayBar::moveTo(int top)
{
    move((parentWidget()->width() - width()) / 2, top);
}

void PlayBar::showBar(bool animated)
{
    // The bar jumps to its place when it is hidden and no animation is wanted, or when it is
    // caught on its way out.
    if (isHidden() ? !animated : slidingOut) {
        motionTimer.stop();
        moveTo(restingTop());
        show();
    } else if (isHidden() && !motionTimer.isActive()) {
        // Not restarted while it runs, or a steady stream of calls would keep putting off the
        // first step.
        motionTimer.start(firstStepDelay);
    }
    slidingOut = false;
    hideTimer.start();
}

void PlayBar::hideBar(bool animated)
{
    hideTimer.stop();
    motionTimer.stop();
    slidingOut = true;
    if (animated && !isHidden())
        motionTimer.start(firstStepDelay);
    else
        hide();
}

void PlayBar::onUpdate()
{
    const int bottom = parentWidget()->rect().bottom();
    motionTimer.setInterval(stepDelay);
    // The first tick of the way in only places the bar below the edge. Later ticks lift it by 6
    // pixels each: from 599 to 552 takes eight, the last cut short by qMax.
    if (isHidden()) {
        moveTo(bottom);
        show();
        raise();
        return;
    }
    moveTo(slidingOut ? y() + stepPixels : qMax(y() - stepPixels, restingTop()));
    if (slidingOut && y() >= bottom)
        hide();
    if (isHidden() || (!slidingOut && y() == restingTop()))
        motionTimer.stop();
}

void PlayBar::onHide()
{
    // While the mouse is over the bar, the wait starts anew.
    if (underMouse())
        hideTimer.start();
    else
        hideBar(true);
}

void PlayBar::mouseMoveEvent(QMouseEvent *)
{
    hideTimer.start();
}

void PlayBar::paintEvent(QPaintEvent *)
{
    QPainter painter(this);
    namedIcon("bar_back.png").paint(&painter, rect());
}

#include "moc_playbar.cpp"
