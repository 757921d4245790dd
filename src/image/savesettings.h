// The user's save preferences: which metadata to keep, and the options of every writer. A plain
// value; the process-wide ones are in LoadOptions. Members are spelled like their keys.
#pragma once

#include "core/processparams.h"
#include "libzov/core/zov.h"

class QSettings;

class SaveSettings {
public:
    void readSave(const QString &group, QSettings *settings);
    void writeSave(const QString &group, QSettings *settings) const;
    bool operator==(const SaveSettings &other) const; // in all that is stored
    // The few "__" keys that the user has set in the multi-page dialog, in its own, already open group.
    void readOverrides(QSettings *settings);
    void writeOverrides(QSettings *settings) const;

    void toZovSaveOptions(ZOV_SAVE_PARAMS *record, int formatIndex, int pixelType, int sourceJpegQuality) const;
    // Also sets the two bytes that only the front end reads: keep date, rebuild thumbnail.
    void toZovSaveOptionsEx(ZOV_SAVE_PARAMS *record, int formatIndex, int pixelType, int sourceJpegQuality) const;

    // The form that batch scripts carry.
    QList<ScriptEntry> toParams() const;
    ScriptEntry formatOptions(int formatIndex) const;
    // False for a name that has no options.
    bool fromParams(const QString &name, const ProcessParams &params);

    bool keepOriginalDate = true;
    bool keepEXIF = true;
    bool keepIPTC = true;
    bool keepXMP = true;
    bool keepICC = true;
    int WebPMethod = 0;
    int WebPQuality = 80;
    uint WebPFileSize = 128;
    int WebPCompress = 4;
    int WebPStrength = 60;
    int WebPSharpness = 0;
    int WebPPreset = 0;
    bool WebPSharpYuv = false;
    int AvifQuality = 80;
    int AvifFormat = 0;
    int AvifSpeed = 5;
    int JpegXRQuality = 80;
    int JpegXRColorFormat = 0;
    int JpegXRFilter = 0;
    bool JpegXLLossless = true;
    int JpegXLQuality = 80;
    int JpegXLEffort = 3; // seconds instead of minutes, for files that are 2 % larger
    int HeicQuality = 80;
    bool JPEGRebuildThumb = true;
    bool useJPEGli = false;
    int JPEGQuality = 85;
    bool JPEGProgressive = false;
    bool JPEGOptimizeHuffmanTable = true;
    bool useOriginalJPEGQuality = false;
    int JPEGDCTMethod = 2;
    int JPEGSubSampling = 2;
    int JPEGSmoothFactor = 0;
    bool useXYB = false;
    int PNGCompressionLevel = 9;
    int PNGFilter = 0;
    bool PNGInterlaced = false;
    bool GIFInterlaced = false;
    bool IFFCompress = false;
    bool PCXCompress = true; // which many programs insist on
    bool TGACompress = false;
    bool TGABottomUp = false;
    bool SOFTCompress = true;
    bool SGICompress = true;
    bool BMPCompress = false;
    bool OS2Header = false;
    bool HP49Header = false;
    bool GIF87aHeader = false;
    int TIFFCompress = 3;
    int TIFFBinaryCompress = 6;
    bool TIFFOnlyOneStrip = false;
    int TIFFQuality = 80;
    bool PPMInAscii = false;
    bool DPXMsbf = false;
    bool DPXInRGB = true;
    int PDFBinaryCompress = 3;
    int PDFGreyscaleCompress = 2;
    int PDFColorCompress = 2;
    int PDFJpegQuality = 80;
    int JP2KMode = 0;
    int JP2KQuality = 80;
    int JP2KRatio = 4;
    uint JP2KFileSize = 100;
    int RAWOffset = 0;
    int channelOrder = 0;
    int channelType = 0;

    // For formats that the library doesn't have; not stored.
    int IWCQuality = 0;
    int FPXQuality = 0;
    int WLMQuality = 0;
    int WMPQuality = 0;
    int ECWRatio = 0;
};
