#pragma once
#include <cstdint>
#include <filesystem>
#include <optional>
#include <string_view>
#include <vector>

#include "app/server/without_sound.h"
#include "ovr-core/files.h"

namespace ovr {

// The stretch of a file that a request asked for, open and ready to be streamed.
struct FilePart {
  Fd file;
  unsigned status = 200;  // 206 for a range, 416 for one that cannot be met, 404 without a file
  std::uint64_t size = 0;
  std::uint64_t start = 0;
  std::uint64_t length = 0;
  std::vector<Patch> patches;  // in order; sent in place of what the file holds there
};

// `range` is the value of the request's Range header, if it has one.
FilePart open_part(const std::filesystem::path& path, std::optional<std::string_view> range);

// Streams the stretch into a socket without holding it in memory. False when it ended early.
bool send_part(int socket, const FilePart& part);

}  // namespace ovr
