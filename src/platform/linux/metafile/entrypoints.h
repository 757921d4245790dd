// All that the metafile module exports. The caller owns what the first two return; null is a failure.
#pragma once

#include "platform/metafile.h"

extern "C" {
Q_DECL_EXPORT platform::Metafile *openEnhancedMetafile(const QByteArray &data);
Q_DECL_EXPORT platform::Metafile *openPlainMetafile(const QByteArray &data, const QSize &extent);
Q_DECL_EXPORT void describeScreen(platform::MetafileHeader *screen);
Q_DECL_EXPORT int dotsPerInchOfScreen();
}
