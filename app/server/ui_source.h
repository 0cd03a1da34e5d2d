#pragma once
#include <cstddef>
#include <filesystem>
#include <optional>
#include <string>
#include <string_view>
#include <system_error>

#include "ovr-core/result.h"

namespace ovr {

// Where the page's files come from: the tree inside the program, or the folder of OVR_UI_DIR.
class UiSource {
 public:
  static UiSource from_env();

  std::optional<std::string> read(std::string_view path) const;
  // Copies the stage's scripts to a real folder for Node.js; answers their number, or the system's
  // error text. Files whose bytes are equal are left alone; others are replaced whole.
  Result<std::size_t> write_stage(const std::filesystem::path& dest) const;

  std::optional<std::filesystem::path> folder;  // none: the embedded tree
};

}  // namespace ovr
