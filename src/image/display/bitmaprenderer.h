// Turns a region of a Bitmap into a QImage to paint, at 1:1 or scaled, with the viewer's channel
// mode, gamma and colour transform. Owned by an image view; the work is spread over all cores.
#pragma once

#include "image/bitmap.h"
#include "image/display/displaycolor.h"

class BitmapRenderer {
public:
    enum ChannelMode { Normal = 0, IgnoreAlpha = 1, Red = 2, Green = 3, Blue = 4, Alpha = 5 };

    void setChannelMode(int mode) { channel = mode; }
    int channelMode() const { return channel; }
    void setUseTransparentIndex(bool on) { transparentIndexUsed = on; }
    bool useTransparentIndex() const { return transparentIndexUsed; }
    void setGamma(double gamma);

    // All give a null image for an empty region and for more than 8 bits per component.
    QImage render(const Bitmap &bitmap, ColorTransform transform, const QRect &region) const;
    // The region is a part of the whole image scaled to `target`.
    QImage renderScaled(const Bitmap &bitmap, ColorTransform transform, const QRect &region, const QSize &target) const;
    QImage renderSmooth(const Bitmap &bitmap, ColorTransform transform, const QRect &region, const QSize &target) const;

private:
    QImage renderResampled(
        const Bitmap &bitmap, ColorTransform transform, const QRect &region, const QSize &target, bool smooth) const;
    QImage renderIndexed(const Bitmap &bitmap, const QRect &region) const;
    QImage renderTrueColor(const Bitmap &bitmap, ColorTransform transform, const QRect &region) const;

    int channel = Normal;
    bool transparentIndexUsed = true;
    GammaTable gammaTable;
};
