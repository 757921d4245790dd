// What loading a picture and writing its metadata both know of XMP sidecars. Any thread.
#pragma once

#include <QHash>
#include <QStringList>

// The place of such a file's switch in MetadataUpdateOptions::sidecarFlags.
int sidecarFlagIndex(const QString &extension);

// The packet without a byte order mark. Empty when the file is missing, unreadable or absurdly large.
QByteArray readXmpSidecar(const QString &sidecarPath);

// Some programs note whose sidecar it is: all by the extension, some also by the name that the picture had.
bool isSidecarOfAnother(const QByteArray &packet, const QString &fileName, bool alsoByName);

// When the sidecars in a folder were written, by its listing alone. Whose they are only their content tells.
class SidecarDates {
public:
    static constexpr qint64 Unknown = -1; // nobody has listed the folder

    void add(const QString &fileName, qint64 modified); // ignores all that are no sidecars
    // For "a.jpg" the dates of "a.xmp" and "a.jpg.xmp" together, so that the answer changes when one of them comes,
    // goes or is written; 0 for none.
    qint64 of(const QString &fileName) const;
    // The same of one file, without a listing.
    static qint64 onDisk(const QString &path);

private:
    QHash<QString, qint64> byStem; // in lower case
};

// Loading can't afford to list a folder for a sidecar in odd case, such as "Img_1.xmp" beside "IMG_1.CR2".
// So whoever lists one anyway passes the names here; all but those of such sidecars are ignored.
void noteSidecarName(const QString &fileName);
// The names under which the sidecar "<stem>.xmp" may lie, the exact one first: of those in the folder where it has not
// changed for a while, else of all that are usual.
QStringList sidecarSpellings(const QString &folder, const QString &stem);
