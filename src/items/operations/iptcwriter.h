// Brings edited IPTC values into the files of the file list, with XMP kept in step.
#pragma once

#include "items/operations/writtenfile.h"
#include "metadata/iptc/iptcblocks.h"

#include <QString>

class IptcFields;
class ZovFileInfo;
struct TemplateData;

struct IptcWriteOptions {
    enum MergeFlag { AddToLists = 1, KeepWhereNewIsEmpty = 2, OnlyWhereFileIsEmpty = 4 };

    int mode = IptcAndXmp;
    int keepDate = 1;
    int flags = 0;
};

// Fills the empty `result` with what is to be written to `blocks`: the fields, merged with the values that are there.
// Placeholders tell the file of `context`, which mostly is where the blocks come from. Answers whether the keywords
// change.
bool composeIptcRecord(const IptcFields &fields, const TemplateData &context, int mode, int flags, ZOV_IPTC *result,
    const ZOV_METADATA_BLOCK *blocks);

// As ZOV::loadInfo(), but with the file's own XMP packet alone: that of a sidecar would take its place in the file.
bool loadInfoForEdit(const QString &path, ZovFileInfo &file);

// Into the metadata of a picture in memory, whose file is `path`.
bool writeIptcToBitmap(const QString &path, ZOV_METADATA_BLOCK **blocks, const IptcFields &fields, int mode);

// Into the file. Any thread.
Written writeIptcFields(const QString &path, const IptcFields &fields, const IptcWriteOptions &options);
