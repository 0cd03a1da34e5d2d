#include "app/projects/media_files.h"

#include <vector>

#include "ovr-core/helpers.h"
#include "ovr-core/walk.h"
#include "ovr-media/alpha.h"

namespace ovr {
namespace fs = std::filesystem;
namespace {

bool is_file(const fs::path& path) {
  std::error_code ignored;
  return fs::is_regular_file(path, ignored);
}

// The record may come from somebody else's project and name any file of the person's: only media
// are served.
std::optional<fs::path> recorded_source(const fs::path& folder) {
  const auto media = read_meta(folder);
  if (!media || !is_media_extension(extension_of(media->path)) || !is_file(media->path)) {
    return std::nullopt;
  }
  return media->path;
}

// Which files of the cache folder answer a name, the best first.
struct Variant {
  std::string_view name;
  std::vector<const char*> files;
  bool otherwise_proxy = false;
};
const std::vector<Variant> kVariants = {
    {"proxy", {}, true},        {"proxy-hq", {alpha::kProxy, "proxy-1920.mp4"}, true},
    {"thumbs", {"thumbs.jpg"}}, {"thumbsMeta", {"thumbs.json"}},
    {"wave", {"wave.json"}},    {"sound", {"sound.wav"}},
};

std::optional<fs::path> first_of(const fs::path& folder, const std::vector<const char*>& files,
                                 bool otherwise_proxy) {
  for (const char* name : files) {
    if (is_file(folder / name)) return folder / name;
  }
  if (!otherwise_proxy) return std::nullopt;
  for (const char* name : {alpha::kProxy, "proxy.mp4", "audio.m4a", "upright.png", "upright.jpg"}) {
    if (is_file(folder / name)) return folder / name;
  }
  const auto media = read_meta(folder);  // a picture is its own preview
  return media && media->kind == "image" ? recorded_source(folder) : std::nullopt;
}

}  // namespace

std::optional<fs::path> media_file(const Tools& tools, std::string_view project,
                                   std::string_view media, std::string_view variant) {
  if (!safe_name(project) || !safe_name(media)) return std::nullopt;
  const fs::path folder = tools.projects_dir / project / "cache" / media;
  if (variant == "source") return recorded_source(folder);
  for (const auto& row : kVariants) {
    if (row.name == variant) return first_of(folder, row.files, row.otherwise_proxy);
  }
  return std::nullopt;
}

std::optional<fs::path> clean_file(const Tools&, std::string_view, std::string_view,
                                   std::string_view) {
  return std::nullopt;
}

std::optional<Media> read_meta(const fs::path& folder) {
  const auto text = read_file(folder / "meta.json").text;
  if (!text) return std::nullopt;
  const auto media = read_media(std::string_view(*text));
  if (!media) return std::nullopt;
  return *media;
}

}  // namespace ovr
