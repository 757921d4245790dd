// The pages of the info pane. A panel decides whether it has something to show for the current file without
// making its view: that is built, and filled, only when the page is on screen. GUI thread; the pane owns them.
#pragma once

#include "image/bitmap.h"

#include <QPointer>
#include <QWidget>

class InfoCategoryView;
class InfoGPSMapView;
class InfoTreeView;
class ItemData;
class ItemModel;
class ItemSelection;
class MyHistogram;
class MyView;
class PreviewInfo;
class PreviewPanelFilter;

class InfoPanel {
public:
    enum Type { Preview, Properties, Histogram, Exif, Iptc, Xmp, ExifTool, Map, Categories };

    virtual ~InfoPanel();
    Q_DISABLE_COPY(InfoPanel)

    // Drops what the panel shows and tells whether it has data for this item, which may be null.
    bool check(ItemData *item, bool singleFile);
    // Fills the panel, once for each check that found data.
    void refresh(ItemData *item);
    virtual void commit(ItemModel *, const ItemSelection &) {}

    QWidget *widget() const { return page; }
    QString title() const;

    const Type type;
    const QByteArray key;
    const quint32 bit; // in the pane's visible-tab mask
    bool shown = false;
    bool detached = false;

protected:
    // Without a widget the page is an empty container for embed().
    InfoPanel(PreviewInfo *pane, Type type, const char *key, quint32 bit, QWidget *widget = nullptr);

    virtual bool hasDataFor(ItemData *item, bool singleFile) = 0;
    virtual void fill(ItemData *) {}
    virtual void empty() {}
    void embed(QWidget *view);

    PreviewInfo *const pane;

private:
    QPointer<QWidget> page;
    bool hasData = false;
    bool filled = false;
};

class InfoPreviewPanel : public InfoPanel {
public:
    explicit InfoPreviewPanel(PreviewInfo *pane);

    MyView *view() const;
    void setStripEnabled(bool on);
    void commit(ItemModel *model, const ItemSelection &selection) override;

private:
    bool hasDataFor(ItemData *item, bool singleFile) override;

    QPointer<PreviewPanelFilter> strip;
    QString stripPath; // the file whose rating and label the strip shows
};

class InfoHistogramPanel : public InfoPanel {
public:
    explicit InfoHistogramPanel(PreviewInfo *pane);

private:
    bool hasDataFor(ItemData *item, bool singleFile) override;
    void fill(ItemData *item) override;
    void empty() override;

    QPointer<MyHistogram> histogram;
    Bitmap picture; // the histogram only borrows it
};

// A page that holds one of the name and value trees.
class InfoTreePanel : public InfoPanel {
protected:
    using InfoPanel::InfoPanel;

    virtual InfoTreeView *createView() const = 0;

    QPointer<InfoTreeView> view;

private:
    void fill(ItemData *item) override;
    void empty() override;
};

class InfoPropertiesPanel : public InfoTreePanel {
public:
    explicit InfoPropertiesPanel(PreviewInfo *pane);

    void commit(ItemModel *model, const ItemSelection &selection) override;

private:
    bool hasDataFor(ItemData *item, bool singleFile) override;
    InfoTreeView *createView() const override;
};

template <typename View>
class InfoMetadataPanel : public InfoTreePanel {
public:
    InfoMetadataPanel(PreviewInfo *pane, Type type, const char *key, quint32 bit)
        : InfoTreePanel(pane, type, key, bit)
    {
    }

private:
    bool hasDataFor(ItemData *item, bool singleFile) override
    {
        return item && singleFile && View::hasData(*item, *pane);
    }
    InfoTreeView *createView() const override { return new View(pane); }
};

using InfoExifPanel = InfoMetadataPanel<class InfoEXIFView>;
using InfoIptcPanel = InfoMetadataPanel<class InfoIPTCView>;
using InfoXmpPanel = InfoMetadataPanel<class InfoXMPView>;
using InfoExifToolPanel = InfoMetadataPanel<class InfoExifToolView>;

class InfoMapPanel : public InfoPanel {
public:
    explicit InfoMapPanel(PreviewInfo *pane);

private:
    bool hasDataFor(ItemData *item, bool singleFile) override;
    void fill(ItemData *item) override;
    void empty() override;

    QPointer<InfoGPSMapView> map;
};

class InfoCatPanel : public InfoPanel {
public:
    explicit InfoCatPanel(PreviewInfo *pane);

    void commit(ItemModel *model, const ItemSelection &selection) override;

private:
    bool hasDataFor(ItemData *item, bool singleFile) override;
    void fill(ItemData *item) override;

    QPointer<InfoCategoryView> view;
};
