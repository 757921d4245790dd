// Puts new IPTC and XMP data into a file of one format, leaving all else in it as it is.
#pragma once

#include "libzov/core/stream.h"

#include <string>
#include <string_view>

// An empty member leaves that kind as the file has it.
struct MetadataUpdate {
    std::string_view resources; // the data of a Photoshop block
    std::string_view xmp;
};

// Whether a text of a PNG file needs a chunk that says UTF-8; the plain one is read as Latin-1.
bool zovPngTextIsUtf8(const char *text);

// The chunk of a PNG file that holds a Photoshop block's data.
constexpr char pngResourcesKey[] = "Raw profile type iptc";
std::string zovPngResourcesText(std::string_view resources);

// `in` is open on `path`, at its start. Each answers ZOV_NOT_THIS_FORMAT for another format's file.
int zovPngWriteMetadata(const char *path, ZOV_STREAM *in, const MetadataUpdate &update);
int zovTiffWriteMetadata(const char *path, ZOV_STREAM *in, const MetadataUpdate &update);
int zovWebPWriteMetadata(const char *path, ZOV_STREAM *in, const MetadataUpdate &update);
