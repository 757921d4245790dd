// The slots of the commands that change how the image is shown.
#include "viewer/abstractviewwindow.h"

#include "core/viewsettings.h"
#include "viewer/dlggoxy.h"
#include "viewer/viewedits.h"
#include "viewer/viewoverlays.h"
#include "views/edit/dlggrid.h"
#include "views/picture/mybitmapview.h"
#include "views/picture/myview.h"
#include "widgets/commands/mainmenu.h"

#include <QStatusBar>

void AbstractViewWindow::onFit(int mode)
{
    host->setFit(mode);
    fitWindowToImage(false);
}

void AbstractViewWindow::onZoom100()
{
    host->zoom100();
}

void AbstractViewWindow::onZoom(int zoom)
{
    host->setZoom(zoom);
}

void AbstractViewWindow::onLockZoom()
{
    host->toggleLockZoom();
}

void AbstractViewWindow::onGoXY()
{
    if (host->ensureFullImage())
        DlgGoXY::execFor(bitmapView());
}

void AbstractViewWindow::onShowCheckerBoard()
{
    bitmapView()->setUseChecker(!bitmapView()->useChecker());
}

void AbstractViewWindow::onShowGrid()
{
    bitmapView()->setShowGrid(!bitmapView()->showGrid());
}

void AbstractViewWindow::onGridSettings()
{
    const QPointer<MyBitmapView> view = bitmapView();
    const bool wasShown = view->showGrid();
    view->setShowGrid(true);
    QPointer<DlgGrid> dialog = new DlgGrid(this);
    connect(dialog, &DlgGrid::changed, view, &MyBitmapView::setGridSettings);
    dialog->exec(view->gridSettings());
    delete dialog;
    if (view)
        view->setShowGrid(wasShown);
}

void AbstractViewWindow::onShowHisto()
{
    bitmapView()->setHistogramVisible(!bitmapView()->isHistogramVisible());
}

void AbstractViewWindow::onShowInfo()
{
    imageOverlays->setInfoVisible(!bitmapView()->isInfoVisible());
}

void AbstractViewWindow::onShowColour()
{
    bitmapView()->setShowPixelInfo(!(bitmapView()->interactionFlags() & MyBitmapView::PixelInfoShown));
}

void AbstractViewWindow::onShowRegions()
{
    ViewSettings::instance()->showRegion = menu->isChecked("cmd_showRegion");
    imageOverlays->updateRegions();
}

void AbstractViewWindow::onIconSnapshot()
{
    if (!host->isIconFormat() || !canLeaveImage())
        return;
    imageEdits->reset();
    host->toggleIconSnapshot();
    onImageChanged();
}

void AbstractViewWindow::onStopAnimation()
{
    bitmapView()->toggleAnimation();
    scheduleUpdate();
}

void AbstractViewWindow::onToolbar()
{
    toolBarsVisible = ViewSettings::instance()->toolBar = menu->isChecked("cmd_useToolbar");
    setToolBarsVisible(toolBarsVisible);
}

void AbstractViewWindow::onStatusbar()
{
    statusBarVisible = ViewSettings::instance()->statusBar = menu->isChecked("cmd_useStatusbar");
    statusBar()->setVisible(statusBarVisible);
}
