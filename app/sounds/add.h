#pragma once
#include <cstdint>
#include <filesystem>
#include <optional>
#include <string>
#include <vector>

#include "ovr-core/json.h"
#include "ovr-core/proc.h"
#include "ovr-core/progress.h"
#include "ovr-core/result.h"
#include "ovr-core/tools.h"

namespace ovr::sounds {

// What adding a folder came to.
struct Added {
  std::string pack, name;
  std::uint64_t total = 0, added = 0, updated = 0, unchanged = 0, removed = 0, skipped = 0;
  std::optional<std::string> license;
  std::uint64_t bytes = 0;
};
void to_json(Json& json, const Added& added);

// Makes a pack out of a folder, or brings the one that was made of it up to date: sounds keep their
// ids, whatever else comes or goes.
Result<Added> add_pack(const Tools& tools, const std::filesystem::path& root,
                       const std::filesystem::path& folder, const std::optional<std::string>& name,
                       const Report& progress, const Cancel& cancel);

// The licence and read-me files of a folder, licences first, and such a text.
std::vector<std::filesystem::path> find_texts(const std::filesystem::path& folder);
Result<std::string> read_text(const std::filesystem::path& file);

}  // namespace ovr::sounds
