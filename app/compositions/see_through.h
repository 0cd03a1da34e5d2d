#pragma once
#include <filesystem>
#include <optional>
#include <string>
#include <string_view>
#include <vector>

#include "ovr-core/tools.h"
#include "ovr-media/probe.h"

// The see-through videos that a composition uses: WebM files with an alpha channel.
namespace ovr::preview {

bool is_webm(std::string_view path);

// A reference of a page as a clean path in the composition's folder; `base` is the page's own
// folder there. None for addresses, and for what leads out of the folder or into something hidden.
std::optional<std::string> resolve(std::string_view base, std::string_view reference);

// The folder of a page: "scenes" of "scenes/intro.html".
std::string_view folder_of(std::string_view page);

// Tells a file of the composition in its present state; changes with its size and its date.
struct FileKey {
  std::string key;
  std::uint64_t size = 0;
};
std::optional<FileKey> file_key(const std::filesystem::path& folder, std::string_view rel);

// How long a video or sound of the composition is; 0 for anything else.
double seconds_of(const Tools& tools, const std::filesystem::path& folder, std::string_view rel);

struct SeeThrough {
  std::string rel;  // the path in the folder
  std::string key;
  ProbeInfo info;
};
struct SeeThroughs {
  std::vector<SeeThrough> videos;  // in the order of their paths, at most 40
  bool sure = true;                // false when a file could not be looked at
};
SeeThroughs see_through_videos(const Tools& tools, const std::filesystem::path& folder);

}  // namespace ovr::preview
