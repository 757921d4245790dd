// For those who show what can be read of a damaged file. All others get an error, unless the user wants such files.
#pragma once

#include <cstdint>

// ZOV_LOAD_PARAMS::flags: as ZOV_LOAD_ACCEPT_DAMAGED, but only from readers that know their files by the content
constexpr uint32_t ZOV_LOAD_SHOW_DAMAGED = 0x200;
// ZOV_FILEINFO::flags: a part of the picture could not be read
constexpr uint32_t ZOV_INFO_DAMAGED = 0x100;
// The disk refused the file or broke off, or the caller stopped. It is told beside an error, too, since nothing follows
// from that: the next time all may be well.
constexpr uint32_t ZOV_INFO_UNREAD = 0x200;
