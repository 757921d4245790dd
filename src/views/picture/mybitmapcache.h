// The part of the scaled image that the view rendered last, in device pixels. While the user pans,
// only what comes into sight is rendered. A member of MyBitmapView.
#pragma once

#include <QImage>
#include <functional>

class MyBitmapCache {
public:
    void clear();
    // Makes image() cover the region; `render` is asked for the parts that are missing.
    void cover(const QRect &region, const std::function<QImage(const QRect &)> &render);

    const QImage &image() const { return scaled; }
    QRect region() const { return scaledRegion; }

private:
    QImage scaled;
    QRect scaledRegion;
};
