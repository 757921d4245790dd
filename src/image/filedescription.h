// The parts of ZOV::loadInfo() that a load and a thumbnail need, too, so that all three say the same of a file. Any
// thread.
#pragma once

#include "image/zovfileinfo.h"

#include <QSize>
#include <QString>

// Takes over what the library tells of the file. The blocks may lie in the record or in the bitmap beside it.
void describeFile(const QString &path, ZOV_FILEINFO &record, const ZOV_METADATA_BLOCK *blocks, ZovFileInfo &info);
// Lays the sidecar over what the file says itself. A disk that has gone before the sidecar was read leaves the file
// unread.
void describeSidecar(const QString &path, ZovFileInfo &info);
// Pictures that the library leaves to the front end. They have no format's name: the system's word for the file does.
void describeSvg(const QSize &size, ZovFileInfo &info);
void describeKrita(const QSize &size, ZovFileInfo &info);
QByteArray kritaPicture(const QString &path);

// A comic's cover, in a temporary file. None for other files.
class ComicCover {
public:
    explicit ComicCover(const QString &comic);
    ~ComicCover();
    Q_DISABLE_COPY(ComicCover)

    explicit operator bool() const { return !path.isEmpty(); }
    // Makes what is known of the cover tell of the comic.
    void describeComic(ZovFileInfo &info) const;

private:
    const QString comic;

public:
    const QString path;
};

// What the format calls itself, else what the system calls such files.
QString formatText(const char *formatName, const QString &path);
