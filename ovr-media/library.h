#pragma once
#include <cstdint>
#include <filesystem>
#include <optional>
#include <string>
#include <string_view>
#include <utility>
#include <vector>

#include "ovr-core/json.h"
#include "ovr-core/tools.h"
#include "ovr-core/types.h"

// The ready-made sounds and backgrounds that the app brings along, listed in library.json, and the
// sounds of the render engine beside them.
namespace ovr::library {

struct Background {
  std::string name, label, kind, category;  // kind: image, video or color
  std::string file, thumb;                  // below the library's folder; thumb may be empty
  std::uint32_t width = 0, height = 0;
  double duration = 0;
};
void to_json(Json& json, const Background& background);

struct Library {
  std::filesystem::path dir;  // empty without a library
  std::vector<std::pair<Sfx, std::filesystem::path>> sfx;
  std::vector<Background> backgrounds;
};

std::optional<std::filesystem::path> dir();
Library load();
Library parse(const std::filesystem::path& folder, std::string_view json);

bool valid_name(std::string_view name);
// An existing file inside a folder; nothing for a path that leads out of it.
std::optional<std::filesystem::path> resolve_inside(const std::filesystem::path& folder,
                                                    std::string_view path);

// Only what library.json lists is served.
std::optional<std::filesystem::path> served_file(std::string_view path);

std::vector<Sfx> all_sfx(const Tools& tools);
std::optional<std::filesystem::path> sfx_path(const Tools& tools, std::string_view name);

std::string sfx_label(std::string_view name);
std::string sfx_category(std::string_view name);
// The render engine's own list: sounds and their file names, in the order of the browser.
std::vector<std::pair<Sfx, std::string>> parse_sfx_manifest(std::string_view json);

}  // namespace ovr::library
