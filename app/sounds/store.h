#pragma once
#include <cstdint>
#include <filesystem>
#include <optional>
#include <string>
#include <string_view>
#include <utility>
#include <vector>

#include "ovr-core/result.h"

// The person's sound packs on disk: a folder each, with its sounds and a pack.json. Anybody may
// have written that file, so it is read here only.
namespace ovr::sounds {

namespace fs = std::filesystem;

struct Item {
  std::string id, label, category;
  double duration = 0;
  std::string file;           // in the pack's folder
  std::uint64_t size = 0;     // of the file that it was made from
  std::uint64_t changed = 0;  // when that was changed, in seconds since 1970
  std::string source;         // its path below the pack's source
};

struct Pack {
  std::string name, added, source;  // `source` is the folder that it was made from
  std::optional<std::string> license;
  std::vector<Item> items;
};

fs::path sounds_dir();
std::optional<fs::path> pack_dir(const fs::path& root, std::string_view id);
std::optional<Pack> read_pack(const fs::path& folder);
Result<void> write_pack(const fs::path& folder, const Pack& pack);
// Every pack that can be read, by name: {id, pack}.
std::vector<std::pair<std::string, Pack>> list(const fs::path& root);
// A sound that a pack lists, by "<pack>/<file>".
std::optional<fs::path> served_file(const fs::path& root, std::string_view path);

}  // namespace ovr::sounds
