/*
 * Gives the rest of the program one way to the values of an IPTC record, whose datasets are stored
 * either as string lists or as slots with a length. iptcValues() and setIptcValues() hide that
 * difference, and the text, charset and search functions build on them. The record's utf8 flag
 * says how its bytes are to be read. The functions that return QString from a record take UTF-8
 * for granted, so a record from a file goes through readIptcRecord() with the UTF-8 target first.
 */
#include "metadata/iptc/iptcrecord.h"

#include "core/mythumbsettings.h"
#include "core/textcodecs.h"
#include "core/typedpattern.h"
#include "platform/text.h"

// A row makes its dataset known to iptcFieldLabel() and isIptcFieldDataset() alike. The labels are
// only marked here and translated at each lookup, under the same context. The size also stands in
// the header and has to change with the rows.
const IptcFieldRow iptcFieldTable[29] = {
    { 120, QT_TRANSLATE_NOOP("InfoIptc", "Caption") },
    { 121, QT_TRANSLATE_NOOP("InfoIptc", "Local caption") },
    { 122, QT_TRANSLATE_NOOP("InfoIptc", "Caption writer") },
    { 105, QT_TRANSLATE_NOOP("InfoIptc", "Headline") },
    { 40, QT_TRANSLATE_NOOP("InfoIptc", "Special instructions") },
    { 25, QT_TRANSLATE_NOOP("InfoIptc", "Keywords") },
    { 15, QT_TRANSLATE_NOOP("InfoIptc", "Categories") },
    { 20, QT_TRANSLATE_NOOP("InfoIptc", "Supplemental categories") },
    { 80, QT_TRANSLATE_NOOP("InfoIptc", "Byline") },
    { 85, QT_TRANSLATE_NOOP("InfoIptc", "Byline title") },
    { 110, QT_TRANSLATE_NOOP("InfoIptc", "Credits") },
    { 115, QT_TRANSLATE_NOOP("InfoIptc", "Source") },
    { 116, QT_TRANSLATE_NOOP("InfoIptc", "Copyright") },
    { 118, QT_TRANSLATE_NOOP("InfoIptc", "Contact") },
    { 7, QT_TRANSLATE_NOOP("InfoIptc", "Edit status") },
    { 10, QT_TRANSLATE_NOOP("InfoIptc", "Priority") },
    { 75, QT_TRANSLATE_NOOP("InfoIptc", "Object cycle") },
    { 22, QT_TRANSLATE_NOOP("InfoIptc", "Job ID") },
    { 65, QT_TRANSLATE_NOOP("InfoIptc", "Program") },
    { 70, QT_TRANSLATE_NOOP("InfoIptc", "Program version") },
    { 26, QT_TRANSLATE_NOOP("InfoIptc", "Content location code") },
    { 27, QT_TRANSLATE_NOOP("InfoIptc", "Content location name") },
    { 90, QT_TRANSLATE_NOOP("InfoIptc", "City") },
    { 92, QT_TRANSLATE_NOOP("InfoIptc", "Location") },
    { 95, QT_TRANSLATE_NOOP("InfoIptc", "State/Province") },
    { 101, QT_TRANSLATE_NOOP("InfoIptc", "Country") },
    { 100, QT_TRANSLATE_NOOP("InfoIptc", "Country code") },
    { 5, QT_TRANSLATE_NOOP("InfoIptc", "Document title") },
    { 103, QT_TRANSLATE_NOOP("InfoIptc", "Original transmission reference") },
};

static const IptcFieldRow *findField(int dataset)
{
    for (const IptcFieldRow &row : iptcFieldTable) {
        if (row.dataset == dataset)
            return &row;
    }
    return nullptr;
}

// The record version, the rasterised caption and the preview are numbers and pictures.
static bool isBinaryDataset(int dataset)
{
    return dataset == 0 || dataset == 125 || (dataset >= 200 && dataset <= 202);
}

static int configuredCodec()
{
    return MyThumbSettings::instance()->defaultCodec;
}

IptcRecord::IptcRecord(const ZOV_IPTC &source)
    : ZOV_IPTC{}
{
    zovIptcMerge(this, &source);
    // Set explicitly, because convertIptcRecordCharset() decides by this flag whether the copied
    // bytes still need converting.
    utf8 = source.utf8;
}

QString iptcFieldLabel(int dataset)
{
    const IptcFieldRow *row = findField(dataset);
    return row ? QCoreApplication::translate("InfoIptc", row->label) : QString();
}

bool isIptcFieldDataset(int dataset)
{
    return findField(dataset) != nullptr;
}

bool isIptcListDataset(int dataset)
{
    return std::count(std::begin(iptcListDatasets), std::end(iptcListDatasets), dataset) > 0;
}

QByteArrayList iptcValues(const ZOV_IPTC *record, int dataset)
{
    QByteArrayList values;
    // A null list means that the dataset is stored in a slot, or that its number is out of range,
    // which the next branch checks.
    if (const ZOV_STRING_LIST *list = zovIptcList(record, dataset)) {
        for (int i = 0; i < list->count; ++i)
            values.append(list->items[i]);
    } else if (dataset >= 0 && dataset < IptcDatasetCount) {
        const ZOV_IPTC_DATASET &slot = record->datasets[dataset];
        if (slot.text && slot.length > 0)
            values.append(QByteArray(slot.text, slot.length));
        // Several authors share one slot with zero bytes between them: "Ann", zero, "Bob" gives
        // two values. setIptcValues() joins them in the same way.
        if (dataset == IptcByline && !values.isEmpty())
            values = values.first().split('\0');
    }
    return values;
}

void setIptcValues(ZOV_IPTC *record, int dataset, const QByteArrayList &values)
{
    if (ZOV_STRING_LIST *list = zovIptcList(record, dataset)) {
        // The pointer is nulled so that appending starts a new list. The values may come from this
        // very list, as in setIptcRecordDataset(), since iptcValues() returns copies of the bytes.
        zovStringListFree(std::exchange(list->items, nullptr), &list->count);
        for (const QByteArray &value : values)
            zovStringListAppend(&list->items, &list->count, value.constData());
        return;
    }
    if (dataset < 0 || dataset >= IptcDatasetCount)
        return;
    zovIptcSetDataset(record, dataset, nullptr);
    // Copied by length, since a binary dataset holds zero bytes.
    const QByteArray value = dataset == IptcByline ? values.join('\0') : values.value(0);
    // The extra byte is the zero that QByteArray keeps behind its data; the length leaves it out.
    // "Ann" takes 4 bytes and has length 3. The record owns the copy from here on.
    if (void *copy = value.isEmpty() ? nullptr : malloc(value.size() + 1))
        record->datasets[dataset]
            = { static_cast<char *>(memcpy(copy, value.constData(), value.size() + 1)), value.size() };
}

QStringList iptcTexts(const ZOV_IPTC *record, int dataset)
{
    QStringList texts;
    for (const QByteArray &value : iptcValues(record, dataset))
        texts.append(platform::textFromLocal(value.constData()));
    return texts;
}

void setIptcTexts(ZOV_IPTC *record, int dataset, const QStringList &texts)
{
    QByteArrayList values;
    for (const QString &text : texts)
        values.append(text.toUtf8());
    setIptcValues(record, dataset, values);
}

bool isIptcRecordEmpty(const ZOV_IPTC *record)
{
    // Dataset 0, the version of the record, says nothing about the picture.
    for (int dataset = 1; dataset < IptcDatasetCount; ++dataset) {
        if (!iptcValues(record, dataset).isEmpty())
            return false;
    }
    return true;
}

void readIptcRecord(const ZOV_METADATA_BLOCK *blocks, ZOV_IPTC *record, int target)
{
    zovIptcReadEx(blocks, record, -1);
    convertIptcRecordCharset(record, target);
}

void convertIptcRecordCharset(ZOV_IPTC *record, int target)
{
    const bool toUtf8 = target == IptcUtf8;
    // Nothing happens when the record is in the wanted charset already. Towards UTF-8 any flag but
    // 0 counts as done; towards the configured charset only a flag of exactly 1 is converted. A
    // target outside the enum changes nothing.
    if (toUtf8 ? record->utf8 != 0 : target != IptcConfiguredCharset || record->utf8 != 1)
        return;
    const int codec = configuredCodec();
    for (int dataset = 0; dataset < IptcDatasetCount; ++dataset) {
        QByteArrayList values = iptcValues(record, dataset);
        // Recoding would destroy the bytes of numbers and pictures, so binary datasets stay as
        // they are.
        if (values.isEmpty() || isBinaryDataset(dataset))
            continue;
        for (QByteArray &value : values)
            value = toUtf8 ? decodeWithCodec(value, codec).toUtf8()
                           : encodeWithCodec(platform::textFromLocal(value), codec);
        setIptcValues(record, dataset, values);
    }
    // Has to change along with the bytes, or a second call would convert them twice.
    record->utf8 = toUtf8;
}

QStringList guessedIptcTexts(const ZOV_METADATA_BLOCK *blocks)
{
    QStringList texts;
    IptcRecord record;
    // A record marked as UTF-8 or a codec chosen in the settings leaves nothing to guess.
    if (!zovIptcRead(blocks, &record) || record.utf8 || configuredCodec() > 0)
        return texts;
    for (int dataset = 0; dataset < IptcDatasetCount; ++dataset) {
        for (const QByteArray &value : isBinaryDataset(dataset) ? QByteArrayList() : iptcValues(&record, dataset)) {
            const QString text = platform::textFromLocal(value);
            // Bytes that come back unchanged were valid UTF-8, plain ASCII included. A lone byte
            // E9 can't come back, since toUtf8() yields valid sequences only, so its text is
            // reported as a guess.
            if (text.toUtf8() != value)
                texts.append(text);
        }
    }
    return texts;
}

QString iptcRecordText(const ZOV_IPTC *record, int dataset)
{
    return iptcTexts(record, dataset).join(';');
}

void setIptcRecordDataset(ZOV_IPTC *record, int dataset, const QString &text, int flags)
{
    if (!isIptcListDataset(dataset)) {
        setIptcValues(record, dataset, { text.toUtf8() });
        return;
    }
    // Splitting the encoded bytes is possible because no byte of a longer UTF-8 sequence equals a
    // semicolon.
    QByteArrayList items = text.toUtf8().split(';');
    items.removeAll(QByteArray());
    // Without items the list stays, even when it was to be replaced. With "sea" stored, "sun;;sky"
    // gives "sun", "sky", or "sea", "sun", "sky" with flag 1. Items are neither trimmed nor
    // checked for repeats.
    if (!items.isEmpty())
        setIptcValues(record, dataset, flags & 1 ? iptcValues(record, dataset) + items : items);
}

QString iptcDatasetText(const ZOV_METADATA_BLOCK *blocks, int dataset)
{
    int16_t utf8 = 0;
    // The text is a malloc'ed copy that belongs to the caller, hence the owner with free().
    const std::unique_ptr<char, void (*)(void *)> text(zovIptcGetDataset(blocks, dataset, &utf8), free);
    if (!text)
        return QString();
    return utf8 ? platform::textFromLocal(text.get()) : decodeWithCodec(text.get(), configuredCodec());
}

bool iptcRecordMatches(const ZOV_METADATA_BLOCK *blocks, const TypedPattern &pattern)
{
    IptcRecord record;
    // Reading overwrites without freeing, so the record must be a fresh one. Converting to UTF-8
    // first lets iptcTexts() decode every text in the same way.
    readIptcRecord(blocks, &record, IptcUtf8);
    for (int dataset = 0; dataset < IptcDatasetCount; ++dataset) {
        for (const QString &text : iptcTexts(&record, dataset)) {
            if (pattern.isIn(text))
                return true;
        }
    }
    return false;
}
