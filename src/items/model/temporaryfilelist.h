// Keeps what was extracted or stored aside for other programs and tools until the program ends: nobody tells when
// they have read it. GUI thread.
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
    void removeAll() { folders.clear(); }

private:
    std::vector<std::unique_ptr<QTemporaryDir>> folders;
};
