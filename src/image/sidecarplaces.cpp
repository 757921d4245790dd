/*
 * Carries a picture's changed metadata into the XMP sidecar beside it. The writing functions all
 * end in changePlacesInSidecar(), which leaves the work to changeMetadata() with WriteSidecarOnly;
 * they differ in the edits that they prepare for it. textsOfShown() writes nothing: it makes the
 * orientation agree within the texts for a save.
 */
#include "image/sidecarplaces.h"

#include "core/mythumbsettings.h"
#include "image/metadataedits.h"
#include "image/zovfrontend.h"
#include "metadata/writing/photometadata.h"
#include "metadata/writing/sidecars.h"

bool changePlacesInSidecar(const QString &path, const std::function<void(ZOV_METADATA_BLOCK **blocks)> &change)
{
    const auto changed = [&](ZOV_METADATA_BLOCK **blocks) {
        change(blocks);
        return true;
    };
    return changeMetadata(path, changed, MyThumbSettings::instance()->metadataOptions, WriteSidecarOnly);
}

bool letSidecarFollow(
    const QString &path, ZOV_METADATA_BLOCK *shown, const MetadataEdits &edits, ForgetOldPixels forgetOldPixels)
{
    return changePlacesInSidecar(path, [&](ZOV_METADATA_BLOCK **blocks) {
        // Goes first, so that it sees what the sidecar held and not what the next steps put there.
        if (forgetOldPixels)
            forgetOldPixels(blocks);
        edits.applyTo(blocks);
        takeOverPlaces(blocks, shown);
        // A sidecar that tells no orientation gets none. A picture without a tag answers 0, which
        // is written as 1, upright.
        if (ZOV::xmpMentions(*blocks, "Orientation"))
            ZOV::setOrientationTag(*blocks, qMax(ZOV::orientationTag(shown), 1));
    });
}

bool letSidecarFollow(const QString &path, ZOV_METADATA_BLOCK *shown, ForgetOldPixels forgetOldPixels)
{
    MetadataEdits texts;
    texts.add([&](ZOV_METADATA_BLOCK **blocks) {
        XmpMetadata xmp(*blocks);
        xmp.overlay(XmpMetadata(shown));
        return xmp.save(blocks);
    });
    return letSidecarFollow(path, shown, texts, forgetOldPixels);
}

bool letSidecarFollowCopy(const QString &path, ForgetOldPixels forgetOldPixels)
{
    // Without a sidecar there is nothing to follow, and that is a success.
    return !sidecarOf(path).exists() || letSidecarFollow(path, readEmbeddedMetadata(path).blocks, forgetOldPixels);
}

std::unique_ptr<PictureTexts> textsOfShown(
    const QString &path, const ZOV_METADATA_BLOCK *read, const ZOV_METADATA_BLOCK *shown)
{
    EditedMetadata metadata(shown);
    const int orientation = qMax(ZOV::orientationTag(metadata.blocks), 1);
    const QString told
        = ZOV::xmpMentions(shown, "Orientation") ? XmpMetadata(shown).value("tiff.Orientation") : QString();
    // With 1 in EXIF and 6 in the packet, `orientation` is 1 and the packet is corrected to it.
    // Text that is no number reads as 0 and is replaced, too.
    if (!told.isEmpty() && told.toInt() != orientation)
        ZOV::setOrientationTag(metadata.blocks, orientation);
    return std::make_unique<PictureTexts>(path, read, metadata.blocks);
}
