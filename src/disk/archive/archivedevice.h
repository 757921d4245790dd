// One entry of an archive as a stream, to be read or written once from its start. The archive
// must outlive it and have no other entry open.
#pragma once

#include <QDateTime>
#include <QIODevice>

namespace packvault {

class ArchiveImpl;

class ArchiveDevice : public QIODevice {
public:
    ArchiveDevice(ArchiveImpl &archive, const QString &name);
    ~ArchiveDevice() override;

    // For an entry that is to be written: its header is made before its data are known.
    void describe(const QDateTime &entryDate, qint64 entrySize);

    // ReadOnly for an entry that exists, WriteOnly for a new one.
    bool open(OpenMode mode) override;
    void close() override { finish(); }
    // Closes; false when the checksum is wrong or the last data could not be written.
    bool finish();
    bool isSequential() const override { return true; }

protected:
    qint64 readData(char *data, qint64 maxSize) override;
    qint64 writeData(const char *data, qint64 size) override;

private:
    ArchiveImpl &archive;
    const QString name;
    QDateTime date = QDateTime::currentDateTime();
    qint64 expectedSize = 0;
};

} // namespace packvault
