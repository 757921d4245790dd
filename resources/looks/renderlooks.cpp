// Build tool: the sample picture of the effect galleries, and the colour tables of the film looks with their
// previews.
//
//     renderlooks OUTPUT-FOLDER

#include <QDir>
#include <QPainter>
#include <QPainterPath>

#include <cmath>

namespace {

struct Color {
    double red, green, blue; // 0 to 1
};

// Steps from the picture to the look, in the order of the fields.
struct Look {
    const char *name;
    double contrast;     // 0 keeps it
    double saturation;   // 1 keeps it
    Color shadows;       // added to the dark tones
    Color highlights;    // added to the light tones
    double black, white; // what black and white become
};

// The name also becomes the name of the files in main(). Empty braces are zeros and shift nothing.
const Look looks[] = {
    { "Black and white", 0.25, 0, {}, {}, 0, 1 },
    { "Bleached", 0.55, 0.45, {}, {}, 0, 1 },
    { "Cold morning", 0.1, 0.85, { -0.02, 0.01, 0.08 }, { -0.05, 0, 0.04 }, 0.02, 0.98 },
    { "Cross process", 0.35, 1.15, { -0.05, 0.02, 0.1 }, { 0.04, 0.06, -0.14 }, 0, 1 },
    { "Faded print", -0.15, 0.7, { 0.05, 0.03, 0.04 }, { 0.02, 0.01, -0.06 }, 0.12, 0.93 },
    { "Golden hour", 0.15, 1.1, { 0.02, 0, -0.03 }, { 0.08, 0.03, -0.1 }, 0, 1 },
    { "Night blue", 0.2, 0.6, { -0.03, 0, 0.12 }, { -0.12, -0.06, 0.04 }, 0, 0.9 },
    { "Sepia", 0.1, 0.08, { 0.05, 0.01, -0.04 }, { 0.06, 0.01, -0.12 }, 0.03, 0.97 },
    { "Slide", 0.4, 1.35, {}, {}, 0, 1 },
    { "Soft portrait", -0.1, 0.92, { 0.02, 0.01, 0.02 }, { 0.03, 0.01, -0.01 }, 0.03, 1 },
    { "Teal and orange", 0.2, 1.05, { -0.08, 0.03, 0.07 }, { 0.07, 0.01, -0.08 }, 0, 1 },
};

// Mixes the value with the S-curve 3v² - 2v³, which keeps 0, 0.5 and 1 in place. With contrast
// 0.4, 0.25 has the curve value 0.15625 and becomes 0.2125. A negative contrast flattens instead.
// The value must lie within 0 to 1.
double withContrast(double value, double contrast)
{
    const double curve = value * value * (3 - 2 * value);
    return value + contrast * (curve - value);
}

Color applied(const Look &look, Color color)
{
    // Taken once from the input colour and shared by the three channels, so that they are all
    // weighted as the same tone.
    const double luminance = 0.3 * color.red + 0.59 * color.green + 0.11 * color.blue;
    const auto channel = [&](double Color::*field) {
        // Saturation 0 leaves the bare luminance in each channel, which is grey; above 1 the
        // distance from grey grows and may leave the range, hence the bound before the curve.
        double value = luminance + look.saturation * (color.*field - luminance);
        value = withContrast(qBound(0.0, value, 1.0), look.contrast);
        // The weights cross at luminance 0.5, where each is 0.25.
        const double light = luminance * luminance, dark = (1 - luminance) * (1 - luminance);
        // Pure black and white have no colour to shift.
        const double room = std::min(1.0, 6 * luminance) * std::min(1.0, 6 * (1 - luminance));
        // room climbs from 0 at black to 1 at luminance 1/6 and falls again from 5/6 on. Mid-grey
        // in "Sepia" has room 1, so its red gains 0.25 * 0.05 + 0.25 * 0.06 = 0.0275.
        value += room * (dark * look.shadows.*field + light * look.highlights.*field);
        // Fits the result between the look's own black and white: "Faded print" turns black into
        // 0.12 and white into 0.93, as bytes 31 and 237.
        return qBound(0.0, look.black + value * (look.white - look.black), 1.0);
    };
    return { channel(&Color::red), channel(&Color::green), channel(&Color::blue) };
}

QRgb applied(const Look &look, QRgb pixel)
{
    const Color color = applied(look, Color{ qRed(pixel) / 255.0, qGreen(pixel) / 255.0, qBlue(pixel) / 255.0 });
    return qRgb(qRound(color.red * 255), qRound(color.green * 255), qRound(color.blue * 255));
}

// The image is taken by value, and scanLine() detaches it, so the caller's picture stays unchanged
// and can serve the next look. The cast needs 32-bit pixels, which both pictures of main() have.
QImage applied(const Look &look, QImage image)
{
    for (int y = 0; y < image.height(); ++y) {
        auto *row = reinterpret_cast<QRgb *>(image.scanLine(y));
        for (int x = 0; x < image.width(); ++x)
            row[x] = applied(look, row[x]);
    }
    return image;
}

// Every colour in 64 steps, row by row.
QImage identityTable()
{
    // 512 * 512 pixels are exactly 64 * 64 * 64 colours.
    QImage table(512, 512, QImage::Format_RGB32);
    for (int i = 0; i < 512 * 512; ++i) {
        // The index is read as three numbers of six bits: red changes with each pixel, green every
        // 64 pixels, blue every 8 rows. Index 65 gives red step 1 and green step 1, that is the
        // colour 4, 4, 0.
        const auto level = [i](int shift) { return qRound((i >> shift & 63) * 255 / 63.0); };
        table.setPixel(i % 512, i / 512, qRgb(level(0), level(6), level(12)));
    }
    return table;
}

// top is the middle height of the ridge, counted downwards, and also shifts the wave, so that
// hills of different height don't run in parallel.
void drawHill(QPainter &painter, double top, double rise, const QColor &light, const QColor &dark)
{
    const double width = painter.window().width(), height = painter.window().height();
    QPainterPath hill(QPointF(0, height));
    for (int x = 0; x <= width; x += 2)
        hill.lineTo(x, top + rise * std::sin(x / width * 5 + top) + rise * 0.3 * std::sin(x / width * 17));
    // Together with the starting point this takes the outline along the bottom edge, and the fill
    // covers all below the ridge.
    hill.lineTo(width, height);
    QLinearGradient shade(0, top - rise, 0, height);
    shade.setColorAt(0, light);
    shade.setColorAt(1, dark);
    painter.fillPath(hill, shade);
}

// A bit of everything that effects change: sky, skin, leaves, light and shadow, fine lines.
QImage samplePicture()
{
    QImage image(240, 180, QImage::Format_RGB32);
    QPainter painter(&image);
    painter.setRenderHint(QPainter::Antialiasing);
    QLinearGradient sky(0, 0, 0, 120);
    sky.setColorAt(0, QColor(58, 112, 186));
    sky.setColorAt(1, QColor(246, 214, 178));
    painter.fillRect(image.rect(), sky);
    QRadialGradient sun(180, 62, 46);
    sun.setColorAt(0, QColor(255, 252, 226));
    sun.setColorAt(0.25, QColor(255, 240, 190, 220));
    sun.setColorAt(1, QColor(255, 226, 170, 0));
    painter.fillRect(image.rect(), sun);
    // From back to front: each hill covers the lower part of the one before.
    drawHill(painter, 96, 9, QColor(122, 142, 168), QColor(90, 112, 130));
    drawHill(painter, 114, 7, QColor(104, 142, 84), QColor(52, 84, 46));
    drawHill(painter, 142, 5, QColor(150, 160, 72), QColor(60, 74, 30));

    // The shapes have no outline until the fence sets a pen again.
    painter.setPen(Qt::NoPen);
    // ground is the foot of the trunk; all other measures are shares of size.
    const auto tree = [&](double x, double ground, double size) {
        painter.setBrush(QColor(70, 46, 32));
        painter.drawRect(QRectF(x - size * 0.06, ground - size * 0.5, size * 0.12, size * 0.5));
        for (int i = 0; i < 9; ++i) {
            // Steps of 2.4 radians with a distance that grows by the square root spread the tufts
            // evenly over a disc. Tuft 0 sits in the middle, tuft 8 at 0.24 of the size, and later
            // ones are lighter and lie on top.
            const double angle = i * 2.4, distance = size * 0.24 * std::sqrt(i / 8.0);
            painter.setBrush(QColor(46 + i * 9, 92 + i * 9, 40 + i * 3));
            painter.drawEllipse(
                QPointF(x + distance * std::cos(angle), ground - size * 0.74 + distance * std::sin(angle)), size * 0.17,
                size * 0.15);
        }
    };
    tree(34, 152, 74);
    tree(72, 146, 44);

    // A red boat-house with a bright front.
    painter.setBrush(QColor(168, 44, 34));
    painter.drawRect(130, 116, 52, 32);
    painter.setBrush(QColor(92, 30, 28));
    painter.drawPolygon(QPolygonF({ { 124, 118 }, { 156, 96 }, { 188, 118 } }));
    painter.setBrush(QColor(250, 244, 224));
    for (int x : { 136, 164 })
        painter.drawRect(x, 124, 11, 11);
    painter.setBrush(QColor(232, 186, 150));
    painter.drawEllipse(QPointF(208, 136), 6, 7);
    painter.setBrush(QColor(40, 60, 120));
    painter.drawRoundedRect(QRectF(200, 143, 16, 24), 5, 5);
    painter.setPen(QPen(QColor(240, 236, 220), 1));
    for (int x = 4; x < 240; x += 14)
        painter.drawLine(x, 160, x, 172);
    painter.drawLine(0, 164, 240, 164);
    return image;
}

bool save(const QImage &image, const QString &path)
{
    // The suffix picks the format. 90 is the JPEG quality, and -1 leaves Qt's default for PNG.
    if (image.save(path, nullptr, path.endsWith(".jpg") ? 90 : -1))
        return true;
    fprintf(stderr, "renderlooks: error: cannot write %s\n", qPrintable(path));
    return false;
}

} // namespace

int main(int, char **arguments)
{
    const QDir folder(QString::fromLocal8Bit(arguments[1]));
    folder.mkpath("Thumbs");
    folder.mkpath("clut");
    // Both are made once; each look is applied to the same two pictures, so the preview shows what
    // the table does.
    const QImage sample = samplePicture(), identity = identityTable();
    bool good = save(sample, folder.filePath("Thumbs/org.png"));
    for (const Look &look : looks) {
        const QString path = folder.filePath("clut/") + look.name;
        // After the first failure good stays false and && skips the remaining looks, so only one
        // error is printed. The preview is coloured at full size and then shrunk from 240 by 180
        // to 192 by 144.
        good = good && save(applied(look, identity), path + ".png")
            && save(applied(look, sample).scaledToWidth(192, Qt::SmoothTransformation), path + ".thumb.jpg");
    }
    return good ? 0 : 1;
}
