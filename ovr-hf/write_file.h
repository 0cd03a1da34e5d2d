#pragma once
#include <filesystem>
#include <string>
#include <string_view>

#include "ovr-core/result.h"

namespace ovr::hf {

// Writes one text file of a composition, by its path in the folder; answers where it lies. The page
// itself is changed as one step that can be undone. Nothing is written outside the folder.
Result<std::filesystem::path> write_file(const std::filesystem::path& folder,
                                         const std::string& file, std::string_view content);

}  // namespace ovr::hf
