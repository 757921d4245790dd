// Keeps the files that were extracted from archives for other programs. GUI thread.
#pragma once

#include <QFile>
#include <QTemporaryDir>

#include <memory>
#include <vector>

class TemporaryFileList {
public:
    static TemporaryFileList *instance();

    // An unopened file, under this very name where possible. It stays the list's.
    QFile *create(const QString &name);
    int count() const { return int(files.size()); }
    void removeAll();

private:
    std::vector<std::unique_ptr<QFile>> files;
    std::vector<std::unique_ptr<QTemporaryDir>> folders;
};
