// The functions of libcurl that we call. It is loaded at the first use; without it there is no FTP. Any thread.
#pragma once

#include "platform/module.h"

#include <curl/curl.h>

// The header's own macros check the arguments of calls that are linked.
#undef curl_easy_setopt
#undef curl_easy_getinfo

class LibCurl {
public:
    // Null when the library is missing.
    static const LibCurl *instance();

    decltype(&::curl_easy_init) init;
    decltype(&::curl_easy_setopt) setOption;
    decltype(&::curl_easy_getinfo) getInfo;
    decltype(&::curl_easy_perform) perform;
    decltype(&::curl_easy_cleanup) cleanup;
    decltype(&::curl_easy_reset) reset;
    decltype(&::curl_easy_strerror) errorText;
    decltype(&::curl_slist_append) append;
    decltype(&::curl_slist_free_all) freeList;

private:
    bool load();

    platform::Module module;
};
