// The filters for a new picture size, in the order that scripts and presets store.
#pragma once

#include <QStringList>

constexpr int defaultResampling = 7; // Lanczos

QStringList resamplingNames();
// For zovResize(). Unknown numbers are the first one.
int resamplingMethod(int index);
