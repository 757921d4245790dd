// The pane's pages for EXIF, IPTC-IIM, XMP and the output of ExifTool. hasData is asked for every file, without
// making a view. GUI thread.
#pragma once

#include "views/info/infotreeview.h"
#include "widgets/diskanswer.h"

#include <QCoreApplication>

class InfoEXIFView : public InfoTreeView {
    Q_DECLARE_TR_FUNCTIONS(InfoExif)

public:
    explicit InfoEXIFView(PreviewInfo *host);

    static bool hasData(const ItemData &item, const PreviewInfo &host);
    void fill(ItemData &item) override;
};

class InfoIPTCView : public InfoTreeView {
    Q_OBJECT

public:
    explicit InfoIPTCView(PreviewInfo *host);

    static bool hasData(const ItemData &item, const PreviewInfo &host);
    void fill(ItemData &item) override;
};

class InfoXMPView : public InfoTreeView {
public:
    explicit InfoXMPView(PreviewInfo *host);

    static bool hasData(const ItemData &item, const PreviewInfo &host);
    void fill(ItemData &item) override;
    void showPacket(const QByteArray &packet);
};

// The tool takes a few tenths of a second to start, so it is asked on a thread of this view's own.
class InfoExifToolView : public InfoTreeView {
public:
    explicit InfoExifToolView(PreviewInfo *host);
    ~InfoExifToolView() override;

    static bool hasData(const ItemData &item, const PreviewInfo &host);
    void fill(ItemData &item) override;
    void clearGroups() override;
    void showOutput(const QByteArray &output);

private:
    std::unique_ptr<QThreadPool, LeaveBehind> worker{ newDiskPool(1) };
    int request = 0;
};
