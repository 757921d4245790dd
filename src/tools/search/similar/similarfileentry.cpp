/*
 * Fills a file entry with what the chosen method compares: a checksum of its bytes, or a signature
 * made from a small grey thumbnail. A failure is not reported but shows in the entry, as `read`
 * stays false or the signature is not filled, and the later grouping goes by that. For a
 * comparison by name nothing is read.
 */
#include "tools/search/similar/similarfileentry.h"

#include "core/pathparts.h"
#include "image/zovfrontend.h"
#include "items/thumbnails/thumbnailmaker.h"
#include "libzov/ops/zovops.h"
#include "platform/folderlisting.h"
#include "tools/search/similar/signaturetable.h"

#include <QFile>

#include <libdeflate.h>

QString SimilarFileEntry::name(bool withExtension) const
{
    const QString name = fileNameOfPath(path);
    // A name without a dot stays whole, since left(-1) returns the full string.
    return withExtension ? name : name.left(name.lastIndexOf('.'));
}

static bool readChecksum(const QString &path, const std::atomic<bool> &stop, quint32 *crc)
{
    constexpr qint64 blockSize = 256 << 10;
    QFile file(path);
    if (!file.open(QIODevice::ReadOnly | QIODevice::Unbuffered))
        return false;
    // One buffer serves all blocks, and each block continues the checksum of those before. On
    // failure or a stop *crc holds a partial sum, which counts only if the result is true. An
    // empty file succeeds and leaves it unchanged.
    QByteArray block(blockSize, Qt::Uninitialized);
    for (;;) {
        const qint64 count = file.read(block.data(), blockSize);
        if (count < 0 || stop)
            return false;
        if (count == 0)
            return true;
        *crc = libdeflate_crc32(*crc, block.constData(), size_t(count));
    }
}

void SimilarFileEntry::computeSignature(
    SimilarMethod method, const ThumbLoadParams &params, const std::atomic<bool> &stop)
{
    if (method == SameFileData)
        read = readChecksum(path, stop, &crc);
    if (method != SimilarImageContent)
        return;

    constexpr int box = 256;
    ZovScopedBitmap thumbnail;
    ZovFileInfo info;
    if (!ZOV::LoadThumbnail(path, &thumbnail, box, box, params, info))
        return;
    crc = libdeflate_crc32(0, thumbnail.data, size_t(thumbnail.height) * thumbnail.bytesPerLine);
    // Many programs turn the pixels of a copy as the photo's orientation asks for.
    turnThumbnailUpright(&thumbnail, info, QSize(box, box));
    // So that a photo resembles its copy that lies on its side.
    if (thumbnail.width < thumbnail.height)
        zovRotate(&thumbnail, nullptr, 90);
    // Comes after the turning, so that the signature sees the picture upright or, for a tall one,
    // on its side.
    zovChangeColorDepth(&thumbnail, nullptr, ZOV_TO_256_GREYS);
    ImageSignatureContext context;
    // Has to be the table's grid size: SignatureTable takes a signature with another number of
    // values for an empty one.
    context.gridSize = SignatureTable::gridSize;
    signature.fromBitmap(context, thumbnail);
}

bool SimilarFileEntry::isUnchanged() const
{
    // Only the size and the time are compared; the content is not read again.
    const platform::FileFacts facts = platform::readFileFacts(path);
    return facts.isFile && facts.size == size && facts.modified == modified;
}

SimilarFiles collectAllEntries(const SimilarItemList &items)
{
    // Keeps the order of the rows and of the files in them, which the grouping relies on to choose
    // who leads.
    SimilarFiles all;
    for (const auto &[folder, files] : items)
        all += files;
    return all;
}
