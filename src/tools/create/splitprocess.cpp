/*
 * Cuts each picture into a grid of tiles and saves every tile as a new file. The work goes picture
 * by picture, and the tiles of one picture are cropped and saved in parallel from the same loaded
 * bitmap. The grid and a list of free names are settled before the tasks start, so tile i belongs
 * to name i. Sources that can't be loaded end in `unreadable`, and names that failed in
 * `unwritten`.
 */
#include "tools/create/splitprocess.h"

#include "core/filenames.h"
#include "core/jobsettings.h"
#include "core/pathparts.h"
#include "image/losses.h"
#include "image/pictureload.h"
#include "image/zovfrontend.h"
#include "libzov/core/parallel.h"
#include "views/edit/bitmapprocesses.h"

static int ceilDivided(int side, int count)
{
    // Rounds up, so that the tiles cover the whole side: 10 pixels in 3 columns give tiles of 4,
    // and the last one has 2 left. `count` must not be 0.
    return (side + count - 1) / count;
}

QSize SplitParams::tileSize(const QSize &picture) const
{
    return bySize ? tile
                  : QSize(ceilDivided(picture.width(), count.width()), ceilDivided(picture.height(), count.height()));
}

QSize SplitParams::tileCount(const QSize &picture) const
{
    // Counted from the tile size even when the user gave a count, as rounding up can need fewer
    // tiles: 5 pixels in 4 columns make tiles of 2, and 3 of them suffice.
    const QSize tile = tileSize(picture);
    return picture.isEmpty()
        ? QSize()
        : QSize(ceilDivided(picture.width(), tile.width()), ceilDivided(picture.height(), tile.height()));
}

SplitProcess::SplitProcess(const PictureSources &pictures, const SplitParams &params, const SaveSettings &saveSettings)
    : pictures(pictures)
    , params(params)
    , saveSettings(saveSettings)
{
}

void SplitProcess::run()
{
    emit progressStarted(pictures.size());
    for (int i = 0; i < pictures.size() && !cancelled; ++i) {
        split(pictures[i]);
        emit progressChanged(i + 1);
    }
}

// The lowest numbers that are free. Fewer than asked for, when they run out.
static QStringList freeNames(const QString &stem, const QString &extension, int count)
{
    const int lastNumber = 9998;
    QStringList names;
    for (int number = 1; number <= lastNumber && names.size() < count; ++number) {
        const QString name = stem + QString::number(number) + extension;
        if (!isNameTaken(name))
            names.append(name);
    }
    return names;
}

void SplitProcess::split(const PictureSource &source)
{
    const QString &file = source.path;
    ZovScopedBitmap picture;
    ZovFileInfo info;
    if (loadPicture(source, { LoadColors::OfTheFile }, &picture, &info)) {
        unreadable.append(file);
        return;
    }
    ZOV_SAVE_PARAMS save;
    saveSettings.toZovSaveOptionsEx(&save, params.formatIndex, picture.type, info.info.jpegQuality);
    Loss::keepLossless(info, &save);
    const QSize tile = params.tileSize({ picture.width, picture.height });
    const QSize count = params.tileCount({ picture.width, picture.height });
    const int columns = count.width(), rows = count.height();
    const QString extension = '.' + QString::fromLatin1(zovGetFormatDefaultExtension(params.formatIndex));
    const QString stem = params.folder + PathParts(file).baseName + '_';
    const QStringList names = freeNames(stem, extension, columns * rows);
    // The tiles that did get a name are still written.
    if (names.size() < columns * rows)
        unwritten.append(file);

    QVector<int> failed(names.size());
    // Taken once before the tasks start. Each task writes its own element alone, so no lock is
    // needed, and a cancelled one leaves its 0.
    int *const status = failed.data();
    zovParallelTasks(names.size(), QThread::idealThreadCount(), withSettings([&](int i) {
        if (cancelled)
            return;
        // Row by row: with 3 columns, tile 5 is in column 2 of row 1. The last column and row may
        // reach past the picture.
        const ZOV_RECT part = { i % columns * tile.width(), i / columns * tile.height(), tile.width(), tile.height() };
        ZovScopedBitmap piece;
        status[i] = cropWithRegions(&picture, &piece, part);
        if (status[i])
            return;
        QString planned = names[i];
        status[i] = ZOV::saveUnderFreeName(
            [&] {
                // The first call hands out the planned name and empties it. A further call looks
                // for a name that is free by then, and gets an empty one when there is none.
                const QString name = std::exchange(planned, QString());
                return name.isEmpty() ? freeNames(stem, extension, 1).value(0) : name;
            },
            [&](const QString &name) { return ZOV::save(name, platform::WriteAs::newFile(), &piece, &save); });
    }));
    for (int i = 0; i < names.size(); ++i) {
        if (failed[i])
            unwritten.append(names[i]);
    }
}

#include "moc_splitprocess.cpp"
