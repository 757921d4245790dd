// Starting the library, and what its format table knows.
//
// An index is a place in the table of this run: it moves with the codecs and plug-ins present, so
// only the short name may be stored. The texts belong to the table and last until zovExit.
#pragma once

#include "libzov/core/zovtypes.h"

// Counted; only the first call builds the table. An empty plug-in folder means no plug-ins.
int zovInit(int allFormats, const char *pluginFolder = nullptr, int reserved = 0);
void zovExit();

// ZOV_FORMAT_INFO::status
constexpr int ZOV_FORMAT_READABLE = 0x1;
constexpr int ZOV_FORMAT_WRITABLE = 0x2;

struct ZOV_FORMAT_INFO {
    char shortName[9];
    int16_t formatIndex;
    int32_t status;
    char description[65];
    char defaultExtension[11];
    const char *extensions; // separated by commas, without dots
    int16_t types[11];      // masks that the writer takes, ended by -1; an empty list takes all
};

int zovGetNumberOfFormats();
int zovDescribeFormat(int index, ZOV_FORMAT_INFO *info, int loadPlugin = 0);
int zovGetFormatIndexByName(const char *shortName);
bool zovFormatExists(const char *shortName);
const char *zovGetFormatName(int index);
const char *zovGetFormatDescription(int index);
const char *zovGetFormatDefaultExtension(int index);
// The format that a save to this path takes when it is given none; -1 when there is none.
int zovGetWritableFormatByPath(const char *path);

bool zovFormatIsReadable(int index);
bool zovFormatIsWritable(int index);
int zovFormatIsMultiPage(int index);
int zovFormatSupportsAlpha(int index);
int zovFormatSupportsBitmap(int index, const ZOV_BITMAP *bitmap, const char **extension = nullptr);

const char *zovGetColorModelName(int colorModel);
void zovCopyCompressionName(char *buffer, int size, int compression, const char *readerText);
