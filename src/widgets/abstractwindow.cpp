/*
 * Makes a page's floating tool bars and docks go and come back with the page. changeVisibility()
 * runs followPage() on each of them, which keeps its notes as dynamic properties on the bar
 * itself. isOpen() reads those notes, and saveBars() and restoreBars() use them so that a layout
 * saved or restored behind another page still counts such bars as open.
 */
#include "widgets/abstractwindow.h"

#include "platform/session.h"

#include <QDockWidget>
#include <QToolBar>

static const char wasVisibleProperty[] = "_q_lm_visible";
static const char hidesWithPageProperty[] = "hidesWithPage";

// What is docked disappears with the page by itself.
template <class Bar>
static void followPage(Bar *bar, bool pageActive)
{
    // Noted before the bar is hidden, as the return of the page shows only what was visible when
    // it left.
    if (!pageActive)
        bar->setProperty(wasVisibleProperty, bar->isVisible());
    const bool isSeen = bar->isFloating() && bar->property(wasVisibleProperty).toBool();
    // Where the user alone can place it, it would come back over the page. On another screen it is in nobody's way.
    const bool stays
        = isSeen && !pageActive && !platform::canPlaceWindows() && bar->screen() != bar->parentWidget()->screen();
    // A bar left on another screen belongs to a page that is behind, so it is disabled until the
    // page returns.
    bar->setEnabled(!stays);
    // Set before setVisible(), so that code reacting to the hiding already gets the right answer
    // from isOpen().
    bar->setProperty(hidesWithPageProperty, isSeen && !pageActive && !stays);
    if (isSeen)
        bar->setVisible(pageActive || stays);
}

AbstractWindow::AbstractWindow(QWidget *parent)
    : QMainWindow(parent)
{
}

void AbstractWindow::changeVisibility(bool active)
{
    inFront = active;
    for (QToolBar *bar : toolBars()) {
        // Disconnected before the bars are hidden and connected after they are shown, so that
        // toolBarsVisible doesn't record changes that come from switching pages. It also prevents
        // a second connection when the page is activated twice.
        disconnect(bar, &QToolBar::visibilityChanged, this, &AbstractWindow::onToolBarVisibilityChanged);
        followPage(bar, active);
        if (active)
            connect(bar, &QToolBar::visibilityChanged, this, &AbstractWindow::onToolBarVisibilityChanged);
    }
    for (QDockWidget *dock : findChildren<QDockWidget *>(QString(), Qt::FindDirectChildrenOnly))
        followPage(dock, active);
}

bool AbstractWindow::isOpen(const QWidget *bar)
{
    return !bar->isHidden() || bar->property(hidesWithPageProperty).toBool();
}

QByteArray AbstractWindow::saveBars() const
{
    QWidgetList hidden;
    for (QWidget *bar : findChildren<QWidget *>(QString(), Qt::FindDirectChildrenOnly)) {
        if (bar->isHidden() && isOpen(bar))
            hidden << bar;
    }
    // All that Qt looks at. It shows nothing.
    for (QWidget *bar : qAsConst(hidden))
        bar->setAttribute(Qt::WA_WState_Hidden, false);
    const QByteArray state = saveState();
    // The flag goes back at once, since the bars were not really shown.
    for (QWidget *bar : qAsConst(hidden))
        bar->setAttribute(Qt::WA_WState_Hidden);
    return state;
}

bool AbstractWindow::restoreBars(const QByteArray &state)
{
    const bool restored = restoreState(state);
    // restoreState() may show floating bars although the page is behind, so they are hidden again.
    // The qualified call skips a subclass's override.
    if (!inFront)
        AbstractWindow::changeVisibility(false);
    return restored;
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
