#include "metadata/writing/sidecars.h"

#include "core/metadataupdateoptions.h"
#include "core/pathparts.h"
#include "disk/sidefiles/companionfiles.h"
#include "libzov/core/zov.h"
#include "metadata/sidecarfile.h"
#include "metadata/writing/metadatatarget.h"
#include "metadata/xmp/newertexts.h"
#include "metadata/xmp/xmpmetadata.h"
#include "metadata/xmp/xmpsupport.h"
#include "platform/wholefile.h"

#include <QDeadlineTimer>
#include <QFileInfo>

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

static bool isNamedAfterOther(const QString &folder, const QString &sidecar, const QString &picture)
{
    return !sidecar.startsWith(picture) && sidecar.startsWith(picture, Qt::CaseInsensitive)
        && askListing([&](CompanionFinder &finder) { return finder.isNamedAfterOther(folder, sidecar, picture); });
}

// Where a sidecar of that stem, the picture's name with or without its extension, lies or would lie.
static QString pathFor(const PathParts &picture, const QString &stem)
{
    const QString name = stem + ".xmp";
    if (QFileInfo::exists(picture.folder + name))
        return picture.folder + name;
    const QString found = askListing([&](CompanionFinder &finder) { return finder.find(picture.folder, name); });
    noteSidecarName(found);
    const bool isFree = found.isEmpty() || isNamedAfterOther(picture.folder, found, picture.fileName());
    return picture.folder + (isFree ? name : found);
}

// Files of the same name that exist.
static QStringList namesakesOf(const PathParts &file)
{
    QStringList others;
    for (const QString &name :
        askListing([&](CompanionFinder &finder) { return finder.namesakes(file.folder, file.fileName()); })) {
        if (name != file.fileName() && QFileInfo::exists(file.folder + name))
            others.append(file.folder + name);
    }
    return others;
}

static bool ownsBaseName(const PathParts &file)
{
    // The listing may still name one that has just gone.
    return askListing([&](CompanionFinder &finder) { return finder.ownsBaseName(file.folder, file.fileName()); })
        || namesakesOf(file).isEmpty();
}

// Files that come from other systems may spell the name in another case.
static QString findSpelling(const PathParts &picture, const QString &stem)
{
    for (const QString &name : sidecarSpellings(picture.folder, stem)) {
        if (QFileInfo(picture.folder + name).isFile() && !isNamedAfterOther(picture.folder, name, picture.fileName()))
            return picture.folder + name;
    }
    return QString();
}

// "a.jpg" has its own from a time when there was an "a.png". Other programs' sidecars know nothing of the shared one.
static bool isLaterWork(const QString &own, const QString &shared)
{
    return QFileInfo(own).lastModified() >= QFileInfo(shared).lastModified()
        && readXmpSidecar(own).left(200).contains("x:xmptk=\"Exempi");
}

// "a.txt" must not write into the sidecar of "a.dng".
static bool mayHaveSidecar(const PathParts &file, const MetadataUpdateOptions &options)
{
    return isPictureOrFilm(file.fileName()) && options.sidecarFlags.value(sidecarFlagIndex(file.extension));
}

// Whether the sidecar names its picture, so that nobody else reads it.
static bool isAddressed(const Sidecar &sidecar)
{
    return sidecar.packet.contains("photoshop:SidecarForExtension");
}

static Sidecar sidecarBeside(const PathParts &file, const MetadataUpdateOptions &options)
{
    if (!mayHaveSidecar(file, options))
        return {};
    const auto read = [&](const QString &path) {
        const Sidecar found{ path, path.isEmpty() ? QByteArray() : readXmpSidecar(path), {} };
        return isSidecarOfAnother(found.packet, file.fileName(), options.sidecarPreserved) ? Sidecar() : found;
    };
    const Sidecar own = read(findSpelling(file, file.fileName()));
    Sidecar shared = read(findSpelling(file, file.baseName));
    if (!own.exists() || !shared.exists())
        return own.exists() ? own : shared;
    // Where there are two, the one that the program writes counts.
    const bool isShared = options.useFilenameXmp && (isAddressed(shared) || ownsBaseName(file));
    if (!isShared || isLaterWork(own.path, shared.path))
        return own;
    shared.second = own.packet.trimmed();
    return shared;
}

// Each photo of a long list comes here, so the disk is asked once whether it is a link and whether it is there.
Sidecar sidecarOf(const QString &picture, const MetadataUpdateOptions &options)
{
    Sidecar sidecar = sidecarBeside(PathParts(picture), options);
    if (sidecar.exists())
        return sidecar;
    const QFileInfo file(picture);
    if (file.isSymLink() && file.exists())
        return sidecarBeside(PathParts(file.canonicalFilePath()), options);
    sidecar.isKnown = file.exists();
    return sidecar;
}

// The sidecar of a link lies beside the photo to which it leads, which has one for all ways to it. But git-annex and
// others keep the photos where nobody may write, and their sidecars beside the links.
static PathParts fileOf(const QString &picture, const MetadataUpdateOptions &options)
{
    const PathParts link(picture);
    const QFileInfo file(picture);
    if (!file.isSymLink() || !file.exists() || sidecarBeside(link, options).exists())
        return link;
    const PathParts photo(file.canonicalFilePath());
    return QFileInfo(photo.folder).isWritable() ? photo : link;
}

// Programs don't agree on "a.xmp" and "a.jpg.xmp". A second sidecar would hide all that the first one holds.
QString xmpSidecarPath(const QString &picture, const MetadataUpdateOptions &options)
{
    const PathParts file = fileOf(picture, options);
    if (!mayHaveSidecar(file, options))
        return {};
    const bool ownsName = ownsBaseName(file);
    const QString ownName = file.fileName() + ".xmp";
    if (const Sidecar present = sidecarOf(picture, options); present.exists()
        && (ownsName || isAddressed(present) || !fileNameOfPath(present.path).compare(ownName, Qt::CaseInsensitive)))
        return present.path;
    const QString shared = pathFor(file, file.baseName);
    return options.useFilenameXmp && ownsName && !QFileInfo::exists(shared) ? shared : pathFor(file, file.fileName());
}

static QByteArray changedPacket(const QByteArray &packet, const std::function<void(platform::XmpPacket &)> &change)
{
    QByteArray changed;
    xmp::attempt([&] {
        const auto parsed = xmp::parse(packet);
        change(*parsed);
        changed = parsed->serialize();
    });
    return changed;
}

bool forgetSidecarOwner(platform::XmpPacket &packet)
{
    const std::pair<const char *, const char *> names[]
        = { { xmp::photoshop, "SidecarForExtension" }, { xmp::mediaManagement, "PreservedFileName" } };
    bool found = false;
    for (const auto &[schema, name] : names) {
        found |= packet.property(schema, name).has_value();
        packet.removeProperty(schema, name);
    }
    found |= xmp::hasNote(packet);
    xmp::forgetNote(packet);
    return found;
}

QByteArray packetWithoutOwner(const QByteArray &packet)
{
    return changedPacket(packet, forgetSidecarOwner);
}

bool isSharedSidecar(const QString &picture, const Sidecar &sidecar, const MetadataUpdateOptions &options)
{
    const QStringList others = namesakesOf(fileOf(picture, options));
    return std::any_of(others.begin(), others.end(),
        [&](const QString &other) { return sidecarOf(other, options).path == sidecar.path; });
}

bool writeSidecarOf(const QString &picture, QByteArray packet, const MetadataUpdateOptions &options)
{
    const PathParts file = fileOf(picture, options);
    const QString target = xmpSidecarPath(picture, options);
    if (target.isEmpty())
        return false;
    if (!fileNameOfPath(target).compare(file.baseName + ".xmp", Qt::CaseInsensitive)) {
        const QStringList others = namesakesOf(file);
        for (const QString &other : others) {
            const Sidecar read = sidecarOf(other, options);
            if (read.path != target || read.packet.trimmed().isEmpty() || isAddressed(read))
                continue;
            const QByteArray copy = packetWithoutOwner(read.packet);
            if (copy.isEmpty() || !writeXmpSidecar(other + ".xmp", copy))
                return false;
        }
        // Else they would read it from now on.
        const QByteArray extension = file.extension.toUpper().toUtf8();
        if (!others.isEmpty())
            packet = changedPacket(packet, [&](platform::XmpPacket &parsed) {
                parsed.setProperty(xmp::photoshop, "SidecarForExtension", extension);
            });
        if (packet.isEmpty())
            return false;
    }
    return writeXmpSidecar(target, packet);
}

bool writeXmpSidecar(const QString &sidecarPath, const QByteArray &packet)
{
    const auto as = platform::WriteAs::thisFile(sidecarPath);
    if (QFileInfo(sidecarPath).size() > 0) {
        const EditedMetadata old = readSidecarMetadata(sidecarPath);
        if (old.fromSidecar ? !XmpMetadata(old.blocks).isValid() : readXmpSidecar(sidecarPath).isEmpty())
            return false;
    }
    const QByteArray content = xmp::withoutFrame(packet);
    return platform::writeWholeFile(sidecarPath, as, content.isEmpty() ? packet : content + '\n');
}
