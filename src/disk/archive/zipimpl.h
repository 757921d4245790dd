// The zip format of the archive layer, over minizip.
#pragma once

#include "disk/archive/archiveimpl.h"

namespace packvault {

// Walking, reading and copyWithout need the reader, creating and writing need the writer;
// applyMode provides them and must come first.
class ZipImpl : public ArchiveImpl {
public:
    ~ZipImpl() override;

private:
    bool applyMode(Mode newMode) override;
    bool firstFile() override;
    bool nextFile() override;
    QString entryName() override;
    QDateTime entryDate() override;
    bool openEntry() override;
    qint64 readEntry(char *data, int size) override;
    bool createEntry(const QString &name, const QDateTime &date, qint64 size) override;
    bool writeEntry(const char *data, int size) override;
    bool closeEntry() override;
    bool copyWithout(const QStringList &names, QIODevice *target) override;

    // minizip's handles; at most one is open.
    void *reader = nullptr;
    // unzFile and zipFile are plain void pointers, so this header does without minizip's.
    void *writer = nullptr;
};

// Tells by the first bytes whether a device holds a zip, and makes a new ZipImpl for each archive.
class ZipArchiveCreator : public ArchiveCreatorInterface {
public:
    int type() const override;
    std::unique_ptr<ArchiveImpl> create() const override;
    bool canHandle(QIODevice *device) const override;
    QString extension() const override { return QStringLiteral("zip"); }
};

} // namespace packvault
