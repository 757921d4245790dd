/*
 * Finds libarchive and binds the functions that the program calls, all of them or none. The first
 * call of instance does the loading, and later calls get the same answer.
 */
#include "disk/archive/libarchive.h"

#include "platform/components.h"

const LibArchive *LibArchive::instance()
{
    // Never deleted, so the functions stay callable while other statics are being destroyed.
    static auto *const library = new LibArchive;
    // Runs once even when several threads arrive together; a failed search isn't repeated.
    static const bool loaded = library->load();
    return loaded ? library : nullptr;
}

bool LibArchive::load()
{
    const QString file = platform::findLibrary(QString(), QStringLiteral("archive"));
    // One missing function fails the whole load, so whoever gets an instance needn't check the
    // pointers.
    return !file.isEmpty() && module.open(file) && module.resolve(readNew, "archive_read_new")
        && module.resolve(supportAllFilters, "archive_read_support_filter_all")
        && module.resolve(supportAllFormats, "archive_read_support_format_all")
        && module.resolve(openFilename, "archive_read_open_filename") && module.resolve(readFree, "archive_read_free")
        && module.resolve(nextHeader, "archive_read_next_header") && module.resolve(readData, "archive_read_data")
        && module.resolve(format, "archive_format") && module.resolve(pathnameUtf8, "archive_entry_pathname_utf8")
        && module.resolve(pathnameWide, "archive_entry_pathname_w")
        && module.resolve(pathname, "archive_entry_pathname") && module.resolve(hardlink, "archive_entry_hardlink")
        && module.resolve(size, "archive_entry_size") && module.resolve(mtime, "archive_entry_mtime")
        && module.resolve(ctime, "archive_entry_ctime") && module.resolve(filetype, "archive_entry_filetype")
        && module.resolve(isDataEncrypted, "archive_entry_is_data_encrypted");
}
