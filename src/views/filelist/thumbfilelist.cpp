#include "views/filelist/thumbfilelist.h"

#include "core/mythumbsettings.h"
#include "items/model/itemmodel.h"
#include "items/model/itemselectionmodel.h"
#include "views/filelist/mythumbitemdelegate.h"

#include <QMimeData>

static const int allFilesFilter = 5;

ThumbFileList::ThumbFileList(QWidget *parent)
    : MyThumbListView(parent)
    , ownAppearance(MyThumbSettings::instance()->appearance)
    , listSettings(MyThumbSettings::instance()->view)
    , delegate(new MyThumbItemDelegate(&ownAppearance, this))
    , files(new ItemModel(this, &listSettings))
{
    setSelectionMode(ExtendedSelection);
    setUniformItemSizes(true);
    setResizeMode(Adjust);
    setDragDropMode(DragDrop);
    setPresentation(IconMode);
    setIconSize({ 32, 32 });
    setEditTriggers(NoEditTriggers);
    setMinimumHeight(96);

    ownAppearance.overlayIcons &= ~ThumbAppearance::TagIcon;
    appearance = &ownAppearance;
    delegate->setLabelMode(false, true);
    setItemDelegate(delegate);
    setItemModel(files);
    setItemSelectionModel(new ItemSelectionModel(files, this));
    files->setFilterType(allFilesFilter);
    setThumbnailMode(96, 64);
}

// The model reads the settings until its end.
ThumbFileList::~ThumbFileList()
{
    setItemModel(nullptr);
    delete files;
}

void ThumbFileList::setThumbnailMode(int width, int height)
{
    const bool thumbnails = width != 0;
    if (thumbnails) {
        ownAppearance.displayWidth = width;
        ownAppearance.displayHeight = height;
    }
    delegate->thumbMode = thumbnails;
    setSpacing(thumbnails ? MyThumbSettings::instance()->appearance.itemSpacing : 0);
    files->setThumbnailMode(thumbnails);
    files->setThumbnailsEnabled(thumbnails);
}

void ThumbFileList::clear()
{
    files->setFileList({}, QString());
}

void ThumbFileList::removeSelectedFiles()
{
    const QModelIndexList selected = selectedIndexes();
    if (selected.isEmpty())
        return;
    const int first = std::min_element(selected.begin(), selected.end())->row();
    if (files->removeFiles(selected))
        selectionModel()->setCurrentIndex(
            files->index(qMin(first, files->rowCount() - 1)), QItemSelectionModel::ClearAndSelect);
}

void ThumbFileList::dragMoveEvent(QDragMoveEvent *event)
{
    MyThumbListView::dragMoveEvent(event);
    if (!acceptsOtherViews && event->source() && event->source() != this)
        event->ignore();
}

void DetailFileList::dragMoveEvent(QDragMoveEvent *event)
{
    if (!event->source() && event->mimeData()->hasUrls())
        event->acceptProposedAction();
    else
        MyThumbTreeView::dragMoveEvent(event);
}

void DetailFileList::dropEvent(QDropEvent *event)
{
    if (event->source() || !itemModel()) {
        MyThumbTreeView::dropEvent(event);
        return;
    }
    QDragLeaveEvent leave;
    dragLeaveEvent(&leave);
    const ItemSelection dropped(model(), event->mimeData(), false);
    if (!dropped.isEmpty()) {
        itemModel()->stopLoading(true);
        itemModel()->addFiles(dropped.filePaths(), -1, true);
        itemModel()->startLoading();
    }
    finishDrop(event);
}

#include "moc_thumbfilelist.cpp"
