#pragma once
#include <filesystem>
#include <string>

namespace ovr::platform {

void open_link(const std::string& url);                  // in the person's browser
bool show_in_folder(const std::filesystem::path& path);  // selected in the file manager

}  // namespace ovr::platform
