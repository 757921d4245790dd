// What a file that has just been read says of its stars and label. FileMarks then decides between these and the
// catalog's, by what both last agreed on. It asks the disk; any thread.
//
// | The file says                                        | That means                                                 |
// |------------------------------------------------------|------------------------------------------------------------|
// | stars, a label                                       | these, if the user wants them from files; a backup's never |
// | nothing of them, or its sidecar has gone             | nothing: the catalog's stay                                |
// | that it has none, as `Rating` 0 or `ColorLabel` 0    | removed, if it had some before and this is a later version |
// | the same, without the percents that stood beside it  | nothing: the photo was exported or copied anew             |
// | none in darktable's words alone                      | removed, if darktable had read those that went             |
// | one star there, as darktable gives it to each photo  | one, or those in percents if darktable hasn't read them    |
// | marks, beside a row of an early version of ours      | these, even over the catalog's, unless its sidecar is new  |
//
// A later version has a later date, or its sidecar has. We leave a photo its date when we write marks into it, so with
// the same date it is the one with the longer packet.
//
// Rarer cases are left as they come out. Each further condition here has cost others their stars.
#pragma once

#include "catalog/filemarks.h"
#include "catalog/filerow.h"

#include <QDateTime>

struct MetadataUpdateOptions;

struct FileAsRead {
    const QString &path;
    const QDateTime &modified;
    const qint64 sidecarDates;
    const ZovFileInfo &info;
};

// `row`: what the catalog had, `shared`: the marks on which both last agreed.
FileMarks marksOfFile(const FileAsRead &file, const FileRow &row, int shared, FileMarks::Occasion occasion,
    const MetadataUpdateOptions &options);
