// The pane's "Properties" page: the file, its image, its colour profile, and the streams of a film or a sound
// file. Rating and colour label can be edited in place. GUI thread.
#pragma once

#include "views/info/infotreeview.h"

class ItemInfo;
struct ZOV_FILEINFO;

class InfoPropertiesView : public InfoTreeView {
    Q_OBJECT

public:
    explicit InfoPropertiesView(PreviewInfo *host);

    void fill(ItemData &item) override;
    // Closes an open editor and stores its value.
    void commitEditor();

private slots:
    void onItemDoubleClicked(QTreeWidgetItem *row);

private:
    void addFileGroup(const ItemInfo &file, ItemData &item);
    void addMarkRow(const QString &name, int kind, ItemData &item);
    void addIconRow(const QString &path);
    void addImageGroup(const ZOV_FILEINFO &info);
    void addJpegRows(const ZOV_FILEINFO &info);
    void addExtraInfoGroup(const ZOV_FILEINFO &info);
    void addTextPairsGroup();
    void addProfileGroup();
    void addMediaGroups(const ItemData &item);
};
