// One row or column of the thumbnails of another view's files, as large as the strip allows. GUI thread.
#pragma once

#include "core/thumbappearance.h"
#include "items/model/itemmodel.h"
#include "views/filelist/mythumblistview.h"

#include <QPointer>

// The files of another model, without its folders. The records stay that model's.
class MyFilterStripModel : public ItemModel {
    Q_OBJECT

public:
    MyFilterStripModel(ItemModel *source, QObject *parent);

public slots:
    void update();
    void onRowsRemoved(const QModelIndex &parent, int first, int last);

private:
    void giveUpItems();
    void onSourceDataChanged(const QModelIndex &topLeft, const QModelIndex &bottomRight);

    QPointer<ItemModel> sourceModel;
};

class ThumbStrip : public MyThumbListView {
    Q_OBJECT

public:
    enum Position { Vertical, Horizontal };

    explicit ThumbStrip(QWidget *parent = nullptr);
    ~ThumbStrip() override;

    void setPosition(int position);
    // With a selection model it shows the source itself. Without, it shows the source's files through
    // a model and a selection model of its own: see itemModel() and selectionModel().
    void setModel(ItemModel *source, QItemSelectionModel *selectionModel);
    using MyThumbListView::setModel;

    QSize sizeHint() const override;

protected:
    void resizeEvent(QResizeEvent *event) override;

private:
    void fitThumbnails();

    ThumbAppearance ownAppearance;
    int position = Horizontal;
    MyFilterStripModel *proxyModel = nullptr;
};
