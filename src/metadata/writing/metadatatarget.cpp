#include "metadata/writing/metadatatarget.h"

#include "core/knownformats.h"
#include "core/pathparts.h"
#include "disk/sidefiles/companionfiles.h"
#include "libzov/core/zov.h"
#include "metadata/metadatablocks.h"
#include "metadata/sidecarfile.h"
#include "metadata/xmp/xmpmetadata.h"
#include "platform/wholefile.h"
#include "widgets/diskanswer.h"

#include <QDeadlineTimer>
#include <QFileInfo>

enum UpdateMode { FollowSetting = -1, OnlyEmbedded, SidecarUnlessEmbeddable, AlwaysSidecar };

EditedMetadata::EditedMetadata(EditedMetadata &&other) noexcept
    : blocks(std::exchange(other.blocks, nullptr))
    , fromSidecar(other.fromSidecar)
    , formatIndex(other.formatIndex)
{
}

EditedMetadata::~EditedMetadata()
{
    zovFreeMetadataBlocks(&blocks);
}

QByteArray EditedMetadata::blockData(int type) const
{
    return blockCopy(blocks, type);
}

KeptFileStamp::KeptFileStamp(const QString &path, bool keepTimes)
    : MyFileAttribute(path, true)
    , flags(Attributes | (keepTimes ? Times : 0))
{
}

KeptFileStamp::~KeptFileStamp()
{
    restore(flags);
}

static const char *dataOrNull(const QByteArray &bytes)
{
    return bytes.isEmpty() ? nullptr : bytes.constData();
}

EditedMetadata readSidecarMetadata(const QString &sidecarPath)
{
    EditedMetadata metadata;
    const QByteArray packet = readXmpSidecar(sidecarPath);
    metadata.fromSidecar = !packet.trimmed().isEmpty();
    if (metadata.fromSidecar)
        zovAppendMetadataBlock(&metadata.blocks, ZOV_BLOCK_XMP, packet.constData(), packet.size());
    return metadata;
}

// For a dialog. What can't be read has no format.
template <class Read>
static EditedMetadata askForMetadata(Read read)
{
    const auto answer = askDisk([=] { return std::make_shared<EditedMetadata>(read()); });
    return answer ? std::move(**answer) : EditedMetadata();
}

EditedMetadata readEmbeddedMetadata(const QString &path)
{
    if (isGuiThread())
        return askForMetadata([=] { return readEmbeddedMetadata(path); });
    EditedMetadata metadata;
    ZOV_FILEINFO info = {};
    if (QDir::isAbsolutePath(path)
        && zovGetFileInformation(
               QFile::encodeName(path).constData(), -1, ZOV_LOAD_METADATA | ZOV_LOAD_METADATA_TO_INFO, &info)
            == 0) {
        metadata.blocks = std::exchange(info.metadata, nullptr);
        metadata.formatIndex = info.formatIndex;
    }
    zovFreeFileInformation(&info);
    return metadata;
}

EditedMetadata readSidecarOf(const QString &path, const MetadataUpdateOptions &options)
{
    const QString target = xmpSidecarPath(path, options);
    EditedMetadata metadata = readSidecarMetadata(target);
    if (metadata.fromSidecar)
        return metadata;
    // A new one of its own would hide what the file has read so far from one that it shares.
    EditedMetadata shared = readSidecarMetadata(target.isEmpty() ? target : xmpSidecarToRead(path, options));
    if (shared.fromSidecar
        && !(options.sidecarPreserved && isSidecarOfAnother(shared.blockData(ZOV_BLOCK_XMP), fileNameOfPath(path))))
        return shared;
    return {};
}

EditedMetadata readMetadataForWrite(const QString &path, const MetadataUpdateOptions &options)
{
    if (isGuiThread())
        return askForMetadata([=] { return readMetadataForWrite(path, options); });
    if (options.updateFlags != FollowSetting || options.updateSidecar) {
        EditedMetadata sidecar = readSidecarOf(path, options);
        if (sidecar.fromSidecar)
            return sidecar;
    }
    return readEmbeddedMetadata(path);
}

bool isEmbeddedMetadataFormat(int formatIndex)
{
    return formatIndex >= 0
        && (formatIndex == knownFormatIndex(KnownFormat::Jpeg) || formatIndex == knownFormatIndex(KnownFormat::Tiff)
            || formatIndex == knownFormatIndex(KnownFormat::Png));
}

bool storesMetadata(int formatIndex)
{
    return isEmbeddedMetadataFormat(formatIndex)
        || (formatIndex >= 0 && formatIndex == knownFormatIndex(KnownFormat::WebP));
}

bool canWriteEmbeddedMetadata(const QString &path)
{
    const char *const suffixes[] = { "jpg", "jpeg", "tif", "tiff", "png", "webp" };
    return std::any_of(std::begin(suffixes), std::end(suffixes),
        [&](const char *suffix) { return path.endsWith(QLatin1String(suffix), Qt::CaseInsensitive); });
}

bool writeMetadataBlocksToFile(
    const QString &path, const EditedMetadata &metadata, const MetadataUpdateOptions &options)
{
    const int mode = options.updateFlags;
    const bool embeddable = isEmbeddedMetadataFormat(metadata.formatIndex) && !isCameraRawFile(path);
    const bool sidecarWanted = mode == AlwaysSidecar || (mode == FollowSetting && options.updateSidecar)
        || (mode == SidecarUnlessEmbeddable && !embeddable);
    const QByteArray iptc = metadata.blockData(ZOV_BLOCK_PHOTOSHOP), xmp = metadata.blockData(ZOV_BLOCK_XMP);

    const QString sidecar = sidecarWanted || metadata.fromSidecar ? xmpSidecarPath(path, options) : QString();
    if (!sidecar.isEmpty()) {
        return (xmp.isEmpty() || writeXmpSidecar(sidecar, xmp))
            && (!embeddable || !options.exportKeywords || iptc.isEmpty() || writeIptcXmpToFile(path, iptc, {}) == 0);
    }
    // What could not be read must not be replaced.
    if (metadata.formatIndex < 0 || mode < FollowSetting || mode > AlwaysSidecar)
        return false;
    return (iptc.isEmpty() && xmp.isEmpty()) || writeIptcXmpToFile(path, iptc, xmp) == 0;
}

// A bare name would lead to what lies where the program was started.
static bool takesMetadata(const QString &path)
{
    return QDir::isAbsolutePath(path) && !isCameraRawFile(path);
}

int writeIptcXmpToFile(const QString &path, const QByteArray &iptcBlock, const QByteArray &xmp)
{
    if (!takesMetadata(path))
        return -1;
    return zovWriteIrbXmpToFile(
        QFile::encodeName(path).constData(), dataOrNull(iptcBlock), iptcBlock.size(), dataOrNull(xmp), xmp.size());
}

int writeXmpToFile(const QString &path, const QByteArray &xmp)
{
    return takesMetadata(path) ? zovWriteXmpToFile(QFile::encodeName(path).constData(), dataOrNull(xmp), xmp.size())
                               : -1;
}

// Rating every file of a large folder must not list the folder for each of them, so a listing
// serves for some multiple of the time that it took.
template <typename Question>
static auto askListing(Question question)
{
    thread_local CompanionFinder finder;
    thread_local QDeadlineTimer expiry;
    const bool expired = expiry.hasExpired();
    if (expired)
        finder = CompanionFinder();
    const auto answer = question(finder);
    if (expired)
        expiry.setRemainingTime(finder.listingMs() * 10);
    return answer;
}

static QString spellingOnDisk(const QString &folder, const QString &name)
{
    if (QFileInfo::exists(folder + name))
        return name;
    const QString found = askListing([&](CompanionFinder &finder) { return finder.find(folder, name); });
    noteSidecarName(found);
    return found.isEmpty() ? name : found;
}

static bool ownsBaseName(const PathParts &file)
{
    return askListing([&](CompanionFinder &finder) { return finder.ownsBaseName(file.folder, file.fileName()); });
}

// Files that come from other systems may spell the name in another case.
static QString findSpelling(const QString &folder, const QString &stem)
{
    for (const QString &name : sidecarSpellings(folder, stem)) {
        if (QFileInfo(folder + name).isFile())
            return folder + name;
    }
    return QString();
}

// "a.jpg" has its own from a time when there was an "a.png". Other programs' sidecars know nothing of the shared one.
static bool isLaterWork(const QString &own, const QString &shared)
{
    return QFileInfo(own).lastModified() >= QFileInfo(shared).lastModified()
        && readXmpSidecar(own).left(200).contains("x:xmptk=\"Exempi");
}

QString xmpSidecarToRead(const QString &path, const MetadataUpdateOptions &options)
{
    const PathParts file(path);
    if (!file.extension.compare("xmp", Qt::CaseInsensitive))
        return QString();
    const QString own = findSpelling(file.folder, file.fileName()), shared = findSpelling(file.folder, file.baseName);
    if (own.isEmpty() || shared.isEmpty())
        return own + shared;
    // Of two, the one that the program writes.
    return options.useFilenameXmp && ownsBaseName(file) && !isLaterWork(own, shared) ? shared : own;
}

// Programs don't agree on "a.xmp" and "a.jpg.xmp". A second sidecar would hide all that the first one holds.
QString xmpSidecarPath(const QString &path, const MetadataUpdateOptions &options)
{
    const PathParts parts(path);
    // "a.txt" must not write into the sidecar of "a.dng".
    const QString fileName = parts.fileName();
    if (!isPictureOrFilm(fileName) || !options.sidecarFlags.value(sidecarFlagIndex(parts.extension)))
        return {};
    const bool sharesName = options.useFilenameXmp && !ownsBaseName(parts);
    const bool usesBaseName = options.useFilenameXmp && !sharesName;
    const QString &stem = usesBaseName ? parts.baseName : fileName;
    const QString &otherStem = usesBaseName ? fileName : parts.baseName;
    const QString wanted = parts.folder + spellingOnDisk(parts.folder, stem + ".xmp");
    if (sharesName)
        return wanted;
    const QString other = parts.folder + spellingOnDisk(parts.folder, otherStem + ".xmp");
    const bool hasOther = QFileInfo::exists(other);
    if (QFileInfo::exists(wanted))
        return usesBaseName && hasOther && isLaterWork(other, wanted) ? other : wanted;
    const bool isOwn
        = hasOther && !askListing([&](CompanionFinder &finder) { return finder.isShared(other, { path }); });
    return isOwn ? other : wanted;
}

QStringList picturesOfSameSidecar(const QString &path, const MetadataUpdateOptions &options)
{
    const QString sidecar = xmpSidecarToRead(path, options), folder = folderOfPath(path), file = fileNameOfPath(path);
    QStringList paths;
    if (sidecar.isEmpty())
        return paths;
    // The sidecar may be newer than the listing.
    for (const QString &name : askListing([&](CompanionFinder &finder) { return finder.namesakes(folder, file); })) {
        if (folder + name != path && xmpSidecarToRead(folder + name, options) == sidecar)
            paths.append(folder + name);
    }
    return paths;
}

bool writeXmpSidecar(const QString &sidecarPath, const QByteArray &xmp)
{
    const auto as = platform::WriteAs::thisFile(sidecarPath);
    if (QFileInfo(sidecarPath).size() > 0) {
        const EditedMetadata old = readSidecarMetadata(sidecarPath);
        if (old.fromSidecar ? !XmpMetadata(old.blocks).isValid() : readXmpSidecar(sidecarPath).isEmpty())
            return false;
    }
    const QByteArray closingTag = "</x:xmpmeta>";
    const int start = xmp.indexOf("<x:xmpmeta"), end = xmp.lastIndexOf(closingTag);
    const QByteArray text
        = start >= 0 && end > start ? QByteArray(xmp.mid(start, end - start) + closingTag + '\n') : xmp;
    return platform::writeWholeFile(sidecarPath, as, text);
}
