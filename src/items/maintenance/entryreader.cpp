/*
 * Makes thumbnail jobs that have read their file but not yet stored the answer. The settings and
 * the folder permission are shared by the jobs of one reader, and the caller finishes each job
 * later, inside its own transaction.
 */
#include "items/maintenance/entryreader.h"

#include "catalog/cdb.h"
#include "core/jobsettings.h"
#include "core/pathparts.h"
#include "items/model/itemdata.h"
#include "libzov/core/parallel.h"

EntryReader::EntryReader(bool importKeywords, bool ownMarksMayGo)
    : importKeywords(importKeywords)
    , ownMarksMayGo(ownMarksMayGo)
    , settings(std::make_shared<ThumbnailSettings>())
    , permission(std::make_shared<CatalogPermission>())
{
}

void EntryReader::sideBySide(int count, const std::atomic<bool> &stop, const std::function<void(int)> &read)
{
    constexpr int threads = 16;
    zovParallelTasks(count, threads, withSettings([&](int i) {
        // Reads under way are completed after a stop, and the remaining indexes pass without a
        // call. The caller must expect results that were never filled.
        if (!stop)
            read(i);
    }));
}

bool EntryReader::mayStore(const QFileInfo &file) const
{
    return permission->holdsFor(folderOfPath(file.absoluteFilePath()));
}

std::shared_ptr<ThumbJob> EntryReader::read(const QFileInfo &file) const
{
    auto job = std::make_shared<ThumbJob>(ItemData(file), settings, CDB::instance(), permission);
    job->lookupCatalog();
    job->reread(importKeywords, ownMarksMayGo);
    return job;
}
