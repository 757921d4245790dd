/*
 * Lays a thumbnail strip along the top and an info pane along the right of a window, both made on
 * first use. Each sits in a frame with a pin: unpinned it floats over the window and hide() puts
 * it away, pinned it moves into splitters built around the central widget. closePanels undoes all
 * of this, so it has to put back the central widget and the state of the model that the strip
 * borrowed.
 */
#include "views/picture/viewautohidepanel.h"

#include "core/viewsettings.h"
#include "items/model/itemmodel.h"
#include "items/model/itemselectionmodel.h"
#include "views/filelist/thumbstrip.h"
#include "views/info/previewinfo.h"
#include "views/picture/myview.h"
#include "widgets/theme/theme.h"

#include <QScopedValueRollback>
#include <QSplitter>
#include <QStylePainter>

namespace {

class AutoHideButton : public QAbstractButton {
public:
    explicit AutoHideButton(QWidget *parent)
        : QAbstractButton(parent)
    {
        setAttribute(Qt::WA_Hover);
        setFocusPolicy(Qt::NoFocus);
        setCursor(Qt::ArrowCursor);
        setToolTip(QCoreApplication::translate("AutoHideButton", "Pin"));
        setCheckable(true);
        setFixedSize(style()->pixelMetric(QStyle::PM_TabCloseIndicatorWidth, nullptr, this),
            style()->pixelMetric(QStyle::PM_TabCloseIndicatorHeight, nullptr, this));
    }

private:
    void paintEvent(QPaintEvent *) override
    {
        QStyleOption option;
        option.initFrom(this);
        option.state |= QStyle::State_AutoRaise;
        // The frame stands out only under the mouse, and not while the button is pressed or
        // checked.
        option.state.setFlag(QStyle::State_Raised, isEnabled() && underMouse() && !isChecked() && !isDown());
        option.state.setFlag(QStyle::State_On, isChecked());
        option.state.setFlag(QStyle::State_Sunken, isDown());
        QStylePainter painter(this);
        painter.drawPrimitive(QStyle::PE_FrameButtonTool, option);

        static const QLine pin[]
            = { { 4, 1, 8, 1 }, { 4, 2, 4, 6 }, { 7, 2, 7, 6 }, { 8, 2, 8, 6 }, { 3, 7, 9, 7 }, { 6, 8, 6, 10 } };
        painter.setPen(isDarkInterface() ? Qt::white : Qt::black);
        // The pin is drawn in a box of 12 x 12, which is centred here: a button 16 pixels wide
        // moves it by 2.
        painter.translate((width() - 12) / 2, (height() - 12) / 2);
        painter.drawLines(pin, std::size(pin));
    }
};

} // namespace

// Until the user has chosen a width, names and dates fit whatever the font is.
int ViewAutoHidePanel::infoPanelWidth() const
{
    constexpr int untouched = 320;
    const int stored = ViewSettings::instance()->autoHidePanelWidth;
    // A width below 1 gives 256. The untouched 320 grows with the font: a font height of 16 gives
    // 416, while 12 gives 312 and so stays at 320. Other widths are used as stored.
    return stored < 1 ? 256 : stored == untouched ? qMax(stored, 26 * window->fontMetrics().height()) : stored;
}

bool ViewAutoHidePanel::Panel::isPinned() const
{
    // Before a panel is made and after closePanels its frame is null, and the pin must not be
    // touched then.
    return frame && pin->isChecked();
}

ViewAutoHidePanel::ViewAutoHidePanel(QMainWindow *window, MyView *view)
    : QObject(window)
    , window(window)
    , view(view)
    , central(window->centralWidget())
{
}

ViewAutoHidePanel::Panel ViewAutoHidePanel::createPanel(QWidget *content, void (ViewAutoHidePanel::*onPinned)(bool))
{
    Panel panel;
    panel.frame = new QWidget(window);
    // The frame floats over the image, which would otherwise show through its gaps.
    panel.frame->setAutoFillBackground(true);
    panel.pin = new AutoHideButton(panel.frame);
    connect(panel.pin, &QAbstractButton::toggled, this, onPinned);

    auto *layout = new QVBoxLayout(panel.frame);
    layout->setContentsMargins(0, 0, 0, 0);
    layout->setSpacing(1);
    layout->addWidget(panel.pin, 0, Qt::AlignRight);
    layout->addWidget(content);
    return panel;
}

void ViewAutoHidePanel::openThumbPanel(ItemModel *model, ItemSelectionModel *selection, const QString &file)
{
    // The model and the selection count only on the call that builds the strip. Later calls just
    // show it and follow the file.
    if (!strip) {
        stripSource = model;
        // Saved before the strip switches the mode, so that closePanels can restore it. Loading
        // stops here and starts again there.
        sourceDrewThumbnails = model->thumbnailMode();
        model->stopLoading();
        strip = new ThumbStrip;
        strip->setPosition(ThumbStrip::Horizontal);
        // The keys go on working on the image.
        strip->setFocusPolicy(Qt::NoFocus);
        thumbPanel = createPanel(strip, &ViewAutoHidePanel::onThumbAutoHide);
        thumbPanel.frame->resize(window->width(), thumbPanel.frame->sizeHint().height());
        strip->setModel(model, selection);
        // This goes to the model that the strip really uses, which need not be the one passed in;
        // followFile makes the same distinction.
        strip->itemModel()->setThumbnailMode(true);
        strip->itemModel()->setThumbnailsEnabled(true);
        // A choice is reported only when no selection model was passed in, and not when followFile
        // itself moved the current item.
        connect(strip->selectionModel(), &QItemSelectionModel::currentChanged, this, [=](const QModelIndex &index) {
            if (const ItemData *item = ItemModel::itemOf(index); item && !selection && !following)
                emit fileChosen(item->filePath());
        });
    }
    thumbPanel.frame->raise();
    thumbPanel.frame->show();
    // Must come after show(), because followFile does nothing while the frame is invisible.
    followFile(file);
}

void ViewAutoHidePanel::followFile(const QString &file)
{
    if (!strip || !thumbPanel.frame->isVisible())
        return;
    // Selecting the file changes the current item. Without the guard, that would report the file
    // already on display as a new choice. The old value returns when the function ends.
    const QScopedValueRollback<bool> guard(following, true);
    if (strip->itemModel() != stripSource)
        static_cast<ItemSelectionModel *>(strip->selectionModel())->selectFilename(file);
    strip->scrollTo(strip->currentIndex());
}

void ViewAutoHidePanel::openInfoPanel(ItemModel *model, ItemSelectionModel *selection)
{
    if (!infoPane) {
        infoPane = new PreviewInfo(nullptr, view);
        infoPane->setModel(model, selection);
        infoPane->setUseTabs(true);
        infoPanel = createPanel(infoPane, &ViewAutoHidePanel::onInfoAutoHide);
        infoPane->setVisibleTabs(ViewSettings::instance()->autoHidePanelFlags);
    } else if (infoPanel.frame->isVisible()) {
        return;
    }
    // Only a pinned strip takes room from the pane; a floating one is overlapped. In a window of
    // 1000 x 700 with a pinned strip 120 high, a pane 320 wide gets (680, 120) and a size of 320 x
    // 580.
    const int top = thumbPanel.isPinned() ? thumbPanel.frame->height() : 0;
    infoPanel.frame->setGeometry(window->width() - infoPanelWidth(), top, infoPanelWidth(), window->height() - top);
    infoPanel.frame->raise();
    infoPanel.frame->show();
    infoPane->setItem(selection->currentItem(), true);
}

void ViewAutoHidePanel::hide()
{
    for (const Panel &panel : { thumbPanel, infoPanel }) {
        // Pinned panels stay. The focus goes back to the view only if something was really hidden.
        if (panel.frame && !panel.isPinned() && panel.frame->isVisible()) {
            panel.frame->hide();
            view->setFocus();
        }
    }
}

void ViewAutoHidePanel::createSplitters()
{
    // Built at the first pinning and kept after unpinning, until closePanels takes them away.
    if (verticalSplitter)
        return;
    verticalSplitter = new QSplitter(Qt::Vertical);
    horizontalSplitter = new QSplitter(Qt::Horizontal, verticalSplitter);
    // The widget is taken out first, because setCentralWidget would delete the one it replaces.
    horizontalSplitter->addWidget(window->takeCentralWidget());
    central->show();
    window->setCentralWidget(verticalSplitter);
    connect(horizontalSplitter, &QSplitter::splitterMoved, this, [this] {
        // With the info pane unpinned, the last size would be that of the central widget and not
        // the pane's width.
        if (horizontalSplitter->count() == 2)
            ViewSettings::instance()->autoHidePanelWidth = horizontalSplitter->sizes().last();
    });
    view->setFocus();
}

void ViewAutoHidePanel::letFloat(const Panel &panel)
{
    panel.frame->hide();
    // Leaves the splitter for the window. Qt hides a widget that gets a new parent, so the panel
    // stays out of sight until it is opened again.
    panel.frame->setParent(window);
    view->setFocus();
}

void ViewAutoHidePanel::onThumbAutoHide(bool pinned)
{
    // Read before the frame moves to another parent, as both branches need the height it had until
    // now.
    const int height = thumbPanel.frame->height();
    if (pinned) {
        createSplitters();
        verticalSplitter->insertWidget(0, thumbPanel.frame);
        verticalSplitter->setSizes({ height, window->height() - height });
    } else {
        letFloat(thumbPanel);
        thumbPanel.frame->setGeometry(0, 0, window->width(), height);
    }
}

void ViewAutoHidePanel::onInfoAutoHide(bool pinned)
{
    if (pinned) {
        createSplitters();
        // Goes in at the right end, so the width that is stored after a drag, the last of the
        // sizes, is this pane's.
        horizontalSplitter->addWidget(infoPanel.frame);
        horizontalSplitter->setSizes({ window->width() - infoPanelWidth(), infoPanelWidth() });
    } else {
        letFloat(infoPanel);
    }
}

void ViewAutoHidePanel::closePanels()
{
    if (strip) {
        // Comes first, or taking the model away could report a change of the current item as a
        // file choice.
        strip->selectionModel()->disconnect(this);
        strip->setModel(nullptr, nullptr);
        strip = nullptr;
        // The strip and the pin are children of the frame and go with it. The exchange empties the
        // panel first, so isPinned and hide find no stale pointer.
        delete std::exchange(thumbPanel, {}).frame;
        if (stripSource) {
            stripSource->setThumbnailMode(sourceDrewThumbnails);
            stripSource->startLoading();
        }
    }
    if (infoPane) {
        // Pending changes are dealt with while the pane still has its model and item, and the tabs
        // are stored before the pane is deleted.
        infoPane->checkChangesNow();
        ViewSettings::instance()->autoHidePanelFlags = infoPane->visibleTabs();
        infoPane->setModel(nullptr, nullptr);
        infoPane = nullptr;
        delete std::exchange(infoPanel, {}).frame;
    }
    if (verticalSplitter) {
        // The central widget leaves the splitter first; the window then deletes the one that it replaces.
        central->setParent(window);
        window->setCentralWidget(central);
        central->show();
        // With these null, the next pinning builds new splitters. The horizontal one is a child of
        // the vertical one and is deleted with it.
        verticalSplitter = horizontalSplitter = nullptr;
    }
}

#include "moc_viewautohidepanel.cpp"
