#include "app/projects/media_files.h"

#include <map>
#include <mutex>
#include <string>
#include <vector>

#include "ovr-core/files.h"
#include "ovr-core/helpers.h"
#include "ovr-core/walk.h"
#include "ovr-media/alpha.h"
#include "ovr-media/denoise.h"
#include "ovr-media/prepared.h"
#include "ovr-media/probe.h"
#include "ovr-media/reverse.h"
#include "ovr-media/sound.h"

namespace ovr {
namespace fs = std::filesystem;
namespace {

// Whether a file with an unusual name holds a picture or sound; remembered while it is unchanged.
bool is_media(const Tools& tools, const fs::path& file) {
  static std::mutex mutex;
  static std::map<std::string, bool> known;  // by what tells one state of a file from another
  const auto state = media_id(file);
  if (!state) return false;
  {
    const std::lock_guard lock(mutex);
    if (const auto found = known.find(*state); found != known.end()) return found->second;
  }
  const bool answer = probe(tools, file).has_value();
  const std::lock_guard lock(mutex);
  return known[*state] = answer;
}

// The record may come from somebody else's project and name any file of the person's: only media
// are served.
std::optional<fs::path> recorded_source(const Tools& tools, const fs::path& folder) {
  const auto media = read_meta(folder);
  if (!media || !is_file(media->path)) return std::nullopt;
  if (!is_media_extension(extension_of(media->path)) && !is_media(tools, media->path)) {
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

std::optional<fs::path> first_of(const Tools& tools, const fs::path& folder,
                                 const std::vector<const char*>& files, bool otherwise_proxy) {
  for (const char* name : files) {
    if (is_file(folder / name)) return folder / name;
  }
  if (!otherwise_proxy) return std::nullopt;
  for (const char* name : {alpha::kProxy, "proxy.mp4", "audio.m4a", "upright.png", "upright.jpg"}) {
    if (is_file(folder / name)) return folder / name;
  }
  const auto media = read_meta(folder);  // a picture is its own preview
  return media && media->kind == "image" ? recorded_source(tools, folder) : std::nullopt;
}

}  // namespace

std::optional<fs::path> media_file(const Tools& tools, std::string_view project,
                                   std::string_view media, std::string_view variant) {
  if (!safe_name(project) || !safe_name(media)) return std::nullopt;
  const fs::path folder = ProjectDir(tools.projects_dir / project).in_cache(media);
  if (variant == "source") return recorded_source(tools, folder);
  for (const auto& row : kVariants) {
    if (row.name == variant) return first_of(tools, folder, row.files, row.otherwise_proxy);
  }
  if (variant.starts_with("sound-") && denoise::is_level(variant.substr(6))) {
    const fs::path file = folder / sound::file_name(std::string(variant.substr(6)));
    return is_file(file) ? std::optional(file) : std::nullopt;
  }
  if (variant.starts_with("clean-")) {
    const auto tag = parse_tag(variant.substr(6));
    const auto record = tag ? read_meta(folder) : std::nullopt;
    if (!record) return std::nullopt;
    const fs::path copy =
        prepared_preview_path(ProjectDir(tools.projects_dir / project), *record, *tag);
    return is_file(copy) ? std::optional(copy) : first_of(tools, folder, {}, true);
  }
  for (const std::string& name : reverse::variant_files(variant)) {
    if (is_file(folder / name)) return folder / name;
  }
  return std::nullopt;
}

std::optional<fs::path> clean_file(const Tools& tools, std::string_view project,
                                   std::string_view media, std::string_view file) {
  if (!safe_name(project) || !safe_name(media) || !served_name(media, file)) return std::nullopt;
  const fs::path copy = ProjectDir(tools.projects_dir / project).clean_dir() / file;
  return is_file(copy) ? std::optional(copy) : std::nullopt;
}

std::optional<Media> read_meta(const fs::path& folder) {
  const auto text = read_file(folder / "meta.json").text;
  if (!text) return std::nullopt;
  const auto media = read_media(std::string_view(*text));
  if (!media) return std::nullopt;
  return *media;
}

Result<Media> meta_of(const ProjectDir& project, std::string_view media) {
  const auto folder = project.cache_dir(media);
  if (!folder) return fail(folder.error());
  auto record = read_meta(*folder);
  if (!record) return fail("This file has not been added to the project yet.");
  if (!is_file(record->path)) {
    return fail("The original file of " + record->name + " was moved or deleted.");
  }
  return std::move(*record);
}

std::optional<Served> media_route(App& app, std::string_view rest) {
  const auto parts = split(rest, '/');
  std::optional<fs::path> file;
  if (parts.size() == 3) file = media_file(app.tools(), parts[0], parts[1], parts[2]);
  if (parts.size() == 4 && parts[2] == ".clean") {
    file = clean_file(app.tools(), parts[0], parts[1], parts[3]);
  }
  if (!file) return std::nullopt;
  return Served{.body = *file, .headers = {{"X-Content-Type-Options", "nosniff"}}};
}

}  // namespace ovr
