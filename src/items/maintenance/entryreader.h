// For commands that bring rows of the catalog into step with many files. Reads the files anew, whatever the catalog
// holds of them, side by side, since most of the time may go into waiting for the disk. No transaction may be open
// meanwhile: the answers are written by ThumbJob::finish(), some hundred at once. Any thread but the GUI's.
#pragma once

#include "items/thumbnails/thumbjob.h"

#include <atomic>
#include <functional>

class QFileInfo;

class EntryReader {
public:
    static constexpr int filesAtOnce = 100; // between two writes

    EntryReader(bool importKeywords, bool ownMarksMayGo);

    // For each of the files, until it shall stop.
    static void sideBySide(int count, const std::atomic<bool> &stop, const std::function<void(int index)> &read);

    // The user may have kept the folder out of the catalog.
    bool mayStore(const QFileInfo &file) const;
    std::shared_ptr<ThumbJob> read(const QFileInfo &file) const;

private:
    const bool importKeywords, ownMarksMayGo;
    const std::shared_ptr<const ThumbnailSettings> settings;
    const std::shared_ptr<CatalogPermission> permission;
};
