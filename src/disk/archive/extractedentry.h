// The copy of an archive's entry that a viewer reads. It lasts as long as this. Any thread that may wait for a disk.
#pragma once

#include <QTemporaryDir>

#include <atomic>

struct ExtractedEntry {
    explicit ExtractedEntry(const QString &entry, const std::atomic<bool> *stop = nullptr);

    const QTemporaryDir folder;
    const QString path; // empty when the entry could not be extracted, or the user has stopped that
};
