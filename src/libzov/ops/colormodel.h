// Beside the other conversions in zovops.h, for callers that reckon with fractions.
#pragma once

// All values are 0..1, but for the hue, which is in degrees.
void zovRgbToHls(double red, double green, double blue, double *hue, double *lightness, double *saturation);
