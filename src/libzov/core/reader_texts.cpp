// Comments, information texts and metadata blocks of a load.
#include "libzov/core/reader.h"
#include "libzov/core/zov.h"

#include <algorithm>
#include <cmath>
#include <cstring>
#include <string>

// The array of texts is allocated once at this size and does not grow, so infoCount must not pass
// it.
constexpr int maxInfoTexts = 64;
// Every append walks the list, so a file of a million tiny segments has to be stopped.
constexpr int maxBlocks = 4096;

// A given length is an upper bound: the text ends at an earlier zero byte, and nothing past the
// length is read. Null or a negative length gives an empty text, which the callers drop.
static std::string_view textOf(const char *text, int length)
{
    if (!text || length < 0)
        return {};
    return { text, length ? strnlen(text, length) : std::strlen(text) };
}

static std::string readText(ZOV_STREAM *stream, int length, bool wanted)
{
    // The length comes from the file, so it is held to what the stream still has before memory is
    // taken.
    std::string text(wanted ? std::clamp<int64_t>(length, 0, zovBytesLeft(stream)) : 0, '\0');
    text.resize(zovRead(text.data(), 1, text.size(), stream));
    // The stream moves on by the full length whether or not the text was wanted. With length 100
    // and no wish for comments, 0 bytes are read and 100 skipped.
    zovSkip(stream, std::max(length, 0) - int64_t(text.size()));
    return text;
}

void zovAddComment(ZOV_LOAD_CONTEXT *ctx, const char *text, int length)
{
    const std::string_view added = textOf(text, length);
    if (!(ctx->params.flags & ZOV_LOAD_COMMENT) || added.empty()
        || (uint8_t(added[0]) < ' ' && added[0] != '\r' && added[0] != '\n'))
        return;
    // Comments of one load are joined without a separator. If realloc fails, the earlier comment
    // is still valid and stays.
    const size_t before = ctx->comment ? std::strlen(ctx->comment) : 0;
    auto *joined = static_cast<char *>(std::realloc(ctx->comment, before + added.size() + 1));
    if (!joined)
        return;
    joined[before + added.copy(joined + before, added.size())] = 0;
    ctx->comment = joined;
}

void zovReadComment(ZOV_STREAM *stream, ZOV_LOAD_CONTEXT *ctx, int length)
{
    zovAddComment(ctx, readText(stream, length, ctx->params.flags & ZOV_LOAD_COMMENT).c_str());
}

void zovAddInfoText(ZOV_LOAD_CONTEXT *ctx, const char *name, const char *text, int length)
{
    ZOV_FILEINFO &info = ctx->info;
    const std::string_view value = textOf(text, length);
    if (!(ctx->params.flags & ZOV_LOAD_INFO_TEXTS) || info.infoCount >= maxInfoTexts || value.empty()
        || uint8_t(value[0]) < ' ')
        return;
    if (!info.infoTexts)
        info.infoTexts = static_cast<char **>(std::calloc(maxInfoTexts, sizeof(char *)));
    char *line;
    // Each line is allocated by asprintf and then belongs to the list. The count rises only on
    // success, so the entries below it are set.
    if (info.infoTexts && asprintf(&line, "%s: %.*s", name, int(value.size()), value.data()) >= 0)
        info.infoTexts[info.infoCount++] = line;
}

void zovAddInfoInt(ZOV_LOAD_CONTEXT *ctx, const char *name, int value)
{
    zovAddInfoText(ctx, name, std::to_string(value).c_str());
}

void zovAddInfoDouble(ZOV_LOAD_CONTEXT *ctx, const char *name, double value)
{
    char text[64];
    // Two decimals would turn tiny values into 0.00, so 0.0005 is written as 0.0005, while 2.8
    // becomes 2.80.
    std::snprintf(text, sizeof text, std::abs(value) < 0.001 ? "%g" : "%.2lf", value);
    zovAddInfoText(ctx, name, text);
}

bool zovLoadWantsBlock(const ZOV_LOAD_CONTEXT *ctx, int type)
{
    return (ctx->params.flags & ZOV_LOAD_METADATA) || (type == ZOV_BLOCK_ICC && ctx->params.iccFlags);
}

static void extendBlock(ZOV_METADATA_BLOCK *block, const void *data, size_t size)
{
    const size_t total = block->size + size;
    // The block changes only once the larger memory is there, so a failure leaves the earlier data
    // whole. The limit keeps the total within the block's 32-bit size.
    auto *joined = total < INT32_MAX ? static_cast<uint8_t *>(std::realloc(block->data, total)) : nullptr;
    if (!joined)
        return;
    std::memcpy(joined + block->size, data, size);
    block->data = joined;
    block->size = int32_t(total);
}

void zovAddMetadataBlock(ZOV_LOAD_CONTEXT *ctx, int type, const void *data, size_t size)
{
    if (!data || !size || !zovLoadWantsBlock(ctx, type))
        return;
    // Points at the link and not at the block, so an empty list and the end of a long one are
    // handled alike.
    ZOV_METADATA_BLOCK **end = &ctx->metadata;
    for (int count = 0; *end; end = &(*end)->next) {
        if (type == ZOV_BLOCK_ICC && (*end)->type == ZOV_BLOCK_ICC)
            return extendBlock(*end, data, size);
        if (++count == maxBlocks)
            return;
    }
    zovAppendMetadataBlock(end, type, data, size);
}
