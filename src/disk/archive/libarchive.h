// The functions of libarchive that we call. It is loaded at the first use, so the program runs
// without it; archives then stay closed. Any thread.
#pragma once

#include "platform/module.h"

#include <ctime>

struct archive;
struct archive_entry;

class LibArchive {
public:
    enum Result { Ok = 0, EndOfData = 1, Warning = -20 };
    enum Format { Zip = 0x50000, FormatFamily = 0xff0000 };
    enum FileType { Directory = 0x4000, RegularFile = 0x8000 };

    // Null when the library is missing.
    static const LibArchive *instance();

    archive *(*readNew)();
    int (*supportAllFilters)(archive *);
    int (*supportAllFormats)(archive *);
    int (*openFilename)(archive *, const char *, size_t);
    int (*readFree)(archive *);
    int (*nextHeader)(archive *, archive_entry **);
    ptrdiff_t (*readData)(archive *, void *, size_t);
    int (*format)(archive *); // of the entry that was read last
    const char *(*pathnameUtf8)(archive_entry *);
    const wchar_t *(*pathnameWide)(archive_entry *);
    const char *(*pathname)(archive_entry *);
    const char *(*hardlink)(archive_entry *);
    int64_t (*size)(archive_entry *);
    time_t (*mtime)(archive_entry *);
    time_t (*ctime)(archive_entry *);
    unsigned (*filetype)(archive_entry *);
    int (*isDataEncrypted)(archive_entry *);

private:
    bool load();

    platform::Module module;
};
