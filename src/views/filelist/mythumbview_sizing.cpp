// The size of a MyThumbView's thumbnails. The cells follow the slider at once; the thumbnails are fetched
// again when it has come to rest, those on the screen first and the others when they come there.
#include "views/filelist/mythumbview.h"

#include "core/mythumbsettings.h"
#include "items/model/itemmodel.h"
#include "items/model/thumbnailmemory.h"
#include "views/filelist/detaildelegates.h"
#include "views/filelist/mythumbitemdelegate.h"
#include "views/filelist/mythumblistview.h"
#include "views/filelist/mythumbtreeview.h"
#include "widgets/dlgmessage.h"

#include <QHeaderView>
#include <QScrollBar>

static const int delayAfterDrag = 800;
static const int delayAfterFit = 200;

QSize MyThumbView::currentThumbSize() const
{
    const ThumbAppearance &appearance = MyThumbSettings::instance()->appearance;
    return { appearance.displayWidth, appearance.displayHeight };
}

void MyThumbView::applyThumbSize(int width, int height, bool reload)
{
    if (QSize(width, height) == currentThumbSize())
        return;
    if (reload)
        files->stopLoading();
    ThumbAppearance &appearance = MyThumbSettings::instance()->appearance;
    appearance.displayWidth = width;
    appearance.displayHeight = height;
    updateSpacing();
    thumbDetails->setIconSize({ width, height });
    if (reload) {
        thumbDelegate->updateFonts();
        detailDelegate->resetLineHeight();
        ThumbnailMemory::instance()->outdate();
        files->startLoading();
    }
    scrollToCurrent();
}

QSize MyThumbView::cellSize() const
{
    const int around = 2 * MyThumbSettings::instance()->appearance.itemSpacing + 6;
    return thumbDelegate->sizeHint({}, {}) + QSize(around, around);
}

void MyThumbView::setThumbSize(int value)
{
    MyThumbSettings *settings = MyThumbSettings::instance();
    if (settings->useThumbSize) {
        const int extent = value * 720 / 1000;
        applyThumbSize(int(extent * 1.33333 + 64.0), extent + 64, !sliderDragging);
    } else {
        settings->thumbsPerColumn = value;
        fitThumbnailsToWidth(!sliderDragging);
    }
}

void MyThumbView::setThumbSizeStart()
{
    sliderDragging = true;
    thumbnailUpdateTimer.stop();
}

void MyThumbView::setThumbSizeEnd()
{
    MyThumbSettings *settings = MyThumbSettings::instance();
    const QSize size = currentThumbSize();
    const CatalogSettings &catalog = settings->catalog;
    if (catalog.useCatalog && (size.width() > catalog.thumbWidth || size.height() > catalog.thumbHeight)) {
        DlgMessage::ask(this, QString(),
            tr("Size of cached thumbnails is smaller than chosen one. \nYou can change it in Settings › Catalog."),
            DlgMessage::CachedThumbnailsSmaller, DlgMessage::Notice);
    }
    if (settings->useThumbSize)
        settings->thumbSize = size;
    scheduleThumbnailUpdate(delayAfterDrag);
    scrollToCurrent();
}

void MyThumbView::scheduleThumbnailUpdate(int ms)
{
    thumbnailUpdateTimer.start(ms);
}

void MyThumbView::onThumbSizeUpdate()
{
    sliderDragging = false;
    files->stopLoading();
    ThumbnailMemory::instance()->outdate();
    files->startLoading();
    list->updateVisibleRange(false);
}

void MyThumbView::fitThumbnailsToWidth(bool schedule)
{
    const MyThumbSettings *settings = MyThumbSettings::instance();
    if (settings->thumbsPerColumn <= 0 || settings->thumbSize.width() <= 0 || !showsThumbnailGrid() || singleRow)
        return;
    const int spacing = settings->appearance.itemSpacing;
    const int column = (list->viewport()->width() - spacing) / settings->thumbsPerColumn;
    const int width = column + currentThumbSize().width() - cellSize().width() + spacing + 5;
    const int height = width * settings->thumbSize.height() / settings->thumbSize.width();
    if (width <= 0 || height <= 0 || QSize(width, height) == currentThumbSize())
        return;
    applyThumbSize(width, height, false);
    if (schedule)
        scheduleThumbnailUpdate(delayAfterFit);
}

bool MyThumbView::eventFilter(QObject *watched, QEvent *event)
{
    const bool sized = event->type() == QEvent::Resize || event->type() == QEvent::Show;
    if (sized && list->viewport()->isVisible() && !MyThumbSettings::instance()->useThumbSize)
        fitThumbnailsToWidth(true);
    return QStackedWidget::eventFilter(watched, event);
}

void MyThumbView::setSliderMode(bool schedule)
{
    MyThumbSettings *settings = MyThumbSettings::instance();
    // A scroll bar that came and went would change the width, and so the cells, for ever.
    list->setVerticalScrollBarPolicy(settings->useThumbSize ? Qt::ScrollBarAsNeeded : Qt::ScrollBarAlwaysOn);
    if (settings->useThumbSize) {
        settings->appearance.displayWidth = settings->appearance.displayHeight = -1;
        applyThumbSize(settings->thumbSize.width(), settings->thumbSize.height(), false);
    } else if (list->isVisible()) {
        fitThumbnailsToWidth(true);
    }
    if (schedule)
        scheduleThumbnailUpdate(delayAfterFit);
}

QSize MyThumbView::thumbSize(bool single_row)
{
    singleRow = single_row;
    if (single_row && !showsThumbnailGrid())
        setViewAs(Thumbnails);
    if (list->isWrapping() == single_row)
        list->setWrapping(!single_row);
    const int headerHeight = isHeaderVisible() ? list->header()->sizeHint().height() : 0;
    return cellSize() + QSize(0, list->horizontalScrollBar()->sizeHint().height() + headerHeight);
}

void MyThumbView::showTagBox(bool f)
{
    uint &icons = MyThumbSettings::instance()->appearance.overlayIcons;
    icons = f ? icons | ThumbAppearance::TagIcon : icons & ~ThumbAppearance::TagIcon;
    currentView()->viewport()->update();
}
