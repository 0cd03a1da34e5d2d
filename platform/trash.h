#pragma once
#include <filesystem>
#include <string>

namespace ovr::platform {

// Moves a file or folder to the desktop's Trash. Never deletes it for good. False when no way
// works; `detail` then says why. `parent` holds the folder that it lies in, where somebody else may
// put a link in that folder's place meanwhile.
bool to_trash(const std::filesystem::path& path, std::string& detail, int parent = -1);

}  // namespace ovr::platform
