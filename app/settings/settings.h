#pragma once
#include <filesystem>
#include <string_view>

#include "ovr-core/json.h"
#include "ovr-core/result.h"

// Settings that survive a restart: named groups of names and values in one file.
namespace ovr::settings {

// The group with its defaults below the stored values. Never fails.
Json get_key(const std::filesystem::path& file, std::string_view group);

// Merges values into one group; a null removes its name. Every other group stays.
Result<void> merge_write(const std::filesystem::path& file, std::string_view group,
                         const Json& values);

// What the page may write: the groups "ui" and "agent". Answers the group after the save.
Result<Json> set_key(const std::filesystem::path& file, std::string_view group, const Json& values);

}  // namespace ovr::settings
