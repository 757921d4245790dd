// Writes zip files and reads single entries out of zip containers. Made for one task and used by
// one thread. Changes go into a copy beside the archive, which replaces it in close().
#pragma once

#include <QDateTime>
#include <QObject>
#include <QStringList>

#include <memory>

class QFile;
class QIODevice;

namespace packvault {

class ArchiveImpl;

class Archive : public QObject {
    Q_OBJECT

public:
    enum Type { NONE = 0, ZIP = 1 };
    Q_ENUM(Type)

    // With NONE the type is told from the content, else from the extension.
    explicit Archive(const QString &fileName, Type type = NONE);
    // The file stays the caller's. If it is open, the type is looked for at its position.
    explicit Archive(QFile *file, Type type = NONE);
    ~Archive() override;

    bool setType(Type type);
    bool open();
    // False when changes could not be written; the old file is then untouched.
    bool close();
    // Closes without writing the changes.
    void discard();
    // What the file holds now is left out of the archive that close() writes.
    bool startEmpty();

    bool addFile(const QString &name, const QByteArray &data);
    bool addFile(const QString &name, QIODevice *source, const QDateTime &date = QDateTime());
    bool removeFile(const QString &name);
    bool containsFile(const QString &name);
    bool extractFile(const QString &name, QByteArray &out);
    bool extractFileToFolder(const QString &name, const QString &folder);
    QStringList fileList();

    static int detectType(QFile *file);

private:
    QString fileName;
    std::unique_ptr<QFile> m_file;
    QFile *device = nullptr;
    std::unique_ptr<ArchiveImpl> impl;
};

} // namespace packvault
