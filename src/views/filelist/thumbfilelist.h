// The two presentations of the list of files that a tool's dialog collects.
#pragma once

#include "core/fileviewsettings.h"
#include "core/thumbappearance.h"
#include "views/filelist/mythumblistview.h"
#include "views/filelist/mythumbtreeview.h"

// Owns its model, itemModel().
class ThumbFileList : public MyThumbListView {
    Q_OBJECT

public:
    explicit ThumbFileList(QWidget *parent = nullptr);
    ~ThumbFileList() override;

    // Width 0: icons instead of thumbnails.
    void setThumbnailMode(int width, int height);

    bool acceptsOtherViews = true; // files dragged from the program's other views

public slots:
    void clear();
    void removeSelectedFiles(); // from the list, not from the disk

protected:
    void dragMoveEvent(QDragMoveEvent *event) override;

private:
    ThumbAppearance ownAppearance;
    FileViewSettings listSettings;
    MyThumbItemDelegate *delegate;
    ItemModel *files;
};

// Adds the files that other programs drop on it to its model.
class DetailFileList : public MyThumbTreeView {
    Q_OBJECT

public:
    using MyThumbTreeView::MyThumbTreeView;

protected:
    void dragMoveEvent(QDragMoveEvent *event) override;
    void dropEvent(QDropEvent *event) override;
};
