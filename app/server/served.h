#pragma once
#include <filesystem>
#include <string>
#include <string_view>
#include <utility>
#include <variant>
#include <vector>

namespace ovr {

// What a GET route answers with: a file that is streamed from disk, or bytes sent whole.
struct Served {
  std::variant<std::filesystem::path, std::string> body;
  std::string cache = "no-cache";
  std::string type;  // empty: told by the path's extension
  std::vector<std::pair<std::string, std::string>> headers = {};
  bool silent = false;  // a video goes out without its sound tracks
};

// The media type of a file name.
std::string_view content_type(std::string_view name);

}  // namespace ovr
