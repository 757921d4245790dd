#include "metadata/writing/photometadata.h"

#include "core/appsettings.h"
#include "core/knownformats.h"
#include "core/mythumbsettings.h"
#include "core/pathparts.h"
#include "libzov/metadata/photoshopresources.h"
#include "metadata/exiftool/exiftool.h"
#include "metadata/iptc/iptcblocks.h"
#include "metadata/metadatablocks.h"
#include "metadata/writing/colorlabels.h"
#include "metadata/writing/sidecars.h"
#include "metadata/xmp/iptcxmpmap.h"
#include "metadata/xmp/longxmp.h"
#include "metadata/xmp/newertexts.h"
#include "metadata/xmp/xmpchange.h"
#include "metadata/xmp/xmpmetadata.h"
#include "metadata/xmp/xmppackets.h"
#include "metadata/xmp/xmpsupport.h"
#include "widgets/diskanswer.h"

#include <QDir>
#include <QMutex>
#include <QTemporaryFile>

using platform::XmpPacket;

// ---- Reading ----

// A damaged packet says nothing.
static std::unique_ptr<XmpPacket> ownPacket(const ZOV_METADATA_BLOCK *blocks)
{
    std::unique_ptr<XmpPacket> packet;
    if (!xmp::attempt([&] { packet = xmp::parse(blocks); }))
        packet = std::make_unique<XmpPacket>();
    return packet;
}

static std::unique_ptr<XmpPacket> secondPacket(const Sidecar &sidecar, const MetadataUpdateOptions &options)
{
    const auto packet = xmp::parse(sidecar.second);
    believeDarktable(*packet, options);
    return xmp::textsOf(*packet);
}

// `unread`: which of them it has in an unknown code page.
static std::unique_ptr<XmpPacket> textsOfFile(
    const QString &path, const ZOV_METADATA_BLOCK *blocks, std::vector<xmp::Property> *unread = nullptr)
{
    auto packet = xmp::parse(blocks);
    if (!isCameraRawFile(path)) { // of some, the library finds no IPTC data
        auto lacking = addIptcTexts(*packet, blocks);
        if (unread)
            *unread = std::move(lacking);
    }
    return packet;
}

// Puts the texts that the photo or a second sidecar says anew over those of the sidecar.
static bool takeNewer(XmpPacket &packet, const Sidecar &sidecar, const QString &path, const ZOV_METADATA_BLOCK *blocks,
    const MetadataUpdateOptions &options)
{
    bool isChanged = false;
    const auto take = [&](xmp::Teller teller, const XmpPacket &texts) {
        isChanged |= xmp::takeNewer(packet, teller, texts, PathParts(path).extension);
    };
    if (xmp::hasNote(packet)) {
        if (!sidecar.second.isEmpty())
            xmp::attempt([&] {
                const auto texts = secondPacket(sidecar, options);
                // darktable has a number for the colour that it has read in the sidecar or, at first, in the photo.
                if (isSameColour(*texts, packet, options)
                    || (!xmp::hadSecondSidecar(packet) && isSameColour(*texts, *ownPacket(blocks), options)))
                    texts->removeProperty(xmp::darktable, "colorlabels");
                take(xmp::Teller::SecondSidecar, *texts);
                nameColour(packet, options);
            });
        xmp::attempt([&] { take(xmp::Teller::Photo, *textsOfFile(path, blocks)); });
    }
    return isChanged;
}

// `photo`: where the blocks come from, unless the sidecar has its newer texts already.
static bool join(ZOV_METADATA_BLOCK **blocks, const Sidecar &sidecar, const MetadataUpdateOptions &options,
    const QString &photo = QString())
{
    return !sidecar.packet.trimmed().isEmpty() && xmp::attempt([&] {
        const auto joined = xmp::parse(sidecar.packet), own = ownPacket(*blocks);
        bool isChanged = !photo.isEmpty() && takeNewer(*joined, sidecar, photo, *blocks, options);
        isChanged |= forgetSidecarOwner(*joined);
        isChanged |= believeDarktable(*joined, options);
        if (!sidecar.second.isEmpty())
            isChanged |= xmp::attempt([&] { xmp::complete(*joined, *secondPacket(sidecar, options)); });
        if (zovIptcHasBlock(*blocks)) {
            IptcRecord record;
            readIptcRecord(*blocks, &record, IptcUtf8);
            if (overlayIptc(*own, *joined, options.writeHierarchical, &record))
                storeIptcRecord(blocks, &record, options.utf8Save, zovIptcDigestIsCurrent(*blocks));
        }
        // The long list of a raw developer's edits needn't be written anew for each thumbnail.
        if (const QByteArray framed = xmp::framed(sidecar.packet);
            !isChanged && !framed.isEmpty() && !xmp::hasPacket(*blocks)) {
            zovSetMetadataBlock(blocks, ZOV_BLOCK_XMP, framed.constData(), size_t(framed.size()));
            return;
        }
        xmp::complete(*joined, *own);
        const QByteArray text = joined->serialize(false);
        zovSetMetadataBlock(blocks, ZOV_BLOCK_XMP, text.constData(), size_t(text.size()));
    });
}

bool joinSidecar(const QString &path, const Sidecar &sidecar, ZOV_METADATA_BLOCK **blocks)
{
    return join(blocks, sidecar, MyThumbSettings::instance()->metadataOptions, path);
}

EditedMetadata readMetadata(const QString &path)
{
    if (isGuiThread()) {
        const auto answer = askDisk([=] { return std::make_shared<EditedMetadata>(readMetadata(path)); });
        return answer ? std::move(**answer) : EditedMetadata();
    }
    EditedMetadata metadata = readEmbeddedMetadata(path);
    metadata.fromSidecar = joinSidecar(path, sidecarOf(path), &metadata.blocks);
    return metadata;
}

// ---- ExifTool ----

static QByteArray iptcRecordsOf(const ZOV_METADATA_BLOCK *blocks)
{
    size_t size = 0;
    const uint8_t *records = zovFindIptcRecords(blocks, &size);
    return { reinterpret_cast<const char *>(records), records ? int(size) : 0 };
}

static bool setIptcRecords(ZOV_METADATA_BLOCK **blocks, const QByteArray &iptc)
{
    const ZOV_METADATA_BLOCK *resources = zovFindMetadataBlock(*blocks, ZOV_BLOCK_PHOTOSHOP);
    if (!resources && iptc.isEmpty())
        return true;
    const std::vector<uint8_t> block
        = zovReplaceIptcRecords(resources ? resources->data : nullptr, resources ? size_t(resources->size) : 0,
            reinterpret_cast<const uint8_t *>(iptc.constData()), size_t(iptc.size()));
    return zovSetMetadataBlock(blocks, ZOV_BLOCK_PHOTOSHOP, block.data(), block.size()) == 0;
}

// As a whole, since ExifTool has no names for what it doesn't know.
static bool readWithExifTool(const QString &path, ZOV_METADATA_BLOCK **blocks)
{
    ExifTool *tool = ExifTool::instance();
    const QByteArray xmp = tool->run(path, { "-b", "-XMP" });
    const bool read = tool->succeeded();
    const QByteArray iptc = tool->run(path, { "-b", "-IPTC" });
    if (!read || !tool->succeeded())
        return false;
    zovRemoveMetadataBlocks(blocks, ZOV_BLOCK_XMP);
    if (!xmp.isEmpty())
        zovAppendMetadataBlock(blocks, ZOV_BLOCK_XMP, xmp.constData(), size_t(xmp.size()));
    return setIptcRecords(blocks, iptc);
}

static bool writeWithExifTool(
    const QString &path, const EditedMetadata &metadata, bool withXmp, bool withIptc, int flags)
{
    QTemporaryFile xmp, iptc;
    const auto argument = [](const char *group, QTemporaryFile &file, const QByteArray &data) {
        if (data.isEmpty())
            return QStringLiteral("-%1=").arg(group);
        return file.open() && file.write(data) == data.size() && file.flush()
            ? QStringLiteral("-%1<=%2").arg(group, file.fileName())
            : QString();
    };
    QStringList arguments;
    if (withXmp)
        arguments << argument("XMP", xmp, metadata.blockData(ZOV_BLOCK_XMP));
    if (withIptc)
        arguments << argument("IPTC", iptc, iptcRecordsOf(metadata.blocks));
    if (arguments.contains(QString()))
        return false;
    if ((flags & WriteNoBackup) || !AppSettings::instance()->lotherBackup)
        arguments.prepend("-overwrite_original");
    const QByteArray reply = ExifTool::runArgs(path, arguments);
    return ExifTool::instance()->succeeded()
        && (reply.contains("1 image files updated") || (!withXmp && reply.contains("1 image files unchanged")));
}

// ---- Writing ----

// What has changed between two records, in a third. A list that it lacks comes whole.
static void carryChange(const IptcRecord &before, const IptcRecord &after, IptcRecord *target)
{
    for (int dataset = 0; dataset < IptcDatasetCount; ++dataset) {
        const QByteArrayList former = iptcValues(&before, dataset), now = iptcValues(&after, dataset);
        if (former == now)
            continue;
        QByteArrayList values = isIptcListDataset(dataset) ? iptcValues(target, dataset) : QByteArrayList();
        const bool isWhole = values.isEmpty();
        for (const QByteArray &value : former) {
            if (!now.contains(value))
                values.removeAll(value);
        }
        for (const QByteArray &value : now) {
            if ((isWhole || !former.contains(value)) && !values.contains(value))
                values.append(value);
        }
        setIptcValues(target, dataset, values);
    }
}

static void carryIptc(const EditedMetadata &before, const EditedMetadata &after, EditedMetadata *target)
{
    if (iptcRecordsOf(before.blocks) == iptcRecordsOf(after.blocks))
        return;
    IptcRecord former, now, record;
    readIptcRecord(after.blocks, &now, IptcUtf8);
    const QByteArrayList keywords = iptcValues(&now, IptcKeywords);
    const bool asPaths = std::any_of(
        keywords.begin(), keywords.end(), [](const QByteArray &keyword) { return keyword.contains('|'); });
    // New IPTC data begin with what XMP tells.
    const auto read = [&](const ZOV_METADATA_BLOCK *blocks, IptcRecord *texts) {
        if (zovIptcHasBlock(blocks))
            readIptcRecord(blocks, texts, IptcUtf8);
        else
            xmpToIptcRecord(blocks, texts, asPaths);
    };
    read(before.blocks, &former);
    read(target->blocks, &record);
    record.utf8 = 1;
    carryChange(former, now, &record);
    storeIptcRecord(&target->blocks, &record, MyThumbSettings::instance()->metadataOptions.utf8Save,
        zovIptcDigestIsCurrent(after.blocks));
}

static bool carryXmp(const EditedMetadata &before, const EditedMetadata &after, EditedMetadata *target,
    xmp::Carry carry = xmp::Carry::All)
{
    return xmp::attempt([&] {
        const auto packet = xmp::parse(target->blocks);
        if (xmp::carryChange(*xmp::parse(before.blocks), *xmp::parse(after.blocks), *packet, carry))
            xmp::store(*packet, &target->blocks);
    });
}

static bool letNewIptcShow(const EditedMetadata &before, const EditedMetadata &after, EditedMetadata *target)
{
    IptcRecord former, now;
    readIptcRecord(before.blocks, &former, IptcUtf8);
    readIptcRecord(after.blocks, &now, IptcUtf8);
    return xmp::attempt([&] {
        const auto packet = xmp::parse(target->blocks);
        if (letNewIptcShow(&former, &now, *xmp::parse(after.blocks), packet.get()))
            xmp::store(*packet, &target->blocks);
    });
}

// Whether the packet says all that has changed in the IPTC data. Of keywords it has the last level alone, too.
static bool xmpTellsIptc(const EditedMetadata &former, const EditedMetadata &now)
{
    IptcRecord before, after, paths, words;
    readIptcRecord(former.blocks, &before, IptcUtf8);
    readIptcRecord(now.blocks, &after, IptcUtf8);
    xmpToIptcRecord(now.blocks, &paths, true);
    xmpToIptcRecord(now.blocks, &words, false);
    for (int dataset = 1; dataset < IptcDatasetCount; ++dataset) {
        const QByteArrayList values = iptcValues(&after, dataset);
        const QByteArrayList told = iptcValues(&paths, dataset) + iptcValues(&words, dataset);
        if (values != iptcValues(&before, dataset)
            && (values.isEmpty() ? !told.isEmpty()
                                 : std::any_of(values.begin(), values.end(),
                                     [&](const QByteArray &value) { return !told.contains(value); })))
            return false;
    }
    return true;
}

// `isWhole` becomes false when IPTC data found no place and XMP doesn't tell them.
static bool storeInFile(
    const QString &path, const EditedMetadata &former, const EditedMetadata &now, int flags, bool *isWhole)
{
    const bool withXmp = former.blockData(ZOV_BLOCK_XMP) != now.blockData(ZOV_BLOCK_XMP);
    const bool withIptc = iptcRecordsOf(former.blocks) != iptcRecordsOf(now.blocks);
    if (!withXmp && !withIptc)
        return true;
    bool hasRoomForIptc = former.formatIndex != knownFormatIndex(KnownFormat::WebP);
    if (isCameraRawFile(path) || ((flags & WriteAnyFormat) && !storesMetadata(former.formatIndex))) {
        if (!writeWithExifTool(path, now, withXmp, withIptc, flags))
            return false;
        hasRoomForIptc = withIptc
            && ExifTool::instance()->run(path, { "-b", "-IPTC" }).isEmpty() == iptcRecordsOf(now.blocks).isEmpty();
    } else if (writeIptcXmpToFile(path, withIptc ? now.blockData(ZOV_BLOCK_PHOTOSHOP) : QByteArray(),
                   withXmp ? now.blockData(ZOV_BLOCK_XMP) : QByteArray())
        != 0) {
        return false;
    }
    *isWhole = !withIptc || hasRoomForIptc || xmpTellsIptc(former, now);
    return true;
}

enum UpdateMode { FollowSetting = -1, OnlyEmbedded, SidecarUnlessEmbeddable, AlwaysSidecar };

// One picture with its sidecar, and a change.
//
// 1. The file and its sidecar are read. What others have said anew beside the sidecar goes over its texts, see
//    newertexts.h; not with `WriteSidecarOnly`, where the news are our own.
// 2. The sidecar's texts over those of the file are what counts: `before`. The change makes `after` of it.
// 3. What differs between these two is laid over what the file itself says, and then over what the sidecar says, which
//    also remembers what the file says now. All else stays where it stood.
//
// | A sidecar is                    | The file gets                    | The sidecar gets                           |
// |---------------------------------|----------------------------------|--------------------------------------------|
// | not wanted, and there is none   | all                              | nothing                                    |
// | not wanted, but there is one    | all                              | all, as it follows the file                |
// | the same, with `WriteRepeated`  | what it says already             | what it says already                       |
// | wanted                          | IPTC data                        | all; a new one begins with all that counts |
// | wanted, with `WriteAlsoFile`    | all, if the library can write it | the same                                   |
// | either, with `WriteSidecarOnly` | nothing                          | what it says already                       |
//
// A sidecar that only follows isn't given what it lacks where that repeats EXIF data, or where other pictures read it,
// too. But beside a second sidecar it gets all texts in any case: see followInSidecar().
//
// IPTC data have no place in a sidecar. Where one is wanted, the file gets those that the change doesn't tell in XMP,
// too, or all that have changed if keywords are to go into files and the library can write them there.
//
// ExifTool writes camera raw files, and reads them before, as the library misses the texts of some. With
// `WriteAnyFormat` it also writes what the library can't; else that fails. Marks come with `WriteWherePossible` and
// leave both alone: they go into the sidecar, if there is one or it is wanted.
//
// A picture that is saved comes with both versions, see compare(). ofFile() tells what its new file gets, and
// followPicture() does the sidecar's part.
class PhotoChange {
public:
    PhotoChange(const QString &path, const MetadataUpdateOptions &options, int flags);

    // In all places
    bool apply(const MetadataChange &change) { return write(change) && isWhole; }

    // See PictureTexts.
    void compare(const ZOV_METADATA_BLOCK *read, const ZOV_METADATA_BLOCK *shown);
    EditedMetadata ofFile() const;
    bool followPicture(const QString &newPath);

private:
    bool write(const MetadataChange &change);
    bool wantsSidecar() const;
    // None, or one that it has shared with another picture so far.
    bool beginsSidecar() const { return !isJoined || sidecar.path != xmpSidecarPath(path, options); }
    void compareLabels();
    bool tellIptcInXmp();
    bool relabel(ZOV_METADATA_BLOCK **blocks) const;
    bool writeFile();
    bool writeIptcOfFile();
    bool store(EditedMetadata now);
    void dropForbiddenBlocks(EditedMetadata *now) const;
    bool hideInSecond(const XmpPacket &former, const XmpPacket &now, XmpPacket &packet) const;
    bool followInSidecar();
    bool writeSidecar();
    void takeNewerTexts();
    void noteTexts(XmpPacket &packet) const;
    // `change` answers the packet that is to stand there, or null if nothing has changed.
    bool storeSidecar(const std::function<std::unique_ptr<XmpPacket>()> &change);

    QString path;
    const MetadataUpdateOptions &options;
    const int flags;
    EditedMetadata own;
    Sidecar sidecar;
    EditedMetadata before, after; // what counts
    bool isJoined = false;        // `before` tells what the sidecar says
    bool isWhole = true;          // else a format had no room for some of it
    bool isStored = false;        // `own` is what the file held before
    bool hasNewerTexts = false;   // than the sidecar
    int label = 0;                // in `after`
    bool isNewLabel = false;
};

PhotoChange::PhotoChange(const QString &path, const MetadataUpdateOptions &options, int flags)
    : path(path)
    , options(options)
    , flags(flags)
    , own(readEmbeddedMetadata(path))
    , sidecar(sidecarOf(path, options))
{
    // Else the file says what has just been done to it.
    if (!(flags & WriteSidecarOnly))
        takeNewerTexts();
}

void PhotoChange::takeNewerTexts()
{
    xmp::attempt([&] {
        const auto packet = xmp::parse(sidecar.packet);
        hasNewerTexts = takeNewer(*packet, sidecar, path, own.blocks, options);
        if (hasNewerTexts)
            sidecar.packet = packet->serialize();
    });
}

bool PhotoChange::wantsSidecar() const
{
    const int mode = options.updateFlags;
    const bool embeddable = isEmbeddedMetadataFormat(own.formatIndex) && !isCameraRawFile(path);
    const bool wanted = mode == AlwaysSidecar || (mode == FollowSetting && options.updateSidecar)
        || (mode == SidecarUnlessEmbeddable && !embeddable);
    return wanted && !xmpSidecarPath(path, options).isEmpty();
}

bool PhotoChange::write(const MetadataChange &change)
{
    const bool isRaw = isCameraRawFile(path);
    // A damaged JPEG can't take metadata either, but that is to be reported.
    const bool takesMarks
        = !isRaw && (own.formatIndex < 0 ? canWriteEmbeddedMetadata(path) : storesMetadata(own.formatIndex));
    const bool mayFail = flags & WriteWherePossible, hasSidecar = sidecar.exists();
    const bool onlySidecar = flags & WriteSidecarOnly;
    const bool intoSidecar = !onlySidecar && (wantsSidecar() || (mayFail && !takesMarks && hasSidecar));
    if (mayFail && !takesMarks && !intoSidecar)
        return true;
    const bool intoFile = !onlySidecar && (!intoSidecar || ((flags & WriteAlsoFile) && takesMarks));
    if (intoFile && isRaw && !readWithExifTool(path, &own.blocks))
        return false;

    before = EditedMetadata(own.blocks);
    isJoined = join(&before.blocks, sidecar, options);
    after = EditedMetadata(before.blocks);
    if (!change(&after.blocks))
        return false;
    const bool onlyIptc = before.blockData(ZOV_BLOCK_XMP) == after.blockData(ZOV_BLOCK_XMP);
    if (onlyIptc && iptcRecordsOf(before.blocks) == iptcRecordsOf(after.blocks))
        return true;
    if (isJoined || intoSidecar)
        compareLabels();
    if (intoSidecar && onlyIptc)
        return writeIptcOfFile();
    if (intoSidecar && zovIptcHasBlock(before.blocks) && !tellIptcInXmp())
        return false;
    if (intoSidecar) {
        // For programs that read no sidecars, and for what has no place in XMP.
        const bool isWanted = options.exportKeywords && takesMarks && isEmbeddedMetadataFormat(own.formatIndex);
        return (intoFile ? writeFile() : (!isWanted && xmpTellsIptc(before, after)) || writeIptcOfFile())
            && writeSidecar();
    }
    // Without a sidecar, what counts is what the file says.
    if (intoFile && !(isJoined ? writeFile() : store(EditedMetadata(after.blocks))))
        return false;
    return followInSidecar();
}

void PhotoChange::compareLabels()
{
    label = colorLabelOf(XmpMetadata(after.blocks), options);
    isNewLabel = label != colorLabelOf(XmpMetadata(before.blocks), options);
}

// What only IPTC tells would be hidden by the first such text in the sidecar.
bool PhotoChange::tellIptcInXmp()
{
    EditedMetadata all(before.blocks), left(before.blocks);
    IptcRecord iptc, told;
    readIptcRecord(after.blocks, &iptc, IptcUtf8);
    xmpToIptcRecord(after.blocks, &told, false);
    // Where IPTC has only the last level of a new keyword, that would come as another one.
    QByteArrayList keywords = iptcValues(&iptc, IptcKeywords);
    for (const QByteArray &keyword : iptcValues(&told, IptcKeywords))
        keywords.removeAll(keyword);
    setIptcValues(&iptc, IptcKeywords, keywords);
    storeIptcRecord(&left.blocks, &iptc, true, false);
    moveIptcIntoXmpPacket(&all.blocks);
    moveIptcIntoXmpPacket(&left.blocks);
    const bool isCarried = carryXmp(before, left, &after);
    before = std::move(all);
    return isCarried;
}

void PhotoChange::dropForbiddenBlocks(EditedMetadata *now) const
{
    if (!(flags & WriteAllowedBlocks) || options.updateFlags != FollowSetting)
        return;
    if (!zovHasMetadataBlock(own.blocks, ZOV_BLOCK_XMP) && !(options.exportFlags & MetadataUpdateOptions::ExportXmp))
        zovRemoveMetadataBlocks(&now->blocks, ZOV_BLOCK_XMP);
    if (!zovIptcHasBlock(own.blocks) && !(options.exportFlags & MetadataUpdateOptions::ExportIptc))
        zovIptcRemove(&now->blocks);
}

// The file may name its former colour in words that the sidecar has hidden.
bool PhotoChange::relabel(ZOV_METADATA_BLOCK **blocks) const
{
    if (!xmp::hasPacket(*blocks))
        return true;
    XmpMetadata xmp(*blocks);
    setColorLabel(xmp, label, options);
    return xmp.save(blocks);
}

bool PhotoChange::writeFile()
{
    EditedMetadata now(own.blocks);
    if (zovIptcHasBlock(own.blocks) || !(flags & WriteRepeated))
        carryIptc(before, after, &now);
    return carryXmp(before, after, &now, flags & WriteRepeated ? xmp::Carry::Repeated : xmp::Carry::All)
        && (!isNewLabel || relabel(&now.blocks)) && store(std::move(now));
}

// Beside a sidecar that takes the rest.
bool PhotoChange::writeIptcOfFile()
{
    if (isCameraRawFile(path) && !readWithExifTool(path, &own.blocks))
        return false;
    EditedMetadata now(own.blocks);
    carryIptc(before, after, &now);
    return store(std::move(now));
}

bool PhotoChange::store(EditedMetadata now)
{
    dropForbiddenBlocks(&now);
    isStored = true;
    return storeInFile(path, own, now, flags, &isWhole);
}

void PhotoChange::noteTexts(XmpPacket &packet) const
{
    const EditedMetadata stored = isStored ? readEmbeddedMetadata(path) : EditedMetadata();
    const EditedMetadata &file = isStored ? stored : own;
    // What can't be read isn't silent, and would seem new once it can.
    const bool isKnown = file.formatIndex >= 0 && xmp::attempt([&] {
        std::vector<xmp::Property> unread;
        const auto note = [&](xmp::Teller teller, const XmpPacket &texts) {
            xmp::noteTexts(packet, teller, texts, unread, PathParts(path).extension, flags & WriteSidecarOnly);
        };
        const auto texts = textsOfFile(path, file.blocks, &unread);
        note(xmp::Teller::Photo, *texts);
        // A program that takes the photo in only later begins with what the photo says.
        note(xmp::Teller::SecondSidecar, sidecar.second.isEmpty() ? *texts : *secondPacket(sidecar, options));
    });
    if (!isKnown)
        xmp::forgetNote(packet);
}

bool PhotoChange::storeSidecar(const std::function<std::unique_ptr<XmpPacket>()> &change)
{
    QByteArray text;
    const auto serialize = [&] {
        const auto packet = change();
        if (packet && beginsSidecar())
            forgetSidecarOwner(*packet);
        if (packet && (isNewLabel || hasNewerTexts || beginsSidecar())) {
            const bool hadText = beginsSidecar() || xmp::parse(sidecar.packet)->property(xmp::basic, "Label");
            tellDarktable(*packet, label, hadText, options);
        }
        if (packet) {
            noteTexts(*packet);
            text = packet->serialize();
        }
    };
    return xmp::attempt(serialize) && (text.isEmpty() || writeSidecarOf(path, text, options));
}

bool PhotoChange::hideInSecond(const XmpPacket &former, const XmpPacket &now, XmpPacket &packet) const
{
    bool isChanged = false;
    if (!sidecar.second.isEmpty())
        xmp::attempt([&] { isChanged = xmp::hideCleared(former, now, *secondPacket(sidecar, options), packet); });
    return isChanged;
}

// Many programs believe the sidecar first, and so do we: some show only what stands there. One that others share isn't
// split for what it lacks. A second one isn't written, and would hide what only the file says anew.
bool PhotoChange::followInSidecar()
{
    if (!isJoined)
        return sidecar.packet.trimmed().isEmpty();
    const bool isRepetition = flags & (WriteRepeated | WriteSidecarOnly);
    const bool takesAll
        = !sidecar.second.isEmpty() || (!isRepetition && !beginsSidecar() && !isSharedSidecar(path, sidecar, options));
    return storeSidecar([&] {
        auto packet = xmp::parse(sidecar.packet);
        const auto former = xmp::parse(before.blocks), now = xmp::parse(after.blocks);
        bool isChanged
            = xmp::carryChange(*former, *now, *packet, takesAll ? xmp::Carry::AllButExif : xmp::Carry::Repeated);
        isChanged |= hideInSecond(*former, *now, *packet);
        return isChanged ? std::move(packet) : nullptr;
    });
}

bool PhotoChange::writeSidecar()
{
    if (!isJoined && !sidecar.packet.trimmed().isEmpty())
        return false;
    EditedMetadata lower(own.blocks);
    moveIptcIntoXmpPacket(&lower.blocks);
    return storeSidecar([&] {
        const auto former = xmp::parse(before.blocks), now = xmp::parse(after.blocks);
        auto packet = beginsSidecar() ? xmp::parse(after.blocks) : xmp::parse(sidecar.packet);
        XmpPacket nothing;
        bool isChanged = xmp::carryChange(*former, *now, beginsSidecar() ? nothing : *packet);
        isChanged |= xmp::hideCleared(*former, *now, *ownPacket(lower.blocks), *packet);
        isChanged |= hideInSecond(*former, *now, *packet);
        // The file's own colour, which another one has hidden so far
        if (isNewLabel && !label && colorLabelOf(XmpMetadata(own.blocks), options)
            && !packet->property(xmp::basic, "Label"))
            packet->setProperty(xmp::basic, "Label", QByteArray());
        return isChanged ? std::move(packet) : nullptr;
    });
}

static void setXmp(ZOV_METADATA_BLOCK **blocks, const QByteArray &packet)
{
    zovRemoveMetadataBlocks(blocks, ZOV_BLOCK_XMP);
    zovRemoveMetadataBlocks(blocks, ZOV_BLOCK_EXTENDED_XMP);
    if (!packet.isEmpty())
        zovAppendMetadataBlock(blocks, ZOV_BLOCK_XMP, packet.constData(), size_t(packet.size()));
}

// A result without any texts tells nothing of them.
void PhotoChange::compare(const ZOV_METADATA_BLOCK *read, const ZOV_METADATA_BLOCK *shown)
{
    joinLongXmp(&own.blocks);
    before = EditedMetadata(read);
    joinLongXmp(&before.blocks);
    after = EditedMetadata(shown);
    joinLongXmp(&after.blocks);
    isJoined = xmp::hasPacket(after.blocks) && !sidecar.packet.trimmed().isEmpty()
        && xmp::attempt([&] { xmp::parse(sidecar.packet); });
    compareLabels();
}

// Programs list faces in words of their own. Whom a crop has taken from the picture, a list that the sidecar hides may
// still name.
static bool forgetCropped(const EditedMetadata &before, const EditedMetadata &after, EditedMetadata *target)
{
    if (!after.blockData(ZOV_BLOCK_XMP).contains("Region"))
        return true;
    QStringList gone;
    for (const FaceRegion &region : readNamedRegions(before.blocks))
        gone += region.name;
    for (const FaceRegion &region : readNamedRegions(after.blocks))
        gone.removeAll(region.name);
    gone.removeAll(QString());
    if (gone.isEmpty())
        return true;
    XmpMetadata xmp(target->blocks);
    xmp.removeFaces(gone);
    return xmp.save(&target->blocks);
}

EditedMetadata PhotoChange::ofFile() const
{
    if (!isJoined)
        return EditedMetadata(after.blocks);
    EditedMetadata former(before.blocks), kept(own.blocks), now(after.blocks);
    // Faces have followed the pixels, wherever they are told. What the sidecar has hidden would turn the new ones.
    takeOverPlaces(&former.blocks, after.blocks);
    takeOverPlaces(&kept.blocks, after.blocks);
    setXmp(&now.blocks, kept.blockData(ZOV_BLOCK_XMP));
    setIptcRecords(&now.blocks, iptcRecordsOf(own.blocks));
    if (zovIptcDigestIsCurrent(own.blocks))
        zovIptcRenewDigest(now.blocks);
    carryIptc(former, after, &now);
    const bool isCarried = carryXmp(former, after, &now, xmp::Carry::AllButExif)
        && (!isNewLabel || relabel(&now.blocks)) && letNewIptcShow(former, after, &now)
        && forgetCropped(before, after, &now);
    return isCarried ? std::move(now) : EditedMetadata(after.blocks);
}

bool PhotoChange::followPicture(const QString &newPath)
{
    if (!isJoined)
        return true;
    path = newPath;
    isStored = true;
    sidecar = sidecarOf(path, options); // others may have changed it meanwhile
    takeNewerTexts();
    return !sidecar.exists() || followInSidecar();
}

// A raw file and its JPEG may have shared a sidecar so far, and the second one must find what the first has left.
static QMutex &mutexOfShot(const QString &path)
{
    static QMutex shots[64];
    const PathParts file(path);
    return shots[qHash((file.folder + file.baseName).toLower()) % std::size(shots)];
}

bool changeMetadata(const QString &path, const MetadataChange &change, const MetadataUpdateOptions &options, int flags)
{
    const QMutexLocker lock(&mutexOfShot(path));
    return PhotoChange(path, options, flags).apply(change);
}

PictureTexts::PictureTexts(const QString &path, const ZOV_METADATA_BLOCK *read, const ZOV_METADATA_BLOCK *shown)
    : change(std::make_unique<PhotoChange>(path, MyThumbSettings::instance()->metadataOptions, WriteRepeated))
{
    change->compare(read, shown);
}

PictureTexts::~PictureTexts() = default;

EditedMetadata PictureTexts::ofFile() const
{
    return change->ofFile();
}

bool PictureTexts::letSidecarFollow(const QString &path)
{
    const QMutexLocker lock(&mutexOfShot(path));
    return change->followPicture(path);
}
