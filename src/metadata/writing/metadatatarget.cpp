#include "metadata/writing/metadatatarget.h"

#include "core/formatlists.h"
#include "core/knownformats.h"
#include "libzov/core/zov.h"
#include "metadata/metadatablocks.h"
#include "metadata/sidecarfile.h"
#include "widgets/diskanswer.h"

#include <QFileInfo>

EditedMetadata::EditedMetadata(const ZOV_METADATA_BLOCK *copied)
    : blocks(zovCopyMetadataBlocks(copied))
{
}

EditedMetadata::EditedMetadata(EditedMetadata &&other) noexcept
    : blocks(std::exchange(other.blocks, nullptr))
    , fromSidecar(other.fromSidecar)
    , formatIndex(other.formatIndex)
{
}

EditedMetadata &EditedMetadata::operator=(EditedMetadata &&other) noexcept
{
    std::swap(blocks, other.blocks);
    fromSidecar = other.fromSidecar;
    formatIndex = other.formatIndex;
    return *this;
}

EditedMetadata::~EditedMetadata()
{
    zovFreeMetadataBlocks(&blocks);
}

QByteArray EditedMetadata::blockData(int type) const
{
    return blockCopy(blocks, type);
}

KeptFileStamp::KeptFileStamp(const QString &path, bool keepTimes)
    : MyFileAttribute(path, true)
    , flags(Attributes | (keepTimes ? Times : 0))
{
}

KeptFileStamp::~KeptFileStamp()
{
    restore(flags);
}

static const char *dataOrNull(const QByteArray &bytes)
{
    return bytes.isEmpty() ? nullptr : bytes.constData();
}

EditedMetadata readSidecarMetadata(const QString &sidecarPath)
{
    EditedMetadata metadata;
    const QByteArray packet = readXmpSidecar(sidecarPath);
    metadata.fromSidecar = !packet.trimmed().isEmpty();
    if (metadata.fromSidecar)
        zovAppendMetadataBlock(&metadata.blocks, ZOV_BLOCK_XMP, packet.constData(), packet.size());
    return metadata;
}

EditedMetadata readEmbeddedMetadata(const QString &path)
{
    if (isGuiThread()) {
        const auto answer = askDisk([=] { return std::make_shared<EditedMetadata>(readEmbeddedMetadata(path)); });
        return answer ? std::move(**answer) : EditedMetadata();
    }
    EditedMetadata metadata;
    ZOV_FILEINFO info = {};
    if (QDir::isAbsolutePath(path)
        && zovGetFileInformation(
               QFile::encodeName(path).constData(), -1, ZOV_LOAD_METADATA | ZOV_LOAD_METADATA_TO_INFO, &info)
            == 0) {
        metadata.blocks = std::exchange(info.metadata, nullptr);
        metadata.formatIndex = info.formatIndex;
    }
    zovFreeFileInformation(&info);
    return metadata;
}

static const int storingFormats[] = { KnownFormat::Jpeg, KnownFormat::Tiff, KnownFormat::Png, KnownFormat::WebP };

bool isEmbeddedMetadataFormat(int formatIndex)
{
    return storesMetadata(formatIndex) && formatIndex != knownFormatIndex(KnownFormat::WebP);
}

bool storesMetadata(int formatIndex)
{
    return formatIndex >= 0 && std::any_of(std::begin(storingFormats), std::end(storingFormats), [=](int id) {
        return formatIndex == knownFormatIndex(id);
    });
}

bool canWriteEmbeddedMetadata(const QString &path)
{
    return std::any_of(std::begin(storingFormats), std::end(storingFormats),
        [&](int id) { return hasExtensionOf(path, knownFormatIndex(id)); });
}

// A bare name would lead to what lies where the program was started.
static bool takesMetadata(const QString &path)
{
    return QDir::isAbsolutePath(path) && !isCameraRawFile(path);
}

int writeIptcXmpToFile(const QString &path, const QByteArray &iptcBlock, const QByteArray &xmp)
{
    if (!takesMetadata(path))
        return -1;
    return zovWriteIrbXmpToFile(
        QFile::encodeName(path).constData(), dataOrNull(iptcBlock), iptcBlock.size(), dataOrNull(xmp), xmp.size());
}

int writeXmpToFile(const QString &path, const QByteArray &xmp)
{
    return takesMetadata(path) ? zovWriteXmpToFile(QFile::encodeName(path).constData(), dataOrNull(xmp), xmp.size())
                               : -1;
}
