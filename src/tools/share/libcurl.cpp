#include "tools/share/libcurl.h"

#include "platform/components.h"

const LibCurl *LibCurl::instance()
{
    static auto *const library = new LibCurl;
    static const bool loaded = library->load();
    return loaded ? library : nullptr;
}

bool LibCurl::load()
{
    const QString file = platform::findLibrary(QString(), QStringLiteral("curl"));
    decltype(&::curl_global_init) start;
    return !file.isEmpty() && module.open(file) && module.resolve(start, "curl_global_init")
        && module.resolve(init, "curl_easy_init") && module.resolve(setOption, "curl_easy_setopt")
        && module.resolve(getInfo, "curl_easy_getinfo") && module.resolve(perform, "curl_easy_perform")
        && module.resolve(cleanup, "curl_easy_cleanup") && module.resolve(reset, "curl_easy_reset")
        && module.resolve(errorText, "curl_easy_strerror") && module.resolve(append, "curl_slist_append")
        && module.resolve(freeList, "curl_slist_free_all") && start(CURL_GLOBAL_DEFAULT) == CURLE_OK;
}
