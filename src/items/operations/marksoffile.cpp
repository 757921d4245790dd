#include "items/operations/marksoffile.h"

#include "catalog/sqlconnection.h"
#include "core/metadataupdateoptions.h"
#include "core/pathparts.h"
#include "disk/sidefiles/sidefile.h"
#include "items/model/itemdata.h"
#include "metadata/writing/sidecars.h"
#include "metadata/xmp/newertexts.h"
#include "metadata/xmp/xmpmetadata.h"
#include "metadata/xmp/xmpsupport.h"

#include <QFileInfo>

static constexpr int stars = 0xFF, label = 0xFF00;

// Which marks darktable speaks of in the photo's sidecar. With each edit it writes there what its library has.
enum class Darktable {
    Absent, // the sidecar isn't its own
    Knows,  // all that the photo had
    Guesses // it may never have read what others have written
};

// Whether the photo was as it is now when darktable took it into its library.
static bool wasImportedAsItIs(const QString &path, const platform::XmpPacket &sidecar)
{
    const auto sinceYearOne = sidecar.property(xmp::darktable, "import_timestamp"); // microseconds
    return sinceYearOne
        && QDateTime(QDate(1, 1, 1), QTime(0, 0), Qt::UTC).addMSecs(sinceYearOne->value.toLongLong() / 1000)
        > QFileInfo(path).metadataChangeTime();
}

static Darktable darktableBeside(const FileAsRead &file, const XmpMetadata &xmp, const FileRow &row)
{
    Darktable answer = Darktable::Absent;
    const auto ask = [&] {
        const auto sidecar = xmp::parse(sidecarOf(file.path).packet);
        if (!sidecar->property(xmp::darktable, "xmp_version"))
            return;
        // Only others write the stars twice.
        const bool isItsWork = !xmp::hasNote(*sidecar) && !sidecar->property(xmp::microsoftPhoto, "Rating");
        // darktable's first sidecar may come long after it has read the photo, which has got its marks since.
        const bool isFirst = row.state != FileRow::NeverRead && !row.hadSidecar;
        const bool knows = isItsWork && (!isFirst || wasImportedAsItIs(file.path, *sidecar));
        answer = knows ? Darktable::Knows : Darktable::Guesses;
    };
    if (!xmp.value("dt.xmp_version").isEmpty())
        xmp::attempt(ask);
    return answer;
}

// For a file that says one. Others write their stars in percents, too, which stay when darktable writes its one star
// over them. If the catalog has shared other stars with the file since, the user has given these in darktable, and so
// the one.
static int starsUnderDarktable(const FileAsRead &file, const FileRow &row, int shared)
{
    const XmpMetadata xmp(file.info.info.metadata);
    const int percent = xmp.value("MicrosoftPhoto.Rating").toInt();
    const int covered = (qBound(1, percent, 99) + 26) / 25;
    const bool areNews = shared && shared != covered;
    return covered > 1 && !areNews && darktableBeside(file, xmp, row) == Darktable::Guesses ? covered : 1;
}

// What the catalog has kept of the file from the last time.
static const ZovFileInfo &formerOf(const FileRow &row)
{
    return row.matches ? row.info : row.formerInfo;
}

static qint64 xmpSize(const ZovFileInfo &file)
{
    const ZOV_METADATA_BLOCK *block = zovFindMetadataBlock(file.info.metadata, ZOV_BLOCK_XMP);
    return block ? block->size : 0;
}

static bool hasSidecar(const FileAsRead &file)
{
    return file.info.info.flags & ZOV_INFO_SIDECAR_MERGED;
}

// Not so a backup that was fetched.
static bool isLaterVersion(const FileAsRead &file, const FileRow &row)
{
    constexpr int leastGrowth = 2; // of a packet with each of our changes, see xmp::store()
    const bool knowsSidecars = file.sidecarDates != SidecarDates::Unknown && row.sidecarDates != SidecarDates::Unknown;
    const qint64 sidecarsSince = knowsSidecars ? file.sidecarDates - row.sidecarDates : 0;
    const QByteArray date = catalogDateText(file.modified);
    if (date < row.modifiedDate || sidecarsSince < 0)
        return false;
    return date > row.modifiedDate || sidecarsSince > 0 || xmpSize(file.info) >= xmpSize(formerOf(row)) + leastGrowth;
}

// Marks that the file had when it was last read, and of which it says now that there are none. Cameras say so of each
// photo, too.
static int removedMarks(const FileAsRead &file, const FileRow &row)
{
    const bool lostSidecar = row.hadSidecar && !hasSidecar(file);
    const int before
        = lostSidecar || !isLaterVersion(file, row) ? 0 : ItemData::ratingLabelFromXmp(formerOf(row), true);
    if (!before)
        return 0;
    const XmpMetadata now(file.info.info.metadata), former(formerOf(row).info.metadata);
    const Darktable darktable = darktableBeside(file, now, row);

    // Who removes stars leaves the percents, or sets them to 0, too.
    const QString percent = now.value("MicrosoftPhoto.Rating");
    const bool isAnew = percent.isEmpty() && !former.value("MicrosoftPhoto.Rating").isEmpty();
    const bool saysNoStars = !now.value("xmp.Rating").isEmpty() && now.rating() == 0;
    const bool hasNoStars = saysNoStars && !isAnew && (darktable != Darktable::Guesses || percent == "0");

    // darktable leaves out the list of a photo without a colour.
    const bool isSilent = now.value("xmp.Label").isEmpty() && now.value("dt.colorlabels").isEmpty();
    const bool hasNoLabel = isSilent && (darktable == Darktable::Knows || now.value("digiKam.ColorLabel") == "0");
    return before & ((hasNoStars ? stars : 0) | (hasNoLabel ? label : 0));
}

FileMarks marksOfFile(const FileAsRead &file, const FileRow &row, int shared, FileMarks::Occasion occasion,
    const MetadataUpdateOptions &options)
{
    const auto both = [](bool rating, bool colour) { return (rating ? stars : 0) | (colour ? label : 0); };
    FileMarks marks;
    marks.marks = ItemData::ratingLabelFromXmp(file.info, true);
    if ((marks.marks & stars) == 1)
        marks.marks += starsUnderDarktable(file, row, shared & stars) - 1;
    marks.removed = removedMarks(file, row);
    marks.occasion = occasion;
    // Whoever asks for stars wants each photo once, without the backups of earlier versions.
    marks.imported = isSideFile(fileNameOfPath(file.path)) ? 0 : both(options.xmpRatingImport, options.xmpLabelImport);
    // Rows that know their sidecars' dates have forgotten nothing: what they don't share is the user's own.
    if (occasion == FileMarks::Read && row.state == FileRow::Outdated && row.sidecarDates == SidecarDates::Unknown
        && (row.hadSidecar || !hasSidecar(file)))
        marks.doubtful = both(options.xmpRating, options.xmpLabel);
    return marks;
}
