// Names, kind, size and dates of one item of a file list, alike for files on disk and for entries
// of an archive. Owned by its ItemData; a clone belongs to whoever asked for it. The readers change
// nothing, so any thread may call them as long as nobody calls setFile.
#pragma once

#include "disk/archive/archiveentry.h"
#include "platform/folderlisting.h"

#include <QDateTime>
#include <QFileInfo>

class ItemInfo {
public:
    virtual ~ItemInfo() = default;

    virtual ItemInfo *clone() const = 0;
    virtual QString filePath() const = 0;
    virtual QString fileName() const = 0;
    virtual QString path() const = 0;   // the folder, without a last "/"
    virtual QString folderPath() const; // the folder, with a last "/"
    virtual QString suffix() const;
    virtual QString canonicalFilePath() const = 0;
    virtual QString baseName() const = 0;
    virtual QString completeBaseName() const = 0;
    virtual bool isDir() const = 0;
    virtual bool isFile() const = 0;
    virtual bool isHidden() const = 0;
    virtual bool isSymLink() const = 0;
    virtual qint64 size() const = 0;
    virtual QDateTime lastRead() const = 0;
    virtual QDateTime lastModified() const = 0;
    virtual QDateTime birthTime() const = 0;

    // Milliseconds since 1970, for comparing: making a local QDateTime is slow.
    virtual qint64 modifiedMsecs() const = 0;
    virtual qint64 birthMsecs() const = 0;

    // A path, or a new name in the same folder.
    virtual void setFile(const QString &name) = 0;
};

// A file or folder on disk, as it was at construction or at the last setFile.
class ItemFileInfo : public ItemInfo {
public:
    explicit ItemFileInfo(const QString &path);
    explicit ItemFileInfo(const QFileInfo &file);
    // folder ends with "/"; the items of one listing share that text.
    ItemFileInfo(const QString &folder, const platform::FolderEntry &entry);

    QFileInfo fileInfo() const;
    void assign(const ItemFileInfo &other);
    void setFacts(const platform::FileFacts &fresh) { facts = fresh; }

    ItemInfo *clone() const override;
    QString filePath() const override;
    QString fileName() const override { return name; }
    QString path() const override;
    QString folderPath() const override;
    QString canonicalFilePath() const override;
    QString baseName() const override;
    QString completeBaseName() const override;
    bool isDir() const override { return facts.isDir; }
    bool isFile() const override { return facts.isFile; }
    bool isHidden() const override { return facts.isHidden; }
    bool isSymLink() const override { return facts.isSymLink; }
    qint64 size() const override { return facts.size; }
    QDateTime lastRead() const override;
    QDateTime lastModified() const override;
    QDateTime birthTime() const override;
    qint64 modifiedMsecs() const override { return facts.modified; }
    qint64 birthMsecs() const override { return facts.created; }
    void setFile(const QString &newName) override;

private:
    void read(const QString &path);

    QString folder;
    QString name;
    platform::FileFacts facts;
};

// An entry of an archive. Its paths begin with that of the archive file; it never touches the disk.
class ItemArchiveInfo : public ItemInfo {
public:
    explicit ItemArchiveInfo(const ArchiveEntry &archiveEntry);

    QString archivePath() const { return entry.archivePath; }

    ItemInfo *clone() const override;
    QString filePath() const override { return entry.path; }
    QString fileName() const override;
    QString path() const override;
    QString canonicalFilePath() const override { return entry.path; }
    QString baseName() const override;
    QString completeBaseName() const override;
    bool isDir() const override { return entry.isDir; }
    bool isFile() const override { return !entry.isDir; }
    bool isHidden() const override { return false; }
    bool isSymLink() const override { return false; }
    qint64 size() const override { return entry.size; }
    QDateTime lastRead() const override { return entry.modified; }
    QDateTime lastModified() const override { return entry.modified; }
    QDateTime birthTime() const override { return entry.changed; }
    qint64 modifiedMsecs() const override;
    qint64 birthMsecs() const override;
    void setFile(const QString &) override {}

private:
    ArchiveEntry entry;
};
