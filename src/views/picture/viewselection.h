// The selection of an image view and the ratio rules that constrain it: pure geometry in image
// pixels. A member of MyBitmapView.
#pragma once

#include <QRect>

// What constrains it.
struct SelectionRule {
    int ratioMode = 0;         // a ViewSelection::RatioMode
    QSize ratio = QSize(0, 0); // millimetres for PrintSize
    int orientation = 0;       // a ViewSelection::Orientation
};

struct ViewSelection : SelectionRule {
    enum RatioMode { Free = 0, ImageRatio = 1, FixedRatio = 2, PrintSize = 3, SizeRectangle = 4 };
    enum Orientation { Automatic = 0, Landscape = 1, Portrait = 2 };

    bool isRotated() const { return angle > 0.1; }
    // Between the two drag corners, both included.
    QRect spanned() const;

    void setPreset(int preset);
    // Empty when nothing constrains the selection.
    QSize effectiveRatio(const QSize &image) const;
    // Moves the moving corner so that the drag has the ratio and stays inside the image.
    void applyRatio(const QSize &image, bool widthLeads);
    // Brings a valid rectangle inside the image and to the ratio or print size. Of that, an image whose resolution says
    // nothing takes the shape.
    void fit(const QSize &image, int xDpi, int yDpi, bool widthLeads);

    QRect rect;
    double angle = 0; // degrees around the centre
    QPoint anchor;
    QPoint moving;
};

QPoint turnedAround(const QPoint &point, const QPoint &center, double degrees);
