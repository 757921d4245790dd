// libjpeg reads the coefficients; the writing is ours. Its encoder would need a second, turned
// copy of all blocks and pass over it twice. Here each block is fetched once from where it lies
// and becomes a few symbols, which are counted for the tables and then written.
#include "libzov/formats/jpeg/jpegrecode.h"

#include "libzov/core/parallel.h"
#include "libzov/formats/jpeg/jpegcodec.h"
#include "libzov/metadata/tiffstructure.h"

#include <algorithm>
#include <array>
#include <cstring>
#include <memory>
#include <queue>

namespace {

// The index is the place in coding order, the value the place in the block as row times 8 plus
// column: entry 2 is 8, which is row 1, column 0.
const uint8_t zigzag[DCTSIZE2] = { 0, 1, 8, 16, 9, 2, 3, 10, 17, 24, 32, 25, 18, 11, 4, 5, 12, 19, 26, 33, 40, 48, 41,
    34, 27, 20, 13, 6, 7, 14, 21, 28, 35, 42, 49, 56, 57, 50, 43, 36, 29, 22, 15, 23, 30, 37, 44, 51, 58, 59, 52, 45,
    38, 31, 39, 46, 53, 60, 61, 54, 47, 55, 62, 63 };

// The first component has a DC and an AC table, the others share a second pair. A symbol is the
// table's number times 256 plus the byte that is coded; a token is a symbol in its upper half and
// the bits that follow the code in its lower.
constexpr int tableCount = 4;
// Tables 0 and 1 are DC and AC of the first component, 2 and 3 those of the others.
// tokenizeBlock(), addHuffmanTable() and makeScanHeader() must agree on this.
constexpr int symbolCount = tableCount * 256;
constexpr int endOfBlock = 0x00, sixteenZeros = 0xF0;
// The limits for 8-bit samples. tokenizeBlock() notes a value beyond them, and tokenize() then
// fails.
constexpr int largestDcBits = 11, largestAcBits = 10;

// Where the coefficients of an output block stand in the source block.
struct BlockOrder {
    explicit BlockOrder(bool transpose)
    {
        for (int k = 0; k < DCTSIZE2; k++) {
            const int row = zigzag[k] / DCTSIZE, column = zigzag[k] % DCTSIZE;
            // k = 1 is row 0, column 1 of the output. With `transpose` it is fetched from row 1,
            // column 0, which is place 8.
            source[k] = uint8_t(transpose ? column * DCTSIZE + row : zigzag[k]);
            // Mirroring changes the sign of the odd frequencies.
            for (int mirror = 0; mirror < 4; mirror++)
                sign[mirror][k] = ((mirror & column) ^ (mirror >> 1 & row)) & 1 ? -1 : 1;
            // For a source row and a pattern of its non-zero columns, the table gives the output
            // places they go to. k = 0 is left out, since DC is coded apart.
            for (int bits = 0; bits < 256; bits++) {
                if (k > 0 && (bits >> source[k] % DCTSIZE & 1))
                    rowMasks[source[k] / DCTSIZE][bits] |= uint64_t(1) << k;
            }
        }
    }

    // Bit k is set when the output's AC coefficient k is not zero.
    uint64_t nonZero(const JCOEF *block) const
    {
        uint8_t flags[DCTSIZE2];
        for (int i = 0; i < DCTSIZE2; i++)
            flags[i] = block[i] != 0;
        uint64_t mask = 0;
        for (int row = 0; row < DCTSIZE; row++) {
            uint64_t eight;
            // Puts column 0 into the lowest byte, as the machine is little-endian. The
            // multiplication gathers the eight flags in the top byte: columns 0 and 3 give 0b1001,
            // the index of the mask.
            memcpy(&eight, flags + row * DCTSIZE, 8);
            mask |= rowMasks[row][eight * 0x0102040810204080 >> 56];
        }
        return mask;
    }

    uint8_t source[DCTSIZE2];
    // In the first index, bit 0 is the horizontal and bit 1 the vertical mirror. The coefficient
    // at row 1, column 1 changes its sign for 1 and for 2, but not for 3, where the two changes
    // cancel.
    int8_t sign[4][DCTSIZE2];
    uint64_t rowMasks[DCTSIZE][256] = {};
};

// One direction of the output; lengths in pixels, the rest in units (MCUs).
struct Axis {
    // planPicture() raises this to fit the component with the most blocks: two across make 16.
    int unit = DCTSIZE;
    // After cropping this counts from the start of `firstUnit`, not from the requested start.
    int length = 0;
    int firstUnit = 0;
    int mirroredUnits = 0; // a partial unit at the far edge stays where and as it is

    int units() const { return (length + unit - 1) / unit; }
};

struct Component {
    int id;
    int across; // blocks in a unit of the output
    int down;
    int blocksAcross; // that hold pixels, before cropping
    int blocksDown;
    const JQUANT_TBL *quantizers;
    // These point into libjpeg's arrays, and so are valid only while the decoder lives. They keep
    // the source's orientation, whereas the counts above are the output's.
    std::vector<JBLOCKROW> rows; // of the source
};

struct Picture {
    Axis x, y;
    bool transpose;
    std::vector<Component> components;
};

struct Tokens {
    ZovBuffer buffer;
    uint32_t *next = nullptr;
    std::array<uint64_t, symbolCount> counts = {};
    // The DC value of each component's previous block, from which the next one is predicted. It
    // runs through the whole scan, so units must be tokenized in their final order.
    int lastDc[MAX_COMPS_IN_SCAN] = {};
    bool outOfRange = false;

    uint32_t *begin() const { return reinterpret_cast<uint32_t *>(buffer.data()); }
    uint32_t *end() const { return next; }
};

// The code 101 for a symbol with three bits of value is kept as 101000 with length 6. Length 0
// belongs to a symbol that does not occur.
struct Code {
    uint32_t bits;   // shifted to leave room for the token's own
    uint32_t length; // with those
};

} // namespace

// Only whole units can be mirrored. Of 100 pixels in units of 16, six units are mirrored and the
// last 4 pixels stay, unless `trim` shortens the length to 96. A picture smaller than one unit
// keeps its length.
static bool planAxis(Axis *axis, int length, bool mirror, bool trim, unsigned cropStart, unsigned cropLength)
{
    axis->mirroredUnits = mirror ? length / axis->unit : 0;
    axis->length = trim && axis->mirroredUnits ? axis->mirroredUnits * axis->unit : length;
    if (!cropLength)
        return true;
    if (cropStart >= unsigned(axis->length))
        return false;
    // The output can begin only at a unit. Of 96 pixels, a start of 20 and a length of 40 give
    // unit 1 and a length of 60 - 16 = 44. The sum is taken in 64 bits, so that a huge length ends
    // at the picture's edge instead of wrapping round.
    axis->firstUnit = cropStart / axis->unit;
    axis->length
        = int(std::min<uint64_t>(uint64_t(cropStart) + cropLength, axis->length)) - axis->firstUnit * axis->unit;
    return true;
}

static bool planPicture(const jpeg_decompress_struct &info, const JpegGeometry &geometry, Picture *picture)
{
    // A lone component is not interleaved, whatever sampling it declares.
    const bool lone = info.num_components == 1;
    int width = info.image_width, height = info.image_height, blocksPerUnit = 0;
    picture->transpose = geometry.transpose;
    if (geometry.transpose)
        std::swap(width, height);
    for (int c = 0; c < info.num_components; c++) {
        const jpeg_component_info &source = info.comp_info[c];
        Component component = { source.component_id, lone ? 1 : source.h_samp_factor, lone ? 1 : source.v_samp_factor,
            int(source.width_in_blocks), int(source.height_in_blocks), source.quant_table, {} };
        // Sized before the swap, as the rows are the source's even when the output is transposed.
        component.rows.resize(source.height_in_blocks);
        if (geometry.transpose) {
            std::swap(component.across, component.down);
            std::swap(component.blocksAcross, component.blocksDown);
        }
        if (!component.quantizers)
            return false;
        blocksPerUnit += component.across * component.down;
        picture->x.unit = std::max(picture->x.unit, component.across * DCTSIZE);
        picture->y.unit = std::max(picture->y.unit, component.down * DCTSIZE);
        picture->components.push_back(std::move(component));
    }
    const bool crop = geometry.cropWidth && geometry.cropHeight;
    // The scan is written as one interleaved scan, which has these limits; 2x2 sampling with two
    // 1x1 components needs 6 blocks. The first limit also keeps the component index within
    // Tokens::lastDc.
    return info.num_components <= MAX_COMPS_IN_SCAN && blocksPerUnit <= C_MAX_BLOCKS_IN_MCU
        && planAxis(&picture->x, width, geometry.mirrorX, geometry.trim, geometry.cropX, crop ? geometry.cropWidth : 0)
        && planAxis(
            &picture->y, height, geometry.mirrorY, geometry.trim, geometry.cropY, crop ? geometry.cropHeight : 0);
}

// The source of an output block, or null where a unit reaches beyond the picture.
static inline const JCOEF *findBlock(const Picture &picture, const Component &component, int x, int y, int *mirror)
{
    // `x` and `y` count blocks of the output before cropping. `mirror` is not set for a null
    // result, and tokenizeBlock() does not use it then.
    if (x >= component.blocksAcross || y >= component.blocksDown)
        return nullptr;
    const int mirroredAcross = picture.x.mirroredUnits * component.across;
    const int mirroredDown = picture.y.mirroredUnits * component.down;
    *mirror = (x < mirroredAcross) | (y < mirroredDown) << 1;
    // With 12 mirrored blocks, block 0 comes from 11 and block 12 stays where it is.
    x = *mirror & 1 ? mirroredAcross - 1 - x : x;
    y = *mirror & 2 ? mirroredDown - 1 - y : y;
    // The mirrors belong to the output's axes, so they are resolved before the coordinates are
    // swapped.
    return picture.transpose ? component.rows[x][y] : component.rows[y][x];
}

static inline int bitsOf(int value)
{
    // 0 gives 0, and both 5 and -5 give 3. The added 1 matters because __builtin_clz() is
    // undefined for zero.
    return 31 - __builtin_clz(2 * unsigned(std::abs(value)) + 1);
}

// A null block becomes a DC step of 0 and an end of block, so the filling beyond the edge leaves
// the prediction unchanged.
static inline void tokenizeBlock(const JCOEF *block, const BlockOrder &order, int mirror, int component, Tokens &tokens)
{
    uint32_t *next = tokens.next;
    const auto add = [&](int symbol, int value, int bits) {
        // Negative values are coded as value - 1 in their low bits: -5 takes 3 bits, and -6 & 7 is
        // 2, the complement of 5.
        tokens.counts[symbol]++;
        *next++ = uint32_t(symbol) << 16 | ((value + (value >> 31)) & ((1 << bits) - 1));
    };
    const int dcTable = component ? 512 : 0, acTable = dcTable + 256;
    // Place 0 stays at 0 when transposed and keeps its sign under each mirror, so DC needs no
    // lookup.
    const int step = block ? block[0] - tokens.lastDc[component] : 0;
    tokens.lastDc[component] += step;
    add(dcTable + bitsOf(step), step, bitsOf(step));

    int last = 0, widest = 0;
    for (uint64_t mask = block ? order.nonZero(block) : 0; mask; mask &= mask - 1) {
        const int k = __builtin_ctzll(mask);
        // From place 1 to place 20 there are 18 zeros: one symbol stands for sixteen, and a run of
        // 2 remains. A value of 3 bits then gets the symbol 0x23.
        int zeros = k - last - 1;
        for (; zeros >= 16; zeros -= 16)
            add(acTable + sixteenZeros, 0, 0);
        const int value = block[order.source[k]] * order.sign[mirror][k], bits = bitsOf(value);
        widest = std::max(widest, bits);
        // The mask keeps a value of 16 bits from spilling into the run. Such a block is marked as
        // out of range below.
        add(acTable + (zeros << 4 | (bits & 15)), value, bits);
        last = k;
    }
    // A block whose last place is filled needs no end mark, as the decoder has then counted 64
    // coefficients.
    if (last != DCTSIZE2 - 1)
        add(acTable + endOfBlock, 0, 0);
    tokens.outOfRange |= widest > largestAcBits || bitsOf(step) > largestDcBits;
    tokens.next = next;
}

ZOV_VECTORIZED static void tokenizeRow(const Picture &picture, const BlockOrder &order, int unitY, Tokens &tokens)
{
    // A turned picture is read down the source's columns, which no processor foresees.
    const int lookAhead = 3;
    for (int unitX = picture.x.firstUnit; unitX < picture.x.firstUnit + picture.x.units(); unitX++) {
        for (size_t c = 0; c < picture.components.size(); c++) {
            const Component &component = picture.components[c];
            for (int y = unitY * component.down; y < (unitY + 1) * component.down; y++) {
                for (int x = unitX * component.across; x < (unitX + 1) * component.across; x++) {
                    int mirror = 0;
                    if (const JCOEF *soon
                        = findBlock(picture, component, x + lookAhead * component.across, y, &mirror)) {
                        // A block is 128 bytes long. Its start, middle and end reach two cache
                        // lines of 64 bytes, or three if it is not aligned to them.
                        __builtin_prefetch(soon);
                        __builtin_prefetch(soon + DCTSIZE2 / 2);
                        __builtin_prefetch(soon + DCTSIZE2 - 1);
                    }
                    const JCOEF *block = findBlock(picture, component, x, y, &mirror);
                    tokenizeBlock(block, order, mirror, int(c), tokens);
                }
            }
        }
    }
}

static bool tokenize(const Picture &picture, Tokens &tokens)
{
    // A block gives at most 64 tokens: one for DC, while each other stands for at least one of the
    // 63 AC places. That holds for the end mark too, since it is written only when the last place
    // is zero.
    uint64_t blocks = 0;
    for (const Component &component : picture.components)
        blocks += uint64_t(picture.x.units()) * picture.y.units() * component.across * component.down;
    // Room for the worst case; only the pages that get tokens take memory.
    if (!tokens.buffer.allocate(blocks * DCTSIZE2 * sizeof(uint32_t)))
        return false;
    tokens.next = tokens.begin();
    const auto order = std::make_unique<BlockOrder>(picture.transpose);
    for (int row = 0; row < picture.y.units(); row++)
        tokenizeRow(picture, *order, picture.y.firstUnit + row, tokens);
    return !tokens.outOfRange;
}

// How many codes of each length Huffman's method gives, then folded to 16 bits as T.81 K.2 shows.
// One more symbol takes part, so that no code consists of ones alone.
static std::vector<int> countCodeLengths(const uint64_t *counts, const std::vector<int> &symbols)
{
    using Node = std::pair<uint64_t, int>;
    std::priority_queue<Node, std::vector<Node>, std::greater<>> queue;
    // The extra leaf has weight 0, below that of any symbol in use, so it is merged first and ends
    // up among the longest codes.
    const int leaves = int(symbols.size()) + 1;
    for (int i = 0; i < leaves; i++)
        queue.push({ i + 1 < leaves ? counts[symbols[i]] : 0, i });
    std::vector<int> parents(leaves, -1);
    while (queue.size() > 1) {
        uint64_t weight = 0;
        for (int i = 0; i < 2; i++, queue.pop()) {
            weight += queue.top().first;
            // The parent is pushed just after this loop, so its index is the present size.
            parents[queue.top().second] = int(parents.size());
        }
        queue.push({ weight, int(parents.size()) });
        parents.push_back(-1);
    }
    // addHuffmanTable() reads the lengths 1 to 16, however few symbols there are.
    std::vector<int> lengths(std::max(leaves, 17));
    for (int i = 0; i < leaves; i++) {
        int depth = 0;
        for (int node = i; parents[node] >= 0; node = parents[node])
            depth++;
        lengths[depth]++;
    }
    // Two codes of the excessive length go at a time. One moves up to their common prefix, and the
    // other shares the place of a shorter code, which becomes two codes one bit longer. The code
    // space in use stays the same.
    for (int length = int(lengths.size()) - 1; length > 16; length--) {
        while (lengths[length] > 0) {
            int shorter = length - 2;
            while (lengths[shorter] == 0)
                shorter--;
            lengths[length] -= 2;
            lengths[length - 1]++;
            lengths[shorter + 1] += 2;
            lengths[shorter]--;
        }
    }
    // Takes the extra leaf out again, from the longest length. With a single symbol two codes of
    // length 1 become one, and the symbol gets the code 0.
    --*std::find_if(lengths.rbegin(), lengths.rend(), [](int count) { return count > 0; });
    return lengths;
}

static void addHuffmanTable(int table, const Tokens &tokens, Code *codes, std::vector<ZOV_JPEG_SECTION> &sections)
{
    const uint64_t *counts = &tokens.counts[table * 256];
    std::vector<int> symbols;
    for (int symbol = 0; symbol < 256; symbol++) {
        if (counts[symbol])
            symbols.push_back(symbol);
    }
    // A picture with one component has no symbols in tables 2 and 3, and its scan header does not
    // refer to them.
    if (symbols.empty())
        return;
    // The most frequent symbols come first, because codes are given out from short to long.
    std::stable_sort(symbols.begin(), symbols.end(), [counts](int a, int b) { return counts[a] > counts[b]; });
    const std::vector<int> lengths = countCodeLengths(counts, symbols);

    // The upper half tells DC from AC and the lower is the table's number: table 3 becomes 0x11.
    std::vector<uint8_t> payload = { uint8_t(table % 2 << 4 | table / 2) };
    payload.insert(payload.end(), lengths.begin() + 1, lengths.begin() + 17);
    payload.insert(payload.end(), symbols.begin(), symbols.end());
    sections.push_back({ JpegDht, std::move(payload) });
    auto symbol = symbols.begin();
    // Codes count upwards within a length and double from one length to the next: after 0 with one
    // bit, the first code of three bits is 100. A symbol's low four bits are the number of value
    // bits, for which the code is shifted.
    for (uint32_t length = 1, code = 0; length <= 16; length++, code <<= 1) {
        for (int i = 0; i < lengths[length]; i++, ++symbol)
            codes[table * 256 + *symbol] = { code++ << (*symbol & 15), length + (*symbol & 15) };
    }
}

static void addFrame(const Picture &picture, std::vector<ZOV_JPEG_SECTION> &sections)
{
    std::vector<std::vector<uint16_t>> tables;
    ZOV_JPEG_SECTION frame = { JpegSof0, { 8 } };
    tiffAppend(frame.payload, 2, true, picture.y.length);
    tiffAppend(frame.payload, 2, true, picture.x.length);
    frame.payload.push_back(uint8_t(picture.components.size()));
    for (const Component &component : picture.components) {
        std::vector<uint16_t> table;
        // The divisors have to move with their coefficients: when transposed, place 1 takes its
        // value from place 8.
        for (int place : zigzag)
            table.push_back(component.quantizers->quantval[picture.transpose ? place % 8 * 8 + place / 8 : place]);
        // Components with equal tables share one. A result equal to tables.size() means that the
        // table is new and gets that number.
        const size_t number = std::find(tables.begin(), tables.end(), table) - tables.begin();
        frame.payload.insert(frame.payload.end(),
            { uint8_t(component.id), uint8_t(component.across << 4 | component.down), uint8_t(number) });
        if (number < tables.size())
            continue;
        // Values above 255 take two bytes, which the baseline marker does not allow, so the frame
        // becomes an extended one.
        const bool wide = *std::max_element(table.begin(), table.end()) > 255;
        if (wide)
            frame.marker = JpegSof1;
        sections.push_back({ JpegDqt, { uint8_t(wide << 4 | number) } });
        for (uint16_t value : table)
            tiffAppend(sections.back().payload, wide ? 2 : 1, true, value);
        tables.push_back(std::move(table));
    }
    // Comes last, so that the quantization tables stand before the frame in the file.
    sections.push_back(std::move(frame));
}

static ZOV_JPEG_SECTION makeScanHeader(const Picture &picture)
{
    std::vector<uint8_t> payload = { uint8_t(picture.components.size()) };
    for (size_t c = 0; c < picture.components.size(); c++)
        payload.insert(payload.end(), { uint8_t(picture.components[c].id), uint8_t(c ? 0x11 : 0) });
    payload.insert(payload.end(), { 0, DCTSIZE2 - 1, 0 });
    return { JpegSos, std::move(payload) };
}

static bool writeScan(const Tokens &tokens, const Code *codes, JpegRecoded *result)
{
    // Code lengths include the value bits, so the counts give the exact size before a single bit
    // is written.
    uint64_t totalBits = 0;
    for (int symbol = 0; symbol < symbolCount; symbol++)
        totalBits += tokens.counts[symbol] * codes[symbol].length;
    // The bits go to the upper half first, where no 0xFF has to be looked for, and then move down
    // with a zero behind each 0xFF.
    const size_t size = (totalBits + 7) / 8;
    if (!result->buffer.allocate(2 * uint64_t(size) + 16))
        return false;
    // Stuffing at most doubles the data. After n bytes the lower end is at 2n at most and the
    // reader at size + 2 + n, so the output does not overtake what is still to be read. The
    // remaining room takes the end marker and the eight-byte writes.
    uint8_t *const plain = result->buffer.data() + size + 2;
    uint8_t *out = plain;
    uint64_t pending = 0;
    unsigned count = 0;
    for (uint32_t token : tokens) {
        const Code code = codes[token >> 16];
        pending = pending << code.length | code.bits | (token & 0xFFFF);
        count += code.length;
        // `count` is at most 7 + 27 here and at least 1, so the shift is valid. The bits go to the
        // top, and the byte swap puts the first of them into the first byte.
        const uint64_t bytes = __builtin_bswap64(pending << (64 - count));
        // Writes eight bytes but advances by the complete ones. The next write repeats the bits of
        // the unfinished byte from `pending`.
        memcpy(out, &bytes, 8);
        out += count / 8;
        count %= 8;
    }
    // Fills the last byte with ones: after 3 bits, 0x1F is added.
    if (count)
        *out |= 0xFF >> count;

    out = result->buffer.data();
    for (const uint8_t *in = plain, *end = plain + size; in < end;) {
        const auto *full = static_cast<const uint8_t *>(memchr(in, 0xFF, end - in));
        // The run includes the 0xFF that was found, so the zero lands directly behind it.
        const size_t run = (full ? full + 1 : end) - in;
        memmove(out, in, run);
        in += run;
        out += run;
        if (full)
            *out++ = 0;
    }
    *out++ = 0xFF;
    *out++ = JpegEoi;
    // A view into result->buffer, valid as long as that buffer is.
    result->scan = { result->buffer.data(), size_t(out - result->buffer.data()) };
    return true;
}

bool zovJpegRecode(JpegBytes source, const JpegGeometry &geometry, JpegRecoded *result)
{
    ZovJpegWatch watch;
    ZovJpegDecoder decoder;
    jpeg_decompress_struct &info = decoder.info;
    jvirt_barray_ptr *arrays = nullptr;
    const bool read = decoder.run([&] {
        info.progress = &watch;
        jpeg_mem_src(&info, source.data, source.size);
        jpeg_read_header(&info, TRUE);
        // An implausible picture leaves `arrays` null, which ends the function below before
        // planning.
        if (!zovJpegIsImplausible(info, source.size))
            arrays = jpeg_read_coefficients(&info);
    });
    Picture picture;
    // Incomplete data is refused even if libjpeg could finish, so that its filling does not become
    // part of the new file.
    if (!read || !arrays || decoder.errors.dataMissing || !planPicture(info, geometry, &picture))
        return false;
    // libjpeg-turbo keeps the arrays in memory as a whole, so their rows stay where they are.
    const bool located = decoder.run([&] {
        for (int c = 0; c < info.num_components; c++) {
            std::vector<JBLOCKROW> &rows = picture.components[c].rows;
            for (size_t y = 0; y < rows.size(); y++)
                rows[y] = info.mem->access_virt_barray(decoder.common(), arrays[c], JDIMENSION(y), 1, FALSE)[0];
        }
    });
    Tokens tokens;
    if (!located || !tokenize(picture, tokens))
        return false;

    // What libjpeg has not consumed stands behind the picture. Once the input has ended, the
    // buffer holds libjpeg's substitute end marker instead, so there is no trailer to count.
    const size_t trailerSize = decoder.errors.inputEnded ? 0 : info.src->bytes_in_buffer;
    // Points into the caller's bytes, which must therefore outlive the result: with 40 of 1000
    // bytes left, it begins at 960.
    result->trailer = { source.data + source.size - trailerSize, trailerSize };
    result->width = picture.x.length;
    result->height = picture.y.length;
    Code codes[symbolCount] = {};
    // The order of the following calls is the order in the file: quantization tables, frame,
    // Huffman tables, scan header.
    addFrame(picture, result->tables);
    for (int table = 0; table < tableCount; table++)
        addHuffmanTable(table, tokens, codes, result->tables);
    result->tables.push_back(makeScanHeader(picture));
    return writeScan(tokens, codes, result);
}
