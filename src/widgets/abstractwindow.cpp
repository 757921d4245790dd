#include "widgets/abstractwindow.h"

#include "platform/session.h"

#include <QDockWidget>
#include <QToolBar>

static const char wasVisibleProperty[] = "_q_lm_visible";

// What is docked disappears with the page by itself.
template <class Bar>
static void followPage(Bar *bar, bool pageActive)
{
    if (!pageActive)
        bar->setProperty(wasVisibleProperty, bar->isVisible());
    const bool isSeen = bar->isFloating() && bar->property(wasVisibleProperty).toBool();
    // Where the user alone can place it, it would come back over the page. On another screen it is in nobody's way.
    const bool stays
        = isSeen && !pageActive && !platform::canKeepOnTop() && bar->screen() != bar->parentWidget()->screen();
    bar->setEnabled(!stays);
    if (isSeen)
        bar->setVisible(pageActive || stays);
}

AbstractWindow::AbstractWindow(QWidget *parent)
    : QMainWindow(parent)
{
}

void AbstractWindow::changeVisibility(bool active)
{
    for (QToolBar *bar : toolBars()) {
        disconnect(bar, &QToolBar::visibilityChanged, this, &AbstractWindow::onToolBarVisibilityChanged);
        followPage(bar, active);
        if (active)
            connect(bar, &QToolBar::visibilityChanged, this, &AbstractWindow::onToolBarVisibilityChanged);
    }
    for (QDockWidget *dock : qAsConst(docks))
        followPage(dock, active);
}

void AbstractWindow::closeView()
{
    emit closeRequested(this);
}

void AbstractWindow::onToolBarVisibilityChanged(bool visible)
{
    toolBarsVisible = visible;
}

#include "moc_abstractwindow.cpp"
