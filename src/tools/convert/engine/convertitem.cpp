#include "tools/convert/engine/convertitem.h"

#include "core/appsettings.h"
#include "core/filenames.h"
#include "core/pathparts.h"
#include "image/zovfrontend.h"
#include "items/operations/exporttarget.h"
#include "metadata/cleaning.h"
#include "platform/filecopy.h"
#include "platform/replacementfile.h"
#include "platform/shell.h"

#include <QFile>
#include <QFileInfo>

ConvertOutcome ConvertOutcome::of(int status)
{
    ConvertOutcome outcome = status == ZOV_OK ? Saved
        : status == ZOV_NAME_TAKEN            ? NameTaken
        : status == ZOV_ABORTED               ? Stopped
                                              : Failed;
    outcome.status = status;
    return outcome;
}

static int statusOf(platform::PendingFile::Result published)
{
    return published == platform::PendingFile::Done     ? ZOV_OK
        : published == platform::PendingFile::NameTaken ? ZOV_NAME_TAKEN
                                                        : ZOV_WRITE_ERROR;
}

// The results must outlast a power cut before their original may go.
static bool isOnDisk(const QString &path)
{
    QFile file(path);
    return file.open(QIODevice::ReadOnly) && platform::syncToDisk(file.handle())
        && platform::syncFolderOf(QFile::encodeName(path).toStdString());
}

QStringList filesOfResult(const QString &path)
{
    QStringList grids;
    for (const char *channel : { "_red", "_green", "_blue" }) {
        PathParts parts(path);
        parts.baseName += channel;
        grids.append(parts.folder + parts.fileName());
    }
    return !isNameTaken(path) && isNameTaken(grids.first()) ? grids : QStringList(path);
}

static ConvertOutcome writeInto(const platform::ReplacementFile &file, const WritePicture &write)
{
    return file.path().isEmpty() ? ConvertOutcome::of(ZOV_CANNOT_CREATE)
                                 : write(file.path(), platform::WriteAs::ownFile());
}

// For a picture that may still be given up when it is written.
static ConvertOutcome writeBeside(const ConvertItem &item, const WritePicture &write)
{
    platform::ReplacementFile file(item.name.path, item.name.as);
    const ConvertOutcome outcome = writeInto(file, write);
    return outcome == ConvertOutcome::Saved ? ConvertOutcome::of(statusOf(file.commit())) : outcome;
}

// The result takes the name of an original that is to be deleted once that is in the recycle bin. One that can't go
// there keeps its name.
static ConvertOutcome writeInPlaceOfDeleted(const ConvertItem &item, const WritePicture &write)
{
    const QString &path = item.name.path;
    platform::ReplacementFile file(path, item.name.as);
    ConvertOutcome outcome = writeInto(file, write);
    if (outcome != ConvertOutcome::Saved)
        return outcome;
    if (QFileInfo(item.input->path).metadataChangeTime() != item.input->changed)
        return ConvertOutcome::NameTaken;
    // At no time is the name without a file, nor the original without a name.
    const QString original = AppSettings::instance()->copyNameFor(path);
    outcome = ConvertOutcome::of(statusOf(file.commit(original)));
    if (outcome != ConvertOutcome::Saved || (isOnDisk(path) && platform::moveToTrash({ original }, nullptr)))
        return outcome;
    platform::renameEntry(original, path, true);
    return ConvertOutcome::NameTaken;
}

static ConvertOutcome copyInput(const ConvertItem &item)
{
    const QString &input = item.input->path, &path = item.name.copyPath;
    const ExportTarget target(input, path);
    if (target.isSource)
        return ConvertOutcome::InputKept;
    if (target.exists && !QFileInfo(path).isWritable())
        return ConvertOutcome::of(ZOV_CANNOT_CREATE);
    if (platform::copyFile(input, path, item.name.copyAs)) {
        target.forgetReplaced();
        return ConvertOutcome::InputCopied;
    }
    const bool isTaken = isNameTaken(path) && !item.name.copyAs.mayReplace(QFile::encodeName(path).toStdString());
    return ConvertOutcome::of(isTaken ? ZOV_NAME_TAKEN : ZOV_WRITE_ERROR);
}

// A copy of the input would bring back the metadata that are to go.
static bool holdsCleaned(const QString &input, int cleanFlags)
{
    ZovFileInfo file;
    return cleanFlags && (ZOV::readInfo(input, file) != ZOV_OK || holdsAnyOf(file.info, cleanFlags));
}

ConvertOutcome writeResult(const ConvertSettings &settings, const ConvertItem &item, const WritePicture &write)
{
    const QString &input = item.input->path;
    const ExportTarget target(input, item.name.path);
    const bool checksSize = settings.checkFilesize && item.page != ConvertItem::allPages,
               takesPlaceOfDeleted
        = target.isSource && settings.delOrg && settings.useRecycleBin && item.name.kind == OutputNaming::Name::New;
    const WritePicture writeUnlessLarger = [&](const QString &path, const platform::WriteAs &as) {
        const ConvertOutcome outcome = write(path, as);
        const bool isLarger = checksSize && QFileInfo(path).size() > QFileInfo(input).size();
        return outcome == ConvertOutcome::Saved && isLarger && !holdsCleaned(input, settings.cleanedMetadata())
            ? ConvertOutcome::InputKept
            : outcome;
    };
    const ConvertOutcome outcome = takesPlaceOfDeleted ? writeInPlaceOfDeleted(item, writeUnlessLarger)
        : checksSize                                   ? writeBeside(item, writeUnlessLarger)
                                                       : write(target.path, item.name.as);
    if (outcome == ConvertOutcome::InputKept)
        return copyInput(item);
    if (outcome != ConvertOutcome::Saved)
        return outcome;
    if (settings.delOrg) {
        const QStringList files = filesOfResult(target.path);
        if (!std::all_of(files.begin(), files.end(), isOnDisk))
            return ConvertOutcome::of(ZOV_WRITE_ERROR);
    }
    target.forgetReplaced();
    return target.isSource ? ConvertOutcome::ReplacedInput : ConvertOutcome::Saved;
}
