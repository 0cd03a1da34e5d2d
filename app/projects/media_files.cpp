#include "app/projects/media_files.h"

#include <algorithm>
#include <map>
#include <mutex>
#include <string>
#include <vector>

#include "ovr-core/file_kinds.h"
#include "ovr-core/files.h"
#include "ovr-core/json.h"
#include "ovr-core/names.h"
#include "ovr-core/result.h"
#include "ovr-core/text.h"
#include "ovr-media/cache_files.h"
#include "ovr-media/prepared.h"
#include "ovr-media/preview.h"
#include "ovr-media/probe.h"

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

std::optional<fs::path> first_of(const fs::path& folder, std::string_view variant) {
  for (const std::string& name : cache::files_for(variant)) {
    // No copy is a link, which could lead to any file of the person's.
    std::error_code ignored;
    if (fs::is_regular_file(fs::symlink_status(folder / name, ignored))) return folder / name;
  }
  return std::nullopt;
}

std::optional<fs::path> preview_of(const Tools& tools, const fs::path& folder,
                                   std::string_view variant) {
  if (auto copy = first_of(folder, variant)) return copy;
  const auto media = read_meta(folder);  // a picture is its own preview
  return media && media->kind == "image" ? recorded_source(tools, folder) : std::nullopt;
}

}  // namespace

std::optional<fs::path> media_file(const Tools& tools, std::string_view project,
                                   std::string_view media, std::string_view variant) {
  if (!safe_name(project) || !safe_name(media)) return std::nullopt;
  const fs::path folder = ProjectDir(tools.projects_dir / project).in_cache(media);
  if (variant == "source") return recorded_source(tools, folder);
  if (variant == "proxy" || variant == "proxy-hq") return preview_of(tools, folder, variant);
  if (variant == "speech") (void)is_spoken(tools, ProjectDir(tools.projects_dir / project), media);
  if (const auto copy = first_of(folder, variant)) return copy;
  if (!variant.starts_with("clean-")) return std::nullopt;
  const auto tag = parse_tag(variant.substr(6));
  const auto record = tag ? read_meta(folder) : std::nullopt;
  if (!record) return std::nullopt;
  // Pictures and sounds have one copy for the preview and for films.
  const fs::path copy =
      prepared_preview_path(ProjectDir(tools.projects_dir / project), *record, *tag);
  return is_file(copy) ? std::optional(copy) : preview_of(tools, folder, "proxy");
}

std::optional<fs::path> clean_file(const Tools& tools, std::string_view project,
                                   std::string_view media, std::string_view file) {
  if (!safe_name(project) || !safe_name(media) || !served_name(media, file)) return std::nullopt;
  const ProjectDir dir(tools.projects_dir / project);
  const auto copy = dir.own_place(dir.clean_dir() / file);
  return copy && is_file(*copy) ? std::optional(*copy) : std::nullopt;
}

std::optional<Media> read_meta(const fs::path& folder) {
  const auto text = read_file(folder / "meta.json").text;
  if (!text) return std::nullopt;
  auto media = read_media(std::string_view(*text));
  if (!media) return std::nullopt;
  const ProjectDir project(folder.parent_path().parent_path());
  media->path = to_utf8(project.own(media->path).string());
  return std::move(*media);
}

std::optional<Media> record_of(const ProjectDir& project, std::string_view media) {
  if (auto record = read_meta(project.in_cache(media))) return record;
  const auto text = read_file(project.project_file()).text;
  const auto json = text ? parse_json(*text) : std::nullopt;
  if (!json) return std::nullopt;
  const Json& list = list_in(*json, "media");
  const auto entry =
      std::ranges::find_if(list, [&](const Json& one) { return s(one, "id") == media; });
  auto record = entry == list.end() ? fail("") : read_media(*entry);
  if (!record) return std::nullopt;
  record->path = to_utf8(project.own(record->path).string());
  return std::move(*record);
}

Result<bool> is_spoken(const Tools& tools, const ProjectDir& project, std::string_view media,
                       const Cancel& cancel) {
  const auto record = record_of(project, media);
  if (!record || !record->has_audio) return false;
  const fs::path cache = project.in_cache(media);
  if (auto made = project.make(cache); !made) return fail(made.error());
  return is_spoken(tools, *record, cache, cancel);
}

Result<Media> meta_of(const ProjectDir& project, std::string_view media) {
  const auto folder = project.cache_dir(media);
  if (!folder) return fail(folder.error());
  auto record = record_of(project, media);
  if (!record) return fail("This file has not been added to the project yet.");
  if (!is_file(record->path)) {
    return fail("The original file of " + record->name + " was moved or deleted.");
  }
  return std::move(*record);
}

std::optional<Served> media_route(App& app, std::string_view rest) {
  auto parts = split(rest, '/');
  const bool silent = parts.size() > 3 && parts.back() == "picture";
  if (silent) parts.pop_back();
  std::optional<fs::path> file;
  if (parts.size() == 3) file = media_file(app.tools(), parts[0], parts[1], parts[2]);
  if (parts.size() == 4 && parts[2] == ".clean") {
    file = clean_file(app.tools(), parts[0], parts[1], parts[3]);
  }
  if (!file) return std::nullopt;
  return Served{.body = *file, .silent = silent};
}

}  // namespace ovr
