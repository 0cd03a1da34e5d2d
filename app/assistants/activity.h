#pragma once
#include <cstddef>
#include <filesystem>
#include <optional>
#include <string>
#include <string_view>

#include "ovr-core/json.h"

// What AI assistants did, so that the person can see it: one JSON object a line, newest last.
namespace ovr::activity {

void record(const std::filesystem::path& data_dir, std::string_view tool, std::string_view summary,
            bool ok, const std::optional<std::string>& client);

Json newest(const std::filesystem::path& data_dir, std::size_t limit);  // newest first

}  // namespace ovr::activity
