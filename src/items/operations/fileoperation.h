// Deleting files and folders together with their descriptions and catalog rows. GUI thread, but for deleteFile().
#pragma once

#include <QList>
#include <QString>

namespace FileOperation {

// One file or folder that takes part in an operation. The caller owns it.
class FileBase {
public:
    virtual ~FileBase() = default;
    virtual QString filePath() const = 0;
    virtual QString folderPath() const = 0; // ends with "/"
    virtual QString fileName() const = 0;
    virtual int imageId() const { return -1; }
    virtual bool isDir() const { return false; }

    bool done = false;
    bool failed = false; // neither is set when the user has stopped the work before it
};

class File : public FileBase {
public:
    explicit File(const QString &path, bool isFolder = false, int imageId = -1)
        : path(path)
        , folder(isFolder)
        , id(imageId)
    {
    }

    QString filePath() const override { return path; }
    QString folderPath() const override { return path.left(path.lastIndexOf('/') + 1); }
    QString fileName() const override { return path.mid(path.lastIndexOf('/') + 1); }
    int imageId() const override { return id; }
    bool isDir() const override { return folder; }

private:
    QString path;
    bool folder;
    int id;
};

// Sets `done` of each that is gone; true when all are. The user may stop it when it takes long. The last photo that a
// sidecar belongs to takes it along; `sidecars` gets the paths of those.
bool deleteFiles(const QList<FileBase *> &files, bool toRecycleBin, QStringList *sidecars = nullptr);

// One file and its catalog row alone. In the trash it keeps its marks. Any thread.
bool deleteFile(const QString &path, bool toRecycleBin);

} // namespace FileOperation
