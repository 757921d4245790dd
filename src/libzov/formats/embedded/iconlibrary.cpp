// Icons among the resources of programs and icon libraries.
#include "libzov/formats/windows/dib.h"
#include "platform/moduleicons.h"

#include <QHash>

#include <algorithm>

// The icons of all groups, in the order of their directories.
static QVector<QByteArray> iconsOf(const QByteArray &module)
{
    // An entry ends with the 16-bit id of its icon, so the ids lie at 6 + 14 - 2 = 18, then 32, 46
    // and so on.
    constexpr int groupHeader = 6, groupEntry = 14, maxIcons = 4096;
    const QVector<platform::ModuleResource> icons = platform::moduleResources(module, platform::ModuleIcon);
    QHash<quint32, QByteArray> iconsById;
    // Of two icons with the same id the later one stays.
    for (const platform::ModuleResource &icon : icons)
        iconsById.insert(icon.id, icon.data);
    QVector<QByteArray> found;
    for (const platform::ModuleResource &group : platform::moduleResources(module, platform::ModuleIconGroup)) {
        ByteReader in(group.data.constData(), size_t(group.data.size()));
        in.skip(4);
        const int count = in.le16();
        // The cap holds for all groups together, because they share found.
        for (int i = 0; i < count && found.size() < maxIcons; ++i) {
            in.seek(groupHeader + size_t(i) * groupEntry + groupEntry - 2);
            const auto icon = iconsById.constFind(in.le16());
            // A directory that ends too soon or names an unknown id loses the rest of its own
            // group only; the outer loop goes on with the next.
            if (!in.ok() || icon == iconsById.constEnd())
                break;
            found.append(*icon);
        }
    }
    return found;
}

// Icon libraries show their icons on white.
static void layOnWhite(ZOV_BITMAP *picture)
{
    for (int y = 0; y < picture->height; ++y) {
        uint8_t *pixel = zovRow(picture, y);
        for (int x = 0; x < picture->width; ++x, pixel += 4) {
            // Alpha 255 keeps the channel and alpha 0 gives 255. A channel of 55 at alpha 51
            // becomes 255 - 200 * 51 / 255 = 215.
            for (int channel = 0; channel < 3; ++channel)
                pixel[channel] = uint8_t(255 + (pixel[channel] - 255) * pixel[3] / 255);
        }
    }
}

static int zovLoadIconLibrary(ZOV_STREAM *stream, ZOV_LOAD_CONTEXT *ctx)
{
    char mark[2] = {};
    ZovBuffer file;
    // Checking the mark first spares reading other files whole. The seek back is needed so that
    // the module starts with its mark again, and the size has to fit the int of QByteArray.
    if (zovRead(mark, 1, 2, stream) != 2 || std::string_view(mark, 2) != "MZ" || !zovSeek(stream, 0)
        || zovReadRest(stream, &file) || file.size() > INT32_MAX)
        return ZOV_NOT_THIS_FORMAT;
    // This shares the bytes of file instead of copying them, so file must outlive module.
    const auto module = QByteArray::fromRawData(reinterpret_cast<char *>(file.data()), int(file.size()));
    const QVector<QByteArray> icons = iconsOf(module);
    if (icons.isEmpty())
        return ZOV_NOT_THIS_FORMAT;
    ctx->imageCount = icons.size();
    // An index past the end falls back to the first icon.
    const QByteArray icon = icons[ctx->imageIndex < icons.size() ? ctx->imageIndex : 0];
    const ZovStreamPtr iconStream(
        icon.isEmpty() ? nullptr : zovOpenMemoryStream(icon.constData(), size_t(icon.size())));
    if (!iconStream)
        return ZOV_CORRUPT;
    ZOV_LOAD_PARAMS params;
    zovSetDefaultLoadParams(&params);
    params.icoIn32Bits = 1;
    ZovScopedBitmap picture;
    const auto readIcon
        = [](ZOV_STREAM *from, ZOV_LOAD_CONTEXT *inner) { return zovReadIconImage(from, inner, 0, nullptr); };
    // By now the module is known to hold icons, so an icon that the reader doesn't recognise
    // counts as damage, not as another format.
    if (int status = zovLoadWithReader(iconStream.get(), readIcon, &picture, &params))
        return status == ZOV_NOT_THIS_FORMAT ? ZOV_CORRUPT : status;
    // layOnWhite steps through four bytes a pixel and needs the alpha, so the change to RGB has to
    // wait until after it.
    if (int status = zovChangeColorDepth(&picture, nullptr, ZOV_TO_RGBA))
        return status;
    layOnWhite(&picture);
    if (int status = zovChangeColorDepth(&picture, nullptr, ZOV_TO_RGB))
        return status;
    ZOV_IMAGE_HEADER header = zovImageHeader(picture.width, picture.height, 24, "Icon Library");
    return zovLoadFinishedPicture(ctx, &header, picture);
}

static const ZOV_FORMAT rows[] = {
    { "icl", "Icon Library", "icl", 0, zovLoadIconLibrary },
};
static const ZovFormatFamily family(rows);
