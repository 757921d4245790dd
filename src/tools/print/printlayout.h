// Where the pictures lie on the printed pages. One function answers for the preview and for the printer. All
// lengths are in points, 72 to the inch. Any thread.
#pragma once

#include <QFont>
#include <QMarginsF>
#include <QRectF>
#include <QVector>

struct PrintOptions {
    enum Orientation { Portrait, Landscape, ByPicture };
    enum Size { FitPage, ActualSize, OwnSize, PresetSize };

    QSizeF paper{ 595, 842 }; // standing
    QMarginsF margins{ 28.35, 28.35, 28.35, 28.35 };
    QMarginsF leastMargins; // of the printer; a picture that fills the page goes as far
    int orientation = ByPicture;
    int columns = 1, rows = 1;
    double gap = 14.17;
    int size = FitPage;
    QSizeF box{ 283.46, 425.2 }; // own size, or the preset's, which turns with the picture
    bool fill = false;           // the whole place, whatever that cuts off; not for the actual size
    int position = 4;            // 0 to 8, from top left to bottom right
    QString caption;             // a template; empty for none
    QFont font;
};

struct PrintPlace {
    QRectF picture;      // empty for a picture that can't be read
    QSizeF whole;        // of the upright picture; where that is more, its edges are cut off
    bool turned = false; // by a quarter
    QRectF caption;
    bool reduced = false; // it has less than the size that was asked for
};

struct PrintPage {
    bool landscape = false;
    QSizeF size;
    QVector<PrintPlace> places;
};

int picturesPerPage(const PrintOptions &options);

// The sizes are those that the pictures have at their own resolution, upright, and empty for those that can't
// be read.
PrintPage layOutPage(const PrintOptions &options, const QVector<QSizeF> &pictures);

// Both on a painter whose unit is the point.
void drawPicture(QPainter &painter, const PrintPlace &place, const QImage &picture);
void drawCaption(QPainter &painter, const PrintPlace &place, const QString &text, const PrintOptions &options);
