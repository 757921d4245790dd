#include "libzov/core/account.h"

#include <algorithm>
#include <string>
#include <string_view>

void ZovAccount::addGap(ZOV_STREAM *stream, int64_t place, int64_t end)
{
    constexpr int64_t mostSearched = 65536;
    constexpr std::string_view filmsAndPictures[] = { "ftyp", "\xFF\xD8\xFF", "\x89PNG" };
    constexpr std::string_view padding("\0\x1A\r\n", 4);
    if (!wanted)
        return;
    const int64_t position = zovTell(stream);
    end = std::min(end, stream->size);
    std::string bytes;
    size_t padded;
    do {
        bytes.resize(size_t(std::clamp<int64_t>(end - place, 0, mostSearched)));
        zovSeek(stream, place);
        bytes.resize(zovRead(bytes.data(), 1, bytes.size(), stream));
        padded = std::min(bytes.find_first_not_of(padding), bytes.size());
        place += int64_t(padded);
    } while (padded && padded == bytes.size());
    zovSeek(stream, position);
    const bool isFilm = std::any_of(std::begin(filmsAndPictures), std::end(filmsAndPictures),
        [&](std::string_view signature) { return bytes.find(signature) != bytes.npos; });
    if (isFilm)
        addFilm();
    else if (!bytes.empty())
        addUnknown(end - place);
}

void ZovAccount::close(ZOV_STREAM *stream, int64_t end)
{
    addGap(stream, end, stream->size);
    closed = wanted;
}
