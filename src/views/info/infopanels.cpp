/*
 * Implements the pages of the information pane, which share one life cycle. check() empties a
 * filled page and asks hasDataFor() whether the page applies to the new item; refresh() then fills
 * it, at most once until the next check. Apart from the preview, the pages create their views at
 * the first fill and place them with embed(). Edits leave through commit(): the preview writes
 * rating and label into the model, while the properties and category pages call on their views.
 */
#include "views/info/infopanels.h"

#include "core/mythumbsettings.h"
#include "items/model/itemmodel.h"
#include "views/categories/infocategoryview.h"
#include "views/filelist/myhistogram.h"
#include "views/info/gpsmapwidget.h"
#include "views/info/infopropertiesview.h"
#include "views/info/previewinfo.h"
#include "views/info/previewpanelfilter.h"
#include "views/picture/mybitmapview.h"
#include "views/picture/myview.h"

#include <QTabBar>

InfoPanel::InfoPanel(PreviewInfo *pane, Type type, const char *key, quint32 bit, QWidget *widget)
    : type(type)
    , key(key)
    , bit(bit)
    , pane(pane)
    , page(widget ? widget : new QWidget(pane))
{
}

InfoPanel::~InfoPanel()
{
    // This also deletes a widget that was handed to the constructor, so the panel owns it from
    // then on.
    delete page;
}

QString InfoPanel::title() const
{
    // The key is translated at each call, in the same context in which the subclasses mark their
    // titles.
    return QCoreApplication::translate("Panel", key.constData());
}

bool InfoPanel::check(ItemData *item, bool singleFile)
{
    // empty() runs only after a fill(), which is why the subclasses can use their views there
    // without a null test. The old content goes before the new item is examined.
    if (std::exchange(filled, false))
        empty();
    return hasData = hasDataFor(item, singleFile);
}

void InfoPanel::refresh(ItemData *item)
{
    // The flag is set only when there is data, so a page that does not apply is never emptied
    // either.
    if (hasData && !std::exchange(filled, true))
        fill(item);
}

void InfoPanel::embed(QWidget *view)
{
    auto *layout = new QHBoxLayout(page);
    layout->setContentsMargins(0, 0, 0, 0);
    layout->addWidget(view);
    view->show();

    // Made so late, it would come last in the window's tab order.
    QWidget *before = pane->findChild<QTabBar *>();
    // The chain starts at the tab bar, and each widget that takes the Tab key follows the one
    // before it: tab bar, view, then the view's children.
    for (QWidget *stop : QWidgetList{ view } + view->findChildren<QWidget *>()) {
        if (stop->focusPolicy() & Qt::TabFocus) {
            QWidget::setTabOrder(before, stop);
            before = stop;
        }
    }
}

// The base class is constructed first and already holds the MyView as its page, so view() can be
// used to create the strip.
InfoPreviewPanel::InfoPreviewPanel(PreviewInfo *pane)
    : InfoPanel(pane, Preview, QT_TRANSLATE_NOOP("Panel", "Preview"), PreviewInfo::FixedTab, new MyView(pane))
    , strip(new PreviewPanelFilter(view()->bitmapView()))
{
    view()->bitmapView()->setFocusPolicy(Qt::NoFocus);
    // At once, so that the thumbnail shows it and no refresh of the pane can lose it.
    QObject::connect(strip, &PreviewPanelFilter::edited, pane, &PreviewInfo::checkChanges);
}

MyView *InfoPreviewPanel::view() const
{
    // The cast holds because the constructor passes a MyView as the page.
    return static_cast<MyView *>(widget());
}

void InfoPreviewPanel::setStripEnabled(bool on)
{
    if (strip)
        strip->setActive(on);
}

bool InfoPreviewPanel::hasDataFor(ItemData *item, bool singleFile)
{
    const bool hasFile = item && singleFile;
    // The path records which file the strip stands for, so that commit() can find its row even
    // after the selection has moved on.
    stripPath = hasFile ? item->filePath() : QString();
    // The value -1 stands for no single file.
    if (strip)
        strip->setValues(hasFile ? item->rating() : -1, hasFile ? item->colorLabel() : -1);
    return hasFile;
}

void InfoPreviewPanel::commit(ItemModel *model, const ItemSelection &selection)
{
    // The changes are taken before the selection is tested, so those made without exactly one
    // selected file are dropped here.
    const int changes = strip ? strip->takeChanges() : 0;
    if (!changes || selection.count() != 1)
        return;
    // The preview lags behind the selection, and the click was for the picture on show.
    const int row = model->indexOfFilePath(stripPath).row();
    // Both values are read before the model is touched, so that a setValues() set off by the first
    // write cannot alter the second.
    const int rating = strip->rating(), label = strip->colorLabel();
    if (changes & PreviewPanelFilter::RatingChanged)
        model->setRatingAt(row, rating);
    if (changes & PreviewPanelFilter::LabelChanged)
        model->setColorLabelAt(row, label);
}

InfoHistogramPanel::InfoHistogramPanel(PreviewInfo *pane)
    : InfoPanel(pane, Histogram, QT_TRANSLATE_NOOP("Panel", "Histogram"), PreviewInfo::HistogramTab)
{
}

bool InfoHistogramPanel::hasDataFor(ItemData *item, bool singleFile)
{
    // The histogram is computed from the pane's loaded picture, so having a file is not enough.
    return item && singleFile && pane->currentImage();
}

void InfoHistogramPanel::fill(ItemData *)
{
    if (!histogram) {
        histogram = new MyHistogram(widget());
        histogram->setMovable(false);
        // The chosen mode goes into the shared settings and is read back at each fill, so it
        // carries over from file to file.
        QObject::connect(histogram, &MyHistogram::modeChanged, histogram,
            [](int mode) { MyThumbSettings::instance()->histogramMode = mode; });
        embed(histogram);
    }
    // The member holds on to the bitmap for as long as the histogram has a pointer from it.
    picture = pane->currentBitmap();
    histogram->setBackgroundMode(MyThumbSettings::instance()->histogramMode);
    histogram->setPicture(picture.zovBitmap());
}

void InfoHistogramPanel::empty()
{
    // The histogram lets go of its pointer before the bitmap is released; the reverse order could
    // leave it dangling.
    histogram->setPicture(nullptr);
    picture.clear();
}

void InfoTreePanel::fill(ItemData *item)
{
    if (!view)
        embed(view = createView());
    // The item is dereferenced untested, so refresh() has to be given the same item that check()
    // accepted.
    view->fill(*item);
}

void InfoTreePanel::empty()
{
    view->clearGroups();
}

InfoPropertiesPanel::InfoPropertiesPanel(PreviewInfo *pane)
    : InfoTreePanel(pane, Properties, QT_TRANSLATE_NOOP("Panel", "Properties"), PreviewInfo::FixedTab)
{
}

bool InfoPropertiesPanel::hasDataFor(ItemData *item, bool singleFile)
{
    return item && singleFile;
}

InfoTreeView *InfoPropertiesPanel::createView() const
{
    return new InfoPropertiesView(pane);
}

void InfoPropertiesPanel::commit(ItemModel *, const ItemSelection &)
{
    // Until the page is first filled there is no view and so no open editor. The cast relies on
    // createView() above.
    if (view)
        static_cast<InfoPropertiesView *>(view.data())->commitEditor();
}

InfoMapPanel::InfoMapPanel(PreviewInfo *pane)
    : InfoPanel(pane, Map, QT_TRANSLATE_NOOP("Panel", "Map"), PreviewInfo::MapTab)
{
}

bool InfoMapPanel::hasDataFor(ItemData *item, bool singleFile)
{
    // The metadata is read last, and only for a single file.
    return item && singleFile && InfoGPSMapView::hasPosition(*pane);
}

void InfoMapPanel::fill(ItemData *)
{
    // The map is costly to start, so it waits for the first file with a position.
    if (!map)
        embed(map = new InfoGPSMapView(widget()));
    // embed() has shown the map, and a fill after empty() finds it hidden, so visibility is set
    // each time and follows whether the position could be read.
    map->setVisible(map->showPosition(*pane));
}

void InfoMapPanel::empty()
{
    // The map is hidden and not destroyed, so the next fill can use it again.
    map->hide();
}

InfoCatPanel::InfoCatPanel(PreviewInfo *pane)
    : InfoPanel(pane, Categories, QT_TRANSLATE_NOOP("Panel", "Categories"), PreviewInfo::CategoriesTab)
{
}

bool InfoCatPanel::hasDataFor(ItemData *item, bool)
{
    // Categories can be shown for several files at once, so singleFile is ignored.
    return item && pane->selectionModel();
}

void InfoCatPanel::fill(ItemData *)
{
    if (!view) {
        view = new InfoCategoryView(widget());
        view->setCompact(true);
        view->setEditable(false);
        embed(view);
    }
    // The selection model is fetched from the pane at every fill and not kept here.
    view->ensureModel(SelectionSource(pane->selectionModel()));
}

void InfoCatPanel::commit(ItemModel *, const ItemSelection &)
{
    // A page that was never filled has no view and nothing to save.
    if (view)
        view->checkAndSave();
}
