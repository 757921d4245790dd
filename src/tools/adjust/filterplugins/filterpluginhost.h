// Runs a filter module on a picture: the filter asks for rectangles of the source, and writes rectangles of the
// destination. GUI thread; one call at a time, during which the filter may open windows of its own.
#pragma once

struct FilterPluginEntry;
class QWidget;
struct ZOV_BITMAP;

void showPluginAbout(QWidget *window, const FilterPluginEntry &filter);

// Both pictures are grey, RGB or RGBA with 8 bits per sample, and of one shape. True when the filter came to its end;
// when it was cancelled, the destination may hold a part of the result.
bool applyFilterPlugin(
    QWidget *window, const FilterPluginEntry &filter, const ZOV_BITMAP *source, ZOV_BITMAP *destination);
