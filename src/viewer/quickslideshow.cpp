#include "viewer/quickslideshow.h"

#include "core/viewsettings.h"
#include "viewer/abstractviewwindow.h"
#include "viewer/viewfilelist.h"
#include "views/picture/mybitmapview.h"
#include "views/picture/myview.h"
#include "widgets/commands/mainmenu.h"

#include <QToolBar>

static const int pauseAfterAnimation = 1000;

QuickSlideShow::QuickSlideShow(AbstractViewWindow *window)
    : QObject(window)
    , window(window)
{
    timer.setSingleShot(true);
    connect(&timer, &QTimer::timeout, this, &QuickSlideShow::step);
    connect(window->view(), &MyView::loaded, this, &QuickSlideShow::waitForShownFile);
    connect(window->view(), &MyView::videoEnded, this, [this] {
        if (running)
            timer.start(0);
    });
    connect(window->bitmapView(), &MyBitmapView::animationEnded, this, [this] {
        if (running && !timer.isActive())
            timer.start(pauseAfterAnimation);
    });
}

void QuickSlideShow::setRunning(bool on)
{
    if (std::exchange(running, on) == on)
        return;
    screenOn = on ? std::make_unique<platform::ScreenOn>() : nullptr;
    if (on)
        timer.start(ViewSettings::instance()->slideDelay);
    else
        timer.stop();
    for (const QToolBar *bar : window->toolBars()) {
        if (auto *button
            = qobject_cast<QToolButton *>(bar->widgetForAction(window->commands()->action("cmd_quickSlide"))))
            button->setDown(on);
    }
    emit runningChanged(on);
}

void QuickSlideShow::step()
{
    const int direction = ViewSettings::instance()->slideDir;
    const auto step = direction == 1 ? ItemSelectionModel::PreviousFile
        : direction == 2             ? ItemSelectionModel::RandomFile
                                     : ItemSelectionModel::NextFile;
    if (window->files()->goTo(step))
        waitForShownFile();
    else
        setRunning(false);
}

void QuickSlideShow::waitForShownFile()
{
    if (!running)
        return;
    MyView *view = window->view();
    // A film that stands paused would hold the show up for ever.
    const bool filmPlays = view->isMediaShown() && ViewSettings::instance()->autoPlay;
    if (view->isLoading() || filmPlays || window->bitmapView()->isAnimationPlaying())
        timer.stop();
    else
        timer.start(ViewSettings::instance()->slideDelay);
}

#include "moc_quickslideshow.cpp"
