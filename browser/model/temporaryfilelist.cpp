/*
 * Hands out temporary files, each under its wanted name in a folder of its own or else under a
 * generated name, and keeps them until removeAll().
 */
#include "browser/model/temporaryfilelist.h"

#include <QFileInfo>
#include <QTemporaryFile>

TemporaryFileList *TemporaryFileList::instance()
{
    // Never destroyed, so the files go only when removeAll() is called.
    static auto *const list = new TemporaryFileList;
    return list;
}

QFile *TemporaryFileList::create(const QString &name)
{
    const QFileInfo named(name);
    QString pattern = QDir::tempPath() + "/lumora_temp_XXXXXX";
    if (!name.isEmpty()) {
        auto folder = std::make_unique<QTemporaryDir>();
        // The own folder lets two files called "photo.jpg" exist side by side. Without one, the
        // file gets a generated name with the same suffix.
        if (folder->isValid()) {
            files.push_back(std::make_unique<QFile>(folder->filePath(named.fileName())));
            folders.push_back(std::move(folder));
            return files.back().get();
        }
        pattern += '.' + named.suffix();
    }
    files.push_back(std::make_unique<QTemporaryFile>(pattern));
    return files.back().get();
}

// Each file either removes itself or lies in a folder that does.
void TemporaryFileList::removeAll()
{
    // Files are closed before their folders are deleted. Pointers from create() are invalid
    // afterwards.
    files.clear();
    folders.clear();
}
