// Medical pictures. One frame is shown, with 8 bits a sample.
#include "libzov/formats/common/embedded.h"
#include "libzov/formats/common/lines.h"
#include "libzov/formats/common/packbits.h"
#include "libzov/formats/medicine/losslessjpeg.h"

#include <algorithm>
#include <string>
#include <vector>

namespace {

constexpr uint32_t undefinedLength = 0xFFFFFFFF;

constexpr uint32_t tag(uint32_t group, uint32_t element)
{
    return group << 16 | element;
}

enum : uint32_t {
    itemTag = tag(0xFFFE, 0xE000),
    sequenceEnd = tag(0xFFFE, 0xE0DD),
    itemEnd = tag(0xFFFE, 0xE00D),
    pixelData = tag(0x7FE0, 0x0010)
};

struct Element {
    uint32_t id = 0, length = 0;
    char type[2] = {}; // zeros where the file does not tell
};

struct ZOV_DICOM_INFO {
    int frames = 1, rows = 0, columns = 0, planarFlag = 0, samplesPerPixel = 1;
    int bitsAllocated = 8, bitsStored = 8, pixelRepresentation = 0;
    int windowCenter = 0, windowWidth = 0, rescaleIntercept = 0;
    uint8_t palette[256][3] = {};
    int paletteBits = 16;
    bool hasPalette = false, encapsulated = false;
    std::string transferSyntax, photometric;
    uint32_t pixelLength = 0;
};

} // namespace

static constexpr struct {
    uint32_t id;
    const char *name;
} elementNames[] = {
    { tag(0x0008, 0x0020), "Study Date" },
    { tag(0x0008, 0x0022), "Acquisition Date" },
    { tag(0x0008, 0x0023), "Image Date" },
    { tag(0x0008, 0x0030), "Study Time" },
    { tag(0x0008, 0x0032), "Acquisition Time" },
    { tag(0x0008, 0x0033), "Image Time" },
    { tag(0x0008, 0x0050), "Accession Number" },
    { tag(0x0008, 0x0060), "Modality" },
    { tag(0x0008, 0x0070), "Manufacturer" },
    { tag(0x0008, 0x0080), "Institution Name" },
    { tag(0x0008, 0x0081), "Institution Address" },
    { tag(0x0008, 0x0090), "Refering Physician's Name" },
    { tag(0x0008, 0x0100), "Code Value" },
    { tag(0x0008, 0x0102), "Coding Scheme Designator" },
    { tag(0x0008, 0x1010), "Station Name" },
    { tag(0x0008, 0x1030), "Study Description" },
    { tag(0x0008, 0x103E), "Series Description" },
    { tag(0x0008, 0x1040), "Institutional Dept. Name" },
    { tag(0x0008, 0x1050), "Performing Physician's Name" },
    { tag(0x0008, 0x1060), "Name Phys(s) Read Study" },
    { tag(0x0008, 0x1090), "Manufacturer's Model Name" },
    { tag(0x0010, 0x0010), "Patient Name" },
    { tag(0x0010, 0x0030), "Patient Date of Birth" },
    { tag(0x0010, 0x0040), "Patient Sex" },
    { tag(0x0010, 0x1005), "Patient's Birth Name" },
    { tag(0x0010, 0x1010), "Patient Age" },
    { tag(0x0010, 0x1030), "Patient Weight" },
    { tag(0x0018, 0x0010), "Contrast/Bolus Agent" },
    { tag(0x0018, 0x0022), "Scan Options" },
    { tag(0x0018, 0x0050), "Slice Thickness" },
    { tag(0x0018, 0x0060), "KVP" },
    { tag(0x0018, 0x0071), "Acquisition Condition" },
    { tag(0x0018, 0x0088), "Spacing Between Slices" },
    { tag(0x0018, 0x0090), "Data Collection Diameter" },
    { tag(0x0018, 0x1000), "Device Serial Number" },
    { tag(0x0018, 0x1020), "Software Version" },
    { tag(0x0018, 0x1030), "Protocol Name" },
    { tag(0x0018, 0x1100), "Reconstruction Diameter" },
    { tag(0x0018, 0x1120), "Gantry/Detector Tilt" },
    { tag(0x0018, 0x1130), "Table Height" },
    { tag(0x0018, 0x1140), "Rotation Direction" },
    { tag(0x0018, 0x1151), "X-ray Tube Current" },
    { tag(0x0018, 0x1152), "Exposure" },
    { tag(0x0018, 0x1160), "Filter Type" },
    { tag(0x0018, 0x1210), "Convolution Kernel" },
    { tag(0x0018, 0x5020), "Processing Function" },
    { tag(0x0018, 0x5100), "Patient Position" },
    { tag(0x0020, 0x0000), "Relationship Group Length" },
    { tag(0x0020, 0x000D), "Study Instance UID" },
    { tag(0x0020, 0x000E), "Series Instance UID" },
    { tag(0x0020, 0x0010), "Study ID" },
    { tag(0x0020, 0x0011), "Series Number" },
    { tag(0x0020, 0x0013), "Image Number" },
    { tag(0x0020, 0x0032), "Image Position Patient" },
    { tag(0x0020, 0x0037), "Image Orientation Patient" },
    { tag(0x0020, 0x0052), "Frame of Reference UID" },
    { tag(0x0020, 0x1041), "Slice Location" },
    { tag(0x0028, 0x0000), "Image Presentation Group Length" },
    { tag(0x0028, 0x0002), "Samples Per Pixel" },
    { tag(0x0028, 0x0004), "Photometric Interpretation" },
    { tag(0x0028, 0x0008), "Number of Frames" },
    { tag(0x0028, 0x0009), "Frame Increment Pointer" },
    { tag(0x0028, 0x0030), "Pixel Spacing" },
    { tag(0x0028, 0x0100), "Bits Allocated" },
    { tag(0x0028, 0x0101), "Bits Stored" },
    { tag(0x0028, 0x0102), "High Bit" },
    { tag(0x0028, 0x0103), "Pixel Representation" },
    { tag(0x0028, 0x0106), "Smallest Image Pixel Value" },
    { tag(0x0028, 0x0107), "Largest Image Pixel Value" },
    { tag(0x0028, 0x1050), "Window Center" },
    { tag(0x0028, 0x1051), "Window Width" },
};

// Which of the value types have a length of two bytes, and which of four after two spare ones.
static bool isOneOf(const uint8_t *letters, std::string_view types)
{
    for (size_t i = 0; i + 1 < types.size(); i += 3) {
        if (letters[0] == types[i] && letters[1] == types[i + 1])
            return true;
    }
    return false;
}

static bool readElement(ZOV_STREAM *stream, bool isExplicit, Element *element)
{
    constexpr std::string_view shortTypes = "AE AS AT CS DA DS DT FD FL IS LO LT PN SH SL SS ST TM UI UL US RT UK";
    constexpr std::string_view longTypes = "OB OW OF OD OL OV UN SQ UT UC UR SV UV";
    uint8_t bytes[8];
    if (zovRead(bytes, 1, sizeof bytes, stream) != sizeof bytes)
        return false;
    ByteReader in(bytes, sizeof bytes);
    element->id = uint32_t(in.le16()) << 16;
    element->id |= in.le16();
    const uint8_t *type = bytes + 4;
    element->type[0] = element->type[1] = 0;
    if (!isExplicit || element->id >> 16 == 0xFFFE) {
        element->length = in.le32();
    } else if (isOneOf(type, longTypes) || isOneOf(type + 2, "OB OW SQ")) {
        std::copy_n(type, 2, element->type);
        element->length = zovReadLongLE(stream);
    } else if (isOneOf(type, shortTypes)) {
        std::copy_n(type, 2, element->type);
        element->length = uint32_t(bytes[7] << 8 | bytes[6]);
    } else if (isOneOf(type + 2, shortTypes.substr(0, 62))) {
        element->length = uint32_t(bytes[4] << 8 | bytes[5]);
    } else {
        element->length = in.le32();
    }
    return true;
}

static void readPalette(const std::string &value, int channel, ZOV_DICOM_INFO *info)
{
    const size_t entryBytes = info->paletteBits == 8 && value.size() <= 256 ? 1 : 2;
    for (size_t i = 0; i < std::min<size_t>(value.size() / entryBytes, 256); ++i)
        info->palette[i][channel] = uint8_t(value[entryBytes * (i + 1) - 1]);
    info->hasPalette = true;
}

static void useElement(const Element &element, const std::string &value, ZOV_DICOM_INFO *info)
{
    ByteReader in(value.data(), value.size());
    const int number = value.size() == 2 ? in.le16()
        : value.size() == 4              ? int(in.le32())
        : value.size() == 1              ? in.u8()
                                         : 0;
    const int fromText = std::atoi(value.c_str());
    const auto text = [&value] { return std::string(value.c_str()).substr(0, 258); };
    switch (element.id) {
    case tag(0x0002, 0x0010):
        info->transferSyntax = text();
        break;
    case tag(0x0028, 0x0002):
        info->samplesPerPixel = number;
        break;
    case tag(0x0028, 0x0004):
        info->photometric = text();
        break;
    case tag(0x0028, 0x0006):
        info->planarFlag = number == 1;
        break;
    case tag(0x0028, 0x0008):
        info->frames = std::clamp(fromText, 1, 1 << 20);
        break;
    case tag(0x0028, 0x0010):
        info->rows = number;
        break;
    case tag(0x0028, 0x0011):
        info->columns = number;
        break;
    case tag(0x0028, 0x0100):
        info->bitsAllocated = number;
        break;
    case tag(0x0028, 0x0101):
        info->bitsStored = number;
        break;
    case tag(0x0028, 0x0103):
        info->pixelRepresentation = number;
        break;
    case tag(0x0028, 0x1050):
        info->windowCenter = fromText;
        break;
    case tag(0x0028, 0x1051):
        info->windowWidth = fromText;
        break;
    case tag(0x0028, 0x1052):
        info->rescaleIntercept = int(std::clamp(std::strtod(value.c_str(), nullptr), -1e6, 1e6));
        break;
    case tag(0x0028, 0x1101):
        in.skip(4);
        info->paletteBits = in.le16();
        break;
    case tag(0x0028, 0x1201):
    case tag(0x0028, 0x1202):
    case tag(0x0028, 0x1203):
        readPalette(value, int(element.id - tag(0x0028, 0x1201)), info);
        break;
    }
}

static void addInfoText(const Element &element, const std::string &value, ZOV_LOAD_CONTEXT *ctx)
{
    const auto *type = reinterpret_cast<const uint8_t *>(element.type);
    if (!isOneOf(type, "AS CS DA DS IS LO LT PN SH ST TM UI UT"))
        return;
    for (const auto &known : elementNames) {
        if (known.id == element.id && !value.empty())
            zovAddInfoText(ctx, known.name, value.data(), int(value.size()));
    }
}

// Leaves the stream at the pixel data, or at the first item of them. Sequences are passed over: an
// icon in one has rows and columns of its own.
static int zovDicomReadHeader(ZOV_STREAM *stream, ZOV_DICOM_INFO *info, ZOV_LOAD_CONTEXT *ctx)
{
    constexpr uint32_t longestValue = 65534;
    const bool isOld = zovHasBytesAt(stream, 0, std::string_view("\x08\0\0\0\x04\0\0\0", 8));
    if (!isOld && !zovHasBytesAt(stream, 128, "DICM"))
        return ZOV_NOT_THIS_FORMAT;
    zovSeek(stream, isOld ? 0 : 132);
    bool isExplicit = !isOld;
    int depth = 0;
    Element element;
    for (bool isFirst = true; readElement(stream, isExplicit, &element); isFirst = false) {
        if (isFirst && !element.type[0])
            isExplicit = false;
        if (element.id == sequenceEnd) {
            depth = std::max(depth - 1, 0);
            continue;
        }
        if (element.id == pixelData && !depth && element.length) {
            info->encapsulated = element.length == undefinedLength;
            info->pixelLength = element.length;
            break;
        }
        if (element.length == undefinedLength) {
            depth += element.id != itemTag;
            continue;
        }
        if (element.id == itemEnd)
            continue;
        if (element.length > longestValue || depth) {
            if (element.length > stream->size || !zovSkip(stream, element.length))
                break;
            continue;
        }
        std::string value(element.length, '\0');
        value.resize(zovRead(value.data(), 1, value.size(), stream));
        useElement(element, value, info);
        addInfoText(element, value, ctx);
        if (info->transferSyntax == "1.2.840.10008.1.2.2")
            return zovLoadRefuse(ctx, "DICOM : No support for big endian !");
    }
    return ZOV_OK;
}

namespace {

struct Fragment {
    int64_t offset;
    uint32_t length;
};

} // namespace

// The pieces of the wanted frame. The first item may say where each frame begins.
static std::vector<Fragment> fragmentsOf(ZOV_STREAM *stream, int frames, int wanted)
{
    std::vector<Fragment> fragments;
    std::vector<uint32_t> starts;
    Element item;
    bool isFirst = true;
    while (readElement(stream, false, &item) && item.id == itemTag && item.length <= zovBytesLeft(stream)) {
        const int64_t offset = zovTell(stream);
        if (isFirst) {
            for (uint32_t i = 0; i < item.length / 4; ++i)
                starts.push_back(zovReadLongLE(stream));
        } else {
            fragments.push_back({ offset, item.length });
        }
        isFirst = false;
        zovSeek(stream, offset + item.length);
    }
    if (frames == 1 || fragments.empty())
        return fragments;
    if (fragments.size() <= size_t(frames))
        return { fragments[std::min<size_t>(wanted, fragments.size() - 1)] };
    std::vector<Fragment> chosen;
    int frame = -1;
    const int64_t base = fragments.front().offset;
    for (const Fragment &fragment : fragments) {
        const bool begins = starts.size() == size_t(frames)
            ? std::binary_search(starts.begin(), starts.end(), uint32_t(fragment.offset - base))
            : zovHasBytesAt(stream, fragment.offset, "\xFF\xD8");
        frame += begins;
        if (frame == wanted)
            chosen.push_back(fragment);
    }
    return chosen;
}

static int readFragments(ZOV_STREAM *stream, const std::vector<Fragment> &fragments, std::vector<uint8_t> *data)
{
    data->clear();
    for (const Fragment &fragment : fragments) {
        const size_t start = data->size();
        data->resize(start + fragment.length);
        if (!zovSeek(stream, fragment.offset) || zovReadExactly(stream, data->data() + start, fragment.length))
            return ZOV_READ_ERROR;
    }
    return data->empty() ? ZOV_READ_ERROR : ZOV_OK;
}

// One segment for each byte of a pixel, the high bytes of a sample first.
static int decodeRle(const std::vector<uint8_t> &data, const ZOV_DICOM_INFO &info, std::vector<uint8_t> *frame)
{
    constexpr int headerSize = 64;
    const int sampleBytes = info.bitsAllocated / 8, planes = info.samplesPerPixel * sampleBytes;
    const size_t pixels = size_t(info.rows) * info.columns;
    ByteReader header(data.data(), data.size());
    if (int(header.le32()) != planes || data.size() < headerSize || pixels > data.size() * 64)
        return ZOV_CORRUPT;
    std::vector<uint8_t> segment(pixels);
    frame->assign(pixels * planes, 0);
    for (int plane = 0; plane < planes; ++plane) {
        ByteReader in(data.data(), data.size());
        in.seek(header.le32());
        const bool isWhole = zovUnpackBits(&in, segment.data(), pixels) == pixels;
        const int target = plane / sampleBytes * sampleBytes + sampleBytes - 1 - plane % sampleBytes;
        for (size_t i = 0; i < pixels; ++i)
            (*frame)[i * planes + target] = segment[i];
        if (!isWhole)
            return ZOV_READ_ERROR;
    }
    return ZOV_OK;
}

// libjpeg takes three components for YCbCr unless it is told otherwise.
static void markAsRgb(std::vector<uint8_t> *jpeg)
{
    static constexpr uint8_t marker[] = { 0xFF, 0xEE, 0, 14, 'A', 'd', 'o', 'b', 'e', 0, 100, 0, 0, 0, 0, 0 };
    if (jpeg->size() > 2)
        jpeg->insert(jpeg->begin() + 2, std::begin(marker), std::end(marker));
}

static int decodeLossyJpeg(std::vector<uint8_t> data, const ZOV_DICOM_INFO &info, std::vector<uint8_t> *frame)
{
    if (info.samplesPerPixel == 3 && info.photometric.compare(0, 3, "RGB") == 0)
        markAsRgb(&data);
    const ZovStreamPtr stream(zovOpenMemoryStream(data.data(), data.size()));
    const auto read = [](ZOV_STREAM *from, ZOV_LOAD_CONTEXT *inner) { return zovReadJpeg(from, inner, nullptr, 0); };
    ZovScopedBitmap picture;
    if (int status = stream ? zovLoadWithReader(stream.get(), read, &picture, nullptr) : int(ZOV_NO_MEMORY))
        return status == ZOV_NOT_THIS_FORMAT ? ZOV_CORRUPT : status;
    if (picture.width != info.columns || picture.height != info.rows
        || picture.bytesPerPixel != (info.samplesPerPixel == 3 ? 3 : 1))
        return ZOV_CORRUPT;
    for (int y = 0; y < picture.height; ++y) {
        const uint8_t *row = zovRow(&picture, y);
        frame->insert(frame->end(), row, row + picture.width * picture.bytesPerPixel);
    }
    return ZOV_OK;
}

static int decodeJpeg(const std::vector<uint8_t> &data, ZOV_DICOM_INFO *info, std::vector<uint8_t> *frame)
{
    ZovLosslessPicture picture;
    const int status = zovDecodeLosslessJpeg(data.data(), data.size(), info->columns, info->rows, &picture);
    if (status == ZOV_NOT_THIS_FORMAT) {
        info->bitsAllocated = 8;
        info->planarFlag = 0;
        const int decoded = decodeLossyJpeg(data, *info, frame);
        info->photometric = info->samplesPerPixel == 3 ? "RGB" : info->photometric;
        return decoded;
    }
    if (status)
        return status;
    if (picture.components != info->samplesPerPixel)
        return ZOV_CORRUPT;
    info->bitsAllocated = picture.precision > 8 ? 16 : 8;
    info->planarFlag = 0;
    for (const uint16_t sample : picture.samples) {
        frame->push_back(uint8_t(sample));
        if (picture.precision > 8)
            frame->push_back(uint8_t(sample >> 8));
    }
    return ZOV_OK;
}

// The packed samples of one frame, uncompressed.
static int readFrame(ZOV_STREAM *stream, ZOV_LOAD_CONTEXT *ctx, ZOV_DICOM_INFO *info, std::vector<uint8_t> *frame)
{
    const uint64_t samples = uint64_t(info->rows) * info->columns * info->samplesPerPixel;
    if (info->encapsulated) {
        std::vector<uint8_t> data;
        if (int status = readFragments(stream, fragmentsOf(stream, info->frames, ctx->imageIndex), &data))
            return status;
        return info->transferSyntax == "1.2.840.10008.1.2.5" ? decodeRle(data, *info, frame)
                                                             : decodeJpeg(data, info, frame);
    }
    constexpr uint64_t leastPart = 64; // a file that has less of its picture lies about the size
    const bool isHalved = info->photometric.compare(0, 12, "YBR_FULL_422") == 0;
    const uint64_t size = isHalved ? samples / 3 * 2 : (samples * info->bitsAllocated + 7) / 8;
    zovSkip(stream, int64_t(size * uint64_t(std::min(ctx->imageIndex, info->frames - 1))));
    const uint64_t left = uint64_t(std::max<int64_t>(zovBytesLeft(stream), 0));
    if (left < size / leastPart)
        return ZOV_CORRUPT;
    frame->resize(std::min(size, left));
    const int status = zovReadExactly(stream, frame->data(), frame->size());
    const bool isWhole = frame->size() == size;
    frame->resize(size);
    return isWhole ? status : int(ZOV_READ_ERROR);
}

// Two pixels share their colour.
static void spreadColors(std::vector<uint8_t> *frame)
{
    std::vector<uint8_t> full(frame->size() / 4 * 6);
    for (size_t pair = 0; pair < frame->size() / 4; ++pair) {
        const uint8_t *in = frame->data() + 4 * pair;
        const uint8_t out[] = { in[0], in[2], in[3], in[1], in[2], in[3] };
        std::copy_n(out, 6, full.data() + 6 * pair);
    }
    frame->swap(full);
}

static void unpackTwelveBits(std::vector<uint8_t> *frame, size_t samples, int mask)
{
    std::vector<uint8_t> out(samples);
    ByteReader in(frame->data(), frame->size());
    for (size_t i = 0; i < samples; i += 2) {
        const int first = in.be16(), third = in.u8();
        out[i] = uint8_t(std::min((first >> 4) * 255 / mask, 255));
        if (i + 1 < samples)
            out[i + 1] = uint8_t(std::min((third << 4 | (first & 15)) * 255 / mask, 255));
    }
    frame->swap(out);
}

// One channel after the other becomes pixel after pixel.
static void interleave(std::vector<uint8_t> *frame)
{
    const size_t pixels = frame->size() / 3;
    std::vector<uint8_t> out(3 * pixels);
    for (size_t i = 0; i < out.size(); ++i)
        out[i] = (*frame)[i % 3 * pixels + i / 3];
    frame->swap(out);
}

// Grey is stretched over what the frame holds; anything else goes by the window that the file gives.
static void reduceSixteenBits(std::vector<uint8_t> *frame, const ZOV_DICOM_INFO &info, int mask)
{
    const size_t samples = frame->size() / 2;
    std::vector<uint8_t> out(samples);
    const bool isSigned = info.pixelRepresentation == 1;
    const auto sampleAt = [&](size_t i) {
        const int value = (*frame)[2 * i] | (*frame)[2 * i + 1] << 8;
        return isSigned ? int(int16_t(value)) : value;
    };
    int low = 0, high = mask, offset = 0;
    if (info.photometric.compare(0, 10, "MONOCHROME") == 0 && !info.hasPalette) {
        low = 0x10000;
        high = -0x10000;
        for (size_t i = 0; i < samples; ++i) {
            low = std::min(low, sampleAt(i));
            high = std::max(high, sampleAt(i));
        }
        low = std::max(low, 0);
        ++high;
    } else if (info.windowWidth > 0) {
        offset = isSigned ? 0x8000 : 0;
        const int center = info.windowCenter + offset - info.rescaleIntercept;
        low = center - info.windowWidth / 2;
        high = center + info.windowWidth / 2 + 1;
    }
    const int64_t range = std::max(high - low, 1);
    for (size_t i = 0; i < samples; ++i)
        out[i] = uint8_t(std::clamp<int64_t>((int64_t(sampleAt(i)) + offset - low) * 255 / range, 0, 255));
    frame->swap(out);
}

static int zovLoadDicom(ZOV_STREAM *stream, ZOV_LOAD_CONTEXT *ctx)
{
    constexpr int longestSide = 32000;
    ZOV_DICOM_INFO info;
    if (int status = zovDicomReadHeader(stream, &info, ctx))
        return status;
    const std::string &syntax = info.transferSyntax;
    // Everything behind the file's own header is packed here, the picture's size as well.
    if (syntax == "1.2.840.10008.1.2.1.99")
        return zovLoadRefuse(ctx, "DICOM : Unknown compression !");
    if (info.columns > longestSide || info.rows > longestSide || info.columns < 1 || info.rows < 1)
        return ZOV_NOT_THIS_FORMAT;
    if (syntax.compare(0, 21, "1.2.840.10008.1.2.4.9") == 0)
        return zovLoadRefuse(ctx, "JPEG 2000 compression not supported");
    const bool isJpeg = syntax == "1.2.840.10008.1.2.4.50" || syntax == "1.2.840.10008.1.2.4.51"
        || syntax == "1.2.840.10008.1.2.4.57" || syntax == "1.2.840.10008.1.2.4.70";
    if (info.encapsulated && !isJpeg && syntax != "1.2.840.10008.1.2.5")
        return zovLoadRefuse(ctx, "DICOM : Unknown compression !");
    if ((info.bitsAllocated != 8 && info.bitsAllocated != 12 && info.bitsAllocated != 16)
        || (info.samplesPerPixel != 1 && info.samplesPerPixel != 3)
        || (info.bitsStored > 8 && info.photometric.compare(0, 13, "PALETTE COLOR") == 0))
        return zovLoadRefuse(ctx, "DICOM : Unsupported samples !");

    ctx->imageCount = info.frames;
    ZOV_IMAGE_HEADER header = zovImageHeader(info.columns, info.rows, 8 * info.samplesPerPixel, "DICOM");
    header.compression = isJpeg ? ZOV_COMPRESSION_JPEG : info.encapsulated ? ZOV_COMPRESSION_RLE : ZOV_COMPRESSION_NONE;
    if (info.bitsAllocated > 8)
        zovReportFileDepth(&header, info.bitsAllocated, info.samplesPerPixel);
    // What a lossy JPEG holds is known only once it is decoded, and libjpeg then gives RGB.
    std::vector<uint8_t> frame;
    int status = ctx->infoOnly ? ZOV_OK : readFrame(stream, ctx, &info, &frame);
    if (status && status != ZOV_READ_ERROR)
        return status;
    header.linesAreYCbCr = info.samplesPerPixel == 3 && info.photometric.compare(0, 8, "YBR_FULL") == 0;
    if (int begun = zovLoadBegin(ctx, &header))
        return begun;

    const size_t samples = size_t(info.columns) * info.rows * info.samplesPerPixel;
    const int mask = (1 << std::clamp(info.bitsStored, 1, 16)) - 1;
    if (info.bitsAllocated == 12)
        unpackTwelveBits(&frame, samples, mask);
    else if (info.bitsAllocated == 16)
        reduceSixteenBits(&frame, info, mask);
    else if (frame.size() < samples)
        spreadColors(&frame);
    frame.resize(samples);
    if (info.planarFlag && info.samplesPerPixel == 3 && !info.encapsulated)
        interleave(&frame);
    const int put = zovLoadPutBlock(ctx, frame.data(), size_t(header.bytesPerPlane), 0, 0, info.rows, 0, info.columns);
    status = status ? status : put;
    const bool isInverted = info.photometric.compare(0, 11, "MONOCHROME1") == 0;
    zovLoadEnd(ctx,
        info.hasPalette  ? ZOV_PALETTE_RGB
            : isInverted ? ZOV_PALETTE_INVERTED
                         : 0,
        8, info.hasPalette ? info.palette : nullptr);
    return status;
}

// A document for what the clinic tells of the patient and the scan: no other picture file can hold it.
static const ZOV_FORMAT rows[] = {
    { "dicom", "Dicom", "dcm,acr,dic,dicom,dc3", ZOV_FORMAT_PROBED | ZOV_FORMAT_DOCUMENT, zovLoadDicom },
};
static const ZovFormatFamily family(rows);
