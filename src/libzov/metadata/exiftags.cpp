/*
 * Gives EXIF tags their English names, turns coded values into words and replaces the names with
 * translations read from a text file. exifFindTag picks a fixed table by the kind of directory and
 * returns a row; the row's words go to exifWord, its label to exifTranslate. The translations live
 * in one process-wide set behind a mutex. The order of calls is to set the path, load, then
 * translate; before loading, or for a label that the file lacks, exifTranslate returns the English
 * label. Freeing the labels starts that order again from the path.
 */
#include "libzov/metadata/exiftags.h"

#include <cstring>
#include <fstream>
#include <mutex>
#include <unordered_map>

// Shared by tags 296 and 41488. Like the other word lists, it is made of pairs of number, "=" and
// word, split by "|", which exifWord takes apart by position.
static const char resolutionUnits[] = "1=None|2=Inch|3=Centimeter|4=Millimeter|5=Micrometer";
static const char softOrHard[] = "0=Normal|1=Soft|2=Hard";

// clang-format off
static const ExifTagName imageTags[] = {
    { 254, "New Subfile Type" }, { 256, "Image Width" }, { 257, "Image Height" }, { 258, "Bits Per Sample" },
    { 259, "Compression", "1=Uncompressed|5=LZW|6=JPEG|7=JPEG|8=Deflate|32773=PackBits" },
    { 262, "Photometric Interpretation", "0=White is zero|1=Black is zero|2=RGB|3=Palette|5=CMYK|6=YCbCr|8=CIE Lab" },
    { 269, "Document Name" }, { 270, "Image Description" }, { 271, "Make" }, { 272, "Model" }, { 273, "Strip Offsets" },
    { 274, "Orientation",
      "1=Top-left|2=Top-right|3=Bottom-right|4=Bottom-left|5=Left-top|6=Right-top|7=Right-bottom|8=Left-bottom" },
    { 277, "Samples Per Pixel" }, { 278, "Rows Per Strip" }, { 279, "Strip Byte Counts" },
    { 282, "X Resolution" }, { 283, "Y Resolution" }, { 284, "Planar Configuration", "1=Chunky|2=Planar" },
    { 285, "Page Name" }, { 286, "X Position" }, { 287, "Y Position" }, { 296, "Resolution Unit", resolutionUnits },
    { 301, "Transfer Function" }, { 305, "Software" }, { 306, "Date Modified" }, { 315, "Artist" },
    { 316, "Host Computer" }, { 318, "White Point" }, { 319, "Primary Chromaticities" },
    { 513, "Thumbnail Offset" }, { 514, "Thumbnail Length" }, { 529, "YCbCr Coefficients" },
    { 530, "YCbCr Subsampling" }, { 531, "YCbCr Positioning", "1=Centered|2=Co-sited" },
    { 532, "Reference Black White" }, { 18246, "Rating" }, { 18249, "Rating Percent" }, { 33432, "Copyright" },
    { 33434, "Exposure Time" }, { 33437, "F-Number" },
    { 34850, "Exposure Program", "0=Not defined|1=Manual|2=Normal program|3=Aperture priority|4=Shutter priority|"
      "5=Creative program|6=Action program|7=Portrait mode|8=Landscape mode" },
    { 34852, "Spectral Sensitivity" }, { 34855, "ISO Speed Ratings" }, { 34856, "OECF" }, { 34858, "Time Zone Offset" },
    { 34864, "Sensitivity Type", "0=Unknown|1=Standard output sensitivity|2=Recommended exposure index|3=ISO speed" },
    { 34865, "Standard Output Sensitivity" }, { 34866, "Recommended Exposure Index" }, { 34867, "ISO Speed" },
    { 36864, "EXIF Version" }, { 36867, "Date Taken" }, { 36868, "Date Digitized" }, { 36880, "Offset Time" },
    { 36881, "Offset Time Original" }, { 36882, "Offset Time Digitized" }, { 37121, "Components Configuration" },
    { 37122, "Compressed Bits Per Pixel" }, { 37377, "Shutter Speed" }, { 37378, "Aperture" }, { 37379, "Brightness" },
    { 37380, "Exposure Bias" }, { 37381, "Max Aperture" }, { 37382, "Subject Distance" },
    { 37383, "Metering Mode",
      "0=Unknown|1=Average|2=Center weighted average|3=Spot|4=Multi-spot|5=Pattern|6=Partial|255=Other" },
    { 37384, "Light Source", "0=Unknown|1=Daylight|2=Fluorescent|3=Tungsten|4=Flash|9=Fine weather|10=Cloudy weather|"
      "11=Shade|12=Daylight fluorescent|13=Day white fluorescent|14=Cool white fluorescent|15=White fluorescent|"
      "16=Warm white fluorescent|17=Standard light A|18=Standard light B|19=Standard light C|20=D55|21=D65|22=D75|"
      "23=D50|24=ISO studio tungsten|255=Other" },
    { 37385, "Flash" }, { 37386, "Focal Length" }, { 37393, "Image Number" }, { 37396, "Subject Area" },
    { 37500, "Maker Note" }, { 37510, "User Comment" }, { 37520, "Subsecond Time" },
    { 37521, "Subsecond Time Original" }, { 37522, "Subsecond Time Digitized" }, { 37888, "Temperature" },
    { 37889, "Humidity" }, { 37890, "Pressure" }, { 37891, "Water Depth" }, { 37892, "Acceleration" },
    { 37893, "Camera Elevation Angle" }, { 40091, "XP Title" }, { 40092, "XP Comment" }, { 40093, "XP Author" },
    { 40094, "XP Keywords" }, { 40095, "XP Subject" }, { 40960, "FlashPix Version" },
    { 40961, "Color Space", "1=sRGB|2=Adobe RGB|65535=Uncalibrated" },
    { 40962, "EXIF Image Width" }, { 40963, "EXIF Image Height" }, { 40964, "Related Sound File" },
    { 41483, "Flash Energy" }, { 41484, "Spatial Frequency Response" }, { 41486, "Focal Plane X Resolution" },
    { 41487, "Focal Plane Y Resolution" }, { 41488, "Focal Plane Resolution Unit", resolutionUnits },
    { 41492, "Subject Location" }, { 41493, "Exposure Index" },
    { 41495, "Sensing Method", "1=Not defined|2=One-chip color area sensor|3=Two-chip color area sensor|"
      "4=Three-chip color area sensor|5=Color sequential area sensor|7=Trilinear sensor|"
      "8=Color sequential linear sensor" },
    { 41728, "File Source", "0=Others|1=Transparency scanner|2=Reflection scanner|3=Digital still camera" },
    { 41729, "Scene Type", "1=Directly photographed" }, { 41730, "CFA Pattern" },
    { 41985, "Custom Rendered", "0=Normal process|1=Custom process" },
    { 41986, "Exposure Mode", "0=Auto exposure|1=Manual exposure|2=Auto bracket" },
    { 41987, "White Balance", "0=Auto white balance|1=Manual white balance" },
    { 41988, "Digital Zoom Ratio" }, { 41989, "Focal Length In 35mm Film" },
    { 41990, "Scene Capture Type", "0=Standard|1=Landscape|2=Portrait|3=Night scene" },
    { 41991, "Gain Control", "0=None|1=Low gain up|2=High gain up|3=Low gain down|4=High gain down" },
    { 41992, "Contrast", softOrHard }, { 41993, "Saturation", "0=Normal|1=Low saturation|2=High saturation" },
    { 41994, "Sharpness", softOrHard }, { 41995, "Device Setting Description" },
    { 41996, "Subject Distance Range", "0=Unknown|1=Macro|2=Close view|3=Distant view" },
    { 42016, "Image Unique ID" }, { 42032, "Camera Owner Name" }, { 42033, "Body Serial Number" },
    { 42034, "Lens Specification" }, { 42035, "Lens Make" }, { 42036, "Lens Model" }, { 42037, "Lens Serial Number" },
    { 42080, "Composite Image", "0=Unknown|1=Not composite|2=General composite|3=Composed while shooting" },
    { 42240, "Gamma" }, { 50341, "Print Image Matching" },
};

// These numbers overlap those of the interoperability table: 1 is the latitude reference here and
// the interoperability index there. A tag number therefore has a meaning only together with the
// kind of its directory.
static const ExifTagName gpsTags[] = {
    { 0, "GPS Version" }, { 1, "Latitude Reference" }, { 2, "Latitude" }, { 3, "Longitude Reference" },
    { 4, "Longitude" }, { 5, "Altitude Reference", "0=Above sea level|1=Below sea level" }, { 6, "Altitude" },
    { 7, "Time Stamp" }, { 8, "Satellites" }, { 9, "Status" }, { 10, "Measure Mode" }, { 11, "Degree Of Precision" },
    { 12, "Speed Reference" }, { 13, "Speed" }, { 14, "Track Reference" }, { 15, "Track" },
    { 16, "Image Direction Reference" }, { 17, "Image Direction" }, { 18, "Map Datum" },
    { 19, "Destination Latitude Reference" }, { 20, "Destination Latitude" }, { 21, "Destination Longitude Reference" },
    { 22, "Destination Longitude" }, { 23, "Destination Bearing Reference" }, { 24, "Destination Bearing" },
    { 25, "Destination Distance Reference" }, { 26, "Destination Distance" }, { 27, "Processing Method" },
    { 28, "Area Information" }, { 29, "Date Stamp" },
    { 30, "Differential", "0=Without correction|1=Correction applied" }, { 31, "Horizontal Positioning Error" },
};

static const ExifTagName interopTags[] = {
    { 1, "Interoperability Index" }, { 2, "Interoperability Version" }, { 4096, "Related Image File Format" },
    { 4097, "Related Image Width" }, { 4098, "Related Image Height" },
};
// clang-format on

template <size_t Count>
static const ExifTagName *findIn(const ExifTagName (&table)[Count], int tag)
{
    // A plain scan from the top, so the rows need no order; if a tag were listed twice, the first
    // row would win. The result points into a static table, so it stays valid for the whole run
    // and must not be freed.
    for (const ExifTagName &row : table) {
        if (row.tag == tag)
            return &row;
    }
    return nullptr;
}

const ExifTagName *exifFindTag(int kind, int tag)
{
    if (kind == ZOV_IFD_GPS)
        return findIn(gpsTags, tag);
    // Any kind other than GPS and interoperability uses the image table, which holds image and
    // photo tags together. A new kind with its own numbering needs a branch here, or its tags
    // would get image names.
    return kind == ZOV_IFD_INTEROP ? findIn(interopTags, tag) : findIn(imageTags, tag);
}

// Walks the list pair by pair without copying it. For "1=None|2=Inch" and the value 2, the first
// pass reads 1, measures a word of 4 characters and moves on to "2=Inch"; the second reads 2 and
// returns "Inch". The value 9 runs to the end and comes back as "9". A null list gives the number
// at once.
std::string exifWord(const char *words, int64_t value)
{
    while (words && *words) {
        char *word;
        const long number = strtol(words, &word, 10);
        // strtol leaves the pointer on the "=", and the increment passes that character unchecked,
        // so a pair without its "=" would throw the walk out of step.
        const size_t length = strcspn(++word, "|");
        if (number == value)
            return { word, length };
        // The comparison adds 1 for a "|" and 0 at the end of the string, so the walk stops on the
        // terminating zero instead of stepping past it.
        words = word + length + (word[length] == '|');
    }
    return std::to_string(value);
}

// The lock guards the other members, and each function below holds it for its whole body. The
// mutex is not recursive: one of these functions must not call another.
static struct {
    std::mutex lock;
    std::string path;
    bool loaded = false;
    std::unordered_map<std::string, std::string> translations;
} labels;

// Only stores the path; null clears it. Once labels are loaded a new path has no effect until
// zovExifFreeLabels has run, and as that clears the path too, it must come before this call.
void zovExifSetLabelFile(const char *path)
{
    const std::lock_guard<std::mutex> guard(labels.lock);
    labels.path = path ? path : "";
}

void zovExifLoadLabels()
{
    const std::lock_guard<std::mutex> guard(labels.lock);
    // Makes repeated calls cheap, as zovExifParse calls this on each parse. Without a path the
    // flag stays false, so a path set later is still read.
    if (labels.loaded || labels.path.empty())
        return;
    // Set before the file is opened, so a missing file is tried once and not again on each parse.
    labels.loaded = true;
    std::ifstream file(labels.path);
    for (std::string line; std::getline(file, line);) {
        // Files with CRLF line ends may leave a "\r" here. On an empty line the search gives npos,
        // and npos + 1 wraps to 0, which is a valid position for erase.
        line.erase(line.find_last_not_of('\r') + 1);
        const size_t equals = line.find('=');
        // The split is at the first "=", so a translation may contain more of them but a label may
        // not. A line such as "Make=" is skipped, which keeps the English label instead of showing
        // a blank one. Of two lines for the same label the later one wins.
        if (equals != std::string::npos && equals + 1 < line.size())
            labels.translations[line.substr(0, equals)] = line.substr(equals + 1);
    }
}

void zovExifFreeLabels()
{
    const std::lock_guard<std::mutex> guard(labels.lock);
    labels.path.clear();
    labels.translations.clear();
    labels.loaded = false;
}

// The English label is the key, so rewording one in the tables cuts it off from its line in
// existing label files. The result is a copy made under the lock and outlives zovExifFreeLabels.
// The label must not be null.
std::string exifTranslate(const char *label)
{
    const std::lock_guard<std::mutex> guard(labels.lock);
    const auto found = labels.translations.find(label);
    return found == labels.translations.end() ? label : found->second;
}
