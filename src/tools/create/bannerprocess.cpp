/*
 * Enlarges pictures by a strip along one edge, paints text into the strip and saves the result.
 * run() hands the pictures one by one to addBanner(), which loads the file, has bannerOn() make
 * the new picture and saves it over the original or under a free name. The drawing itself is in
 * the static process(), which needs only an image and Params, so a preview can use it without a
 * thread. What went wrong or was saved elsewhere is gathered in unreadable, unwritten and
 * savedBeside, for the owner to read after the run.
 */
#include "tools/create/bannerprocess.h"

#include "core/filenames.h"
#include "core/myfileattribute.h"
#include "core/pathparts.h"
#include "image/loadoptions.h"
#include "image/losses.h"
#include "image/pictureload.h"
#include "image/zovfrontend.h"
#include "libzov/core/pixellayout.h"

#include <QPainter>

BannerProcess::BannerProcess(const PictureSources &pictures, const Params &params)
    : pictures(pictures)
    , params(params)
{
}

bool BannerProcess::startJob(QWidget *parent)
{
    return runModally(parent, tr("Banner"));
}

void BannerProcess::run()
{
    emit progressStarted(pictures.size());
    // The flag is looked at between pictures only, so one that has begun goes through addBanner()
    // to its end.
    for (int i = 0; i < pictures.size() && !cancelled; ++i) {
        addBanner(pictures[i]);
        emit progressChanged(i + 1);
    }
}

// Afterwards the painter's first row is the band's, whichever edge that runs along.
static void turnToBand(QPainter &painter, int position, const QSize &output, int thickness)
{
    switch (position) {
    case BannerProcess::Bottom:
        painter.translate(0, output.height() - thickness);
        break;
    // rotate(90) takes (x, y) to (-y, x), so a point of the band lands at (thickness - y, x): its
    // first row lies against the picture, its last at the outer edge, and the text runs down.
    case BannerProcess::LeftDownwards:
        painter.translate(thickness, 0);
        painter.rotate(90);
        break;
    // Here (x, y) lands at (y, height - x): the text starts at the bottom and runs up, with the
    // band's first row at the outer edge.
    case BannerProcess::LeftUpwards:
        painter.translate(0, output.height());
        painter.rotate(-90);
        break;
    case BannerProcess::RightDownwards:
        painter.translate(output.width(), 0);
        painter.rotate(90);
        break;
    case BannerProcess::RightUpwards:
        painter.translate(output.width() - thickness, output.height());
        painter.rotate(-90);
        break;
    default:
        break;
    }
}

// The band's length and thickness.
static QSize bandOf(const QSize &picture, const BannerProcess::Params &params)
{
    // Relies on the order of the enum: the values after Bottom are the sides. At 5 percent a
    // picture of 4000 x 3000 gets a band of 4000 x 150 below it, or one of 3000 x 200 beside it.
    const QSize turned = params.position > BannerProcess::Bottom ? picture.transposed() : picture;
    return QSize(turned.width(), int(qint64(turned.height()) * params.size / 100));
}

static constexpr int raise
    = 15; // of the text's box, in percent of the band: most letters have nothing below their line

static int marginOf(const QSize &band, const BannerProcess::Params &params)
{
    // Both fontFor() and process() take the margin from here, so the text is measured for the
    // width it is drawn in. A fitted band of 150 rows has 150 / 4 = 37.
    return params.fitFont ? qMax(8, band.height() / 4) : 8;
}

QFont BannerProcess::fontFor(const QSize &picture, const Params &params)
{
    QFont font = params.font;
    const QSize band = bandOf(picture, params);
    // A first guess: three fifths of the band, shared among the lines. With 150 rows and two lines
    // that is 90 / 2 = 45 pixels. It must not reach 0, which setPixelSize() refuses.
    if (params.fitFont)
        font.setPixelSize(qMax(1, band.height() * 3 / 5 / (params.text.count('\n') + 1)));
    // A chosen one, too, is no larger than its band has room for.
    const QSize room(band.width() - 2 * marginOf(band, params), band.height() * (100 - raise) / 100);
    // Without word wrap the empty rectangle sets no limit, so this is the full size of the text,
    // line breaks included.
    const QSize text = QFontMetrics(font).boundingRect(QRect(), Qt::AlignLeft, params.text).size();
    const double scale
        = qMin(double(room.width()) / qMax(text.width(), 1), double(room.height()) / qMax(text.height(), 1));
    // Only ever shrinks. In a band of 4000 x 150 the room is 4000 - 2 * 37 = 3926 wide; text of
    // 5000 gives 0.785, and 45 pixels become 35. QFontInfo is asked because QFont::pixelSize() is
    // -1 for a font set in points.
    if (scale < 1)
        font.setPixelSize(qMax(1, int(QFontInfo(font).pixelSize() * scale)));
    return font;
}

Bitmap BannerProcess::process(const QImage &source, const Params &params)
{
    const bool beside = params.position > Bottom;
    const QRect band(QPoint(), bandOf(source.size(), params));
    const int thickness = band.height();
    const QSize output = source.size() + (beside ? QSize(thickness, 0) : QSize(0, thickness));
    QImage image(output, source.hasAlphaChannel() ? QImage::Format_ARGB32 : QImage::Format_RGB32);
    if (source.isNull() || image.isNull())
        return Bitmap();
    // A new QImage holds random pixels, and a picture or a band colour with alpha is blended with
    // what stands there.
    image.fill(Qt::transparent);

    QPainter painter(&image);
    painter.setRenderHints(QPainter::Antialiasing | QPainter::TextAntialiasing);
    // A band at the top or left pushes the picture away from the origin. The difference of the
    // sizes is the offset: 800 x 600 with a top band of 30 goes to (0, 30), with a left band of 40
    // to (40, 0).
    const bool atStart = params.position == Top || params.position == LeftDownwards || params.position == LeftUpwards;
    painter.drawImage(
        atStart ? QPoint(output.width() - source.width(), output.height() - source.height()) : QPoint(), source);

    // Only after the picture is drawn, since from here on the coordinates are those of the band.
    turnToBand(painter, params.position, output, thickness);
    painter.fillRect(band, params.backColor);
    if (params.border)
        painter.drawRect(band.adjusted(0, 0, -1, -1));
    const int flags[] = { Qt::AlignLeft, Qt::AlignHCenter, Qt::AlignRight };
    painter.setPen(params.color);
    painter.setFont(fontFor(source.size(), params));
    const int margin = marginOf(band.size(), params);
    // The box begins above the band, which lifts the centred text. With 150 rows it reaches from
    // -22 to 150, so its middle is at 64 instead of 75, and the 127 rows that fontFor() allows
    // still lie within the band.
    painter.drawText(band.adjusted(margin, -thickness * raise / 100, -margin, 0),
        flags[qBound(0, params.align, 2)] | Qt::AlignVCenter, params.text);
    painter.end();
    return Bitmap::fromImage(image);
}

// In the picture's own colours, with its profile.
static Bitmap bannerOn(const ZOV_BITMAP &picture, BannerProcess::Params params)
{
    // `params` is a copy, so the next picture starts again from the colours that the user chose.
    params.color = inProfileOf(picture, params.color);
    params.backColor = inProfileOf(picture, params.backColor);
    Bitmap result = BannerProcess::process(ZOV::toImage(&picture), params);
    result.setDpi(picture.xDpi, picture.yDpi, false);
    if (const ZOV_METADATA_BLOCK *profile = zovFindIccBlock(picture.metadata); profile && !result.isNull())
        zovSetMetadataBlock(&result.zovBitmap()->metadata, ZOV_BLOCK_ICC, profile->data, profile->size);
    return result;
}

// Gives the result the texts of the picture whose file it is to replace. Names what the file would lose all the same.
static QString takeTextsOver(const ZOV_BITMAP &picture, const ZovFileInfo &info, Bitmap &result, ZOV_SAVE_PARAMS *save)
{
    ZOV_BITMAP *written = result.zovBitmap();
    // The origin belongs to the result's own pixels, so it is put back after the picture's
    // properties are copied.
    const uint16_t origin = written->origin;
    zovCopyBitmapProperties(written, &picture);
    written->origin = origin;
    save->keepExif = save->keepIptc = save->keepXmp = 1;
    return Loss::names(Loss::of(info, written, *save) & ~uint(Loss::Quality | Loss::Colors));
}

void BannerProcess::addBanner(const PictureSource &source)
{
    const QString &file = source.path;
    ZovFileInfo info;
    if (ZOV::loadInfo(file, info, true) && !zovFormatIsWritable(info.formatIndex())) {
        unwritten.append(file + ": " + tr("This format can't be written."));
        return;
    }
    PictureUse use;
    use.colors = LoadColors::OfTheFile;
    use.withSidecar = false; // what stands there stays there
    // Taken before the picture is read, so that save() can notice when another program writes the
    // file in the meantime.
    const auto original = platform::WriteAs::thisFile(file);
    ZovScopedBitmap picture;
    if (loadPicture(source, use, &picture, &info)
        || zovChangeColorDepth(&picture, nullptr, zovTrueColorDepth(&picture))) {
        unreadable.append(file);
        return;
    }
    Bitmap result = bannerOn(picture, params);
    ZOV_SAVE_PARAMS save;
    LoadOptions::instance()->saveSettings.toZovSaveOptionsEx(
        &save, info.formatIndex(), result.type(), info.info.jpegQuality);
    save.flags |= ZOV_SAVE_KEEP_ICC;
    Loss::keepLossless(info, &save);

    QString target = file, losses;
    if (!result.isNull() && params.overwrite) {
        losses = takeTextsOver(picture, info, result, &save);
        if (MyFileAttribute(file).isReadOnly())
            losses = tr("write protection");
    }
    // This value stands for "still to be saved beside". It remains when overwriting is not wanted
    // or `losses` names a reason against it, and save() answers the same when the file has
    // changed.
    int status = ZOV_NAME_TAKEN;
    if (params.overwrite && losses.isEmpty()) {
        status = ZOV::save(file, original, result.zovBitmap(), &save);
        if (status == ZOV_NAME_TAKEN)
            losses = tr("what another program has just written");
    }
    if (status == ZOV_NAME_TAKEN)
        status = saveBeside(result, save, &target);
    if (status)
        unwritten.append(target);
    else if (!losses.isEmpty())
        savedBeside.append(fileNameOfPath(file) + ": " + losses);
}

// `path` is that of the picture, and becomes that of the new file.
int BannerProcess::saveBeside(const Bitmap &result, const ZOV_SAVE_PARAMS &save, QString *path) const
{
    // Split once, before the lambda below puts each name it tries into *path; a second try thus
    // starts from the picture's name and not from the first try.
    PathParts parts(*path);
    if (!params.folder.isEmpty())
        parts.folder = params.folder;
    return ZOV::saveUnderFreeName([&] { return *path = uniqueOutputName(parts, "_banner"); },
        [&](const QString &name) { return ZOV::save(name, platform::WriteAs::newFile(), result.zovBitmap(), &save); });
}

#include "moc_bannerprocess.cpp"
