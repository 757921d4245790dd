// Brings edited IPTC values into the files of the file list, with XMP kept in step.
#pragma once

#include "items/operations/writtenfile.h"
#include "metadata/iptc/iptcblocks.h"
#include "metadata/writing/metadatatarget.h"

#include <QString>

class IptcFields;
struct TemplateData;

struct IptcWriteOptions {
    // AddToLists puts the new items before those of the file, AppendToLists behind them.
    enum MergeFlag {
        AddToLists = 1,
        KeepWhereNewIsEmpty = 2,
        OnlyWhereFileIsEmpty = 4,
        OnlyNewValues = 8,
        AppendToLists = 16
    };

    int mode = IptcAndXmp;
    int keepDate = 1;
    int flags = 0;
};

// Fills the empty `result` with what is to be written to `blocks`: the fields, merged with the values that are there,
// unless the flags say OnlyNewValues. Placeholders tell the file of `context`, which mostly is where the blocks come
// from. Answers whether the keywords change.
bool composeIptcRecord(const IptcFields &fields, const TemplateData &context, int mode, int flags, ZOV_IPTC *result,
    const ZOV_METADATA_BLOCK *blocks);

// What an editor shows in this mode: what counts for the photo, or the file's own IPTC data alone.
EditedMetadata readIptcSource(const QString &path, int mode);

// Into the metadata of a picture in memory, whose file is `path`.
bool writeIptcToBitmap(const QString &path, ZOV_METADATA_BLOCK **blocks, const IptcFields &fields, int mode);

// Both into the file. Any thread.
Written writeIptcFields(const QString &path, const IptcFields &fields, const IptcWriteOptions &options);
// For a photo that has just arrived: its lists gain the template's items, its other texts are replaced.
Written writeImportTemplate(const QString &path, const IptcFields &iptcTemplate);
