#include "image/savesettings.h"

#include "core/settingsfields.h"
#include "image/loadoptions.h"
#include "image/zovfrontend.h"

#include <variant>

static void listFields(SettingsFields &fields, SaveSettings &options)
{
    fields.field("keepOriginalDate", options.keepOriginalDate);
    fields.field("keepEXIF", options.keepEXIF);
    fields.field("keepIPTC", options.keepIPTC);
    fields.field("keepXMP", options.keepXMP);
    fields.field("keepICC", options.keepICC);
    fields.field("WebPMethod", options.WebPMethod);
    fields.field("WebPQuality", options.WebPQuality);
    fields.field("WebPFileSize", options.WebPFileSize);
    fields.field("WebPCompress", options.WebPCompress);
    fields.field("WebPStrength", options.WebPStrength);
    fields.field("WebPSharpness", options.WebPSharpness);
    fields.field("WebPPreset", options.WebPPreset);
    fields.field("WebPSharpYuv", options.WebPSharpYuv);
    fields.field("AvifQuality", options.AvifQuality);
    fields.field("AvifFormat", options.AvifFormat);
    fields.field("AvifSpeed", options.AvifSpeed);
    fields.field("JpegXRQuality", options.JpegXRQuality);
    fields.field("JpegXRColorFormat", options.JpegXRColorFormat);
    fields.field("JpegXRFilter", options.JpegXRFilter);
    fields.field("JpegXLLossless", options.JpegXLLossless);
    fields.field("JpegXLQuality", options.JpegXLQuality);
    fields.field("JpegXLEffort", options.JpegXLEffort);
    fields.field("HeicQuality", options.HeicQuality);
    fields.field("JPEGRebuildThumb", options.JPEGRebuildThumb);
    fields.field("useJPEGli", options.useJPEGli);
    fields.field("JPEGQuality", options.JPEGQuality);
    fields.field("JPEGProgressive", options.JPEGProgressive);
    fields.field("JPEGOptimizeHuffmanTable", options.JPEGOptimizeHuffmanTable);
    fields.field("useOriginalJPEGQuality", options.useOriginalJPEGQuality);
    fields.field("JPEGDCTMethod", options.JPEGDCTMethod);
    fields.field("JPEGSubSampling", options.JPEGSubSampling);
    fields.field("JPEGSmoothFactor", options.JPEGSmoothFactor);
    fields.field("useXYB", options.useXYB);
    fields.field("PNGCompressionLevel", options.PNGCompressionLevel);
    fields.field("PNGFilter", options.PNGFilter);
    fields.field("PNGInterlaced", options.PNGInterlaced);
    fields.field("GIFInterlaced", options.GIFInterlaced);
    fields.field("IFFCompress", options.IFFCompress);
    fields.field("PCXCompress", options.PCXCompress);
    fields.field("TGACompress", options.TGACompress);
    fields.field("TGABottomUp", options.TGABottomUp);
    fields.field("SOFTCompress", options.SOFTCompress);
    fields.field("SGICompress", options.SGICompress);
    fields.field("BMPCompress", options.BMPCompress);
    fields.field("OS2Header", options.OS2Header);
    fields.field("HP49Header", options.HP49Header);
    fields.field("GIF87aHeader", options.GIF87aHeader);
    fields.field("TIFFCompress", options.TIFFCompress);
    fields.field("TIFFBinaryCompress", options.TIFFBinaryCompress);
    fields.field("TIFFOnlyOneStrip", options.TIFFOnlyOneStrip);
    fields.field("TIFFQuality", options.TIFFQuality);
    fields.field("PPMInAscii", options.PPMInAscii);
    fields.field("DPXMsbf", options.DPXMsbf);
    fields.field("DPXInRGB", options.DPXInRGB);
    fields.field("PDFBinaryCompress", options.PDFBinaryCompress);
    fields.field("PDFGreyscaleCompress", options.PDFGreyscaleCompress);
    fields.field("PDFColorCompress", options.PDFColorCompress);
    fields.field("PDFJpegQuality", options.PDFJpegQuality);
    fields.field("JP2KMode", options.JP2KMode);
    fields.field("JP2KQuality", options.JP2KQuality);
    fields.field("JP2KRatio", options.JP2KRatio);
    fields.field("JP2KFileSize", options.JP2KFileSize);
    fields.field("RAWOffset", options.RAWOffset);
    fields.field("channelOrder", options.channelOrder);
    fields.field("channelType", options.channelType);
}

static void listOverrides(SettingsFields &fields, SaveSettings &options)
{
    fields.field("__keepOriginalDate", options.keepOriginalDate);
    fields.field("__keepEXIF", options.keepEXIF);
    fields.field("__keepIPTC", options.keepIPTC);
    fields.field("__keepXMP", options.keepXMP);
    fields.field("__keepICC", options.keepICC);
    fields.field("__PCXCompress", options.PCXCompress);
    fields.field("__TIFFCompress", options.TIFFCompress);
    fields.field("__TIFFQuality", options.TIFFQuality);
    fields.field("__TIFFBinaryCompress", options.TIFFBinaryCompress);
    fields.field("__TIFFOnlyOneStrip", options.TIFFOnlyOneStrip);
    fields.field("__PDFBinaryCompress", options.PDFBinaryCompress);
    fields.field("__PDFGreyscaleCompress", options.PDFGreyscaleCompress);
    fields.field("__PDFColorCompress", options.PDFColorCompress);
    fields.field("__PDFJpegQuality", options.PDFJpegQuality);
}

void SaveSettings::readSave(const QString &group, QSettings *settings)
{
    // Copies begin with the program's own options.
    *this = group == "SaveAs" ? LoadOptions::instance()->saveSettings : SaveSettings();
    // Who saves an edited photo hasn't asked for another quality. Exports begin with one of their own.
    useOriginalJPEGQuality |= group == "Save";
    SettingsFields fields(*settings, SettingsFields::Load, group);
    listFields(fields, *this);
    LoadOptions::instance()->useOriginalJPEGQuality = useOriginalJPEGQuality;
}

void SaveSettings::writeSave(const QString &group, QSettings *settings) const
{
    SaveSettings stored = *this;
    SettingsFields fields(*settings, SettingsFields::Save, group);
    listFields(fields, stored);
}

static QVariantMap valuesOf(SaveSettings options)
{
    QVariantMap values;
    SettingsFields fields(&values);
    listFields(fields, options);
    return values;
}

bool SaveSettings::operator==(const SaveSettings &other) const
{
    return valuesOf(*this) == valuesOf(other);
}

void SaveSettings::readOverrides(QSettings *settings)
{
    SettingsFields fields(*settings, SettingsFields::Load);
    listOverrides(fields, *this);
}

void SaveSettings::writeOverrides(QSettings *settings) const
{
    SaveSettings stored = *this;
    SettingsFields fields(*settings, SettingsFields::Save);
    listOverrides(fields, stored);
}

static QByteArray formatName(int formatIndex)
{
    return QByteArray(zovGetFormatName(formatIndex));
}

static void setJpegOptions(const SaveSettings &options, ZOV_SAVE_PARAMS *record, int sourceQuality)
{
    const int jpegli = zovGetFormatIndexByName("jpegli");
    if (options.useJPEGli && zovFormatIsWritable(jpegli))
        record->formatIndex = jpegli;
    record->quality = options.useOriginalJPEGQuality && sourceQuality > 5 ? sourceQuality : options.JPEGQuality;
    record->progressive = options.JPEGProgressive;
    record->jpegSubsampling = options.JPEGSubSampling;
    record->jpegSmoothing = options.JPEGSmoothFactor;
    record->jpegDct = options.JPEGDCTMethod;
    record->useXyb = options.useXYB;
}

static void setJpeg2000Options(const SaveSettings &options, ZOV_SAVE_PARAMS *record)
{
    enum { ByQuality = 1, ByRatio = 2, BySize = 3 };
    const int mode = options.JP2KMode;
    record->quality = mode == ByQuality ? options.JP2KQuality : (mode == ByRatio || mode == BySize) ? 0 : 100;
    record->ratio = mode == ByRatio ? options.JP2KRatio : 0;
    record->sizeTarget = mode == BySize ? options.JP2KFileSize : 0;
}

static void setWebPOptions(const SaveSettings &options, ZOV_SAVE_PARAMS *record)
{
    enum { BySize = 1, Lossless = 2 };
    record->quality = options.WebPMethod == Lossless ? -1 : options.WebPQuality;
    record->sizeTarget = options.WebPMethod == BySize ? options.WebPFileSize : 0;
    record->webpMethod = options.WebPCompress;
    record->webpStrength = options.WebPStrength;
    record->webpSharpness = options.WebPSharpness;
    record->webpPreset = options.WebPPreset;
    record->webpSharpYuv = options.WebPSharpYuv;
}

// The lists in the dialogs leave out a method that the writers know, hence the gaps.
static int pdfCompression(const SaveSettings &options, int pixelType)
{
    if (pixelType == ZOV_BINARY)
        return options.PDFBinaryCompress;
    const int choice = pixelType == ZOV_GREY ? options.PDFGreyscaleCompress : options.PDFColorCompress;
    return choice ? choice + 1 : 0;
}

static int tiffCompression(const SaveSettings &options, int pixelType)
{
    if (pixelType != ZOV_BINARY)
        return options.TIFFCompress;
    return options.TIFFBinaryCompress + (options.TIFFBinaryCompress > 2 ? 1 : 0);
}

void SaveSettings::toZovSaveOptions(
    ZOV_SAVE_PARAMS *record, int formatIndex, int pixelType, int sourceJpegQuality) const
{
    zovSetDefaultSaveParams(record);
    record->formatIndex = formatIndex;
    record->flags = keepICC ? ZOV_SAVE_KEEP_ICC : 0;
    record->keepExif = keepEXIF;
    record->keepIptc = keepIPTC;
    record->keepXmp = keepXMP;
    record->rawOffset = RAWOffset;
    record->rawLayout = channelOrder;
    record->rawColorType = channelType;
    record->hp49Header = HP49Header;
    record->gif87a = GIF87aHeader;
    record->optimizeHuffman = JPEGOptimizeHuffmanTable;
    record->pnmAscii = PPMInAscii;
    record->tiffOneStrip = TIFFOnlyOneStrip;
    record->dpxInRgb = DPXInRGB;
    record->dpxByteOrder = DPXMsbf ? 2 : 0;

    const QByteArray format = formatName(formatIndex);
    if (format == "jpeg" || format == "jpegli") {
        setJpegOptions(*this, record, sourceJpegQuality);
    } else if (format == "jp2") {
        setJpeg2000Options(*this, record);
    } else if (format == "webp") {
        setWebPOptions(*this, record);
    } else if (format == "png") {
        record->pngLevel = PNGCompressionLevel;
        record->pngFilter = PNGFilter;
        record->progressive = PNGInterlaced;
    } else if (format == "tiff") {
        record->compression = tiffCompression(*this, pixelType);
        record->quality = TIFFQuality;
    } else if (format == "pdf") {
        record->compression = pdfCompression(*this, pixelType);
        record->quality = PDFJpegQuality;
    } else if (format == "jxr") {
        record->quality = JpegXRQuality;
        record->jxrColorFormat = JpegXRColorFormat;
        record->jxrOverlap = JpegXRFilter;
    } else if (format == "jpegxl") {
        record->quality = JpegXLLossless ? 100 : JpegXLQuality;
        record->jxlEffort = JpegXLEffort;
    } else if (format == "avif") {
        record->quality = AvifQuality;
        record->avifFormat = AvifFormat;
        record->avifSpeed = AvifSpeed;
    } else if (format == "tga") {
        record->compression = TGACompress;
        record->bottomUp = TGABottomUp;
    } else if (format == "bmp") {
        record->compression = BMPCompress;
        record->os2Header = OS2Header;
    } else if (format == "gif") {
        record->progressive = GIFInterlaced;
    } else if (format == "iff") {
        record->compression = IFFCompress;
    } else if (format == "soft") {
        record->compression = SOFTCompress;
    } else if (format == "sgi") {
        record->compression = SGICompress;
    } else if (format == "pcx" || format == "dcx") {
        record->compression = PCXCompress;
    } else if (format == "heic") {
        record->quality = HeicQuality;
    } else if (format == "guetzli") {
        record->quality = JPEGQuality;
    } else if (format == "iwc" || format == "wic") {
        record->quality = IWCQuality;
    } else if (format == "fpx") {
        record->quality = FPXQuality;
    } else if (format == "wlm") {
        record->quality = WLMQuality;
    } else if (format == "wmp") {
        record->quality = WMPQuality;
    } else if (format == "ecw") {
        record->ratio = ECWRatio;
    }
}

void SaveSettings::toZovSaveOptionsEx(
    ZOV_SAVE_PARAMS *record, int formatIndex, int pixelType, int sourceJpegQuality) const
{
    toZovSaveOptions(record, formatIndex, pixelType, sourceJpegQuality);
    record->keepDate = keepOriginalDate;
    record->rebuildThumbnail = JPEGRebuildThumb;
}

bool ZOV::hasWriteOptions(int formatIndex)
{
    static const QList<QByteArray> formats = { "bmp", "gif", "jp2", "jpeg", "guetzli", "jpegli", "pcx", "pdf", "png",
        "tga", "tiff", "webp", "heic", "avif", "jpegxl", "jxr" };
    return formats.contains(formatName(formatIndex));
}

namespace {

using S = SaveSettings;

struct ScriptParameter {
    const char *name;
    std::variant<bool S::*, int S::*, uint S::*> field;
};
using ScriptParameters = QVector<ScriptParameter>;

const char commonEntryName[] = "formats_settings";

ScriptParameters scriptParameters(const QString &entryName)
{
    static const ScriptParameters jpeg = { { "quality", &S::JPEGQuality }, { "progressive", &S::JPEGProgressive },
        { "optimizeHuffman", &S::JPEGOptimizeHuffmanTable }, { "rebuildThumb", &S::JPEGRebuildThumb },
        { "orgQuality", &S::useOriginalJPEGQuality }, { "DCTMethod", &S::JPEGDCTMethod },
        { "subSampling", &S::JPEGSubSampling }, { "smoothFactor", &S::JPEGSmoothFactor } };
    static const QHash<QString, ScriptParameters> table = {
        { commonEntryName,
            { { "keepEXIF", &S::keepEXIF }, { "keepICC", &S::keepICC }, { "keepIPTC", &S::keepIPTC },
                { "keepXMP", &S::keepXMP } } },
        { "iff", { { "compress", &S::IFFCompress } } },
        { "soft", { { "compress", &S::SOFTCompress } } },
        { "sgi", { { "compress", &S::SGICompress } } },
        { "bmp", { { "compress", &S::BMPCompress }, { "hdrOS2", &S::OS2Header } } },
        { "gif", { { "interlaced", &S::GIFInterlaced }, { "hdr87a", &S::GIF87aHeader } } },
        { "jp2",
            { { "mode", &S::JP2KMode }, { "quality", &S::JP2KQuality }, { "ratio", &S::JP2KRatio },
                { "fileSize", &S::JP2KFileSize } } },
        { "webp",
            { { "method", &S::WebPMethod }, { "quality", &S::WebPQuality }, { "filesize", &S::WebPFileSize },
                { "compress", &S::WebPCompress }, { "strength", &S::WebPStrength }, { "sharpness", &S::WebPSharpness },
                { "preset", &S::WebPPreset }, { "sharpyuv", &S::WebPSharpYuv } } },
        { "jxr",
            { { "quality", &S::JpegXRQuality }, { "colorFormat", &S::JpegXRColorFormat },
                { "filter", &S::JpegXRFilter } } },
        { "jpegxl",
            { { "quality", &S::JpegXLQuality }, { "lossless", &S::JpegXLLossless }, { "effort", &S::JpegXLEffort } } },
        { "heic", { { "quality", &S::HeicQuality } } },
        { "avif", { { "quality", &S::AvifQuality }, { "format", &S::AvifFormat }, { "speed", &S::AvifSpeed } } },
        { "jpeg", ScriptParameters{ { "useJPEGli", &S::useJPEGli } } + jpeg },
        { "jpegli", jpeg + ScriptParameters{ { "useXYB", &S::useXYB } } },
        { "pcx", { { "compress", &S::PCXCompress } } },
        { "pdf",
            { { "compress", &S::PDFColorCompress }, { "compressGrey", &S::PDFGreyscaleCompress },
                { "compressBW", &S::PDFBinaryCompress }, { "quality", &S::PDFJpegQuality } } },
        { "png",
            { { "level", &S::PNGCompressionLevel }, { "interlaced", &S::PNGInterlaced },
                { "filter", &S::PNGFilter } } },
        { "tga", { { "compress", &S::TGACompress }, { "bottomUp", &S::TGABottomUp } } },
        { "tiff",
            { { "compress", &S::TIFFCompress }, { "quality", &S::TIFFQuality },
                { "compressBW", &S::TIFFBinaryCompress }, { "oneStrip", &S::TIFFOnlyOneStrip } } },
    };
    return table.value(entryName);
}

ScriptEntry scriptEntry(const SaveSettings &options, const QString &name)
{
    ScriptEntry entry;
    entry.name = name;
    if (name == "jpegli")
        entry.params.add("useJPEGli", true);
    for (const ScriptParameter &parameter : scriptParameters(name))
        std::visit([&](auto field) { entry.params.add(parameter.name, options.*field); }, parameter.field);
    return entry;
}

} // namespace

QList<ScriptEntry> SaveSettings::toParams() const
{
    QList<ScriptEntry> entries;
    for (int index = 0; index < zovGetNumberOfFormats(); ++index) {
        if (ZOV::hasWriteOptions(index))
            entries.append(formatOptions(index));
    }
    entries.append(scriptEntry(*this, commonEntryName));
    return entries;
}

ScriptEntry SaveSettings::formatOptions(int formatIndex) const
{
    return scriptEntry(*this, QString::fromLatin1(formatName(formatIndex)));
}

bool SaveSettings::fromParams(const QString &name, const ProcessParams &params)
{
    const ScriptParameters parameters = scriptParameters(name);
    for (const ScriptParameter &parameter : parameters) {
        const QVariant value = params.value(parameter.name);
        const auto assign = [&](auto field) { this->*field = value.value<std::decay_t<decltype(this->*field)>>(); };
        if (value.isValid())
            std::visit(assign, parameter.field);
    }
    return !parameters.isEmpty();
}
