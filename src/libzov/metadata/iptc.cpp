// IPTC-IIM application record 2: reading it from a Photoshop block, merging and storing it.
#include "libzov/core/zov.h"
#include "libzov/metadata/photoshopresources.h"
#include "libzov/metadata/tiffstructure.h"

#include <QCryptographicHash>

#include <algorithm>
#include <cstdlib>
#include <cstring>
#include <string_view>

namespace {

// The datasets that may repeat as lists. zovIptcList must answer for each of these numbers,
// because freeing and merging use its result without a null check.
const int listDatasets[] = { 20, 25, 27, 118 };
const int characterSetDataset = 90, bylineDataset = 80; // a zero byte separates the authors
// The escape sequence that declares UTF-8, as the value of dataset 90 in record 1.
const std::string_view utf8Declaration = "\x1B%G";

// The value is only a view, so the records or the ZOV_IPTC that it points into must outlive it.
struct Dataset {
    int record;
    int number;
    std::string_view value;
};

} // namespace

// Splits raw records into views of their values, in file order. A size below five gives an empty
// list without a look at the pointer.
static std::vector<Dataset> listDatasetsOf(const uint8_t *records, size_t size)
{
    std::vector<Dataset> datasets;
    for (size_t at = 0; at + 5 <= size;) {
        // Stray bytes between datasets are passed over one at a time until the next marker.
        if (records[at] != 0x1C) {
            at++;
            continue;
        }
        size_t length = tiffLoad(records + at + 3, 2, true), start = at + 5;
        // With the high bit set, the other bits tell how many bytes the real length takes: 80 04
        // 00 01 00 00 announces 65536 bytes of value. A length of more than four bytes, or one
        // that runs past the end, stops the reading but keeps the datasets found so far.
        if (length & 0x8000) {
            const size_t digits = length & 0x7FFF;
            if (digits > 4 || digits > size - start)
                break;
            length = tiffLoad(records + start, int(digits), true);
            start += digits;
        }
        // A value that claims more than is left is cut at the end of the records.
        length = std::min(length, size - start);
        datasets.push_back(
            { records[at + 1], records[at + 2], { reinterpret_cast<const char *>(records + start), length } });
        at = start + length;
    }
    return datasets;
}

void zovStringListAppend(char ***items, int *count, const char *text)
{
    // The old array stays valid if growing it fails, and the count rises only once the copy
    // exists, so a failure leaves the list as it was.
    char **grown = static_cast<char **>(realloc(*items, sizeof(char *) * (*count + 1)));
    if (!grown)
        return;
    *items = grown;
    if ((grown[*count] = strdup(text ? text : "")))
        ++*count;
}

// The caller's pointer still holds the old address afterwards and has to be reset there, as
// zovIptcFree does.
void zovStringListFree(char **items, int *count)
{
    for (int i = 0; items && i < *count; i++)
        free(items[i]);
    free(items);
    *count = 0;
}

// A null answer means that the dataset is a single text in the datasets array; the other functions
// here use it to tell the two kinds apart.
ZOV_STRING_LIST *zovIptcList(ZOV_IPTC *iptc, int dataset)
{
    switch (dataset) {
    case 20:
        return &iptc->supplementalCategories;
    case 25:
        return &iptc->keywords;
    case 27:
        return &iptc->locationNames;
    case 118:
        return &iptc->contacts;
    }
    return nullptr;
}

const ZOV_STRING_LIST *zovIptcList(const ZOV_IPTC *iptc, int dataset)
{
    // Casting const away is harmless, since the other overload only takes addresses.
    return zovIptcList(const_cast<ZOV_IPTC *>(iptc), dataset);
}

// Copies before it frees, so the value may point into the text that it replaces. An empty value or
// a failed allocation leaves a null text of length 0.
static void setBytes(ZOV_IPTC_DATASET &dataset, std::string_view value)
{
    // The additional zeroed byte ends the text for callers that ignore the length.
    char *copy = value.empty() ? nullptr : static_cast<char *>(calloc(1, value.size() + 1));
    if (copy)
        value.copy(copy, value.size());
    free(dataset.text);
    dataset = { copy, copy ? int(value.size()) : 0 };
}

static std::string_view bytesOf(const ZOV_IPTC_DATASET &dataset)
{
    if (!dataset.text)
        return {};
    // A positive length keeps the zero bytes between authors. Without one the text counts up to
    // its first zero byte.
    return dataset.length > 0 ? std::string_view(dataset.text, dataset.length) : dataset.text;
}

// A null or empty text clears the dataset, and numbers outside 0 to 255 are ignored.
void zovIptcSetDataset(ZOV_IPTC *iptc, int dataset, const char *text)
{
    if (dataset >= 0 && dataset < 256)
        setBytes(iptc->datasets[dataset], text ? text : "");
}

// Frees what the structure holds, not the structure itself. Texts, lists and counts end up empty,
// so a second call does no harm.
void zovIptcFree(ZOV_IPTC *iptc)
{
    if (!iptc)
        return;
    for (ZOV_IPTC_DATASET &dataset : iptc->datasets)
        setBytes(dataset, {});
    for (int number : listDatasets) {
        ZOV_STRING_LIST *list = zovIptcList(iptc, number);
        zovStringListFree(list->items, &list->count);
        list->items = nullptr;
    }
}

int zovIptcHasBlock(const ZOV_METADATA_BLOCK *list)
{
    size_t size;
    return zovFindIptcRecords(list, &size) != nullptr;
}

// Answers 1 when there are records and 0 when there are none. The structure is overwritten without
// being freed, so it must not own anything on entry.
int zovIptcRead(const ZOV_METADATA_BLOCK *list, ZOV_IPTC *iptc)
{
    *iptc = {};
    size_t size;
    const uint8_t *records = zovFindIptcRecords(list, &size);
    if (!records)
        return 0;
    for (const Dataset &dataset : listDatasetsOf(records, size)) {
        if (dataset.record == 1 && dataset.number == characterSetDataset)
            iptc->utf8 = dataset.value.substr(0, 3) == utf8Declaration;
        // Dataset 0 is the record's version, not a text.
        if (dataset.record != 2 || dataset.number == 0)
            continue;
        // Lists take every value. For other datasets the first value that is not empty wins, and
        // later ones are dropped, except that further authors are joined with a zero byte: "Ann"
        // and "Bob" become seven bytes with the zero in the middle.
        if (ZOV_STRING_LIST *items = zovIptcList(iptc, dataset.number))
            zovStringListAppend(&items->items, &items->count, std::string(dataset.value).c_str());
        else if (ZOV_IPTC_DATASET &slot = iptc->datasets[dataset.number]; !slot.text)
            setBytes(slot, dataset.value);
        else if (dataset.number == bylineDataset && !dataset.value.empty())
            setBytes(slot, std::string(bytesOf(slot)) + '\0' + std::string(dataset.value));
    }
    return 1;
}

// The last argument has no effect.
int zovIptcReadEx(const ZOV_METADATA_BLOCK *list, ZOV_IPTC *iptc, int)
{
    return zovIptcRead(list, iptc);
}

// Returns a copy that the caller must release with free, or null if there is no text. List items
// are joined, so the keywords "sea" and "sky" give "sea;sky". The UTF-8 flag is set in either
// case.
char *zovIptcGetDataset(const ZOV_METADATA_BLOCK *list, int dataset, int16_t *utf8)
{
    ZOV_IPTC iptc;
    zovIptcRead(list, &iptc);
    if (utf8)
        *utf8 = int16_t(iptc.utf8);
    std::string text;
    if (const ZOV_STRING_LIST *items = zovIptcList(&iptc, dataset)) {
        for (int i = 0; i < items->count; i++)
            text.append(i ? ";" : "").append(items->items[i]);
    } else if (dataset >= 0 && dataset < 256) {
        text = bytesOf(iptc.datasets[dataset]);
    }
    zovIptcFree(&iptc);
    // strdup stops at the first zero byte, so of several authors the first is returned.
    return text.empty() ? nullptr : strdup(text.c_str());
}

// Adds the items of the source that the target lacks, behind those it has.
static void mergeLists(ZOV_IPTC *target, const ZOV_IPTC *source)
{
    for (int number : listDatasets) {
        ZOV_STRING_LIST *to = zovIptcList(target, number);
        const ZOV_STRING_LIST *from = zovIptcList(source, number);
        // Only the items held before the merge are compared, so repeats within the source survive:
        // {a} merged with {a, b, b} gives {a, b, b}.
        const int held = to->count;
        for (int i = 0; i < from->count; i++) {
            const char *item = from->items[i];
            const auto same = [item](const char *other) { return strcmp(item, other) == 0; };
            if (std::none_of(to->items, to->items + held, same))
                zovStringListAppend(&to->items, &to->count, item);
        }
    }
}

// Lists are united, but texts are replaced outright: one that the source lacks is cleared in the
// target.
void zovIptcMerge(ZOV_IPTC *target, const ZOV_IPTC *source)
{
    mergeLists(target, source);
    for (int i = 0; i < 256; i++)
        setBytes(target->datasets[i], bytesOf(source->datasets[i]));
}

// Fills the new values from those of the file, as the flags allow. A text that the file lacks
// never clears a new one.
void zovIptcMergeSelected(ZOV_IPTC *newValues, const ZOV_IPTC *fileValues, int flags)
{
    if (flags & ZOV_IPTC_MERGE_LISTS)
        mergeLists(newValues, fileValues);
    for (int i = 0; i < 256; i++) {
        // The flag that matters depends on the new text: if there is one, ZOV_IPTC_KEEP_EXISTING
        // lets the file's text replace it; if there is none, ZOV_IPTC_FILL_ABSENT lets the file's
        // text in.
        const int rule = newValues->datasets[i].text ? ZOV_IPTC_KEEP_EXISTING : ZOV_IPTC_FILL_ABSENT;
        if ((flags & rule) && fileValues->datasets[i].text)
            setBytes(newValues->datasets[i], bytesOf(fileValues->datasets[i]));
    }
}

// Writes the form that listDatasetsOf reads. Up to 32767 bytes the length takes two bytes; a value
// of 40000 bytes gets 80 04 and then 00 00 9C 40.
static void appendDataset(std::vector<uint8_t> &out, const Dataset &dataset)
{
    out.insert(out.end(), { 0x1C, uint8_t(dataset.record), uint8_t(dataset.number) });
    const bool extended = dataset.value.size() > 0x7FFF;
    if (extended)
        tiffAppend(out, 2, true, 0x8004);
    tiffAppend(out, extended ? 4 : 2, true, dataset.value.size());
    out.insert(out.end(), dataset.value.begin(), dataset.value.end());
}

// ZOV_IPTC has room for neither the envelope record nor a second value of a text, so these come from the
// old records: repeats for as long as the first value is unchanged.
static void carryOver(std::vector<Dataset> &datasets, const ZOV_IPTC *iptc, const std::vector<Dataset> &old)
{
    // The first old value of a number that is not empty settles its state. If the file had "A" and
    // "B" and the new text is still "A", "B" is carried over; if the new text is "C", "B" is
    // dropped.
    enum { Unseen, Unchanged, Changed };
    int state[256] = {};
    for (const Dataset &dataset : old) {
        if (dataset.record != 2) {
            // The character set is left out because buildRecords declares it anew from the utf8
            // field.
            if (dataset.record != 1 || dataset.number != characterSetDataset)
                datasets.push_back(dataset);
        } else if (dataset.number == 0 || dataset.number == bylineDataset || dataset.value.empty()
            || zovIptcList(iptc, dataset.number)) {
            // The version, authors and lists are written in full by buildRecords, so carrying them
            // over would double them.
            continue;
        } else if (state[dataset.number] == Unseen) {
            const bool same = dataset.value == bytesOf(iptc->datasets[dataset.number]);
            state[dataset.number] = same ? Unchanged : Changed;
        } else if (state[dataset.number] == Unchanged) {
            datasets.push_back(dataset);
        }
    }
}

// Serialises the new values together with what carryOver saves of the old ones. The result is
// empty if the structure has no text at all.
static std::vector<uint8_t> buildRecords(const ZOV_IPTC *iptc, const std::vector<Dataset> &old)
{
    std::vector<Dataset> datasets;
    for (int number = 1; number < 256; number++) {
        const ZOV_STRING_LIST *list = zovIptcList(iptc, number);
        for (int i = 0; list && i < list->count; i++) {
            if (*list->items[i])
                datasets.push_back({ 2, number, list->items[i] });
        }
        // A list with items takes precedence over a text stored under the same number.
        std::string_view text = list && list->count ? std::string_view() : bytesOf(iptc->datasets[number]);
        // Undoes the joining of zovIptcRead: each author before a zero byte becomes a dataset
        // here, and the last one is added below.
        while (number == bylineDataset && text.find('\0') != text.npos) {
            datasets.push_back({ 2, number, text.substr(0, text.find('\0')) });
            text.remove_prefix(text.find('\0') + 1);
        }
        if (!text.empty())
            datasets.push_back({ 2, number, text });
    }
    // Tested before the version, character set and old datasets are added, so those alone never
    // make a block.
    if (datasets.empty())
        return {};
    // The size is given because the value begins with a zero byte.
    datasets.push_back({ 2, 0, { "\0\4", 2 } });
    if (iptc->utf8 == 1)
        datasets.push_back({ 1, characterSetDataset, utf8Declaration });
    carryOver(datasets, iptc, old);
    // Stability matters: it keeps list items and authors in their order and carried repeats behind
    // the first value. Record 1 comes before record 2, so the character set is known before the
    // texts.
    std::stable_sort(datasets.begin(), datasets.end(), [](const Dataset &a, const Dataset &b) {
        return a.record != b.record ? a.record < b.record : a.number < b.number;
    });
    std::vector<uint8_t> records;
    for (const Dataset &dataset : datasets)
        appendDataset(records, dataset);
    return records;
}

int zovIptcStoreBlock(ZOV_METADATA_BLOCK **head, const ZOV_IPTC *iptc)
{
    size_t oldSize;
    const uint8_t *oldRecords = zovFindIptcRecords(*head, &oldSize);
    // The old datasets are views into the block, so the new records must be complete before the
    // block is replaced below.
    const std::vector<uint8_t> records = buildRecords(iptc, listDatasetsOf(oldRecords, oldSize));
    // A structure without texts ends here, with the list untouched.
    if (records.empty())
        return ZOV_NO_MEMORY;
    const ZOV_METADATA_BLOCK *old = zovFindMetadataBlock(*head, ZOV_BLOCK_PHOTOSHOP);
    const std::vector<uint8_t> bytes
        = zovReplaceIptcRecords(old ? old->data : nullptr, old ? old->size : 0, records.data(), records.size());
    return zovSetMetadataBlock(head, ZOV_BLOCK_PHOTOSHOP, bytes.data(), bytes.size());
}

// MD5 of the records as stored. Without a block it is the digest of no data. The bytes are hashed
// in place, not copied.
static QByteArray digestOf(const ZOV_METADATA_BLOCK *block)
{
    size_t size = 0;
    const uint8_t *records = block ? zovFindIptcRecords(block->data, block->size, &size) : nullptr;
    return QCryptographicHash::hash(
        QByteArray::fromRawData(reinterpret_cast<const char *>(records), int(size)), QCryptographicHash::Md5);
}

static const uint8_t *findDigest(const ZOV_METADATA_BLOCK *block)
{
    return block ? zovFindIptcDigest(block->data, block->size) : nullptr;
}

// False also when no digest is stored; a list without one is neither current nor outdated.
bool zovIptcDigestIsCurrent(const ZOV_METADATA_BLOCK *list)
{
    const ZOV_METADATA_BLOCK *block = zovFindMetadataBlock(list, ZOV_BLOCK_PHOTOSHOP);
    const uint8_t *digest = findDigest(block);
    return digest && !memcmp(digest, digestOf(block).constData(), 16);
}

bool zovIptcDigestIsOutdated(const ZOV_METADATA_BLOCK *list)
{
    return findDigest(zovFindMetadataBlock(list, ZOV_BLOCK_PHOTOSHOP)) && !zovIptcDigestIsCurrent(list);
}

void zovIptcRenewDigest(ZOV_METADATA_BLOCK *list)
{
    ZOV_METADATA_BLOCK *block = zovFindMetadataBlock(list, ZOV_BLOCK_PHOTOSHOP);
    // The search returns a const pointer, so the writable address is worked out from the block's
    // own data. The 16 bytes are replaced in place and the size stays the same.
    if (const uint8_t *digest = findDigest(block))
        memcpy(block->data + (digest - block->data), digestOf(block).constData(), 16);
}

// Stores a digest only beside XMP and only where there is none, so an outdated one stays as it is.
// Without a Photoshop block, a new one is made.
void zovIptcNoteDigest(ZOV_METADATA_BLOCK **head)
{
    const ZOV_METADATA_BLOCK *block = zovFindMetadataBlock(*head, ZOV_BLOCK_PHOTOSHOP);
    if (findDigest(block) || !zovHasMetadataBlock(*head, ZOV_BLOCK_XMP))
        return;
    const QByteArray digest = digestOf(block);
    const std::vector<uint8_t> bytes = zovAddIptcDigest(
        block ? block->data : nullptr, block ? block->size : 0, reinterpret_cast<const uint8_t *>(digest.constData()));
    zovSetMetadataBlock(head, ZOV_BLOCK_PHOTOSHOP, bytes.data(), bytes.size());
}

void zovIptcRemove(ZOV_METADATA_BLOCK **head)
{
    const ZOV_METADATA_BLOCK *old = zovFindMetadataBlock(*head, ZOV_BLOCK_PHOTOSHOP);
    if (!old)
        return;
    // The new bytes are built apart from the old block, which must last until they are ready.
    const std::vector<uint8_t> bytes = zovReplaceIptcRecords(old->data, old->size, nullptr, 0);
    zovSetMetadataBlock(head, ZOV_BLOCK_PHOTOSHOP, bytes.data(), bytes.size());
}

// The names are static and must not be freed. A number outside the table gives null.
const char *zovIptcGetDatasetName(int dataset)
{
    static const struct {
        int dataset;
        const char *name;
    } names[] = { { 5, "Object Name" }, { 7, "Edit Status" }, { 10, "Priority" }, { 15, "Category" },
        { 20, "Supplemental Categories" }, { 22, "Fixture Identifier" }, { 25, "Keywords" }, { 30, "Release Date" },
        { 35, "Release Time" }, { 40, "Special Instructions" }, { 55, "Date Created" }, { 60, "Time Created" },
        { 65, "Program" }, { 70, "Program Version" }, { 75, "Object Cycle" }, { 80, "Byline" }, { 85, "Byline Title" },
        { 90, "City" }, { 92, "Sub-location" }, { 95, "Province/State" }, { 100, "Country Code" }, { 101, "Country" },
        { 103, "Original Transmission Reference" }, { 105, "Headline" }, { 110, "Credits" }, { 115, "Source" },
        { 116, "Copyright" }, { 118, "Contact" }, { 120, "Caption" }, { 122, "Caption Writer" } };
    for (const auto &row : names) {
        if (row.dataset == dataset)
            return row.name;
    }
    return nullptr;
}
