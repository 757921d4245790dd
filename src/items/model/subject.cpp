#include "items/model/subject.h"

#include "core/knownformats.h"
#include "core/pathparts.h"
#include "core/viewsettings.h"
#include "disk/archive/archivereader.h"
#include "image/loadoptions.h"
#include "image/zovfrontend.h"
#include "items/model/itemdata.h"
#include "items/model/temporaryfilelist.h"
#include "items/operations/markwriter.h"
#include "widgets/longwork.h"

Subject::Subject(const ItemSelection &files)
    : files(files)
{
    if (files.isEmpty())
        return;
    const ItemData *first = files.at(0).itemData();
    where = first && first->isArchiveEntry() ? InArchive : OnDisk;
}

Subject::Subject(const QString &path, bool changed, const Bitmap &shown, const ZovFileInfo &info)
    : name(fileNameOfPath(path))
    , picture(shown)
    , format(info.formatIndex())
    , quality(info.info.jpegQuality)
    , changed(changed)
{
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
    const QString copy = picture.isNull() ? QString() : storeAside();
    return copy.isEmpty() ? QStringList() : QStringList(copy);
}

// Under its own name, and in its own format where we write that.
QString Subject::storeAside() const
{
    const QString folder = TemporaryFileList::instance()->create();
    if (folder.isEmpty())
        return {};
    const QString base = name.section('.', 0, name.contains('.') ? -2 : -1);
    const int formats[] = { format, zovGetFormatIndexByName(ViewSettings::instance()->defaultFormat),
        knownFormatIndex(KnownFormat::Png) };
    for (const int target : formats) {
        if (target < 0 || !zovFormatIsWritable(target))
            continue;
        const bool ownFormat = target == format && name.contains('.');
        const QString path = folder + '/'
            + (ownFormat ? name : base + '.' + QString::fromLatin1(zovGetFormatDefaultExtension(target)));
        ZOV_SAVE_PARAMS params;
        LoadOptions::instance()->saveSettings.toZovSaveOptionsEx(&params, target, picture.type(), quality);
        int status = ZOV_OK;
        const auto write
            = [&](LongWork &) { status = ZOV::save(path, platform::WriteAs::ownFile(), picture.zovBitmap(), &params); };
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
    if (where == Nothing)
        return tr("No file is selected.");
    if (onDisk && where == Nowhere)
        return tr("The picture is in no file yet. Save it first.");
    if (onDisk && where == InArchive)
        return tr("This does not work inside an archive.");
    if (need == SingleFile && files.count() > 1)
        return tr("This takes a single file.");
    if (need == SeveralFilesOnDisk && files.count() < 2)
        return tr("This takes several files.");
    return {};
}
