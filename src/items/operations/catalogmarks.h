// What the catalog alone knows of a file.
#pragma once

#include "catalog/categorypath.h"

#include <QStringList>

#include <optional>

class ItemData;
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

// After a sidecar was changed: the row of a picture that reads it takes those marks over that it had from there. Any
// thread.
void takeMarksOfSidecar(const QString &path, const ZovFileInfo &file, const MetadataUpdateOptions &options);

// From its row, if there is one, into the record.
void readCatalogMarks(ItemData *item);

// Before files and folders go to the trash: the marks go with the files, for the case that the user brings them back.
// Albums that he deletes meanwhile stay deleted. One for each command, which may delete many thousand.
class MarksToSend {
public:
    void give(const QString &path, bool isFolder);

private:
    std::optional<QHash<int, TagRow>> categories; // read for the first file that has marks
};
// For a file that is new to the catalog: what platform::readFileNote() finds goes into its row.
void receiveMarks(const QByteArray &note, int imageId);
