/*
 * Recolors pictures through a table of 64 x 64 x 64 colors that is read from a picture file.
 * Loading brings two layouts of that picture into one order in memory, with red running fastest,
 * then green, then blue. Applying it looks up each pixel between the nearest entries and mixes the
 * result with the old color by intensity. The functions at the end find table files and derive
 * their titles and previews.
 */
#include "tools/actions/clut.h"

#include "core/extensions.h"
#include "image/zovfrontend.h"
#include "libzov/core/parallel.h"
#include "libzov/core/pixellayout.h"
#include "libzov/core/zov.h"

// The two belong together: 64 * 64 * 64 entries are exactly the pixels of 512 x 512.
constexpr int levels = 64, side = 512;

bool ColorTable::load(const QString &path)
{
    // Cleared first, so a failed load doesn't leave the earlier table in use.
    colors.clear();
    ZovScopedBitmap picture;
    if (path.isEmpty() || ZOV::loadDefault(path, &picture, nullptr) != 0
        || zovChangeColorDepth(&picture, nullptr, ZOV_TO_RGB) != 0 || picture.width < side || picture.height < side)
        return false;
    const bool tiled = path.contains("lookup_");
    colors.resize(levels * levels * levels * 3);
    uchar *color = colors.data();
    for (int blue = 0; blue < levels; ++blue) {
        for (int green = 0; green < levels; ++green) {
            const int index = (blue * levels + green) * levels;
            // Tiled, each blue level is a square of 64 x 64, eight to a row: blue 9, green 5
            // starts at x 64, y 69. Otherwise the entries run on line by line: blue 1, green 2 is
            // entry 4224, at x 128, y 8.
            const int x = tiled ? blue % 8 * levels : index % side,
                      y = tiled ? blue / 8 * levels + green : index / side;
            memcpy(color, zovRow(&picture, y) + x * 3, levels * 3);
            color += levels * 3;
        }
    }
    return true;
}

// The level below a value, and how far the value is on the way to the next one.
struct LevelPosition {
    int level, next; // in the units of the step
    int share;       // of 255
};

static void fillPositions(LevelPosition *positions, int step)
{
    for (int value = 0; value < 256; ++value) {
        // Value 100 gives 6300, so level 24 and a share of 180. Value 255 gives level 63 with
        // share 0, and the limit on the next level keeps the lookup inside the table.
        const int scaled = value * (levels - 1), level = scaled / 255;
        positions[value] = { level * step, std::min(level + 1, levels - 1) * step, scaled % 255 };
    }
}

int ColorTable::apply(ZOV_BITMAP *source, ZOV_BITMAP *target, int intensity) const
{
    if (int status = zovChangeColorDepth(source, target, zovTrueColorDepth(source)))
        return status;
    ZOV_BITMAP *image = target ? target : source;
    // Without a table the colors stay, but the change of depth above has been made.
    if (isNull())
        return 0;
    LevelPosition reds[256], greens[256], blues[256];
    fillPositions(reds, 3);
    fillPositions(greens, 3 * levels);
    fillPositions(blues, 3 * levels * levels);
    intensity = qBound(0, intensity, 100);

    zovParallelRows(image->height, qint64(image->width) * 8, [&](int first, int end) {
        for (int y = first; y < end; ++y) {
            uchar *pixel = zovRow(image, y);
            for (int x = 0; x < image->width; ++x, pixel += image->components) {
                // Looked up before the loop over the channels, which overwrites the pixel. A
                // fourth component is left alone.
                const LevelPosition &red = reds[pixel[0]], &green = greens[pixel[1]], &blue = blues[pixel[2]];
                for (int channel = 0; channel < 3; ++channel) {
                    const uchar *table = colors.data() + channel;
                    const auto alongRed = [&](int offset) {
                        return table[offset + red.level] * (255 - red.share) + table[offset + red.next] * red.share;
                    };
                    // Dividing by 255 here keeps the last step within an int; 255 to the fourth
                    // power would not fit.
                    const auto alongGreen = [&](int offset) {
                        return (alongRed(offset + green.level) * (255 - green.share)
                                   + alongRed(offset + green.next) * green.share)
                            / 255;
                    };
                    const int color
                        = (alongGreen(blue.level) * (255 - blue.share) + alongGreen(blue.next) * blue.share + 255 * 127)
                        / (255 * 255);
                    // At intensity 50, a table color of 200 over an old value of 100 gives 150.
                    pixel[channel] = uchar((intensity * color + (100 - intensity) * pixel[channel]) / 100);
                }
            }
        }
    });
    return 0;
}

int BitmapProcessClut::run(ZOV_BITMAP *source, ZOV_BITMAP *target, const ZOV_RECT *)
{
    return table.isNull() ? zovCloneBitmap(source, target, nullptr) : table.apply(source, target, intensity);
}

QString colorTableFolder()
{
    return QCoreApplication::applicationDirPath() + "/AddOn/clut";
}

QStringList colorTablesIn(const QString &folder)
{
    QStringList paths;
    for (const QString &name : QDir(folder).entryList(QDir::Files, QDir::Name | QDir::IgnoreCase)) {
        if (hasExtension(name, { "png" }) && !name.contains(".thumb."))
            paths << folder + '/' + name;
    }
    return paths;
}

QString colorTableName(const QString &path)
{
    // "lookup_Warm.png" is shown as "Warm".
    return path.section('/', -1).remove("lookup_").remove(".png");
}

QString colorTablePreview(const QString &path)
{
    return QString(path).replace(".png", ".thumb.jpg");
}
