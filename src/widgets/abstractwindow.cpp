#include "widgets/abstractwindow.h"

#include <QDockWidget>
#include <QToolBar>

static const char wasVisibleProperty[] = "_q_lm_visible";

// What is docked disappears with the page by itself.
template <class Bar>
static void followPage(Bar *bar, bool pageActive)
{
    if (!pageActive)
        bar->setProperty(wasVisibleProperty, bar->isVisible());
    if (bar->isFloating() && bar->property(wasVisibleProperty).toBool())
        bar->setVisible(pageActive);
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
