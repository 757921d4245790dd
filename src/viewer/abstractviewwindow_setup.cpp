// Building the window, and what it remembers for the next one.
#include "viewer/abstractviewwindow.h"

#include "core/appsettings.h"
#include "core/mythumbsettings.h"
#include "core/viewsettings.h"
#include "viewer/quickslideshow.h"
#include "viewer/viewclipboard.h"
#include "viewer/viewedits.h"
#include "viewer/viewfilecommands.h"
#include "viewer/viewfilelist.h"
#include "viewer/viewfollower.h"
#include "viewer/viewfullscreen.h"
#include "viewer/viewoverlays.h"
#include "viewer/viewsaver.h"
#include "viewer/viewstatusbar.h"
#include "views/filelist/myhistogram.h"
#include "views/files/openwithmenu.h"
#include "views/folders/recentfilesmenu.h"
#include "views/picture/mybitmapview.h"
#include "views/picture/myview.h"
#include "views/picture/viewappearance.h"
#include "widgets/commands/mainmenu.h"
#include "widgets/commands/shortcutmanager.h"

#include <QMenuBar>
#include <QShortcut>
#include <QStatusBar>
#include <QToolBar>

AbstractViewWindow::AbstractViewWindow(QWidget *parent, MainMenu *globalMenu)
    : AbstractWindow(parent)
{
    updateTimer.setSingleShot(true);
    connect(&updateTimer, &QTimer::timeout, this, &AbstractViewWindow::refresh);

    createView();
    createMenus(globalMenu);
    createParts();
    createShortcuts();
    connectCommands();
    connectView();
    connectInput();
    settingsChanged(*ViewSettings::instance());
    restoreViewState();
}

AbstractViewWindow::~AbstractViewWindow()
{
    storeViewState();
    host->disconnect(this);
    bitmapView()->disconnect(this);
    // The parts go while the view is still there, and each before those that it uses.
    if (fullScreen)
        fullScreen->closePanels();
    delete fullScreen;
    delete statusTexts;
    delete imageEdits;
    delete fileList;
    delete host;
}

void AbstractViewWindow::createView()
{
    auto *central = new QWidget(this);
    host = new MyView(central);
    host->setPreviewAllowed(true);
    host->setFocusPolicy(Qt::WheelFocus);
    auto *layout = new QVBoxLayout(central);
    layout->setContentsMargins(0, 0, 0, 0);
    layout->setSpacing(0);
    layout->addWidget(host);
    setCentralWidget(central);
    setFocusProxy(host);
}

void AbstractViewWindow::createMenus(MainMenu *globalMenu)
{
    menu = new MainMenu(this, viewerCommands, globalMenu ? globalMenu->actions() : ActionMap());
    connect(menu, &MainMenu::aboutToShow, this, &AbstractViewWindow::onMenuShow);
    menu->action("cmd_riot")->setVisible(ViewFileCommands::hasOptimiser());
    menuBarVisible = !AppSettings::instance()->hideMenuBar;
    if (menuBarVisible)
        setMenuBar(menu->menuBar());
    for (QToolBar *bar : toolBars())
        addToolBar(Qt::TopToolBarArea, bar);
    RecentFilesMenu::instance()->install(menu->menu("cmd_recentFiles"));
}

void AbstractViewWindow::createParts()
{
    imageEdits = new ViewEdits(this);
    fileList = new ViewFileList(this);
    fileFollower = new ViewFollower(this);
    imageSaver = new ViewSaver(this);
    imageOverlays = new ViewOverlays(this);
    statusTexts = new ViewStatusBar(this);
    quickSlides = new QuickSlideShow(this);
    clipboard = new ViewClipboard(this);
    fileCommands = new ViewFileCommands(this);

    connect(imageEdits, &ViewEdits::modifiedChanged, this, &AbstractViewWindow::scheduleUpdate);
    connect(
        statusTexts, &ViewStatusBar::firstPageRequested, this, [this] { turnPage(&MyBitmapView::firstPage, false); });
    auto *openWithMenu = new OpenWithMenu(menu->menu("cmd_openWith"), this, [this] { return currentFilename(); });
    connect(openWithMenu, &OpenWithMenu::openWith, fileCommands, &ViewFileCommands::openWith);
}

void AbstractViewWindow::createShortcuts()
{
    const auto add = [this](const QKeySequence &key, void (AbstractViewWindow::*slot)()) {
        auto *shortcut = new QShortcut(key, this);
        shortcut->setAutoRepeat(false); // a key held too long would delete the next photos, too
        connect(shortcut, &QShortcut::activated, this, slot);
    };
    add(Qt::Key_Escape, &AbstractViewWindow::onEscKey);
    add(Qt::Key_Delete, &AbstractViewWindow::onDelKey);
    add(Qt::SHIFT | Qt::Key_Delete, &AbstractViewWindow::onDeleteFileWithoutBin);

    spaceShortcut = new QShortcut(Qt::Key_Space, this);
    connect(spaceShortcut, &QShortcut::activated, this,
        [this] { ViewSettings::instance()->spaceKey == 0 ? onFileNext() : onQuickSlide(); });
    // The menu was connected first, so it has its new keys by then.
    connect(ShortcutManager::instance(), &ShortcutManager::shortcutChanged, this,
        &AbstractViewWindow::updateSpaceShortcut, Qt::QueuedConnection);
}

// A command that the user has given the key goes first.
void AbstractViewWindow::updateSpaceShortcut()
{
    const int spaceKey = ViewSettings::instance()->spaceKey;
    const bool taken = std::any_of(menu->actions().begin(), menu->actions().end(),
        [](const QAction *action) { return action->shortcut() == Qt::Key_Space; });
    spaceShortcut->setEnabled((spaceKey == 0 || spaceKey == 1) && !taken);
}

// Commands that have no slot in the command table.
void AbstractViewWindow::connectCommands()
{
    const auto join = [this](const char *command, auto *receiver, auto slot) {
        connect(menu->action(command), &QAction::triggered, receiver, slot);
        connect(menu->action(command), &QAction::triggered, this, &AbstractViewWindow::scheduleUpdate);
    };
    MyBitmapView *view = bitmapView();
    join("cmd_undo", imageEdits->undoStack(), &QUndoStack::undo);
    join("cmd_redo", imageEdits->undoStack(), &QUndoStack::redo);
    join("cmd_realSize", view, &MyBitmapView::realSize);
    join("cmd_zoomIn", view, &MyBitmapView::zoomIn);
    join("cmd_zoomOut", view, &MyBitmapView::zoomOut);
    join("cmd_useSmooth", view, &MyBitmapView::toggleUseSmooth);
    join("cmd_pagePrevious", this, [this] { turnPage(&MyBitmapView::previousPage, false); });
    join("cmd_pageNext", this, [this] { turnPage(&MyBitmapView::nextPage, true); });
    join("cmd_pageFirst", this, [this] { turnPage(&MyBitmapView::firstPage, false); });
    join("cmd_pageLast", this, [this] { turnPage(&MyBitmapView::lastPage, true); });
    join("cmd_useTranspIndex", host, &MyView::toggleUseTranspIndex);
    join("cmd_useAlpha", host, &MyView::toggleUseAlphaChannel);
    join("cmd_showAlpha", host, &MyView::toggleShowAlpha);
    join("cmd_showRed", host, &MyView::toggleShowRed);
    join("cmd_showGreen", host, &MyView::toggleShowGreen);
    join("cmd_showBlue", host, &MyView::toggleShowBlue);
}

void AbstractViewWindow::connectView()
{
    const MyBitmapView *view = bitmapView();
    connect(host, &MyView::loaded, this, &AbstractViewWindow::onFileLoaded);
    connect(view, &MyBitmapView::imageChanged, this, &AbstractViewWindow::onImageChanged);
    connect(view, &MyBitmapView::imageLoaded, this, &AbstractViewWindow::onImageChanged);
    connect(view, &MyBitmapView::zoomChanged, this, &AbstractViewWindow::scheduleUpdate);
    connect(view, &MyBitmapView::zoomChanged, this, [this] { fitWindowToImage(true); });
    connect(view, &MyBitmapView::animationStopped, this, &AbstractViewWindow::scheduleUpdate);
    connect(view, &MyBitmapView::channelChanged, this, &AbstractViewWindow::scheduleUpdate);
    connect(view, &MyBitmapView::selectionChangedEnd, this, &AbstractViewWindow::scheduleUpdate);
}

// Queued: another file, a question or the end of the window must not come about inside the
// view's own event handling.
void AbstractViewWindow::connectInput()
{
    const auto join
        = [this](auto *sender, auto signal, auto slot) { connect(sender, signal, this, slot, Qt::QueuedConnection); };
    qRegisterMetaType<Qt::MouseButton>("Qt::MouseButton");
    qRegisterMetaType<Qt::MouseButtons>();
    MyBitmapView *view = bitmapView();
    join(host, &MyView::leftKeyPressed, [this] { onArrowKey(ViewSettings::instance()->lKeyLR, false); });
    join(host, &MyView::rightKeyPressed, [this] { onArrowKey(ViewSettings::instance()->lKeyLR, true); });
    join(host, &MyView::upKeyPressed, [this] { onArrowKey(ViewSettings::instance()->lKeyUD, false); });
    join(host, &MyView::downKeyPressed, [this] { onArrowKey(ViewSettings::instance()->lKeyUD, true); });
    join(host, &MyView::mouseWheel, [this](int delta) { delta > 0 ? onFilePrevious() : onFileNext(); });
    join(host, &MyView::buttonClicked,
        [this](Qt::MouseButton button) { button == Qt::LeftButton ? onFilePrevious() : onFileNext(); });
    join(view, &MyBitmapView::extraButtonClicked,
        [this](Qt::MouseButton button) { button == Qt::BackButton ? onFilePrevious() : onFileNext(); });
    // While a tool is open they are meant for it.
    const auto runOrApply = [this](int action) {
        if (ViewAction *tool = imageEdits->tool())
            tool->apply();
        else
            runMouseAction(action);
    };
    join(host, &MyView::doubleClicked, [runOrApply](Qt::MouseButtons buttons) {
        if (buttons == Qt::LeftButton)
            runOrApply(AppSettings::instance()->dblMode);
    });
    join(host, &MyView::middleClicked, [this] {
        if (!imageEdits->tool())
            runMouseAction(AppSettings::instance()->midMode);
    });
    join(host, &MyView::enterKeyPressed, [runOrApply] { runOrApply(AppSettings::instance()->enterMode); });
    join(view, &MyBitmapView::contextMenuRequested, &AbstractViewWindow::onContextMenu);
}

void AbstractViewWindow::settingsChanged(const ViewSettings &settings)
{
    applyViewSettings(host, settings, isFullScreenMode(), imageEdits->tool());
    imageOverlays->setSettings(settings);
    updateSpaceShortcut();
    menu->updateLabelActions();
    // The dialog may store the browser's settings after ours.
    QTimer::singleShot(0, fileList, &ViewFileList::updateHiddenFiles);
    scheduleUpdate();
}

void AbstractViewWindow::onLoadOptionsChanged()
{
    fileList->forgetRead();
    fileFollower->readAnew();
}

void AbstractViewWindow::restoreViewState()
{
    const ViewSettings *settings = ViewSettings::instance();
    MyBitmapView *view = bitmapView();
    if (settings->lockZoom)
        host->toggleLockZoom();
    host->setFit(settings->defaultFit != -1 ? settings->defaultFit : settings->fit);
    host->setVolume(settings->audioVolume);
    if (!settings->useAlpha)
        host->toggleUseAlphaChannel();

    GridSettings grid;
    view->setGridSettings(loadDefaultGrid(grid));
    view->setNavigatorSize(settings->panSize.isEmpty() ? QSize(90, 90) : settings->panSize);
    view->createHistogram(settings->histoState);
    connect(view->histogram(), &MyHistogram::closed, this, &AbstractViewWindow::scheduleUpdate);
    if (settings->useInfo && !settings->infoOnlyFullscreen)
        imageOverlays->setInfoVisible(true);

    restoreState(AppSettings::instance()->settings().value("Viewer/state").toByteArray());
    toolBarsVisible = settings->toolBar;
    statusBarVisible = settings->statusBar;
    showBars(false);
    view->setFocus();
}

void AbstractViewWindow::storeViewState()
{
    // At the end of the program the settings may have gone first.
    ViewSettings *settings = ViewSettings::existingInstance();
    if (!settings)
        return;
    const MyBitmapView *view = bitmapView();
    if (storesFit && !isFullScreenMode())
        settings->fit = host->fitMode();
    if (settings->lockZoomFlag)
        settings->lockZoom = host->isZoomLocked();
    settings->histoState = view->histogramState();
    settings->panSize = view->navigatorSize();
    settings->videoPlaybar = host->playbarVisible();
    settings->selectionGrid = view->guideLines();
}
