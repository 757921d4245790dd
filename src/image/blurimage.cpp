#include "image/blurimage.h"

QImage blurImage(QImage image, const QRect &area, int radius, bool alphaOnly)
{
    static const int factors[] = { 14, 10, 8, 6, 5, 5, 4, 3, 3, 3, 3, 2, 2, 2, 2, 2, 2 };
    const int factor = radius < 1 ? 16 : radius > int(std::size(factors)) ? 1 : factors[radius - 1];
    image = image.convertToFormat(QImage::Format_ARGB32_Premultiplied);
    const QRect part = area & image.rect();
    if (part.isEmpty())
        return image;

    const int alphaByte = Q_BYTE_ORDER == Q_LITTLE_ENDIAN ? 3 : 0;
    const auto fade = [=](uchar *first, int step, int count) {
        for (int channel = 0; channel < 4; ++channel) {
            if (alphaOnly && channel != alphaByte)
                continue;
            uchar *value = first + channel;
            int sum = *value << 4;
            for (int i = 1; i < count; ++i) {
                value += step;
                sum += ((*value << 4) - sum) * factor / 16;
                *value = uchar(sum >> 4);
            }
        }
    };
    const int row = image.bytesPerLine();
    uchar *corner = image.scanLine(part.top()) + part.left() * 4;
    for (const int direction : { 1, -1 }) {
        const bool back = direction < 0;
        for (int x = 0; x < part.width(); ++x)
            fade(corner + x * 4 + (back ? qint64(part.height() - 1) * row : 0), direction * row, part.height());
        for (int y = 0; y < part.height(); ++y)
            fade(corner + qint64(y) * row + (back ? (part.width() - 1) * 4 : 0), direction * 4, part.width());
    }
    return image;
}
