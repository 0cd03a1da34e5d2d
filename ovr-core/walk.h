#pragma once
#include <cstddef>
#include <filesystem>
#include <string>
#include <vector>

namespace ovr {

struct Found {
  std::filesystem::path path;
  std::vector<std::string> folders;  // from the walked folder's own name down to the file's folder
};

// The media files below some folders, in a fixed order.
struct Walk {
  std::vector<Found> files;  // at most 2,000
  std::size_t skipped = 0;   // files that are no media
  bool truncated = false;    // a limit of depth or number was met
};

Walk walk(const std::vector<std::filesystem::path>& roots);

}  // namespace ovr
