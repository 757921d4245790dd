/*
 * Finds XMP sidecars beside a picture whatever the case of their names, reads them and sums up
 * their dates. Names come from two stores: short-lived folder listings, which are trusted while
 * the folder's date stays the same, and odd spellings noted by whoever listed a folder.
 * sidecarSpellings() draws on the first if it can and on the second otherwise, and
 * SidecarDates::onDisk() tries its answers one by one. Each store has a mutex of its own.
 */
#include "metadata/sidecarfile.h"

#include "core/extensions.h"
#include "core/filetypemanager.h"
#include "core/formatlists.h"
#include "core/knownformats.h"
#include "core/metadataupdateoptions.h"
#include "core/pathparts.h"
#include "disk/sidefiles/companionfiles.h"
#include "platform/entrynames.h"
#include "platform/folderlisting.h"

#include <QDateTime>
#include <QFileInfo>
#include <QMutex>

#include <memory>

static const qint64 largestSidecar = 256 << 20;

namespace {

// Names from all folders together: one from another folder is merely not found.
struct OddNames {
    QMutex mutex;
    QMultiHash<QString, QString> byLowerCase;
};

} // namespace

static OddNames &oddNames()
{
    // Never destroyed: workers may still load while the program ends.
    static auto *names = new OddNames;
    return *names;
}

int sidecarFlagIndex(const QString &extension)
{
    // The format checks take file names, so the extension gets a stem.
    const QString name = "a." + extension;
    if (hasExtensionOf(name, knownFormatIndex(KnownFormat::Jpeg)))
        return MetadataUpdateOptions::SidecarJpeg;
    if (hasExtensionOf(name, knownFormatIndex(KnownFormat::Png)))
        return MetadataUpdateOptions::SidecarPng;
    if (isCameraRawFile(name))
        return MetadataUpdateOptions::SidecarRaw;
    const bool video = FileTypeManager::instance()->is(name, FileTypeManager::Video);
    return video ? MetadataUpdateOptions::SidecarVideo : MetadataUpdateOptions::SidecarOther;
}

QByteArray readXmpSidecar(const QString &sidecarPath)
{
    QFile file(sidecarPath);
    // The size is checked before readAll(), which would take the whole file into memory.
    if (!QFileInfo(sidecarPath).isFile() || file.size() > largestSidecar || !file.open(QIODevice::ReadOnly))
        return {};
    const QByteArray text = file.readAll();
    return text.startsWith("\xEF\xBB\xBF") ? text.mid(3) : text;
}

bool isSidecarOfAnother(const QByteArray &packet, const QString &fileName, bool alsoByName)
{
    const auto isOther = [&](const char *property, const QString &own) {
        const QString noted = plainXmpProperty(packet, property);
        // The packet may hold the name with XML escapes, so it is compared in both forms:
        // "A&amp;B.jpg" and "A&B.jpg" both fit "A&B.jpg". A missing note never speaks against the
        // sidecar.
        return !noted.isEmpty() && noted.compare(own.toHtmlEscaped(), Qt::CaseInsensitive)
            && noted.compare(own, Qt::CaseInsensitive);
    };
    return isOther("photoshop:SidecarForExtension", fileName.section('.', -1))
        || (alsoByName && isOther("xmpMM:PreservedFileName", fileName));
}

void SidecarDates::add(const QString &fileName, qint64 modified)
{
    // chopped(4) takes off ".xmp". Sidecars whose names differ only in case share a key, and their
    // dates add up.
    if (hasExtension(fileName, { "xmp" }))
        byStem[fileName.chopped(4).toLower()] += modified;
}

qint64 SidecarDates::of(const QString &fileName) const
{
    if (byStem.isEmpty())
        return 0;
    const QString name = fileName.toLower();
    return byStem.value(name) + byStem.value(name.left(name.lastIndexOf('.')));
}

static QStringList plainSpellings(const QString &stem)
{
    return { stem.toLower() + ".xmp", stem.toUpper() + ".xmp", stem.toUpper() + ".XMP" };
}

void noteSidecarName(const QString &fileName)
{
    // sidecarSpellings() offers these three anyway. For "IMG_1.CR2", "IMG_1.xmp" is thus ignored
    // and "Img_1.xmp" is kept.
    if (!hasExtension(fileName, { "xmp" }) || plainSpellings(fileName.chopped(4)).contains(fileName))
        return;
    const QString lower = fileName.toLower();
    QMutexLocker lock(&oddNames().mutex);
    // A folder may be listed again and again, and a multi-hash would take the same name each time.
    if (!oddNames().byLowerCase.contains(lower, fileName))
        oddNames().byLowerCase.insert(lower, fileName);
}

namespace {

// Not changed once it is in the cache, only replaced, so threads can read it without the lock.
struct ListedSidecars {
    qint64 folderChanged;
    QMultiHash<QString, QString> byLowerCase;
};

using ListedSidecarsPointer = std::shared_ptr<const ListedSidecars>;

} // namespace

// Null where a new file might not show in the folder's date. Asking for each spelling costs a call for each, which
// takes long over a network; the date is one call.
static ListedSidecarsPointer listedSidecars(const QString &folder)
{
    constexpr qint64 restMs = 5000;
    constexpr int keptFolders = 16;
    static auto *const mutex = new QMutex;
    static auto *const known = new QHash<QString, ListedSidecarsPointer>;

    // Read before the names: if a file comes in between, the listing is kept under the older date
    // and the next call lists anew.
    const qint64 changed = platform::readFileFacts(folder).modified;
    if (changed > QDateTime::currentMSecsSinceEpoch() - restMs)
        return nullptr;
    {
        // Held for the lookup only, so a slow listing doesn't stop other threads. Two of them may
        // list the same folder; the later result stays.
        const QMutexLocker lock(mutex);
        const ListedSidecarsPointer listed = known->value(folder);
        if (listed && listed->folderChanged == changed)
            return listed;
    }
    const QStringList names = platform::entryNames(folder);
    if (names.isEmpty())
        return nullptr; // it may be entered, but not listed
    const auto listed = std::make_shared<ListedSidecars>();
    listed->folderChanged = changed;
    for (const QString &name : names) {
        if (hasExtension(name, { "xmp" }))
            listed->byLowerCase.insert(name.toLower(), name);
    }
    const QMutexLocker lock(mutex);
    // Callers that still use a listing keep it alive by their shared pointer.
    if (known->size() >= keptFolders)
        known->clear();
    known->insert(folder, listed);
    return listed;
}

QStringList sidecarSpellings(const QString &folder, const QString &stem)
{
    const QStringList usual = QStringList{ stem + ".xmp", stem + ".XMP", stem + ".Xmp" } + plainSpellings(stem);
    QStringList names;
    if (const ListedSidecarsPointer listed = listedSidecars(folder)) {
        const QStringList found = listed->byLowerCase.values(stem.toLower() + ".xmp");
        // Names that exist keep the order of the usual ones, so the exact stem stays first; the
        // odd ones follow, and removeDuplicates() keeps the first of each.
        std::copy_if(usual.begin(), usual.end(), std::back_inserter(names),
            [&](const QString &name) { return found.contains(name); });
        names += found;
    } else {
        const QMutexLocker lock(&oddNames().mutex);
        names = usual + oddNames().byLowerCase.values(stem.toLower() + ".xmp");
    }
    names.removeDuplicates();
    return names;
}

qint64 SidecarDates::onDisk(const QString &path)
{
    const PathParts file(path);
    qint64 dates = 0;
    for (const QString &stem : { file.baseName, file.fileName() }) {
        for (const QString &name : sidecarSpellings(file.folder, stem)) {
            if (const platform::FileFacts facts = platform::readFileFacts(file.folder + name); facts.exists) {
                dates += facts.modified;
                // One date for each stem: where case doesn't matter, the other spellings would
                // find the same file and count it again.
                break;
            }
        }
    }
    return dates;
}
