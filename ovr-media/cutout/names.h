#pragma once
#include <cstdint>
#include <filesystem>
#include <optional>
#include <string>
#include <string_view>
#include <vector>

#include "ovr-core/json.h"

// See-through copies of videos and pictures: what a timeline needs of them, and their names.
//
// A look says how far the border is moved and how soft it is, both in tenths: "e-3f2".
namespace ovr::cutout {

// A stretch of a video, in whole milliseconds; the end does not belong to it.
struct Range {
  std::uint64_t from = 0, to = 0;
  auto operator<=>(const Range&) const = default;
};

// One copy that a timeline shows.
struct Need {
  std::string media;
  std::string kind;  // "person" or "subject"
  std::string look;
  bool picture = false;
  Range range = {};  // of a video
};
// The list that the plan of a film's page gives; entries that are no needs are left out.
std::vector<Need> read_needs(const Json& list);
std::optional<Need> read_need(const Json& value);

bool is_kind(std::string_view text);

// From -1 to 1, and from 0 to 1.
struct Look {
  double edge = 0, feather = 0;
};
std::optional<Look> parse_look(std::string_view text);
// What ffmpeg does to a matte of that size; empty when the look changes nothing.
std::string look_filter(std::uint32_t width, std::uint32_t height, const Look& look);

// The name of a copy: for the preview, or for films.
enum class For { Preview, Film };
std::string copy_name(const Need& need, For use = For::Preview);
// What the name of a copy for the preview says, without its media; nothing for other names.
std::optional<Need> parse_copy(std::string_view name);

// The copies for the preview in a media's cache folder, as the page keeps them: {file, look} and
// for videos {from, to} in seconds.
Json copies_in(const std::filesystem::path& cache_dir, std::string_view kind);

}  // namespace ovr::cutout
