// What the catalog alone knows of a file.
#pragma once

#include <QStringList>

class ZovFileInfo;
struct MetadataUpdateOptions;

// Before a file goes: what remains of it in `copy` gets the rating, label, categories and albums that it lacks. Any
// thread.
void giveMarksToCopy(const QString &path, const QString &copy);

// A file that the catalog does not know yet gets a row, when it exists.
void addToAlbum(const QStringList &paths, int albumId);

// After marks were written into a file: what its catalog row and the file have in common now. Any thread.
void noteMarksInFile(int imageId, const ZovFileInfo &file, const QStringList &exportedCategories,
    const MetadataUpdateOptions &options);

// Before a file or folder goes to the trash: the marks go with the files, for the case that the user brings them back.
void sendMarksAlong(const QString &path, bool isFolder);
// True when a file that is new to the catalog has brought marks, which its row has now.
bool receiveMarks(const QString &path, int imageId);
