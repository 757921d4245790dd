// What a folder looked like the last time. Servers tell nothing of what other computers do there, so who wants to know
// has to look again and again. Any thread.
#pragma once

#include "platform/folderlisting.h"

namespace platform {

class FolderLook {
public:
    explicit FolderLook(qint64 date = FileFacts::noTime)
        : date(date)
    {
    }

    // True when an entry came or went, and once more when the files that are written there since then have come to
    // rest. As long as nothing comes or goes, this asks for the folder's date alone.
    bool hasChanged(const QString &folder);

private:
    qint64 date;
    uint content = 0;
    bool atRest = true, written = false;
};

} // namespace platform
