/*
 * Fills the tree pages for EXIF, IPTC, XMP and ExifTool from the file that the host shows. The
 * first three decode metadata blocks the host already holds, so their rows are complete when fill
 * returns. The ExifTool page has the tool read the file on a worker thread, and builds its rows
 * when the text arrives, unless the page was cleared or filled again meanwhile. The pages number
 * their groups from separate starts in one common range of slots, so these ranges must not
 * overlap.
 */
#include "views/info/metadatainfoviews.h"

#include "core/mythumbsettings.h"
#include "core/textcodecs.h"
#include "items/model/itemdata.h"
#include "metadata/exif/exiftext.h"
#include "metadata/exiftool/exiftool.h"
#include "metadata/iptc/iptcfields.h"
#include "metadata/iptc/iptcrecord.h"
#include "metadata/metadatablocks.h"
#include "metadata/xmp/xmpmetadata.h"
#include "views/info/previewinfo.h"

#include <QTreeWidget>

#include <bitset>

// The six EXIF directories take slots 7 to 12, the five named IPTC groups 13 to 17 and the
// remaining datasets 18. One more directory or group would run into the next page's slots unless
// the starts below move too.
static constexpr int firstExifSlot = 7;
static constexpr int firstIptcSlot = 13;
static constexpr int otherIptcSlot = 18;
static constexpr int xmpSlot = 19;
static constexpr int firstExifToolSlot = 21;
static constexpr int longestValue = 256;
static constexpr int utf8Codec = 26;

// 256 characters stay as they are, 257 become 256 and three dots. Callers keep the whole text in
// FullTextRole, since the cell no longer has it.
static QString shortened(const QString &value)
{
    return value.size() > longestValue ? value.left(longestValue) + "..." : value;
}

InfoEXIFView::InfoEXIFView(PreviewInfo *host)
    : InfoTreeView(host, firstExifSlot)
{
    // With uniform heights Qt measures one row and gives the others the same height, which would
    // cut off values of several lines.
    tree->setUniformRowHeights(false);
}

bool InfoEXIFView::hasData(const ItemData &, const PreviewInfo &host)
{
    return zovExifHasBlock(host.currentMetadata());
}

static QString exifValueText(const ZOV_EXIF_ENTRY &entry, int directory)
{
    enum { DateTime = 306, Copyright = 33432, DateTimeOriginal = 36867, DateTimeDigitized = 36868 };

    // The numbers in a maker's notes are the maker's own.
    const int tag = directory == ZOV_IFD_MAKER_NOTES ? 0 : entry.tag;
    if (tag == DateTime || tag == DateTimeOriginal || tag == DateTimeDigitized) {
        // As UTC, in which every time of day exists.
        const QString text = QString::fromLatin1(entry.value);
        // From "2024:05:01 13:45:10" the first ten characters give the date and the eight from
        // position 11 the time. A date without a readable time counts as midnight. An impossible
        // date such as "0000:00:00" makes the value invalid, and the text is shown as it stands.
        const QDateTime time(
            QDate::fromString(text.left(10), "yyyy:MM:dd"), QTime::fromString(text.mid(11, 8), "hh:mm:ss"), Qt::UTC);
        return time.isValid() ? infoDateText(time) : text;
    }
    // The bytes don't say which character set they are in, so the user's setting decides.
    if (tag == Copyright)
        return decodeWithCodec(entry.value, MyThumbSettings::instance()->exifCodec);
    if (exifTagNeedsRawValue(tag) && entry.data)
        return exifTagValueText(tag, QByteArray(reinterpret_cast<const char *>(entry.data), entry.size));
    return exifTagValueText(0, entry.value);
}

void InfoEXIFView::fill(ItemData &)
{
    // The position in this table is the offset of the group's slot: GPS has index 4 and gets slot
    // 11. Moving a row therefore moves its group.
    static const struct {
        int kind;
        const char *title;
    } directories[] = {
        { ZOV_IFD_MAIN, QT_TRANSLATE_NOOP("InfoExif", "Camera") },
        { ZOV_IFD_EXIF, QT_TRANSLATE_NOOP("InfoExif", "Image") },
        { ZOV_IFD_INTEROP, QT_TRANSLATE_NOOP("InfoExif", "IOP") },
        { ZOV_IFD_THUMBNAIL, QT_TRANSLATE_NOOP("InfoExif", "Thumbnail") },
        { ZOV_IFD_GPS, QT_TRANSLATE_NOOP("InfoExif", "GPS") },
        { ZOV_IFD_MAKER_NOTES, QT_TRANSLATE_NOOP("InfoExif", "Makernotes") },
    };

    // Passing true prefers the block read with the file to the one attached to the image. The
    // parsed data must outlive the loops, which only refer to its directories and entries. A
    // failed parse runs no round, and the page stays without groups.
    const ParsedExif exif = parseExif(host->currentMetadata(true));
    for (int i = 0; exif && i < exif->count; ++i) {
        const ZOV_EXIF_DIRECTORY &directory = exif->directories[i];
        const auto *known = std::find_if(
            std::begin(directories), std::end(directories), [&](auto &row) { return row.kind == directory.kind; });
        // Directories of a kind that the table doesn't list are left out.
        if (known == std::end(directories))
            continue;
        // The titles are marked for the context "InfoExif", which is what tr uses in this class.
        addGroup(firstExifSlot + int(known - directories), tr(known->title));
        for (int j = 0; j < directory.count; ++j) {
            if (const ZOV_EXIF_ENTRY &entry = directory.entries[j]; entry.value)
                addItem(QString::fromUtf8(entry.label), exifValueText(entry, directory.kind));
        }
    }
    showGroups();
}

namespace {

struct IptcGroup {
    const char *title;
    std::vector<IptcFieldRow> rows;
};

} // namespace

// The order decides the slots, from Caption at 13 to Origin at 17. Dataset numbers must be below
// IptcDatasetCount, since fill marks each in a bitset, whose set throws when out of range. Group
// titles and field labels belong to different translation contexts, so fill looks them up in
// different ways.
static std::vector<IptcGroup> iptcGroups()
{
    return {
        { QT_TRANSLATE_NOOP("InfoIPTCView", "Caption"),
            {
                { 120, QT_TRANSLATE_NOOP("InfoIptc", "Caption") },
                { 121, QT_TRANSLATE_NOOP("InfoIptc", "Local caption") },
                { 122, QT_TRANSLATE_NOOP("InfoIptc", "Caption writer") },
                { 105, QT_TRANSLATE_NOOP("InfoIptc", "Headline") },
                { 40, QT_TRANSLATE_NOOP("InfoIptc", "Special instructions") },
            } },
        { QT_TRANSLATE_NOOP("InfoIPTCView", "Keywords & Categories"),
            {
                { 25, QT_TRANSLATE_NOOP("InfoIptc", "Keywords") },
                { 15, QT_TRANSLATE_NOOP("InfoIptc", "Category") },
                { 20, QT_TRANSLATE_NOOP("InfoIptc", "Supplemental categories") },
            } },
        { QT_TRANSLATE_NOOP("InfoIPTCView", "Credits"),
            {
                { 116, QT_TRANSLATE_NOOP("InfoIptc", "Copyright") },
                { 80, QT_TRANSLATE_NOOP("InfoIptc", "Byline") },
                { 85, QT_TRANSLATE_NOOP("InfoIptc", "Byline title") },
                { 110, QT_TRANSLATE_NOOP("InfoIptc", "Credits") },
                { 115, QT_TRANSLATE_NOOP("InfoIptc", "Source") },
            } },
        { QT_TRANSLATE_NOOP("InfoIPTCView", "Status"),
            {
                { 7, QT_TRANSLATE_NOOP("InfoIptc", "Edit status") },
                { 22, QT_TRANSLATE_NOOP("InfoIptc", "Job ID") },
                { 65, QT_TRANSLATE_NOOP("InfoIptc", "Program") },
                { 70, QT_TRANSLATE_NOOP("InfoIptc", "Program version") },
                { 10, QT_TRANSLATE_NOOP("InfoIptc", "Priority") },
                { 75, QT_TRANSLATE_NOOP("InfoIptc", "Object cycle") },
            } },
        { QT_TRANSLATE_NOOP("InfoIPTCView", "Origin"),
            {
                { 5, QT_TRANSLATE_NOOP("InfoIptc", "Document title") },
                { 90, QT_TRANSLATE_NOOP("InfoIptc", "City") },
                { 92, QT_TRANSLATE_NOOP("InfoIptc", "Location") },
                { 95, QT_TRANSLATE_NOOP("InfoIptc", "State/Province") },
                { 101, QT_TRANSLATE_NOOP("InfoIptc", "Country") },
                { 100, QT_TRANSLATE_NOOP("InfoIptc", "Country code") },
                { 103, QT_TRANSLATE_NOOP("InfoIptc", "Original tr. ref.") },
                { 55, QT_TRANSLATE_NOOP("InfoIptc", "Created date") },
                { 60, QT_TRANSLATE_NOOP("InfoIptc", "Created time") },
                { 30, QT_TRANSLATE_NOOP("InfoIptc", "Released date") },
                { 35, QT_TRANSLATE_NOOP("InfoIptc", "Release time") },
                { 62, QT_TRANSLATE_NOOP("InfoIptc", "Digitized date") },
                { 63, QT_TRANSLATE_NOOP("InfoIptc", "Digitized time") },
                { 118, QT_TRANSLATE_NOOP("InfoIptc", "Contact") },
                { 27, QT_TRANSLATE_NOOP("InfoIptc", "Content location") },
            } },
    };
}

InfoIPTCView::InfoIPTCView(PreviewInfo *host)
    : InfoTreeView(host, firstIptcSlot)
{
    tree->setUniformRowHeights(false); // captions have several lines
}

bool InfoIPTCView::hasData(const ItemData &, const PreviewInfo &host)
{
    return zovIptcHasBlock(host.currentMetadata());
}

void InfoIPTCView::fill(ItemData &)
{
    IptcRecord record;
    readIptcRecord(host->currentMetadata(), &record, IptcUtf8);
    IptcFields values;
    values.fromRecord(&record, true);

    // Marks the datasets that have a place in a named group, with or without a value, so that
    // "Other" doesn't repeat them.
    std::bitset<IptcDatasetCount> listed;
    int slot = firstIptcSlot;
    for (const IptcGroup &group : iptcGroups()) {
        addGroup(slot++, tr(group.title));
        for (const IptcFieldRow &row : group.rows) {
            addItem(QCoreApplication::translate("InfoIptc", row.label), values.text(row.dataset, ", "));
            listed.set(row.dataset);
        }
    }

    addGroup(otherIptcSlot, QCoreApplication::translate("InfoIptc", "Other"));
    for (int dataset = 0; dataset < IptcDatasetCount; ++dataset) {
        if (listed[dataset])
            continue;
        const QString name = QString::fromLatin1(zovIptcGetDatasetName(dataset));
        // A dataset without a name is labelled by its number in hexadecimal: 200 becomes "0xc8".
        addItem(name.isEmpty() ? QString("0x%1").arg(dataset, 0, 16) : name, values.text(dataset, ", "));
    }
    // Groups are added before their values are looked up, so the ones left without rows can only
    // be taken out here.
    removeEmptyGroups();
    showGroups();
}

InfoXMPView::InfoXMPView(PreviewInfo *host)
    : InfoTreeView(host, xmpSlot)
{
}

bool InfoXMPView::hasData(const ItemData &, const PreviewInfo &host)
{
    return zovFindMetadataBlock(host.currentMetadata(), ZOV_BLOCK_XMP);
}

void InfoXMPView::fill(ItemData &)
{
    if (const QByteArray packet = blockCopy(host->currentMetadata(), ZOV_BLOCK_XMP); !packet.isNull())
        showPacket(packet);
}

// "exif:Flash/exif:Fired" becomes "Flash.Fired", and the German "dc:title[2]" "title[de-DE]".
static QString xmpRowName(const QString &path, const QString &language)
{
    QStringList steps = path.split('/');
    for (QString &step : steps) {
        // In "exif:Flash" the colon is at 4 and five characters go, leaving "Flash". A step
        // without a prefix stays whole.
        if (const int colon = step.indexOf(':'); colon > 0)
            step.remove(0, colon + 1);
    }
    const QString name = steps.join('.');
    // Only a top-level array item can trade its index for a language. Nested paths keep theirs, or
    // their rows could no longer be told apart.
    if (steps.size() > 1 || language.isEmpty() || !name.contains('['))
        return name;
    return name.section('[', 0, 0) + (language == "x-default" ? QString() : '[' + language + ']');
}

void InfoXMPView::showPacket(const QByteArray &packet)
{
    // An item's language is listed as a property of its own, as "dc:title[2]/?xml:lang" beside
    // "dc:title[2]". The first pass therefore collects the languages under the path without that
    // ending, and the second looks them up while making the rows.
    static const QByteArray languageStep = "/?xml:lang";
    QList<QPair<QByteArray, QByteArray>> properties;
    xmpListProperties(packet.constData(), packet.size(), properties);
    QHash<QByteArray, QByteArray> languages;
    for (const auto &[path, value] : qAsConst(properties)) {
        if (path.endsWith(languageStep))
            languages.insert(path.chopped(languageStep.size()), value);
    }

    QList<QTreeWidgetItem *> prefixRows;
    for (const auto &[path, value] : qAsConst(properties)) {
        const QString prefix = QString::fromUtf8(path).section('/', 0, 0).section(':', 0, 0);
        if (path.contains(languageStep) || value == "x-default" || prefix.isEmpty())
            continue;
        // A group ends where the prefix changes, so properties with one prefix have to follow each
        // other; otherwise the prefix would get a second group.
        if (prefixRows.isEmpty() || prefixRows.last()->text(0) != prefix)
            prefixRows.append(createGroupRow(prefix));
        const QString text = QString::fromUtf8(value);
        auto *row
            = new QTreeWidgetItem(prefixRows.last(), { xmpRowName(path, languages.value(path)), shortened(text) });
        row->setData(1, FullTextRole, text);
    }
    // The rows hang on their groups before these enter the tree, which then takes ownership of
    // them all.
    tree->addTopLevelItems(prefixRows);
    tree->expandAll();
    showGroups();
}

InfoExifToolView::InfoExifToolView(PreviewInfo *host)
    : InfoTreeView(host, firstExifToolSlot)
{
    showHeader();
    worker->setExpiryTimeout(-1); // the tool stays open as long as its thread lives
}

InfoExifToolView::~InfoExifToolView()
{
    // Drops reads that are still queued; one that has begun is not interrupted.
    worker->clear();
}

bool InfoExifToolView::hasData(const ItemData &item, const PreviewInfo &)
{
    return !item.isArchiveEntry();
}

void InfoExifToolView::clearGroups()
{
    // A read that is already running can't be taken back by clearing the queue, so the new number
    // makes its answer stale.
    ++request;
    worker->clear();
    InfoTreeView::clearGroups();
}

void InfoExifToolView::fill(ItemData &item)
{
    // The setting and the path are copied here on the GUI thread, because the read runs on the
    // worker, when the item may be gone.
    const bool iptcUtf8 = MyThumbSettings::instance()->defaultCodec == utf8Codec;
    const auto read = [path = item.filePath(), iptcUtf8] { return ExifTool::readAllTags(path, iptcUtf8); };
    // The answer carries the number of its request. If fill made it 5 and clearGroups has since
    // made it 6, the output is dropped.
    askDiskAside(worker.get(), this, 0, read, [this, asked = ++request](const QByteArray &output, bool) {
        if (asked == request)
            showOutput(output);
    });
}

void InfoExifToolView::showOutput(const QByteArray &output)
{
    static const QStringList groupOrder
        = { "ExifTool", "File", "JFIF", "EXIF", "XMP", "IPTC", "Composite", "ICC_Profile", "MakerNotes" };

    int slot = firstExifToolSlot + groupOrder.size(); // of the next group that isn't listed
    // Whatever follows the last line break is ignored, and output without a line break gives no
    // rows. Simplifying also removes carriage returns and the padding that aligns the colons.
    for (const QByteArray &bytes : output.left(output.lastIndexOf('\n') + 1).split('\n')) {
        const QString line = QString::fromUtf8(bytes.simplified());
        // "---- EXIF ----" has 14 characters, so the 4 from position 5 are the name. Tested before
        // the colon, or a heading with one would become a row.
        if (line.startsWith("---- ") && line.endsWith(" ----")) {
            const QString name = line.mid(5, line.size() - 10);
            const int position = groupOrder.indexOf(name);
            // EXIF is fourth in the list and gets slot 24. Unlisted groups get 30, 31 and so on in
            // the order they arrive.
            addGroup(position < 0 ? slot++ : firstExifToolSlot + position, name);
        } else if (const int colon = line.indexOf(':'); colon >= 0) {
            // Split at the first colon only, so that times and other values with colons stay
            // whole.
            const QString value = line.mid(colon + 1);
            if (QTreeWidgetItem *row = addItem(line.left(colon), shortened(value)))
                row->setData(1, FullTextRole, value);
        }
    }
    showGroups();
}

#include "moc_metadatainfoviews.cpp"
