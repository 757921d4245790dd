// The name under which a picture is saved, and what goes with the file that has it: its further pages and whatever else
// the picture can't take over, its sidecars, its description and its marks. Whoever saves a picture where another file
// may be makes one of these before, while the old file is there. A plain value.
#pragma once

#include "image/zovfileinfo.h"
#include "platform/writeas.h"

#include <QStringList>

// Whether a result of this name takes the place of the file that it comes from, whatever path leads there. A link does
// so only where the file was opened by it: any other goes itself, and the photo to which it leads stays.
bool isNameOfSource(const QString &path, const QString &source);

class ExportTarget {
public:
    // The picture comes from the file `source`; empty: from none. Asks the disk.
    ExportTarget(const QString &source, const QString &path);

    QString path;
    platform::WriteAs as; // the file that was there
    bool exists;
    bool isSource; // see isNameOfSource()

    // What the file there would lose, of Loss::Flag. Nobody expects to lose more than its picture; if that is the
    // source, neither its quality. `known` are those of the source that only a load could tell.
    uint losses(const ZOV_BITMAP *picture, const ZOV_SAVE_PARAMS &params, uint known = 0) const;
    // Whether the file may be replaced, with what it would lose
    QString question(uint losses) const;

    // After the save: takes away what described another photo. Any thread.
    void forgetReplaced() const;
    // Afterwards, where the whole picture goes on as this file: as another one than before it gets the marks of its
    // source, as copies do. Any thread.
    void takeMarksOfSource() const;

private:
    QString source;
    ZovFileInfo replaced; // valid if it is a picture
    bool isOther = false; // photo than the source, also when it has gone unseen
    QStringList sidecars;
};
