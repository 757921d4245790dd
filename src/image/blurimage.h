// The soft edges of shadows. Any thread.
#pragma once

#include <QImage>

// Lets each pixel fade into its neighbours in all four directions, within that area. Answers a premultiplied image.
QImage blurImage(QImage image, const QRect &area, int radius);
