// What a load tells of a file besides its picture.
#pragma once

#include <cstdint>
#include <string_view>

// ZOV_LOAD_PARAMS::flags: the whole file is looked at, so that its information also tells what else is in it. A default of
// loads. Thumbnails and lists do without, and read no more than they show.
constexpr uint32_t ZOV_LOAD_ACCOUNT = 0x80000;
// ZOV_FILEINFO::holds: metadata that no block carries, such as notes and marks of other programs
constexpr uint32_t ZOV_HOLDS_DATA = 0x80;

// Whether programs write this text pair into each picture by themselves, so that nobody misses it.
bool zovIsAutomaticText(std::string_view key);
