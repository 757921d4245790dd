// The user's load preferences, and the save preferences behind them. A copyable value. Members are spelled like their
// settings keys.
#pragma once

#include "core/jobsettings.h"
#include "image/savesettings.h"

class LoadOptions : public SettingsRecord<LoadOptions> {
public:
    enum RawMode { RawEmbeddedPreview = 0, RawHalfSize = 1, RawFullSize = 2 };

    void read(const QString &group, QSettings *settings);
    void write(const QString &group, QSettings *settings) const;

    // What Settings says holds for copies, too, until the next choice for one.
    void setSaveSettings(const SaveSettings &chosen);

    // Whether both have every picture read alike.
    bool readLike(const LoadOptions &other) const;

    // The record gets profile paths of its own, so it should be the one inside a LoadParams, and
    // must not hold any yet.
    void toLoadParams(ZOV_LOAD_PARAMS *record, int formatIndex, bool convertIcc) const;
    // The same, plus what depends on the kind of file.
    void prepareLoadParams(
        const QString &path, ZOV_LOAD_PARAMS *record, int formatIndex, bool viewing, bool convertIcc) const;

    bool useAlpha = true;
    bool useEmbeddedThumb = true;
    bool useOrgIfSmaller = false;
    bool useHighQuality = true;
    bool useSharpen = false;
    int sharpen = 50;
    bool useGamma = false;
    double gamma = 1.0;
    bool noReadError = false;
    bool useEXIFRotation = true;
    bool useEXIFDpi = true;
    bool useICCProfile = true;
    bool useSystemICC = false;
    int ICCRGBDefault = 0;
    int ICCCMYKDefault = 1;
    int ICCIntent = 1;
    bool ICCBPC = false;
    QString ICCProfile;
    QString ICCRGBDefaultProfile;
    QString ICCCMYKDefaultProfile;
    bool composeWithTrans = false;
    bool composeWithAlpha = false;
    int JPEGDCT = 0;
    int PCDBase = 2;
    int GrobBpp = 0;
    bool WMFHighRes = false;
    int PDFDpi = 72;
    int PDFPageSize = 0;
    bool PDFCIE = false;
    bool ICOIn32bits = false;
    int RAWFlag = 2;
    int RAWViewingFlag = 0;
    bool RAWAutoBalance = true;
    bool RAWCameraBalance = true; // where the file tells it, else the automatic one
    bool RAWAutoBrightness = true;
    bool RAWColorMatrix = true;
    bool RAWsRGB = true;
    double EXRGamma = 2.2;
    double HDRGamma = 2.2;
    bool DPXInRGB = true;
    bool PSDFixAlpha = false;
    int FITSMode = 0;
    int YUVWidth = 720;
    int YUVHeight = 576;
    int YUVOffset = 0;
    int RAWBpp = 24;
    int RAWWidth = 256;
    int RAWHeight = 256;
    int RAWOffset = 0;
    int channelOrder = 0;
    int channelType = 0;
    int byteOrder = 0;
    bool GIFFullLoading = false;
    int videoFrameP = 0;
    bool useOriginalJPEGQuality = false; // mirrors the save setting; has no key of its own

    SaveSettings saveSettings;
    // What was chosen last beside the name of a new file. The user's photos are never written over with that.
    SaveSettings copySettings;
};
