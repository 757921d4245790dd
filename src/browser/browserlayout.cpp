/*
 * Places the thumbnail list, the info pane and the docks in the browser window. apply() undoes a
 * film strip if one is up, records the new layout number and hands over to the free, fixed or
 * strip arrangement; choose() wraps it, moving the preview in or out first and giving default
 * sizes after. A saved state goes its own way: restoreDocks() keeps it and settle() applies it, a
 * second time if a maximized window was still too narrow. While stateWithDocks holds something,
 * only the thumbnails are shown, and that state is what brings the docks back.
 */
#include "browser/browserlayout.h"

#include "browser/browserdocks.h"
#include "browser/browserwindow.h"
#include "browser/mylittletoolbar.h"
#include "core/mythumbsettings.h"
#include "views/filelist/mythumbview.h"
#include "views/info/previewinfo.h"

#include <QDockWidget>
#include <QScreen>

namespace {

using Docks = BrowserDocks;

constexpr Qt::DockWidgetArea left = Qt::LeftDockWidgetArea, right = Qt::RightDockWidgetArea,
                             top = Qt::TopDockWidgetArea, bottom = Qt::BottomDockWidgetArea;

// The corners decide which area reaches into each corner of the window. Sources are the folder
// tabs, metadata and histogram.
struct FixedLayout {
    Qt::DockWidgetArea corners[4]; // in the order of Qt::Corner
    Qt::DockWidgetArea sources;
    Qt::DockWidgetArea info;
    // Matters where both share an area: layouts 2 and 7 put everything at the left, but 2 has the
    // info pane below the sources and 7 has it in a second column.
    bool infoBeside = false;
};

// The index is the layout number, 0 to 7, so the order must stay; 8 and 9 are the film strips. In
// layout 1 the top area owns the top left corner and the right area both right corners: the
// sources run along the top up to an info column of full height.
const FixedLayout fixedLayouts[] = {
    { { left, right, bottom, bottom }, left, bottom },
    { { top, right, left, right }, top, right },
    { { left, right, left, right }, left, left },
    { { left, right, left, right }, left, bottom },
    { { left, right, bottom, bottom }, top, top },
    { { left, right, left, bottom }, left, top },
    { { left, right, left, right }, left, right },
    { { left, right, left, right }, left, left, true },
};

QBoxLayout *tightLayout(QWidget *widget)
{
    auto *layout = new QVBoxLayout(widget);
    layout->setSpacing(0);
    layout->setContentsMargins(0, 0, 0, 0);
    return layout;
}

// A dock has its normal title as long as no title bar widget is set, and an empty widget hides it.
// That widget is also the only record of the state, so a repeated call changes nothing.
void setTitleVisible(QDockWidget *dock, bool visible)
{
    QWidget *const replacement = dock->titleBarWidget();
    if (visible && replacement) {
        dock->setTitleBarWidget(nullptr);
        // The dock gives up the widget without deleting it.
        replacement->deleteLater();
    } else if (!visible && !replacement) {
        auto *nothing = new QWidget;
        tightLayout(nothing); // or its height counts as -1
        dock->setTitleBarWidget(nothing);
    }
}

constexpr int widestBorders = 24; // some window managers keep them on a maximized window

// A window that starts maximized gets its size from the window manager only a moment later.
QSize sizeToCome(const QWidget *page)
{
    const QWidget *frame = page->window();
    // What surrounds the page keeps its size while the window grows. With 1920x1040 available, a
    // window of 800x600 and a page of 800x540, the page will have 1920x980.
    return frame->isMaximized() ? page->screen()->availableSize() - (frame->size() - page->size()) : page->size();
}

} // namespace

BrowserLayout::BrowserLayout(const BrowserParts &parts)
    : QObject(parts.window)
    , parts(parts)
{
    auto *central = new QWidget(parts.window);
    listPane = new QWidget(central);
    QBoxLayout *list = tightLayout(listPane);
    list->addWidget(parts.toolBar);
    list->addWidget(parts.files, 1);
    // Holds the list pane alone, except in a film strip, where the info pane joins it.
    centralLayout = tightLayout(central);
    centralLayout->addWidget(listPane);
    parts.window->setCentralWidget(central);
    connect(parts.toolBar, &MyLittleToolBar::heightChanged, this, &BrowserLayout::fitFilmStrip, Qt::QueuedConnection);

    const MyThumbSettings *settings = MyThumbSettings::instance();
    const int stored = settings->view.layout;
    setVerticalTabs(settings->vTabs);
    // Also gives a place to the docks that the other layouts leave where they are.
    arrangeFree();
    if (stored != Free)
        apply(stored);
}

// The preview moves before apply(), because the arrangements ask the info pane which panels it has
// at that time.
void BrowserLayout::choose(int layout)
{
    const bool toStrip = layout == StripAbove || layout == StripBelow;
    // A reference into the settings, so it outlasts the session. It tells that a strip, not the
    // user, put the preview into the info pane; only then does leaving the strip detach it again.
    // Going from one strip to the other leaves it set.
    bool &stripTookPreview = MyThumbSettings::instance()->stripTookPreview;
    if (toStrip && parts.info->previewPanel()) {
        parts.info->attachPreviewPanel();
        parts.info->setCurrentTab(0);
        stripTookPreview = true;
    } else if (!toStrip && std::exchange(stripTookPreview, false)) {
        parts.info->dettachPreviewPanel();
    }
    apply(layout);
    giveFirstSizes();
}

void BrowserLayout::apply(int layout)
{
    parts.window->setUpdatesEnabled(false);
    // This asks about the old layout, the same question below about the new one. So leaving has to
    // come before current changes.
    if (isFilmStrip())
        leaveFilmStrip();
    // The arrangements show docks again, which ends the thumbnails-only view; its stored state
    // belongs to the old layout.
    stateWithDocks.clear();
    MyThumbSettings::instance()->view.layout = current = layout;
    if (isFilmStrip())
        arrangeFilmStrip(layout);
    else if (layout == Free)
        arrangeFree();
    else
        arrangeFixed(layout);
    parts.files->scrollToCurrent();
    parts.window->setUpdatesEnabled(true);
}

// The first dock takes the place in the area, the others become tabs on it, and it ends up in
// front. The list must not be empty.
void BrowserLayout::addAsTabs(Qt::DockWidgetArea area, const QList<QDockWidget *> &docks)
{
    for (QDockWidget *dock : docks) {
        dock->setFloating(false);
        if (dock == docks.first())
            parts.window->addDockWidget(area, dock);
        else
            parts.window->tabifyDockWidget(docks.first(), dock);
        dock->show();
    }
    docks.first()->raise();
}

void BrowserLayout::setCorners(const Qt::DockWidgetArea (&areas)[4])
{
    for (int corner = 0; corner < 4; ++corner)
        parts.window->setCorner(Qt::Corner(corner), areas[corner]);
}

void BrowserLayout::arrangeFree()
{
    const auto dock = [this](Docks::Dock which) { return parts.docks->dock(which); };
    setCorners({ top, top, bottom, bottom });
    for (QDockWidget *each : parts.docks->all()) {
        // A fixed layout leaves some docks merely closable, so the features are given back here.
        each->setFeatures(
            QDockWidget::DockWidgetClosable | QDockWidget::DockWidgetMovable | QDockWidget::DockWidgetFloatable);
    }
    addAsTabs(left, { dock(Docks::Folders), dock(Docks::Favorites), dock(Docks::CatalogFilter) });
    addAsTabs(bottom,
        { dock(Docks::Info), dock(Docks::Metadata), dock(Docks::Histogram), dock(Docks::Categories),
            dock(Docks::Sets) });
    for (QDockWidget *panel : parts.info->panels()) {
        panel->setFeatures(QDockWidget::DockWidgetClosable | QDockWidget::DockWidgetMovable);
        // One call for each panel, so that they stand beside the info tabs and not among them.
        addAsTabs(bottom, { panel });
    }
    // Comes last because it passes over floating docks, and by now each one is docked. It also
    // returns the titles a fixed layout took away, if the user wants titles.
    setPaneTitlesVisible(MyThumbSettings::instance()->showPaneTitle);
}

void BrowserLayout::arrangeFixed(int layout)
{
    const auto dock = [this](Docks::Dock which) { return parts.docks->dock(which); };
    // A stored number outside the table, such as 12, is arranged as layout 0.
    const FixedLayout &plan = fixedLayouts[layout >= 0 && layout < int(std::size(fixedLayouts)) ? layout : 0];
    for (Docks::Dock which : { Docks::Folders, Docks::Favorites, Docks::CatalogFilter, Docks::Info }) {
        dock(which)->setFloating(false);
        dock(which)->setFeatures(QDockWidget::DockWidgetClosable);
        setTitleVisible(dock(which), false);
    }
    setCorners(plan.corners);
    // Three calls make three places in the same area: the folder tabs, metadata and histogram.
    // giveFirstSizes() counts on this when it shares out the room.
    addAsTabs(plan.sources, { dock(Docks::Folders), dock(Docks::Favorites), dock(Docks::CatalogFilter) });
    addAsTabs(plan.sources, { dock(Docks::Metadata) });
    addAsTabs(plan.sources, { dock(Docks::Histogram) });

    if (plan.infoBeside)
        parts.window->addDockWidget(plan.info, dock(Docks::Info), Qt::Horizontal);
    else
        parts.window->addDockWidget(plan.info, dock(Docks::Info));
    dock(Docks::Info)->show();
    for (QDockWidget *tab : parts.info->panels() + QList{ dock(Docks::Categories), dock(Docks::Sets) })
        parts.window->tabifyDockWidget(dock(Docks::Info), tab);
    dock(Docks::Info)->raise();
    // After the info dock was raised, so a preview with its own dock ends up as the front tab.
    if (QDockWidget *preview = parts.info->previewPanel()) {
        preview->show();
        preview->raise();
    }
}

// The info pane itself leaves its dock for the central widget. The dock would be empty, so it is
// taken out of the window and its menu action is disabled until leaveFilmStrip().
void BrowserLayout::arrangeFilmStrip(int layout)
{
    const auto dock = [this](Docks::Dock which) { return parts.docks->dock(which); };
    parts.window->removeDockWidget(dock(Docks::Info));
    dock(Docks::Info)->toggleViewAction()->setEnabled(false);
    // The list pane is at index 0: inserting at 1 puts the info pane under the strip, at 0 above
    // it. The stretch of 1 gives it the height that the strip leaves.
    centralLayout->insertWidget(layout == StripAbove ? 1 : 0, parts.info, 1);
    parts.info->show();
    addAsTabs(left,
        { dock(Docks::Folders), dock(Docks::Favorites), dock(Docks::CatalogFilter), dock(Docks::Metadata),
            dock(Docks::Histogram), dock(Docks::Categories), dock(Docks::Sets) });
    fitFilmStrip();
}

void BrowserLayout::fitFilmStrip()
{
    if (!isFilmStrip())
        return;
    // Not isVisible(), which is false for everything until the window is shown. A bar of 28 and
    // thumbnails of 140 make a strip of 168.
    const int barHeight = parts.toolBar->isHidden() ? 0 : parts.toolBar->sizeHint().height();
    listPane->setFixedHeight(barHeight + parts.files->thumbSize(true).height());
}

// Puts the info pane back into its dock, but not the dock into the window: the arrangement that
// follows does that.
void BrowserLayout::leaveFilmStrip()
{
    QDockWidget *infoDock = parts.docks->dock(Docks::Info);
    centralLayout->removeWidget(parts.info);
    infoDock->setWidget(parts.info);
    infoDock->toggleViewAction()->setEnabled(true);
    // setFixedHeight() had set both limits, so both have to go.
    listPane->setMinimumHeight(0);
    listPane->setMaximumHeight(QWIDGETSIZE_MAX);
    parts.files->thumbSize(false);
}

// A given state is only kept here, and settle() applies it. In a fixed layout with titles switched
// on, nothing is done about them, since showing them all would return those that arrangeFixed()
// hides on purpose.
void BrowserLayout::restoreDocks(const QByteArray &state)
{
    stateWithDocks.clear();
    restoredState = state;
    if (current == Free && state.isEmpty())
        arrangeFree();
    else if (state.isEmpty())
        choose(current); // the preview has only now got its dock
    else if (current == Free || !MyThumbSettings::instance()->showPaneTitle)
        setPaneTitlesVisible(MyThumbSettings::instance()->showPaneTitle);
    settle();
}

QByteArray BrowserLayout::saveDocks() const
{
    // With all docks hidden, the window's own state would make the next start come up without
    // them.
    return showsThumbnailsOnly() ? stateWithDocks : parts.window->saveBars();
}

void BrowserLayout::settle()
{
    // First sizes also serve when the window refuses the state.
    if (restoredState.isEmpty() || !parts.window->restoreBars(restoredState))
        giveFirstSizes();
    // Its content is in the central widget, so a restored dock would be empty.
    if (isFilmStrip())
        parts.docks->dock(Docks::Info)->hide();
    // Docks that were squeezed for that moment would not grow back, and be narrower with each start.
    if (!restoredState.isEmpty() && parts.window->width() < sizeToCome(parts.window).width() - widestBorders)
        parts.window->installEventFilter(this);
}

// Waits for the maximized window to reach its width, less the borders: if 1920 is expected, 1896
// is enough. Then it settles once more and stops listening. It also stops if the window is no
// longer maximized. The event itself is passed on in every case.
bool BrowserLayout::eventFilter(QObject *window, QEvent *event)
{
    if (event->type() != QEvent::Resize)
        return false;
    if (!parts.window->window()->isMaximized()) {
        window->removeEventFilter(this);
    } else if (parts.window->width() >= sizeToCome(parts.window).width() - widestBorders) {
        settle();
        window->removeEventFilter(this);
    }
    return false;
}

// Sizes follow the font and are bounded both ways. With a line of 16 and room for 1920x1000, the
// side width is 320 (between 240 and 320) and the row height 333 (between 176 and 416).
void BrowserLayout::giveFirstSizes()
{
    QMainWindow *window = parts.window;
    const int line = window->fontMetrics().height();
    const QSize room = sizeToCome(window);
    const int sideWidth = qBound(15 * line, room.width() / 6, 20 * line);
    const int rowHeight = qBound(11 * line, room.height() / 3, 26 * line);
    QDockWidget *const folders = parts.docks->dock(Docks::Folders);
    QDockWidget *const info = parts.docks->dock(Docks::Info);

    for (QDockWidget *dock : { folders, info }) {
        const Qt::DockWidgetArea area = window->dockWidgetArea(dock);
        if (area == top || area == bottom)
            window->resizeDocks({ dock }, { rowHeight }, Qt::Vertical);
        else if (area != Qt::NoDockWidgetArea)
            window->resizeDocks({ dock }, { dock == info ? sideWidth * 3 / 2 : sideWidth }, Qt::Horizontal);
    }
    if (current != Free && !isFilmStrip()) {
        const QList<QDockWidget *> neighbours
            = { folders, parts.docks->dock(Docks::Metadata), parts.docks->dock(Docks::Histogram) };
        // Sources at the left are stacked and share the height. At the top they share the width,
        // with the info dock too if it is in the same row, as in layout 4.
        if (window->dockWidgetArea(folders) == left)
            window->resizeDocks(neighbours, { window->height() / 3, 9 * line, 7 * line }, Qt::Vertical);
        else if (window->dockWidgetArea(info) == top)
            window->resizeDocks(
                neighbours + QList{ info }, { sideWidth, sideWidth, sideWidth, 2 * sideWidth }, Qt::Horizontal);
        else
            window->resizeDocks(neighbours, { sideWidth * 3 / 2, sideWidth * 3 / 2, sideWidth }, Qt::Horizontal);
    }
    if (current == Free)
        sharePreviewWidth();
}

void BrowserLayout::sharePreviewWidth()
{
    const int half = parts.window->width() / 2;
    if (QDockWidget *preview = parts.info->previewPanel())
        parts.window->resizeDocks({ parts.docks->dock(Docks::Info), preview }, { half, half }, Qt::Horizontal);
}

void BrowserLayout::setPaneTitlesVisible(bool visible)
{
    for (QDockWidget *dock : parts.docks->all() + parts.info->panels()) {
        // A floating dock keeps its title, which the user needs to drag it.
        if (!dock->isFloating())
            setTitleVisible(dock, visible);
    }
    MyThumbSettings::instance()->showPaneTitle = visible;
}

void BrowserLayout::setListToolBarVisible(bool visible)
{
    parts.toolBar->setVisible(visible);
    MyThumbSettings::instance()->smallToolBar = visible;
    // The strip's fixed height includes the bar.
    fitFilmStrip();
}

void BrowserLayout::setVerticalTabs(bool vertical)
{
    // setDockOptions() replaces the whole set, so the options that don't change are named as well.
    QMainWindow::DockOptions options = QMainWindow::AnimatedDocks | QMainWindow::AllowTabbedDocks;
    parts.window->setDockOptions(options.setFlag(QMainWindow::VerticalTabs, vertical));
    MyThumbSettings::instance()->vTabs = vertical;
}

void BrowserLayout::toggleThumbnailsOnly()
{
    parts.window->setUpdatesEnabled(false);
    if (showsThumbnailsOnly()) {
        // Emptying stateWithDocks is what ends the mode.
        parts.window->restoreBars(std::exchange(stateWithDocks, {}));
    } else {
        // Has to come before the hiding, and while stateWithDocks is still empty, or saveDocks()
        // would not ask the window.
        stateWithDocks = saveDocks();
        for (QDockWidget *dock : parts.docks->all() + parts.info->panels())
            dock->hide();
    }
    parts.window->setUpdatesEnabled(true);
}

// The panels get their titles here whatever the setting says.
void BrowserLayout::detachPreview()
{
    parts.info->dettachPreviewPanel();
    for (QDockWidget *panel : parts.info->panels()) {
        setTitleVisible(panel, true);
        panel->setFeatures(QDockWidget::DockWidgetClosable | QDockWidget::DockWidgetMovable);
        parts.window->addDockWidget(bottom, panel);
        panel->show();
    }
    sharePreviewWidth();
}
