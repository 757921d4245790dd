// Adds a band of text along one edge of pictures. The band is added to the picture, never drawn over it.
#pragma once

#include "image/picturesource.h"
#include "tools/create/creationprocess.h"
#include "views/edit/bitmapprocessbase.h"

#include <QColor>
#include <QFont>

class BannerProcess : public CreationProcess {
    Q_OBJECT

public:
    enum Position { Top, Bottom, LeftDownwards, LeftUpwards, RightDownwards, RightUpwards };
    enum Align { AlignLeft, AlignCenter, AlignRight };

    struct Params {
        QString text;
        int position = Bottom;
        int align = AlignCenter;
        int size = 5; // percent of the side that the band adds to
        QFont font;
        bool fitFont = false; // takes the size that suits each picture's band
        QColor color = Qt::white;
        QColor backColor = Qt::black;
        bool border = false;
        bool overwrite = false; // else beside the file
        QString folder;         // for files that are only copies out of an archive
    };

    BannerProcess(const PictureSources &pictures, const Params &params);

    static Bitmap process(const QImage &source, const Params &params);
    static QFont fontFor(const QSize &picture, const Params &params);

    bool startJob(QWidget *parent);

protected:
    void run() override;

private:
    void addBanner(const PictureSource &source);
    int saveBeside(const Bitmap &result, const ZOV_SAVE_PARAMS &save, QString *path) const;

    const PictureSources pictures;
    const Params params;
};

// For the preview: whatever the view shows, the banner goes to the picture as it was.
class BitmapProcessBanner : public BitmapProcessBase {
public:
    BitmapProcessBanner(const QImage &picture, const BannerProcess::Params &params)
        : picture(picture)
        , params(params)
    {
    }

    Bitmap &process(Bitmap &result, const Bitmap &, const QRect &) override
    {
        return result = BannerProcess::process(picture, params);
    }

private:
    const QImage picture;
    const BannerProcess::Params params;
};
