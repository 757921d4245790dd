// Ways to get a frame out of a video without the internal player. Any thread.
#pragma once

#include <QString>

struct ZOV_BITMAP;

// Through the ffmpeg program. With a width above 0 the frame is reduced to fit the box.
bool grabVideoFrameFfmpeg(const QString &path, ZOV_BITMAP *bitmap, int width, int height, double percent);
