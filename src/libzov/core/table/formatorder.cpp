// The order of the format table, which is the order in which files are probed. Among formats that
// share an extension, those with a signature belong before those that take anything.
#include "libzov/core/codeclibrary.h"
#include "libzov/core/table/formattable.h"

#include <algorithm>
#include <cstring>
#include <tuple>
#include <unordered_map>

// clang-format off
static constexpr std::string_view commonFormats[] = {
    "jpeg", "jpeg8bim", "guetzli", "jpegli", "tiff", "png", "gif", "webp", "heic", "avif", "jpegxl", "jp2",
    "bmp", "bmp565", "os2", "tga", "psd", "psb", "pdd", "craw", "kdc", "jxr", "sgi", "iff", "dcx", "pcx",
    "ico", "cur", "ani", "xpm", "xbm", "miff", "pnm", "pbm", "pgm", "ppm", "ras", "pict", "pcd", "exr", "eps",
    "ps", "pdf", "svg", "kra", "jls", "jbig2", "jif", "hru", "wbmp", "thmb", "xwd", "fbm", "clp", "mng",
    "mpo", "qoi", "fits", "hdri", "soft", "fli", "psp", "dpx", "dds", "xcf", "wmf", "emf", "icns", "rsrc",
    "dicom", "cin", "pfm", "wmz", "emz", "wpg", "cdr", "cmx", "dwg", "indd", "afphoto", "afdesig", "afpub",
    "blend", "skp", "icl",
};

// Only with "all formats". The last two claim any JPEG file.
static constexpr std::string_view rareFormats[] = {
    "wbc", "degas", "neo", "artdir", "dali", "stad", "doodle", "tiny", "zzrough", "spu", "spc", "sps",
    "gfaray", "crg", "trup", "pcp", "bsg", "ish", "aim", "a64", "pi", "cdu", "che", "dol", "drz", "fpt",
    "cwg", "gig", "hed", "cish", "ciph", "cism", "mil", "pmg", "p64", "rp", "sar", "vid", "dd", "koa", "cipt",
    "rpm", "ocp", "gg", "jj", "ami", "fgs", "gcd", "mon", "hir", "gih", "bfli", "fp2", "gun", "geo", "prx",
    "god", "nsr", "pm", "psa", "zxscr", "zxhob", "zxsna", "msx2", "cpc", "hr", "ohir", "otap", "acorn", "icn",
    "ript", "g16", "hrz", "rix", "cut", "pic", "ilab", "msp", "art", "aurora", "qdv", "bob", "mac", "wzl",
    "face", "cmu", "atk", "mgr", "iim", "esm", "fax", "rfa", "rfax", "eyes", "k25", "cmt", "can", "sfax",
    "jtf", "mh", "oaz", "ofx", "sci", "vfx", "fxs", "wfx", "brk", "att", "kfx", "imt", "ncr", "skn", "aces",
    "acc", "cat", "vif", "dcmp", "bfx", "fmf", "cals", "ioca", "pseg", "smp", "lda", "hdru", "c4", "tg4",
    "pwp", "sfw", "cam", "j6i", "kqp", "mcl", "peg", "sj1", "xp0", "esmp", "eif", "411", "dcpy", "pfs", "icd",
    "ct", "imgt", "sir", "kntr", "stx", "st4", "aip", "lcel", "hf", "vit", "q0", "img", "gpb", "star",
    "rawdvr", "pig", "abs", "arf", "vi", "abmp", "cadc", "ppp", "gm", "mrf", "lss", "rlc2", "adex", "hsi",
    "pcl", "blp", "ace", "xyz", "psion3", "psion5", "palm", "teal", "mklg", "mkcf", "prc", "grob", "of", "ti",
    "ngg", "nol", "nlm", "otb", "tim", "tim2", "txc", "map", "fpg", "fmap", "ffpg", "mdl", "wad", "wal", "m8",
    "lif", "gaf", "fsh", "rsb", "mtx", "til", "syj", "dkb", "qrt", "mtv", "ray", "vivid", "cloe", "dbw",
    "vista", "alias", "rle", "avs", "taac", "pxr", "rla", "tdi", "pegs", "sct", "vpb", "tdim", "eidi", "synu",
    "bdr", "wrl", "gbr", "gpat", "gicon", "patps", "abr", "pspp", "pspt", "tub", "pspf", "pspb", "pspm",
    "jbr", "jbf", "rad", "lff", "prisms", "pixi", "lwi", "vort", "avw", "az7", "nifti",
    "mrc", "pd", "fre", "kro", "biorad", "csv", "vicar", "pds", "arn", "nitf", "spot", "sst", "byusir", "imi",
    "viff", "xim", "xim2", "ipl2", "ipl", "aipd", "dta", "dsi", "b16", "v", "bias", "nist", "ingr", "im5",
    "ssi", "fit", "anv", "ce1", "arcib", "tnl", "ecc", "psf", "epa", "winm", "mfrm", "pbt", "oil", "mbig",
    "epsp", "cpat", "cbmf", "qtif", "zbr", "zmf", "kps", "xar", "sdg", "pp4", "pp5", "skf", "qcad", "ipt", "iam",
    "ipn", "hpi", "hta", "b3d", "info", "ifx", "afx", "bms", "sdt", "car", "vob", "pxa", "fff", "pan",
    "bif", "bga", "lvp", "frm2", "fpr", "crd", "pld", "cart", "jig2", "bip", "bum", "tjp", "ssp", "btn",
    "cncd", "cnct", "aphp", "pzp", "tsk", "pps", "ppt", "upst", "upe4", "ipg", "ptg", "prf", "mag", "pgf",
    "pgc", "bld", "fi", "fmag", "apx", "iris", "tile", "cip", "pzl", "pixp", "iss", "iimg", "cvp", "cel",
    "pabx", "pfi", "jig", "pmp", "sif",
};

// These have no header at all.
static constexpr std::string_view headerlessFormats[] = {
    "uyvyi", "uyvy", "yuv411", "yuv422", "yuv444", "raw", "rawe",
};
// clang-format on

namespace {

// The order of these values is the sort order. Headerless formats come last because there is no
// signature by which they could turn a file down.
enum class Group { Common, Rare, Headerless };

// What a format is sorted by: first its group, then its index in that group's list. Smaller values
// are probed earlier.
struct Place {
    Group group;
    size_t position;
    // Null in the map of known names; set in the copy that is made for each row found.
    const ZOV_FORMAT *format;
};

} // namespace

using Places = std::unordered_map<std::string_view, Place>;

// Count is deduced from the array, so a list can grow without a number to update. The keys are
// views of string literals and stay valid.
template <size_t Count>
static void addPlaces(Places *places, Group group, const std::string_view (&names)[Count])
{
    // insert leaves an existing key alone. A name that stands twice keeps its first place, and
    // with the calls in the order below a common place wins over a rare one.
    for (size_t i = 0; i < Count; ++i)
        places->insert({ names[i], { group, i, nullptr } });
}

// Two formats are called "pm"; their descriptions keep the order from depending on the linker.
static bool isBefore(const Place &a, const Place &b)
{
    // The group decides before the position: "png" at index 5 of the common list comes before
    // "wbc" at index 0 of the rare one.
    if (a.group != b.group || a.position != b.position)
        return std::tie(a.group, a.position) < std::tie(b.group, b.position);
    // Formats that no list names all share one position as well, so they too are sorted by
    // description here.
    return std::strcmp(a.format->description, b.format->description) < 0;
}

// This runs at every start.
std::vector<const ZOV_FORMAT *> zovOrderedFormats(bool withRareFormats)
{
    Places known;
    // Room for all names at once spares the map from rehashing while it is filled.
    known.reserve(std::size(commonFormats) + std::size(rareFormats) + std::size(headerlessFormats));
    addPlaces(&known, Group::Common, commonFormats);
    addPlaces(&known, Group::Rare, rareFormats);
    addPlaces(&known, Group::Headerless, headerlessFormats);

    std::vector<Place> places;
    // Each family holds a block of rows and a link to the next family. The order of that chain
    // does not matter, since the places are sorted afterwards.
    for (const ZovFormatFamily *family = ZovFormatFamily::first; family; family = family->next) {
        // A family that names no library needs none. If its library is absent, all its rows are
        // left out, so they are neither probed nor offered for saving.
        if (family->library && !zovCodecIsInstalled(family->library))
            continue;
        for (const ZOV_FORMAT *format = family->rows; format < family->rows + family->count; ++format) {
            // The last valid index of the rare list is its size less one, so the size itself
            // serves as the place behind all listed names.
            const auto found = known.find(format->shortName);
            // A format that no list names goes to the end of the rare ones.
            Place place = found == known.end() ? Place{ Group::Rare, std::size(rareFormats), nullptr } : found->second;
            // The place is a copy, so the two rows called "pm" get the same position but each its
            // own pointer. Writing into the map instead would make the second replace the first.
            place.format = format;
            // Headerless formats stay even without the rare ones. Unlisted formats are dropped
            // along with the rare ones, because they were given that group.
            if (withRareFormats || place.group != Group::Rare)
                places.push_back(place);
        }
    }
    // This must wait until each place has its format, as isBefore reads the descriptions when
    // positions are equal.
    std::sort(places.begin(), places.end(), isBefore);

    // Only pointers to the families' own rows are handed out. zovInit copies the rows before it
    // changes any.
    std::vector<const ZOV_FORMAT *> formats;
    formats.reserve(places.size());
    for (const Place &place : places)
        formats.push_back(place.format);
    return formats;
}
