// All that the media module exports. The caller owns what they return; null is a failure.
#pragma once

#include "platform/mediaengine.h"
#include "platform/videoframes.h"

extern "C" {
Q_DECL_EXPORT platform::MediaEngine *createMediaEngine();
Q_DECL_EXPORT platform::VideoFrames *openVideoFrames(const QString &absolutePath, int timeoutMs);
}
