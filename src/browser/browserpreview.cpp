/*
 * Connects the info pane to the file list, menu, docks and status bar. The constructor makes the
 * connections once, and from then on signals drive the work: a selection goes to the pane, and its
 * reports of loading or clearing refresh the panels, the zoom text and the hints. The checked
 * "ipane" actions and the pane's tab mask are kept in step both ways, by showCheckedTabs and
 * onInfoTabVisibilityChanged. Settings come in through applySettings, which needs the hints that
 * the constructor creates last.
 */
#include "browser/browserpreview.h"

#include "browser/browserdocks.h"
#include "browser/browserlayout.h"
#include "browser/browserstatusbar.h"
#include "browser/browserwindow.h"
#include "browser/commandstate.h"
#include "browser/emptyhint.h"
#include "browser/opencommands.h"
#include "core/appsettings.h"
#include "core/mythumbsettings.h"
#include "core/viewsettings.h"
#include "items/model/itemmodel.h"
#include "items/model/itemselectionmodel.h"
#include "platform/session.h"
#include "views/filelist/mythumbview.h"
#include "views/info/previewinfo.h"
#include "views/picture/mybitmapview.h"
#include "views/picture/mybitmapwidget.h"
#include "views/picture/myview.h"
#include "views/picture/viewappearance.h"
#include "widgets/commands/mainmenu.h"

#include <QActionGroup>
#include <QDockWidget>
#include <QShortcut>

// Bit of the preview in the pane's tab mask. It is compared with the data of the "ipane" actions,
// so the action for the preview has to carry the same value.
constexpr quint32 previewTabBit = 1;

// The window, files, info and menu are used right here and have to be in the record already. The
// docks, layout, command state and status bar are only reached from slots; as the member is a
// reference, it sees pointers that are filled in later.
BrowserPreview::BrowserPreview(const BrowserParts &parts)
    : QObject(parts.window)
    , parts(parts)
{
    PreviewInfo *info = parts.info;
    connect(parts.files, &MyThumbView::itemSelected, info, &PreviewInfo::itemSelected);
    // Here parts alone would name the constructor's parameter, which the lambda doesn't capture,
    // so the member is reached through this.
    connect(info, &PreviewInfo::cleared, this, [this] { this->parts.docks->updatePanels(false); });
    // Queued, so that the zoom is read after the pane has finished clearing and not halfway
    // through it.
    connect(info, &PreviewInfo::cleared, this, &BrowserPreview::showZoom, Qt::QueuedConnection);
    connect(info, &PreviewInfo::tabVisibilityChanged, this, &BrowserPreview::onInfoTabVisibilityChanged);
    connect(info->bitmapView(), &MyBitmapView::zoomChanged, this, &BrowserPreview::showZoom);
    // Several tabs can be checked at once; showCheckedTabs combines all of them into one mask.
    parts.menu->actionGroup("ipane")->setExclusive(false);

    // Space belongs to the list unless there is something to play.
    auto *play = new QShortcut(Qt::Key_Space, parts.window);
    // An enabled shortcut would take the key before the list sees it, so it starts off and follows
    // what the view shows.
    play->setEnabled(false);
    connect(play, &QShortcut::activated, info->view(), &MyView::playVideoToggle);
    connect(info->view(), &MyView::currentChanged, play, [=] { play->setEnabled(info->view()->isMediaShown()); });

    // The signal has overloads, and this picks the one that tells whether loading succeeded. A
    // failed load passes false on to the panels.
    connect(info, qOverload<bool>(&PreviewInfo::fileLoaded), this, [this](bool loaded) {
        emit this->parts.window->itemSelected(loaded);
        this->parts.commandState->updateAfterLoaded();
        this->parts.docks->updatePanels(loaded);
        showZoom();
    });
    connect(info->bitmapView(), &MyBitmapView::imageLoaded, this, [this] {
        this->parts.commandState->updateAfterLoaded();
        // The histogram only borrows its picture, and another page has replaced that.
        this->parts.docks->updatePanels(true);
        // The text also holds the page number, so it has to be renewed for a new page even at the
        // same zoom.
        showZoom();
    });
    connectCommands();
    connectGestures();
    addHints();
}

void BrowserPreview::addHints()
{
    PreviewInfo *info = parts.info;
    infoHint = new EmptyHint(QString(), info);
    previewHint = new EmptyHint(QString(), info->view());
    // Queued: the pane clears itself on its way to every next file.
    connect(info, &PreviewInfo::cleared, this, &BrowserPreview::updateHints, Qt::QueuedConnection);
    connect(info, &PreviewInfo::tabVisibilityChanged, this, &BrowserPreview::updateHints, Qt::QueuedConnection);
    connect(parts.files, &MyThumbView::selectionChanged, this, &BrowserPreview::updateHints, Qt::QueuedConnection);
    connect(info, &PreviewInfo::viewUpdated, this, &BrowserPreview::updateHints);
    // No signal has come yet, so the first state is set by hand.
    updateHints();
}

// Works everything out from the pane's present state, so extra or late calls do no harm.
void BrowserPreview::updateHints()
{
    const PreviewInfo *info = parts.info;
    const MyView *view = info->view();
    previewHint->setText(info->leavesVideoOut()
            ? BrowserWindow::tr("Videos have no preview until they are shown as thumbnails:\n"
                                "Settings > File list > Custom filter")
            : BrowserWindow::tr("No preview"));
    // A pane that is still loading doesn't count as empty, or the hint would flash up between two
    // files.
    previewHint->setPaneEmpty(!view->hasVisibleContent() && !view->isLoading());

    infoHint->setText(info->hasSeveralSelected() ? BrowserWindow::tr("Select a single file to see its information")
                                                 : BrowserWindow::tr("Select a file to see its information"));
    infoHint->setPaneEmpty(!info->showsPanel() && !view->isLoading());
}

void BrowserPreview::connectCommands()
{
    // The slots belong to two classes and so have different pointer types, which is why there are
    // two tables. A new command goes into the table of the class that has its slot.
    static const std::pair<const char *, void (MyBitmapView::*)()> imageCommands[] = {
        { "cmd_realSize", &MyBitmapView::realSize },
        { "cmd_pagePrevious", &MyBitmapView::previousPage },
        { "cmd_pageNext", &MyBitmapView::nextPage },
        { "cmd_pageFirst", &MyBitmapView::firstPage },
        { "cmd_pageLast", &MyBitmapView::lastPage },
    };
    // These slots take no argument, so the checked state that triggered carries is dropped and the
    // view toggles from its own state.
    static const std::pair<const char *, void (MyView::*)()> viewCommands[] = {
        { "cmd_zoomIn", &MyView::zoomIn },
        { "cmd_zoomOut", &MyView::zoomOut },
        { "cmd_zoom100", &MyView::zoom100 },
        { "cmd_lockZoom", &MyView::toggleLockZoom },
        { "cmd_useTranspIndex", &MyView::toggleUseTranspIndex },
        { "cmd_useAlpha", &MyView::toggleUseAlphaChannel },
        { "cmd_showAlpha", &MyView::toggleShowAlpha },
        { "cmd_showRed", &MyView::toggleShowRed },
        { "cmd_showGreen", &MyView::toggleShowGreen },
        { "cmd_showBlue", &MyView::toggleShowBlue },
        { "cmd_tiled", &MyView::toggleTiled },
    };
    MyView *view = parts.info->view();
    for (const auto &[name, slot] : imageCommands)
        connect(parts.menu->action(name), &QAction::triggered, view->bitmapView(), slot);
    for (const auto &[name, slot] : viewCommands)
        connect(parts.menu->action(name), &QAction::triggered, view, slot);
    connect(parts.window, &BrowserWindow::onZoom, view, &MyView::setZoom);
    connect(parts.window, &BrowserWindow::onFit, view, &MyView::setFit);
}

void BrowserPreview::connectGestures()
{
    MyView *view = parts.info->view();
    // The mode is read at the click, so a changed setting applies without connecting again.
    connect(view, &MyView::doubleClicked, this, [this] { activateShown(AppSettings::instance()->dblMode); });
    connect(view, &MyView::middleClicked, this, [this] { activateShown(AppSettings::instance()->midMode); });
    // A delta of 120 goes to the previous file and -120 to the next; zero would also go to the
    // next.
    connect(view, &MyView::mouseWheel, this, [this](int delta) {
        if (delta > 0)
            parts.files->previousFile();
        else
            parts.files->nextFile();
    });
}

void BrowserPreview::activateShown(int mode)
{
    // The row is looked up by name at each click and not remembered, since a row number only holds
    // as long as the list keeps its order.
    parts.openCommands->activateItem(parts.files->model()->findRow(parts.info->view()->fileName()), mode);
}

void BrowserPreview::applySettings(const ViewSettings &settings)
{
    MyView *view = parts.info->view();
    MyBitmapView *image = view->bitmapView();
    image->setInteractionFlags(0);
    image->setBackgroundColor(MyThumbSettings::instance()->prevBackColor);
    // The hint gets the same colour as the picture's background, so that it doesn't stand out as a
    // patch in the empty pane.
    previewHint->setBackdrop(MyThumbSettings::instance()->prevBackColor);
    image->setUseChecker(settings.useChecker);
    image->setCheckerboard(settings.checkerColor1, settings.checkerColor2, settings.checkBoardSize);
    image->setInfoOverlay(settings.infoTemplate, settings.infoColor, settings.infoBackColor, settings.infoOpacity,
        settings.infoFont, settings.infoPosition, settings.infoHTMLTags, settings.infoStretch);
    parts.info->setPreviewVisible(MyThumbSettings::instance()->useRating);
    view->bitmapWidget()->setScrollBarsHidden(settings.hideScrollbar);
    // A gamma of 1.0 leaves the picture as it is; the stored value is kept for when the option is
    // turned on again.
    image->setGamma(settings.useGamma ? settings.gamma : 1.0);
    applyZoomSettings(image, settings);
    view->setScrollStep(settings.scrollbarValue);
    view->setPlaybarVisible(settings.videoPlaybar);
    view->setAutoPlay(settings.autoPlay);
    view->setLoopVideo(settings.loopVideo);
    image->setUseAnimation(settings.useAnimation);
    view->setResetPosition(settings.resetXY);
    applyMouseActions(image, settings);
}

void BrowserPreview::storeVolume()
{
    // The browser's own volume is stored in either case, the viewer's only while media is shown.
    MyThumbSettings::instance()->audioVolume = int(parts.info->view()->volume());
    // What was set here goes on in the viewer.
    if (parts.info->view()->isMediaShown())
        ViewSettings::instance()->audioVolume = parts.info->view()->volume();
}

void BrowserPreview::showCheckedTabs()
{
    // Starts from the pane's mask so that bits without an action survive. With mask 5, a checked
    // action of value 2 gives 7, and an unchecked one of value 4 then leaves 3.
    quint32 mask = parts.info->visibleTabs();
    for (const QAction *tab : parts.menu->groupActions("ipane"))
        mask = tab->isChecked() ? mask | tab->data().toUInt() : mask & ~tab->data().toUInt();
    parts.info->setVisibleTabs(mask);
}

void BrowserPreview::setPanelVisible(bool visible)
{
    if (QDockWidget *panel = parts.info->previewPanel())
        platform::setPanelVisible(panel, visible);
}

void BrowserPreview::toggleAttached()
{
    // Having a panel means that the preview is detached; null means that it sits in the pane as a
    // tab.
    if (parts.info->previewPanel())
        parts.info->attachPreviewPanel();
    else
        parts.layout->detachPreview();
}

void BrowserPreview::onInfoTabVisibilityChanged(quint32 mask, bool attached)
{
    for (QAction *tab : parts.menu->groupActions("ipane")) {
        // Doesn't emit triggered, so handlers of that signal won't send the mask back to the pane.
        tab->setChecked(mask & tab->data().toUInt());
        // Only the preview's action is ever disabled here, and only while the preview is attached;
        // the others stay available.
        tab->setEnabled(tab->data().toUInt() != previewTabBit || !attached);
    }
    parts.menu->setChecked("cmd_previewAsTab", !parts.info->previewPanel());
    parts.menu->setEnabled("cmd_showPreview", !attached);
    parts.menu->setChecked("cmd_showPreview", mask & previewTabBit);
}

void BrowserPreview::showZoom()
{
    const MyView *view = parts.info->view();
    const MyBitmapView *image = view->bitmapView();
    // A preview that has never been on screen has no size yet.
    const bool zoomed = image->hasImage() && view->zoomPercent() > 0;
    // Page index 0 of 3 at 50 percent gives "1/3 - 50%", a single page just "50%". Without a
    // picture or a zoom the text stays empty, which hides the field in the status bar.
    QString text;
    if (zoomed && image->pageCount() > 1)
        text = QString("%1/%2 - ").arg(image->currentPage() + 1).arg(image->pageCount());
    if (zoomed)
        text += QString::number(view->zoomPercent()) + '%';
    parts.statusBar->setZoomText(text);
}
