// The pane's tabs: which panels have one, which is filled, and the preview's own dock.
#include "views/info/previewinfo.h"

#include "items/model/itemmodel.h"
#include "items/model/itemselectionmodel.h"
#include "platform/session.h"
#include "views/info/infopanels.h"
#include "views/info/metadatainfoviews.h"
#include "views/picture/myview.h"
#include "widgets/abstractwindow.h"
#include "widgets/tabs/mytabwidgetex.h"

#include <QDockWidget>
#include <QScopedValueRollback>

// The order of the calls matters beyond the look of the tabs. setCurrentTab() takes its index into
// this list, and panelToShow() walks it from the front and keeps the last match, so a new panel
// has to go where its type fits between its neighbours.
void PreviewInfo::createPanels(bool withPreview)
{
    const auto add = [this](InfoPanel *panel) {
        infoPanels.emplace_back(panel);
        tabs->addTab(panel->widget(), panel->title());
    };
    if (withPreview) {
        // ownPreview is set while the argument is worked out, before add() runs. Methods that deal
        // with the preview test this pointer first, because a pane built without a preview has
        // neither it nor a view.
        add(ownPreview = new InfoPreviewPanel(this));
        previewView = ownPreview->view();
    }
    add(new InfoPropertiesPanel(this));
    add(new InfoHistogramPanel(this));
    add(new InfoExifPanel(this, InfoPanel::Exif, QT_TRANSLATE_NOOP("Panel", "EXIF"), ExifTab));
    add(new InfoIptcPanel(this, InfoPanel::Iptc, QT_TRANSLATE_NOOP("Panel", "IPTC-IIM"), IptcTab));
    add(new InfoXmpPanel(this, InfoPanel::Xmp, QT_TRANSLATE_NOOP("Panel", "XMP"), XmpTab));
    add(new InfoExifToolPanel(this, InfoPanel::ExifTool, QT_TRANSLATE_NOOP("Panel", "ExifTool"), ExifToolTab));
    add(new InfoMapPanel(this));
    if (!withPreview)
        add(new InfoCatPanel(this));
}

void PreviewInfo::showEvent(QShowEvent *event)
{
    QWidget::showEvent(event);
    checkChanges();
    updateAll();
    loadMissingPreview();
}

// 0, 1, or 2 for any more.
int PreviewInfo::selectedCount() const
{
    if (!itemModel || !selection)
        return 0;
    int count = 0;
    // The walk ends at the second file, so a selection of thousands costs no more than the rows up
    // to there. Rows without an item and the entry for the parent folder are not counted.
    for (int row : selectedRowNumbers(selection)) {
        const ItemData *item = itemModel->itemAt(row);
        if (item && !item->isParentEntry() && ++count == 2)
            break;
    }
    // With currentRowCounts, a current row stands in for an empty selection: nothing selected but
    // a valid current index gives 1, not 0.
    return count == 0 && currentRowCounts && selection->currentIndex().isValid() ? 1 : count;
}

void PreviewInfo::resetPanels()
{
    for (const auto &panel : infoPanels)
        panel->check(nullptr, false);
}

void PreviewInfo::updatePanels()
{
    // The order counts here: panels are emptied before they are checked anew, and severalSelected
    // must be up to date before panelToShow() uses it to pick the remembered tab. Both happen even
    // while the pane is hidden.
    resetPanels();
    const int selected = selectedCount();
    severalSelected = selected > 1;
    if (!isVisible()) {
        // The preview may be on screen without us; the others wait for showEvent.
        if (ownPreview)
            ownPreview->check(currentItem(), selected == 1);
        return;
    }

    {
        // Hiding a tab can bring another to the front. The flag keeps onTabCurrentChanged() from
        // taking that for the user's choice, and since the slot then fills nothing either,
        // refreshCurrentPanel() is called by hand further down.
        const QScopedValueRollback<bool> quiet(arrangingTabs, true);
        // Has to be read before the tabs change, since the panel in front may be about to lose its
        // tab.
        InfoPanel *before = currentPanel();
        showPanelsWithData(selected);
        if (InfoPanel *panel = showAlwaysTabs ? nullptr : panelToShow(before))
            tabs->setCurrentWidget(panel->widget());
    }
    tabs->setVisible((currentItem() || showAlwaysTabs) && tabs->count() > 0);
    refreshCurrentPanel();
}

bool PreviewInfo::showsPanel() const
{
    // Asks for the widget's own hidden flag rather than isVisible(), which would also be false
    // whenever a parent is not on screen.
    return !tabs->isHidden();
}

void PreviewInfo::showPanelsWithData(int selected)
{
    ItemData *item = currentItem();
    // Without an item the tabs are out of sight. Left as they are, they needn't be put back for the next file.
    if (!item && !showAlwaysTabs)
        return;
    for (const auto &panel : infoPanels) {
        // A detached preview stays wanted with its bit cleared, so that it is still checked. For
        // an unwanted panel the && below skips check(), which leaves it as resetPanels() did;
        // showAlwaysTabs doesn't bring such a panel back.
        const bool wanted = (tabMask & panel->bit) || panel->detached;
        const bool hasData = wanted && selected > 0 && panel->check(item, selected == 1);
        panel->shown = wanted && (hasData || showAlwaysTabs || panel.get() == ownPreview);
        setPanelTab(*panel, panel->shown);
    }
}

void PreviewInfo::setPanelTab(const InfoPanel &panel, bool visible)
{
    // The preview may be on loan to its dock or to another part of the window.
    if (isAncestorOf(panel.widget()))
        tabs->setTabVisible(panel.widget(), visible);
}

// The one last chosen with as many files, or else the nearest before it that has a tab.
InfoPanel *PreviewInfo::panelToShow(InfoPanel *before) const
{
    // The bool serves as the index: slot 0 for one file or none, slot 1 for several. A negative
    // entry means that nothing has been chosen yet for that case, and then the panel that was in
    // front decides.
    const int wantedType = lastPanelType[severalSelected] >= 0 ? lastPanelType[severalSelected]
        : before                                               ? before->type
                                                               : InfoPanel::Preview;
    InfoPanel *found = nullptr;
    // Relies on types that rise along the list. With tabs of types 1, 3 and 5 and type 4 wanted,
    // the loop ends on 3; with 0 wanted it stays on 1, taken only because nothing had been found.
    // Without any tab the result is null.
    for (const auto &panel : infoPanels) {
        if (tabs->indexOf(panel->widget()) >= 0 && (!found || panel->type <= wantedType))
            found = panel.get();
    }
    return found;
}

InfoPanel *PreviewInfo::currentPanel() const
{
    for (const auto &panel : infoPanels) {
        if (panel->widget() == tabs->currentWidget())
            return panel.get();
    }
    return nullptr;
}

void PreviewInfo::refreshCurrentPanel()
{
    // Only the panel in front is filled. The others have merely been checked for data and get
    // their turn when their tab is chosen.
    InfoPanel *panel = currentPanel();
    ItemData *item = currentItem();
    if (!panel || !item || !isVisible())
        return;
    panel->refresh(item);
}

void PreviewInfo::onTabCurrentChanged()
{
    const InfoPanel *panel = currentPanel();
    if (arrangingTabs || !panel || !isVisible())
        return;
    // Only what the user chooses: it comes back with the next photo that has it.
    lastPanelType[severalSelected] = panel->type;
    refreshCurrentPanel();
}

void PreviewInfo::setCurrentTab(int idx)
{
    // The index counts all panels, not just the tabs in sight. One that is out of range or belongs
    // to a panel not shown falls back to the first panel, so createPanels() must have run before.
    const bool exists = idx >= 0 && idx < int(infoPanels.size()) && infoPanels[idx]->shown;
    const InfoPanel &panel = *infoPanels[exists ? idx : 0];
    // Without a file there are no tabs yet.
    lastPanelType[severalSelected] = panel.type;
    if (tabs->indexOf(panel.widget()) >= 0)
        tabs->setCurrentWidget(panel.widget());
}

// The full image has taken the place of its reduced copy; nothing else is different.
void PreviewInfo::renewHistogram()
{
    for (const auto &panel : infoPanels) {
        if (panel->type == InfoPanel::Histogram && panel->shown)
            panel->check(currentItem(), !severalSelected);
    }
    refreshCurrentPanel();
}

void PreviewInfo::hidePreviewTab()
{
    if (!ownPreview)
        return;
    // Muted for the same reason as in updatePanels(); the tab that moves up to the front is then
    // filled here.
    const QScopedValueRollback<bool> quiet(arrangingTabs, true);
    setPanelTab(*ownPreview, false);
    refreshCurrentPanel();
}

void PreviewInfo::layOutTabs()
{
    checkChanges();
    tabs->setTabBarVisible(tabBarVisible);
    updatePanels();
}

void PreviewInfo::announceTabs()
{
    emit tabVisibilityChanged(tabMask, !previewDock);
}

void PreviewInfo::setVisibleTabs(quint32 mask)
{
    // The mask is stored before the dock is shown or hidden. onPreviewVisibilityChanged() then
    // works out the same mask and stays silent, and the change is announced once, at the end.
    tabMask = mask;
    layOutTabs();
    if (previewDock)
        platform::setPanelVisible(previewDock, mask & PreviewTab);
    loadMissingPreview();
    announceTabs();
}

void PreviewInfo::setUseTabs(bool on)
{
    if (std::exchange(tabBarVisible, on) != on)
        layOutTabs();
}

void PreviewInfo::setPreviewVisible(bool on)
{
    if (ownPreview)
        ownPreview->setStripEnabled(on);
}

void PreviewInfo::onTabContextMenu(const QPoint &position)
{
    // popup() returns at once, so the menu lives on the heap and deletes itself when it closes.
    // The action takes a copy of the bit because the loop is long over when it is triggered.
    auto *menu = new QMenu(this);
    menu->setAttribute(Qt::WA_DeleteOnClose);
    for (const auto &panel : infoPanels) {
        const quint32 bit = panel->bit;
        if (bit == FixedTab || bit == CategoriesTab)
            continue;
        QAction *action = menu->addAction(panel->title(), this, [this, bit] { onTabVisibilityMenu(bit); });
        action->setCheckable(true);
        action->setChecked(tabMask & bit);
    }
    menu->popup(tabs->mapToGlobal(position));
}

void PreviewInfo::onTabVisibilityMenu(quint32 bit)
{
    // Flips just this bit: 0x7 with bit 0x2 becomes 0x5, and the next time 0x7 again.
    tabMask ^= bit;
    layOutTabs();
    announceTabs();
}

QDockWidget *PreviewInfo::previewPanel() const
{
    return previewDock;
}

QList<QDockWidget *> PreviewInfo::panels() const
{
    return previewDock ? QList<QDockWidget *>{ previewDock } : QList<QDockWidget *>();
}

void PreviewInfo::dettachPreviewPanel()
{
    detachPreviewInto(nullptr);
}

void PreviewInfo::detachPreviewInto(QMainWindow *mainWindow)
{
    // Looks two levels up, which finds the main window when the pane sits in a widget placed
    // directly in it, such as a dock. With any other nesting the cast gives null and nothing is
    // detached.
    if (!mainWindow && parentWidget())
        mainWindow = qobject_cast<QMainWindow *>(parentWidget()->parentWidget());
    if (!mainWindow || !ownPreview || previewDock)
        return;

    // Must come before the view moves: setPanelTab() ignores a widget that is no longer inside the
    // pane, and the empty tab would stay.
    hidePreviewTab();
    ownPreview->detached = true;
    previewDock = new QDockWidget(ownPreview->title(), mainWindow);
    // QMainWindow finds its docks by object name when it saves and restores their layout.
    previewDock->setObjectName(ownPreview->key + "Dock");
    previewDock->setWidget(previewView);
    // Qt hides a widget when it gets a new parent.
    previewView->show();
    connect(previewDock, &QDockWidget::visibilityChanged, this, &PreviewInfo::onPreviewVisibilityChanged);
    mainWindow->addDockWidget(Qt::BottomDockWidgetArea, previewDock);
    announceTabs();
    tabs->setCurrentIndex(0);
}

void PreviewInfo::attachPreviewPanel()
{
    if (!previewDock)
        return;
    // Deleting a visible dock hides it first, and that must not reach onPreviewVisibilityChanged()
    // as if the user had closed it.
    previewDock->disconnect(this);
    // The dock would delete the view along with its other children. Back under the pane, the view
    // is also within reach of setPanelTab() again.
    previewView->setParent(this);
    delete previewDock;
    ownPreview->detached = false;
    // Closing the dock may have cleared the bit, and without it the preview would get no tab.
    tabMask |= PreviewTab;
    layOutTabs();
    loadMissingPreview();
    announceTabs();
}

void PreviewInfo::onPreviewVisibilityChanged(bool visible)
{
    // A dock also says "not visible" when it goes behind another one, or with its whole window.
    const quint32 mask = visible || AbstractWindow::isOpen(previewDock) ? tabMask | PreviewTab : tabMask & ~PreviewTab;
    if (mask != tabMask && (visible || previewDock->parentWidget()->isVisible())) {
        tabMask = mask;
        announceTabs();
    }
    if (visible)
        loadMissingPreview();
}

void PreviewInfo::restoreState(QMainWindow *mainWindow, QSettings &settings)
{
    if (ownPreview)
        previewView->setFit(settings.value("Preview/fit", 1).toInt());
    trees.alternateColor = settings.value("Preview/altColor").value<QColor>();
    const QByteArray expanded = settings.value("Preview/info").toByteArray();
    // The states are taken only if there is exactly one byte for each slot; an array of another
    // length, or none, leaves the groups as they are.
    for (int i = 0; expanded.size() == InfoTreeState::slotCount && i < expanded.size(); ++i)
        trees.groups[i].expanded = expanded[i] != 0;
    trees.columnWidth = settings.value("Preview/infoWidth", 0).toInt();
    showAlwaysTabs = settings.value("Preview/showAlwaysTabs", false).toBool();
    tabBarVisible = settings.value("Preview/tabs", true).toBool();
    tabMask = settings.value("Preview/vTab", 0xFF7D).toUInt();
    if (settings.value("Preview/prevDocked", true).toBool()) {
        detachPreviewInto(mainWindow);
    } else {
        // Set here as well, because attachPreviewPanel() returns at once when there is no dock to
        // take back.
        tabMask |= PreviewTab;
        attachPreviewPanel();
    }

    layOutTabs();
    if (showAlwaysTabs)
        tabs->setCurrentIndex(0);
    announceTabs();
}

void PreviewInfo::saveState(QSettings &settings) const
{
    QByteArray expanded;
    for (const InfoGroupSlot &group : trees.groups)
        expanded.append(char(group.expanded));
    settings.setValue("Preview/info", expanded);
    settings.setValue("Preview/infoWidth", trees.columnWidth);
    settings.setValue("Preview/showAlwaysTabs", showAlwaysTabs);
    settings.setValue("Preview/tabs", tabBarVisible);
    settings.setValue("Preview/vTab", tabMask);
    // A pane without its own preview leaves these two settings as they were stored.
    if (ownPreview && previewView) {
        settings.setValue("Preview/prevDocked", !previewDock.isNull());
        settings.setValue("Preview/fit", previewView->fitMode());
    }
}
