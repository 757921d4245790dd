// What lies behind packvault::Archive: the file that is worked on, the operations that all formats
// share, and the registry of formats. Owned by one Archive and used on its thread.
#pragma once

#include "platform/writeas.h"

#include <QDateTime>
#include <QFile>
#include <QMap>
#include <QStringList>

#include <memory>

namespace platform {
class ReplacementFile;
}

namespace packvault {

// The archive's bytes: the file itself until the first change, from then on a copy beside it.
class ArchiveStorage {
public:
    explicit ArchiveStorage(QFile *file);
    ~ArchiveStorage();

    // Not open when there is no such file yet.
    QFile *device() { return replacement ? &copy : original; }
    bool isCopy() const { return replacement != nullptr; }
    QString fileName() const { return original->fileName(); }
    const platform::WriteAs &writesAs() const { return as; }
    bool makeCopy();
    bool startEmpty(const platform::WriteAs &as);
    // Goes on with a file that was written elsewhere.
    bool adopt(std::unique_ptr<platform::ReplacementFile> file);
    bool commit();

private:
    QFile *original;
    const platform::WriteAs as; // the archive as it was opened
    std::unique_ptr<platform::ReplacementFile> replacement;
    QFile copy;
};

class ArchiveImpl {
public:
    enum Mode { CLOSED, CREATE, ADD, REMOVE, DECOMPRESSS };

    virtual ~ArchiveImpl();

    bool setIODevice(QFile *file);
    bool isOpen() const { return storage != nullptr; }
    bool close(bool keepChanges);
    bool startEmpty();

    bool addFile(const QString &name, QIODevice *source, const QDateTime &date);
    bool removeFiles(const QStringList &names);
    bool containsFile(const QString &name);
    bool extractFile(const QString &name, QIODevice *target, qint64 sizeLimit);
    bool extractFileToFolder(const QString &name, const QString &folder);
    QStringList fileList();

protected:
    bool changeMode(Mode newMode);

    // Gives up the handles of the old mode and opens those of the new one.
    virtual bool applyMode(Mode newMode) = 0;
    // In DECOMPRESSS
    virtual bool firstFile() = 0;
    virtual bool nextFile() = 0;
    virtual QString entryName() = 0;
    virtual QDateTime entryDate() = 0;
    virtual bool openEntry() = 0;
    virtual qint64 readEntry(char *data, int size) = 0;
    // In ADD
    virtual bool createEntry(const QString &name, const QDateTime &date, qint64 size) = 0;
    virtual bool writeEntry(const char *data, int size) = 0;
    // In both; false also for an entry whose checksum is wrong.
    virtual bool closeEntry() = 0;
    // In DECOMPRESSS: writes an archive without these entries.
    virtual bool copyWithout(const QStringList &names, QIODevice *target) = 0;

    std::unique_ptr<ArchiveStorage> storage;
    Mode mode = CLOSED;
    bool spoiled = false; // a write broke off; the copy must not replace the file

private:
    friend class ArchiveDevice;

    bool gotoFile(const QString &name);
    bool copy(QIODevice *source, QIODevice *target, qint64 sizeLimit);

    QByteArray buffer = QByteArray(1 << 16, Qt::Uninitialized);
    std::unique_ptr<QSet<QString>> knownNames; // read once: adding asks for every name
    bool changed = false;
};

class ArchiveCreatorInterface {
public:
    virtual ~ArchiveCreatorInterface() = default;
    virtual int type() const = 0;
    virtual std::unique_ptr<ArchiveImpl> create() const = 0;
    virtual bool canHandle(QIODevice *device) const = 0;
    virtual QString extension() const = 0; // without the dot
};

// The formats by type number.
using ArchiveCreatorRegistry = QMap<int, const ArchiveCreatorInterface *>;
const ArchiveCreatorRegistry &archiveCreators();

} // namespace packvault
