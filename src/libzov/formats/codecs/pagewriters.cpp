#include "libzov/formats/codecs/pagewriters.h"

#include "libzov/formats/codecs/codecsupport.h"
#include "libzov/formats/codecs/pageimage.h"

#include <algorithm>

using std::to_string;

namespace {

class PdfWriter {
public:
    int begin(ZOV_SOURCE *source);
    int addPage(ZOV_SAVE_CONTEXT *ctx);
    int end();

private:
    // The catalog and the page tree are written last, but the pages have to name their parent.
    enum { CatalogObject = 1, PageTreeObject };

    // These answer a reference to the object.
    std::string writeObject(const std::string &dictionary, size_t number = 0);
    std::string writeStream(const std::string &entries, const void *data, size_t size);
    std::string beginObject(size_t number);
    std::string writeImage(const ZovPageImage &image, const ZOV_SAVE_CONTEXT *ctx);
    int status() const { return std::ferror(out->file) ? ZOV_WRITE_ERROR : ZOV_OK; }

    ZovStreamPtr out;
    std::vector<int64_t> offsets = std::vector<int64_t>(PageTreeObject); // of the objects from number 1
    std::vector<std::string> pages;
};

int PdfWriter::begin(ZOV_SOURCE *source)
{
    out.reset(zovOpenStream(source, ZOV_STREAM_WRITE));
    if (!out)
        return ZOV_CANNOT_CREATE;
    zovWriteString(out.get(), "%PDF-1.4\n%\xE2\xE3\xCF\xD3\n");
    return ZOV_OK;
}

std::string PdfWriter::beginObject(size_t number)
{
    if (!number) {
        offsets.emplace_back();
        number = offsets.size();
    }
    offsets[number - 1] = zovTell(out.get());
    zovPrintf(out.get(), "%zu 0 obj\n", number);
    return to_string(number) + " 0 R";
}

std::string PdfWriter::writeObject(const std::string &dictionary, size_t number)
{
    const std::string reference = beginObject(number);
    zovPrintf(out.get(), "<< %s >>\nendobj\n", dictionary.c_str());
    return reference;
}

std::string PdfWriter::writeStream(const std::string &entries, const void *data, size_t size)
{
    const std::string reference = beginObject(0);
    zovPrintf(out.get(), "<< %s /Length %zu >>\nstream\n", entries.c_str(), size);
    zovWrite(data, size, out.get());
    zovWriteString(out.get(), "\nendstream\nendobj\n");
    return reference;
}

std::string PdfWriter::writeImage(const ZovPageImage &image, const ZOV_SAVE_CONTEXT *ctx)
{
    const std::string common
        = "/Type /XObject /Subtype /Image /Width " + to_string(ctx->width) + " /Height " + to_string(ctx->height);
    std::string colorSpace = image.colorSpace;
    if (const std::string_view profile = ZovKeptBlocks(ctx).icc; !profile.empty() && ctx->sourceType != ZOV_COLORS) {
        const char *channels = ctx->sourceType == ZOV_TRUE_COLOR ? "/N 3" : "/N 1";
        colorSpace = "[/ICCBased " + writeStream(channels, profile.data(), profile.size()) + "]";
    }
    std::string entries
        = common + " /ColorSpace " + colorSpace + " /BitsPerComponent " + to_string(image.bitsPerComponent);
    if (!image.filter.empty())
        entries += " /Filter " + image.filter;
    if (!image.filterParameters.empty())
        entries += " /DecodeParms " + image.filterParameters;
    if (!image.alpha.empty()) {
        entries += " /SMask "
            + writeStream(common + " /ColorSpace /DeviceGray /BitsPerComponent 8 /Filter /FlateDecode",
                image.alpha.data(), image.alpha.size());
    }
    return writeStream(entries, image.data.data(), image.data.size());
}

int PdfWriter::addPage(ZOV_SAVE_CONTEXT *ctx)
{
    ZovPageImage image;
    if (int failure = image.encode(ctx))
        return failure;
    const std::string picture = writeImage(image, ctx);
    const std::string drawing = "q " + image.width + " 0 0 " + image.height + " 0 0 cm /Picture Do Q";
    const std::string contents = writeStream("", drawing.data(), drawing.size());
    pages.push_back(
        writeObject("/Type /Page /Parent " + to_string(PageTreeObject) + " 0 R /MediaBox [0 0 " + image.width + " "
            + image.height + "] /Resources << /XObject << /Picture " + picture + " >> >> /Contents " + contents));
    return status();
}

int PdfWriter::end()
{
    std::string kids;
    for (const std::string &page : pages)
        kids += page + "\n";
    const std::string tree
        = writeObject("/Type /Pages /Count " + to_string(pages.size()) + " /Kids [\n" + kids + "]", PageTreeObject);
    const std::string catalog = writeObject("/Type /Catalog /Pages " + tree, CatalogObject);

    const long long table = zovTell(out.get());
    zovPrintf(out.get(), "xref\n0 %zu\n0000000000 65535 f \n", offsets.size() + 1);
    for (const long long offset : offsets)
        zovPrintf(out.get(), "%010lld 00000 n \n", offset);
    zovPrintf(out.get(), "trailer\n<< /Size %zu /Root %s >>\nstartxref\n%lld\n%%%%EOF\n", offsets.size() + 1,
        catalog.c_str(), table);
    return status();
}

} // namespace

int zovWritePdf(ZOV_SOURCE *source, ZOV_SAVE_CONTEXT *ctx)
{
    PdfWriter writer;
    int status = writer.begin(source);
    if (status || (status = writer.addPage(ctx)))
        return status;
    return writer.end();
}

const ZOV_MULTIPAGE_WRITER zovPdfPages = {
    [](void **handle, ZOV_SOURCE *source, int, const ZOV_SAVE_PARAMS *) {
        auto writer = std::make_unique<PdfWriter>();
        const int status = writer->begin(source);
        if (!status)
            *handle = writer.release();
        return status;
    },
    [](void *handle, ZOV_SAVE_CONTEXT *ctx) { return static_cast<PdfWriter *>(handle)->addPage(ctx); },
    [](void *handle) { return std::unique_ptr<PdfWriter>(static_cast<PdfWriter *>(handle))->end(); },
};

static void writeAscii85(ZOV_STREAM *out, const std::vector<uint8_t> &bytes)
{
    constexpr size_t bytesPerLine = 60;
    for (size_t start = 0; start < bytes.size(); start += bytesPerLine) {
        // The blank keeps a line that begins with "%" from being taken for a comment.
        std::string line = " ";
        for (size_t at = start; at < std::min(start + bytesPerLine, bytes.size()); at += 4) {
            const size_t count = std::min<size_t>(bytes.size() - at, 4);
            uint32_t group = 0;
            for (size_t i = 0; i < 4; ++i)
                group = group << 8 | (i < count ? bytes[at + i] : 0);
            char digits[5];
            for (int i = 4; i >= 0; --i, group /= 85)
                digits[i] = char('!' + group % 85);
            line.append(digits, count + 1);
        }
        line += '\n';
        zovWrite(line.data(), line.size(), out);
    }
    zovWriteString(out, "~>\n");
}

int zovWritePostScript(ZOV_SOURCE *source, ZOV_SAVE_CONTEXT *ctx)
{
    const ZovStreamPtr out(zovOpenStream(source, ZOV_STREAM_WRITE));
    if (!out)
        return ZOV_CANNOT_CREATE;
    ZovPageImage image;
    if (int status = image.encode(ctx))
        return status;

    const auto roundedUp = [](const std::string &points) {
        return std::atoi(points.c_str()) + (points.substr(points.size() - 3) != "000");
    };
    const std::string size = image.width + " " + image.height;
    const std::string filter
        = image.filter.empty() ? "" : " " + image.filterParameters + " " + image.filter + " filter";
    zovPrintf(out.get(),
        "%%!PS-Adobe-3.0\n%%%%BoundingBox: 0 0 %d %d\n%%%%LanguageLevel: %d\n%%%%DocumentData: Clean7Bit\n%%%%Pages: 1\n"
        "%%%%EndComments\n%%%%BeginSetup\n<< /PageSize [%s] >> setpagedevice\n%%%%EndSetup\n%%%%Page: 1 1\n",
        roundedUp(image.width), roundedUp(image.height), image.filter == "/FlateDecode" ? 3 : 2, size.c_str());
    zovPrintf(out.get(), "save %s scale %s setcolorspace\n", size.c_str(), image.colorSpace.c_str());
    // In one procedure, so that the rest of the data is drained before the program is read on.
    zovPrintf(out.get(),
        "{ /text currentfile /ASCII85Decode filter def\n<< /ImageType 1 /Width %d /Height %d /BitsPerComponent %d "
        "/Decode %s /ImageMatrix [%d 0 0 -%d 0 %d]\n/DataSource text%s >> image text flushfile } exec\n",
        ctx->width, ctx->height, image.bitsPerComponent, image.decode.c_str(), ctx->width, ctx->height, ctx->height,
        filter.c_str());
    writeAscii85(out.get(), image.data);
    zovWriteString(out.get(), "restore showpage\n%%Trailer\n%%EOF\n");
    return ZOV_OK;
}
