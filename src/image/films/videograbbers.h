// Ways to get a frame out of a video without the internal player. Any thread.
#pragma once

#include <QString>

struct ZOV_BITMAP;

// Through the ffmpeg program. With a width above 0 the frame is reduced to fit the box.
bool grabVideoFrameFfmpeg(const QString &path, ZOV_BITMAP *bitmap, int width, int height, double percent);
// The same at a position in milliseconds.
bool grabVideoFrameFfmpegAt(const QString &path, ZOV_BITMAP *bitmap, int width, int height, qint64 positionMs);

// Through the media module: upright RGB, at 0 to 100 percent of the duration.
bool grabVideoFrameAt(const QString &path, ZOV_BITMAP *bitmap, int percent);

// The first frame, through the library "mpeg" if the user has put one into the plug-in folder.
bool loadMpegPluginThumbnail(const QString &path, ZOV_BITMAP *bitmap);
