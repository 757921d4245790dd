/*
 * Gives commands their input, be it files on disk, entries of an archive or a picture that exists
 * only in memory. The constructors settle `where`, and the other methods branch on it and on
 * `changed`. filesToRead() returns stored files if they hold what is shown, else the one copy that
 * storeAside() writes. pictures() builds on those paths and adds the page or the pixels, while
 * picture() passes the pixels on without writing a file. MarkWriter has to finish before stored
 * files are handed out.
 */
#include "items/model/subject.h"

#include "core/knownformats.h"
#include "core/pathparts.h"
#include "core/viewsettings.h"
#include "disk/archive/archivereader.h"
#include "image/loadoptions.h"
#include "image/pictureload.h"
#include "image/zovfrontend.h"
#include "items/model/itemdata.h"
#include "items/model/temporaryfilelist.h"
#include "items/operations/markwriter.h"
#include "widgets/longwork.h"

Subject::Subject(const ItemSelection &files, const QString &current, int page)
    : files(files)
    , current(current)
    , page(page)
{
    // `where` stays Nothing then, which lacks() reports first.
    if (files.isEmpty())
        return;
    // The first item speaks for the whole selection. Without an item it counts as being on disk.
    const ItemData *first = files.at(0).itemData();
    where = first && first->isArchiveEntry() ? InArchive : OnDisk;
}

Subject::Subject(const QString &path, int page, bool changed, const Bitmap &shown, const ZovFileInfo &info)
    : name(fileNameOfPath(path))
    , current(path)
    , page(page)
    , shown(shown)
    , info(info)
    , changed(changed)
{
    // Without an absolute path `files` stays empty. An empty path with a null bitmap leaves
    // `where` at Nothing.
    if (QDir::isAbsolutePath(path)) {
        files = ItemSelection::fromPaths({ path });
        where = ArchivedFile::fromPath(path) ? InArchive : OnDisk;
    } else if (!path.isEmpty() || !shown.isNull()) {
        where = Nowhere;
    }
}

QStringList Subject::filesToRead() const
{
    if (!changed && where != Nowhere) {
        MarkWriter::instance()->finish();
        return files.localFilePaths();
    }
    const QString copy = shown.isNull() ? QString() : storeAside();
    return copy.isEmpty() ? QStringList() : QStringList(copy);
}

PictureSources Subject::pictures() const
{
    PictureSources found = pictureSources(filesToRead());
    if (found.isEmpty())
        return found;
    // In the first case the list comes from the single copy of storeAside(), which keeps its path
    // but gets the pixels from memory. Otherwise the index from filePaths() is used in `found`, so
    // both must have the same order.
    if (changed || where == Nowhere)
        found[0] = PictureSource(found[0].path, -1, shown, info);
    else if (const int index = files.filePaths().indexOf(current); index >= 0)
        found[index].page = page;
    return found;
}

PictureSource Subject::picture() const
{
    if (changed || where == Nowhere)
        return PictureSource(current, -1, shown, info);
    if (files.isEmpty())
        return {};
    MarkWriter::instance()->finish();
    const int index = files.filePaths().indexOf(current);
    // If `current` isn't among the files, index is -1 and the first file is taken. The page
    // belongs to `current`, so it is then dropped for -1.
    const QString file = files.at(qMax(index, 0)).localFilePath();
    return file.isEmpty() ? PictureSource() : PictureSource(file, index < 0 ? -1 : page);
}

// Under its own name, and in its own format where we write that.
QString Subject::storeAside() const
{
    const QString folder = TemporaryFileList::instance()->create();
    if (folder.isEmpty())
        return {};
    // "a.b.jpg" gives "a.b". A name without a dot is taken whole.
    const QString base = name.section('.', 0, name.contains('.') ? -2 : -1);
    // In order of preference: the format that it came in, the user's default, PNG.
    const int formats[] = { info.formatIndex(), zovGetFormatIndexByName(ViewSettings::instance()->defaultFormat),
        knownFormatIndex(KnownFormat::Png) };
    for (const int target : formats) {
        if (target < 0 || !zovFormatIsWritable(target))
            continue;
        // In another format the name gets a new extension, so that it fits the content.
        const bool ownFormat = target == info.formatIndex() && name.contains('.');
        const QString path = folder + '/'
            + (ownFormat ? name : base + '.' + QString::fromLatin1(zovGetFormatDefaultExtension(target)));
        ZOV_SAVE_PARAMS params;
        LoadOptions::instance()->saveSettings.toZovSaveOptionsEx(&params, target, shown.type(), info.info.jpegQuality);
        // The work below reports through this variable. A failure leads on to the next format.
        int status = ZOV_OK;
        const auto write = [&](LongWork &) {
            ZovScopedBitmap picture;
            status = loadPicture(PictureSource(QString(), -1, shown, info), { LoadColors::OfTheFile }, &picture);
            if (!status)
                status = ZOV::save(path, platform::WriteAs::ownFile(), &picture, &params);
        };
        // This ends the whole search, unlike a failed save, so no further format is tried.
        if (!runLongWork(QString(), write))
            return {};
        if (status == ZOV_OK)
            return path;
    }
    return {};
}

QString Subject::lacks(Need need) const
{
    const bool onDisk = need == FileOnDisk || need == SeveralFilesOnDisk;
    // The order matters: with nothing selected, the later messages would mislead.
    if (where == Nothing)
        return tr("No file is selected.");
    if (onDisk && where == Nowhere)
        return tr("The picture is in no file yet. Save it first.");
    if (onDisk && where == InArchive)
        return tr("This does not work inside an archive.");
    // A picture in no file has a count of 0 and passes as a single one.
    if (need == SingleFile && files.count() > 1)
        return tr("This takes a single file.");
    if (need == SeveralFilesOnDisk && files.count() < 2)
        return tr("This takes several files.");
    return {};
}
