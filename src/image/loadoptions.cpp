#include "image/loadoptions.h"

#include "core/appsettings.h"
#include "core/extensions.h"
#include "core/settingsfields.h"
#include "image/zovfrontend.h"

static void listFields(SettingsFields &fields, LoadOptions &options)
{
    fields.field("useAlpha", options.useAlpha);
    fields.field("useEmbeddedThumb", options.useEmbeddedThumb);
    fields.field("useOrgIfSmaller", options.useOrgIfSmaller);
    fields.field("useHighQuality", options.useHighQuality);
    fields.field("useSharpen", options.useSharpen);
    fields.field("sharpen", options.sharpen);
    fields.field("useGamma", options.useGamma);
    fields.field("gamma", options.gamma);
    fields.field("noReadError", options.noReadError);
    fields.field("useEXIFRotation", options.useEXIFRotation);
    fields.field("useEXIFDpi", options.useEXIFDpi);
    fields.field("useICCProfile", options.useICCProfile);
    fields.field("useSystemICC", options.useSystemICC);
    fields.field("ICCRGBDefault", options.ICCRGBDefault);
    fields.field("ICCCMYKDefault", options.ICCCMYKDefault);
    fields.field("ICCIntent", options.ICCIntent);
    fields.field("ICCBPC", options.ICCBPC);
    fields.field("ICCProfile", options.ICCProfile);
    fields.field("ICCRGBDefaultProfile", options.ICCRGBDefaultProfile);
    fields.field("ICCCMYKDefaultProfile", options.ICCCMYKDefaultProfile);
    fields.field("composeWithTrans", options.composeWithTrans);
    fields.field("composeWithAlpha", options.composeWithAlpha);
    fields.field("JPEGDCT", options.JPEGDCT);
    fields.field("PCDBase", options.PCDBase);
    fields.field("GrobBpp", options.GrobBpp);
    fields.field("WMFHighRes", options.WMFHighRes);
    fields.field("PDFDpi", options.PDFDpi);
    fields.field("PDFPageSize", options.PDFPageSize);
    fields.field("PDFCIE", options.PDFCIE);
    fields.field("ICOIn32bits", options.ICOIn32bits);
    fields.field("RAWFlag", options.RAWFlag);
    fields.field("RAWViewingFlag", options.RAWViewingFlag);
    fields.field("RAWAutoBalance", options.RAWAutoBalance);
    fields.field("RAWCameraBalance", options.RAWCameraBalance);
    fields.field("RAWAutoBrightness", options.RAWAutoBrightness);
    fields.field("RAWColorMatrix", options.RAWColorMatrix);
    fields.field("RAWsRGB", options.RAWsRGB);
    fields.field("EXRGamma", options.EXRGamma);
    fields.field("HDRGamma", options.HDRGamma);
    fields.field("DPXInRGB", options.DPXInRGB);
    fields.field("PSDFixAlpha", options.PSDFixAlpha);
    fields.field("FITSMode", options.FITSMode);
    fields.field("YUVWidth", options.YUVWidth);
    fields.field("YUVHeight", options.YUVHeight);
    fields.field("YUVOffset", options.YUVOffset);
    fields.field("RAWBpp", options.RAWBpp);
    fields.field("RAWWidth", options.RAWWidth);
    fields.field("RAWHeight", options.RAWHeight);
    fields.field("RAWOffset", options.RAWOffset);
    fields.field("channelOrder", options.channelOrder);
    fields.field("channelType", options.channelType);
    fields.field("byteOrder", options.byteOrder);
    fields.field("videoFrameP", options.videoFrameP);
    fields.readOnly("GIFFullLoading", options.GIFFullLoading);
}

void LoadOptions::read(const QString &group, QSettings *settings)
{
    LoadOptions stored;
    stored.saveSettings = saveSettings;
    stored.copySettings = copySettings;
    stored.useOriginalJPEGQuality = useOriginalJPEGQuality;
    SettingsFields fields(*settings, SettingsFields::Load, group);
    listFields(fields, stored);
    *this = stored;
}

void LoadOptions::write(const QString &group, QSettings *settings) const
{
    LoadOptions stored = *this;
    SettingsFields fields(*settings, SettingsFields::Save, group);
    listFields(fields, stored);
}

void LoadOptions::setSaveSettings(const SaveSettings &chosen)
{
    if (chosen == saveSettings)
        return;
    const SaveSettings before = std::exchange(saveSettings, chosen), ofCopies = std::exchange(copySettings, chosen);
    // Who sets another quality hasn't asked for copies that tell more.
    for (bool SaveSettings::*kind : { &SaveSettings::keepEXIF, &SaveSettings::keepIPTC, &SaveSettings::keepXMP }) {
        if (chosen.*kind == before.*kind)
            copySettings.*kind = ofCopies.*kind;
    }
}

static QVariantMap valuesOf(LoadOptions options)
{
    QVariantMap values;
    SettingsFields fields(&values);
    listFields(fields, options);
    return values;
}

bool LoadOptions::readLike(const LoadOptions &other) const
{
    return valuesOf(*this) == valuesOf(other);
}

static QSize pageSizeInPoints(int choice)
{
    static const QSize sizes[]
        = { { 0, 0 }, { 792, 1224 }, { 2380, 3368 }, { 1684, 2380 }, { 1190, 1684 }, { 842, 1190 }, { 595, 842 },
              { 421, 595 }, { 709, 1002 }, { 501, 709 }, { 1224, 792 }, { 612, 1008 }, { 612, 792 }, { 612, 792 } };
    return sizes[choice >= 0 && choice < int(std::size(sizes)) ? choice : 0];
}

static char *duplicatePath(const QString &path)
{
    return path.isEmpty() ? nullptr : zovStrDup(QFile::encodeName(path).constData());
}

static void setProfiles(const LoadOptions &options, ZOV_LOAD_PARAMS *record, bool convert)
{
    record->iccFlags |= ZOV_ICC_USE;
    record->iccIntent = options.ICCIntent;
    record->blackPoint = options.ICCBPC;
    record->outputProfile = duplicatePath(options.useSystemICC ? AppSettings::displayProfile() : options.ICCProfile);
    if (convert) {
        record->iccFlags |= ZOV_ICC_CONVERT;
        record->rgbChoice = options.ICCRGBDefault;
        record->rgbProfile = duplicatePath(options.ICCRGBDefaultProfile);
    }
    const bool standardCmyk = options.ICCCMYKDefault == 1;
    record->cmykChoice = standardCmyk ? 2 : options.ICCCMYKDefault;
    record->cmykProfile = duplicatePath(standardCmyk ? ZOV::defaultCmykProfilePath() : options.ICCCMYKDefaultProfile);
}

void LoadOptions::toLoadParams(ZOV_LOAD_PARAMS *record, int formatIndex, bool convertIcc) const
{
    zovSetDefaultLoadParams(record);
    record->flags |= ZOV_LOAD_COMMENT | ZOV_LOAD_ESTIMATE_QUALITY | (noReadError ? ZOV_LOAD_ACCEPT_DAMAGED : 0);
    record->formatIndex = formatIndex;
    record->linePadding = 4;
    record->composeTransparency = composeWithTrans;
    record->composeAlpha = composeWithAlpha;

    record->rawBitsPerPixel = RAWBpp;
    record->rawWidth = RAWWidth;
    record->rawHeight = RAWHeight;
    record->rawLayout = channelOrder;
    record->rawColorType = channelType;
    record->rawByteOrder = byteOrder == 0; // "LSBF" in its list

    record->rawAutoBalance = RAWAutoBalance;
    record->rawCameraBalance = RAWCameraBalance;
    record->rawBrightness = 1.0f;
    record->rawColorMatrix = RAWColorMatrix;
    record->rawAutoBrightness = RAWAutoBrightness;
    record->rawSrgb = RAWsRGB;

    record->pcdBase = PCDBase;
    record->grobBpp = GrobBpp + 1;
    record->wmfHighRes = WMFHighRes;
    record->exrGamma = float(EXRGamma);
    record->hdrGamma = float(HDRGamma);
    record->dpxInRgb = DPXInRGB;
    record->psdFixAlpha = PSDFixAlpha;
    record->fitsMode = FITSMode;
    record->jpegDct = JPEGDCT;
    record->icoIn32Bits = ICOIn32bits;

    const QSize page = pageSizeInPoints(PDFPageSize);
    record->pdfDpi = PDFDpi;
    record->pdfPageWidth = page.width();
    record->pdfPageHeight = page.height();
    record->pdfCie = PDFCIE;

    if (useICCProfile)
        setProfiles(*this, record, convertIcc);
}

static bool isYuvFile(const QString &path, int formatIndex)
{
    return hasExtension(path, { "uyvy", "uyvyi", "yuv411", "yuv422", "yuv444" })
        || (formatIndex == -1 && hasExtension(path, { "yuv" }));
}

void LoadOptions::prepareLoadParams(
    const QString &path, ZOV_LOAD_PARAMS *record, int formatIndex, bool viewing, bool convertIcc) const
{
    toLoadParams(record, formatIndex, convertIcc);
    const bool yuv = isYuvFile(path, formatIndex);
    record->rawWidth = yuv ? YUVWidth : RAWWidth;
    record->rawHeight = yuv ? YUVHeight : RAWHeight;
    record->rawOffset = yuv ? YUVOffset : RAWOffset;
    LoadParams::setRawMode(path, viewing ? RAWViewingFlag : RAWFlag, record);
    if (viewing)
        record->flags |= ZOV_LOAD_RAW_PREVIEW; // where nothing else can be shown
}
