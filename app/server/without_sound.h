#pragma once
#include <cstdint>
#include <string_view>
#include <vector>

namespace ovr {

// Bytes that take the place of those at `at` of a file.
struct Patch {
  std::uint64_t at;
  std::string_view bytes;
};

// What makes a video (MP4, MOV or WebM) one without sound, in order: its sound tracks are declared
// to be none, so that all else stays in its place. Empty when it has none, or is something else.
std::vector<Patch> without_sound(int file, std::uint64_t size);

}  // namespace ovr
