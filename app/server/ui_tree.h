#pragma once
#include <span>
#include <string_view>

namespace ovr {

// The page's files inside the program, ordered by path. tools/build-ui.mjs makes the table.
struct UiFile {
  std::string_view path;  // "css/base.css"
  std::string_view bytes;
};
std::span<const UiFile> ui_files();

}  // namespace ovr
