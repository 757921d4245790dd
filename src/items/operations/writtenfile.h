// What a function that writes a file answers: how much of what the program knows of that file has become untrue.
#pragma once

#include "image/zovfileinfo.h"
#include "metadata/sidecarfile.h"
#include "platform/folderlisting.h"

#include <QString>

enum class Written {
    Nothing, // it was left as it is, and that is no failure
    Marks,   // rating, label and keywords: the catalog knows them already
    Metadata,
    Picture, // its thumbnail too
    Failed,  // some of it may have been written
};

// The file after a change, for the records of the lists.
struct WrittenFile {
    WrittenFile() = default;
    // Looks at the file. Any thread.
    WrittenFile(const QString &path, Written change);

    QString path;
    Written change = Written::Nothing;
    platform::FileFacts facts;
    qint64 sidecarDates = SidecarDates::Unknown;
    ZovFileInfo info; // not after a change of the picture: the loader reads that one
};
