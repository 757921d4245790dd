// Finds the writer of a file and runs it.
#include "libzov/core/filereplacement.h"
#include "libzov/core/guarded.h"
#include "libzov/core/loadsave/savestate.h"
#include "libzov/core/resultlook.h"
#include "libzov/core/savefile.h"
#include "libzov/core/storedtexts.h"
#include "libzov/core/table/formattable.h"
#include "libzov/core/zov.h"

#include <functional>

namespace {

// What the handle of the multi-page functions points to. It lives from zovMultiPageBeginAs() to
// zovMultiPageEnd(), which deletes it.
struct MultiPageFile {
    MultiPageFile(const char *targetPath, const platform::WriteAs &as)
        : path(targetPath)
        , output(targetPath, as)
    {
    }

    // A copy, since `source` points into it for as long as the file is being written. It has to be
    // declared before `source`, whose initialiser uses it.
    const std::string path;
    ZovFileReplacement output;
    // Points at members of this same object, so a MultiPageFile must not be copied or moved.
    ZOV_SOURCE source = { path.c_str(), &output };
    const ZOV_MULTIPAGE_WRITER *writer = nullptr;
    void *writerHandle = nullptr;
    ZOV_SAVE_PARAMS params = {};
    // The upper limit for zovMultiPageAddBitmap(); fewer pages are accepted.
    int declaredPages = 0;
    // Counts only the pages that the writer took without an error.
    int writtenPages = 0;
    int failure = ZOV_OK; // after which the file cannot be trusted
};

} // namespace

void zovSetDefaultSaveParams(ZOV_SAVE_PARAMS *params)
{
    *params = {};
    // Stands for "not chosen"; withFormatFor() then goes by the path.
    params->formatIndex = -1;
    params->quality = 100;
    params->pngLevel = 6;
    params->keepExif = 1;
    params->keepIptc = 1;
    params->keepXmp = 1;
    params->dpxInRgb = 1;
}

// Works on a copy, so the caller's parameters stay as they are. Given parameters replace the
// defaults as a whole: a struct that was merely zeroed asks for format 0 and for no metadata, not
// for the defaults.
static ZOV_SAVE_PARAMS withFormatFor(const char *path, const ZOV_SAVE_PARAMS *given)
{
    ZOV_SAVE_PARAMS params;
    zovSetDefaultSaveParams(&params);
    if (given)
        params = *given;
    if (params.formatIndex == -1)
        params.formatIndex = int16_t(zovGetWritableFormatByPath(path));
    return params;
}

// Text pairs go with EXIF and extended XMP with XMP. An ICC profile is the one kind that needs a
// flag instead of a keep field, and a type not named here is wanted.
bool zovSaveWants(const ZOV_SAVE_PARAMS &params, int blockType)
{
    switch (blockType) {
    case ZOV_BLOCK_EXIF:
    case ZOV_BLOCK_TEXT_PAIRS:
        return params.keepExif;
    case ZOV_BLOCK_XMP:
    case ZOV_BLOCK_EXTENDED_XMP:
        return params.keepXmp;
    case ZOV_BLOCK_PHOTOSHOP:
        return params.keepIptc;
    case ZOV_BLOCK_ICC:
        return params.flags & ZOV_SAVE_KEEP_ICC;
    }
    return true;
}

// What the writer is to store, as a list of its own. The data stay the picture's.
static std::vector<ZOV_METADATA_BLOCK> blocksToStore(const ZOV_METADATA_BLOCK *block, const ZOV_SAVE_PARAMS &params)
{
    std::vector<ZOV_METADATA_BLOCK> blocks;
    for (; block; block = block->next) {
        if (block->data && block->size > 0 && zovSaveWants(params, block->type)
            && zovFormatStores(params.formatIndex, *block))
            blocks.push_back(*block);
    }
    // Linked only when the list is complete, because push_back() may move the blocks, and until
    // now each copy still points into the picture's own list. Moving the vector keeps these links
    // valid, copying it would not.
    for (size_t i = 0; i < blocks.size(); ++i)
        blocks[i].next = i + 1 < blocks.size() ? &blocks[i + 1] : nullptr;
    return blocks;
}

// The context borrows `blocks`, the colour map and the comment, so all of them must outlive the
// writer's run.
static ZOV_SAVE_CONTEXT contextOf(
    const ZOV_BITMAP &bitmap, const std::vector<ZOV_METADATA_BLOCK> &blocks, const ZOV_SAVE_PARAMS &params)
{
    const bool trueColor = bitmap.type & ZOV_TRUE_COLOR;
    ZOV_SAVE_CONTEXT ctx = {};
    ctx.sourceType = trueColor ? ZOV_TRUE_COLOR : bitmap.type;
    ctx.isCmyk = bitmap.type == ZOV_CMYK;
    ctx.bitsPerPixel = bitmap.type == ZOV_BINARY ? 1 : !trueColor ? 8 : bitmap.type & ZOV_ANY_ALPHA ? 32 : 24;
    ctx.width = bitmap.width;
    ctx.height = bitmap.height;
    ctx.colorsUsed = bitmap.colorsUsed;
    // A count outside 1 to 256 is replaced by all that the depth allows: 2 for black and white,
    // 256 for 8 bits.
    if (!trueColor && (bitmap.colorsUsed < 1 || bitmap.colorsUsed > 256))
        ctx.colorsUsed = 1 << ctx.bitsPerPixel;
    ctx.xDpi = bitmap.xDpi;
    ctx.yDpi = bitmap.yDpi;
    // Relies on the count corrected above. With 16 colours, a transparent index of 20 becomes -1,
    // which means none.
    ctx.transparentIndex = trueColor || bitmap.transparentIndex >= ctx.colorsUsed ? -1 : bitmap.transparentIndex;
    ctx.paletteHasAlpha = bitmap.type == ZOV_COLORS && bitmap.colorMap && bitmap.colorMap->hasAlpha;
    ctx.bitsPerComponent = bitmap.bitsPerComponent;
    ctx.components = bitmap.components;
    ctx.colorMap = bitmap.colorMap;
    ctx.metadata = blocks.empty() ? nullptr : blocks.data();
    if (bitmap.comment && *bitmap.comment && zovFormatStores(params.formatIndex, zovCommentBlock(bitmap.comment)))
        ctx.comment = bitmap.comment;
    ctx.params = params;
    ctx.formatIndex = params.formatIndex;
    return ctx;
}

// Both the single save and each page of a multi-page file come through here. It brings the bitmap
// into the form that ZovSaveState requires and leaves the caller's bitmap untouched.
static int runWriter(
    const ZOV_BITMAP &bitmap, const ZOV_SAVE_PARAMS &params, const std::function<int(ZOV_SAVE_CONTEXT *)> &writer)
{
    const bool deep = bitmap.bitsPerComponent > 8;
    const bool mirrored = bitmap.origin & ZOV_ORIGIN_RIGHT;
    ZovScopedBitmap plain;
    if (deep || mirrored) {
        // Narrowing already yields a copy. A picture that is only mirrored is cloned first,
        // because zovMirrorRows() works in place.
        if (int status = deep ? zovNarrowSamples(bitmap, &plain) : zovCloneBitmap(&bitmap, &plain))
            return status;
        if (mirrored)
            zovMirrorRows(&plain);
    }
    // The state keeps a reference to the bitmap, so `plain` is declared before it and is destroyed
    // after it.
    ZovSaveState state(plain.data ? plain : bitmap, params);
    const std::vector<ZOV_METADATA_BLOCK> blocks = blocksToStore(state.bitmap.metadata, params);
    ZOV_SAVE_CONTEXT ctx = contextOf(state.bitmap, blocks, params);
    ctx.state = &state;
    const int status = writer(&ctx);
    // An abort outranks the writer's own status. The failure of a line comes last, and it counts
    // even if the writer reported success.
    return ctx.aborted ? ZOV_ABORTED : status ? status : state.failure;
}

// Cuts the old extension together with its dot: "a.tiff" with "png" becomes "a" and then "a.png".
// An empty new extension leaves just "a".
static std::string withExtension(const char *path, const char *extension)
{
    std::string name = path;
    if (const std::string_view old = zovExtensionOf(path); old.data())
        name.resize(name.size() - old.size() - 1);
    return *extension ? name + '.' + extension : name;
}

int zovSaveBitmap(const char *path, const ZOV_BITMAP *bitmap, const ZOV_SAVE_PARAMS *params)
{
    return zovSaveBitmapAs(path, platform::WriteAs::ownFile(), bitmap, params);
}

// The writer fills a ZovFileReplacement, which is committed only after the writer has succeeded;
// every earlier return leaves without a commit.
int zovSaveBitmapAs(
    const char *path, const platform::WriteAs &as, const ZOV_BITMAP *bitmap, const ZOV_SAVE_PARAMS *given)
{
    if (!path || !bitmap || !bitmap->data)
        return ZOV_BAD_ARGUMENT;
    return zovGuarded([&]() -> int {
        const ZOV_SAVE_PARAMS params = withFormatFor(path, given);
        const char *extension;
        if (!zovFormatIsWritable(params.formatIndex))
            return ZOV_NO_WRITER;
        // May also set an extension that suits this bitmap; when it leaves null, the default of
        // the format is used.
        if (!zovFormatSupportsBitmap(params.formatIndex, bitmap, &extension))
            return ZOV_TYPE_NOT_WRITABLE;
        if (!extension)
            extension = zovGetFormatDefaultExtension(params.formatIndex);

        // The name can be settled only now, since the extension depends on the format and on the
        // bitmap.
        const std::string target = params.flags & ZOV_SAVE_DEFAULT_EXTENSION ? withExtension(path, extension) : path;
        ZovFileReplacement output(target.c_str(), as);
        ZOV_SOURCE source = { target.c_str(), &output };
        const auto save = zovFormatAt(params.formatIndex)->save;
        if (int status = runWriter(*bitmap, params, [&](ZOV_SAVE_CONTEXT *ctx) { return save(&source, ctx); }))
            return status;
        // A writer that makes its files by itself has not touched the replacement.
        const ZovWrittenPicture written = { params.formatIndex, bitmap->width, bitmap->height };
        return output.isOpen() ? output.commitPicture(written, params.flags & ZOV_SAVE_MUST_OPEN) : ZOV_OK;
    });
}

int zovMultiPageBegin(void **handle, const char *path, int pages, const ZOV_SAVE_PARAMS *params)
{
    return zovMultiPageBeginAs(handle, path, platform::WriteAs::ownFile(), pages, params);
}

// The handle is null after any failure, and zovMultiPageEnd() and zovMultiPageCancel() both accept
// null.
int zovMultiPageBeginAs(
    void **handle, const char *path, const platform::WriteAs &as, int pages, const ZOV_SAVE_PARAMS *params)
{
    *handle = nullptr;
    if (!path || pages < 1)
        return ZOV_BAD_ARGUMENT;
    return zovGuarded([&]() -> int {
        auto file = std::make_unique<MultiPageFile>(path, as);
        file->params = withFormatFor(path, params);
        if (!zovFormatIsMultiPage(file->params.formatIndex))
            return ZOV_NO_WRITER;
        file->writer = zovFormatAt(file->params.formatIndex)->multiPage;
        file->declaredPages = pages;
        // The writer receives pointers into `file`, which keep their value when release() hands
        // the object over to the caller.
        if (int status = file->writer->begin(&file->writerHandle, &file->source, pages, &file->params))
            return status;
        *handle = file.release();
        return ZOV_OK;
    });
}

// A page may bring parameters of its own, but the format stays that of the file. Without them,
// those given at the beginning apply.
int zovMultiPageAddBitmap(void *handle, const ZOV_BITMAP *bitmap, const ZOV_SAVE_PARAMS *given)
{
    auto *file = static_cast<MultiPageFile *>(handle);
    if (!file || !bitmap || !bitmap->data)
        return ZOV_BAD_ARGUMENT;
    // Once the file is spoilt, each further page gets the same answer and the writer is not
    // called.
    if (file->failure)
        return file->failure;
    ZOV_SAVE_PARAMS params = given ? *given : file->params;
    params.formatIndex = file->params.formatIndex;
    const int status = zovGuarded([&]() -> int {
        // A page beyond the declared number is refused in the same way as an unsuitable bitmap.
        if (file->writtenPages == file->declaredPages || !zovFormatSupportsBitmap(params.formatIndex, bitmap))
            return ZOV_TYPE_NOT_WRITABLE;
        return runWriter(
            *bitmap, params, [&](ZOV_SAVE_CONTEXT *ctx) { return file->writer->add(file->writerHandle, ctx); });
    });
    // A refused page leaves the file usable, so the caller may go on with another one. Any other
    // error is kept and prevents the commit.
    if (status == ZOV_OK)
        ++file->writtenPages;
    else if (status != ZOV_TYPE_NOT_WRITABLE && status != ZOV_BAD_ARGUMENT)
        file->failure = status;
    return status;
}

// Takes the handle over and deletes it whatever the outcome, so it must not be used again.
int zovMultiPageEnd(void *handle)
{
    const std::unique_ptr<MultiPageFile> file(static_cast<MultiPageFile *>(handle));
    if (!file)
        return ZOV_OK;
    // Called even after a failure, as this is the writer's one chance to finish with its handle.
    const int status = zovGuarded([&] { return file->writer->end(file->writerHandle); });
    if (file->failure || status)
        return file->failure ? file->failure : status;
    // Without a single page there is nothing to commit.
    if (!file->writtenPages)
        return ZOV_BAD_ARGUMENT;
    return zovGuarded([&] {
        return file->output.commitPicture(
            { file->params.formatIndex, 0, 0, file->writtenPages }, file->params.flags & ZOV_SAVE_MUST_OPEN);
    });
}

// Marks the file as failed and then ends it as usual: the writer is closed and the memory freed,
// but the commit is not reached. The handle is gone afterwards.
void zovMultiPageCancel(void *handle)
{
    if (handle)
        static_cast<MultiPageFile *>(handle)->failure = ZOV_ABORTED;
    zovMultiPageEnd(handle);
}
