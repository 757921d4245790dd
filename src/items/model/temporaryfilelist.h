// Keeps what was extracted from archives for other programs. GUI thread.
#pragma once

#include <QTemporaryDir>

#include <memory>
#include <vector>

class TemporaryFileList {
public:
    static TemporaryFileList *instance();

    // An empty folder, in which files can have their own names. It stays the list's. Empty on failure.
    QString create();
    bool holds(const QString &filePath) const;
    int count() const { return int(folders.size()); }
    void removeAll() { folders.clear(); }

private:
    std::vector<std::unique_ptr<QTemporaryDir>> folders;
};
