// What the catalog alone knows of a file.
#pragma once

#include <QHash>
#include <QStringList>
#include <QVector>

class ItemData;
class ZovFileInfo;
struct MetadataUpdateOptions;

namespace FileOperation {
class FileBase;
}

// Before a file goes: what remains of it in `copy` gets the categories and albums that it lacks, and rating and label
// by joinedMarks(). Any thread.
void giveMarksToCopy(const QString &path, const QString &copy);
// After a picture has been saved as another file: that one gets its rating, label and categories. Any thread.
void giveMarksToVersion(const QString &path, const QString &version);

// Where a file comes to a free name, the row under this path may be that of another one, which has gone unseen, or of
// this very file, which has been away. Without a row nothing is known of another one. Any thread.
bool isRowOfAnother(const QString &path, const QString &file);

// From another catalog, which may tell what it shared with the file; see joinedMarks(). Any thread.
void addMissingMarks(int imageId, int rating, int colorLabel, int sharedMarks = 0);

// A file that the catalog does not know yet gets a row, when it exists.
void addToAlbum(const QStringList &paths, int albumId);

// After marks were written into a file: what its catalog row and the file have in common now. Any thread.
void noteMarksInFile(
    int imageId, const ZovFileInfo &file, const QStringList &exportedCategories, const MetadataUpdateOptions &options);

// From its row, if there is one, into the record.
void readCatalogMarks(ItemData *item);

// Before files and folders go to the trash: marks and description go with the files, for the case that the user brings
// them back. Albums that he deletes meanwhile stay deleted. The catalog is asked once for all.
class MarksToSend {
public:
    explicit MarksToSend(const QList<FileOperation::FileBase *> &files);
    void give(const FileOperation::FileBase *file) const;

private:
    struct Note {
        QString path; // the file's, or that of one in the folder
        QByteArray text;
    };
    QHash<const FileOperation::FileBase *, QVector<Note>> notes;
};

// For a file that is new to the catalog: what platform::readFileNote() finds goes into its row. Answers its
// description.
QString receiveMarks(const QByteArray &note, int imageId);
