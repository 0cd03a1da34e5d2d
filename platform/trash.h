#pragma once
#include <filesystem>
#include <string>

namespace ovr::platform {

// Moves a file or folder to the desktop's Trash. Never deletes it for good. False when no way
// works; `detail` then says why.
bool to_trash(const std::filesystem::path& path, std::string& detail);

}  // namespace ovr::platform
