#include "tools/search/similar/copysidefiles.h"

#include "core/extensions.h"
#include "core/mythumbsettings.h"
#include "core/pathparts.h"
#include "disk/sidefiles/companionfiles.h"
#include "disk/sidefiles/descriptionfile.h"
#include "libzov/core/zov.h"
#include "metadata/sidecarfile.h"
#include "metadata/writing/metadatatarget.h"
#include "metadata/writing/sidecars.h"
#include "metadata/xmp/newertexts.h"
#include "metadata/xmp/xmppackets.h"
#include "platform/filecopy.h"

#include <QDir>

static bool isXmpSidecar(const QString &name)
{
    return hasExtension(name, { "xmp" });
}

// What both sidecars say holds as the copy's has it; keywords add up.
static bool joinSidecars(EditedMetadata &given, const EditedMetadata &present, const QString &target)
{
    if (given.blockData(ZOV_BLOCK_XMP) == present.blockData(ZOV_BLOCK_XMP))
        return true;
    // What it remembers of its own photo.
    const QByteArray texts = packetWithoutOwner(given.blockData(ZOV_BLOCK_XMP));
    if (!texts.isEmpty())
        zovSetMetadataBlock(&given.blocks, ZOV_BLOCK_XMP, texts.constData(), size_t(texts.size()));
    forgetOtherDevelopment(given.blocks, present.blocks);
    XmpMetadata joined(given.blocks);
    const XmpMetadata own(present.blocks);
    if (!joined.isValid() || !own.isValid())
        return false;
    QStringList flat, hierarchical;
    own.keywords(flat, hierarchical);
    joined.keywords(flat, hierarchical);
    flat.removeDuplicates();
    hierarchical.removeDuplicates();
    const int rating = own.rating() ? own.rating() : joined.rating();

    joined.overlay(own);
    joined.setKeywords(flat, hierarchical);
    if (rating != joined.rating())
        joined.setRating(rating);
    EditedMetadata result;
    return joined.save(&result.blocks) && writeXmpSidecar(target, result.blockData(ZOV_BLOCK_XMP));
}

static bool giveSidecar(const QString &path, const QString &copy)
{
    const Sidecar from = sidecarOf(path), present = sidecarOf(copy);
    if (from.path == present.path || from.packet.trimmed().isEmpty())
        return true;
    if (present.exists()) {
        EditedMetadata given = readSidecarMetadata(from.path);
        return joinSidecars(given, readSidecarMetadata(present.path), present.path);
    }
    const QString name = fileNameOfPath(path);
    const PathParts target(copy);
    // "b.xmp" may also speak for others.
    const QString newName = CompanionFinder().ownsBaseName(target.folder, target.fileName())
        ? companionNameFor(fileNameOfPath(from.path), name, target.fileName())
        : target.fileName() + ".xmp";
    const bool namesOwner
        = isSidecarOfAnother(from.packet, target.fileName(), true) || from.packet.contains(xmp::noteName);
    const QByteArray texts = namesOwner ? packetWithoutOwner(from.packet) : QByteArray();
    if (texts.isEmpty()) // also a damaged one goes along as it is
        return platform::copyFile(from.path, target.folder + newName, platform::WriteAs::newFile());
    return !QFileInfo::exists(target.folder + newName) && writeXmpSidecar(target.folder + newName, texts);
}

static bool giveDescription(const QString &path, const QString &copy)
{
    DescriptionFile descriptions;
    const QString text = descriptions.description(path);
    if (text.isEmpty() || !descriptions.description(copy).isEmpty())
        return true;
    descriptions.setDescription(copy, text, MyThumbSettings::instance()->useUtf8ForDescription);
    return descriptions.save();
}

bool giveSideFilesToCopy(const QString &path, const QString &copy)
{
    const QString name = fileNameOfPath(path), copyName = fileNameOfPath(copy);
    const QString folder = folderOfPath(path), copyFolder = folderOfPath(copy);
    bool allGiven = giveDescription(path, copy) && giveSidecar(path, copy);
    CompanionFinder finder;
    for (const QString &companion : finder.companions(folder, name)) {
        const QString newName = companionNameFor(companion, name, copyName);
        if (!isXmpSidecar(companion) && !isPictureOrFilm(companion) && finder.find(copyFolder, newName).isEmpty())
            allGiven &= platform::copyFile(folder + companion, copyFolder + newName, platform::WriteAs::newFile());
    }
    return allGiven;
}

bool belongsToPicture(const QString &path)
{
    return !isPictureOrFilm(fileNameOfPath(path)) && CompanionFinder().isShared(path, {});
}
