#include "app/projects/library_requests.h"

#include <algorithm>

#include "app/projects/copy_into.h"
#include "app/projects/import.h"
#include "app/projects/media_files.h"
#include "app/projects/requests.h"
#include "ovr-core/json.h"
#include "ovr-core/names.h"
#include "ovr-core/result.h"
#include "ovr-media/library.h"
#include "ovr-media/make_file.h"

namespace ovr {
namespace fs = std::filesystem;
namespace {

constexpr const char* kNotAdded = "Could not add the background.";

std::string plain_extension(const fs::path& file) {
  const std::string extension = extension_of(file);
  const bool plain = !extension.empty() && std::ranges::all_of(extension, [](char c) {
    return (c >= 'a' && c <= 'z') || (c >= '0' && c <= '9');
  });
  return plain ? extension : "bin";
}

// The record of an earlier import of the same copy, when its previews are there.
std::optional<Media> imported(const ProjectDir& project, const fs::path& copy) {
  const auto id = media_id(copy);
  const auto cache = id ? project.cache_dir(*id) : fail("");
  const auto media = cache ? read_meta(*cache) : std::nullopt;
  if (!media || media->path != copy) return std::nullopt;
  const char* preview = media->kind == "video" ? "proxy.mp4" : "thumbs.jpg";
  if (!exists_nonempty(*cache / preview)) return std::nullopt;
  return media;
}

}  // namespace

Result<Json> sfx_list(App& app, const Json&) { return Json(library::all_sfx(app.tools())); }

Result<Json> library_backgrounds(App&, const Json&) { return Json(library::load().backgrounds); }

namespace {

Result<Media> copy_background(const App& app, const ProjectDir& project, std::string_view name) {
  const auto library = library::load();
  const auto background = std::ranges::find(library.backgrounds, name, &library::Background::name);
  if (background == library.backgrounds.end()) {
    return fail("This background is not in the library.");
  }
  const auto file = library::resolve_inside(library.dir, background->file);
  if (!file) return fail("This background file is missing from the app.");
  if (auto made = project.make(project.library_dir(), kNotAdded); !made) return fail(made.error());
  const fs::path copy = project.library_dir() / (background->name + "." + plain_extension(*file));
  if (auto copied = copy_into(copy, *file, {}, Cancel(), kNotAdded); !copied) {
    return fail(copied.error());
  }
  if (const auto media = imported(project, copy)) return *media;
  return import_one(app.tools(), project, copy, background->label, {}, Cancel());
}

}  // namespace

Result<Json> library_add_background(App& app, const Json& args) {
  const std::string id = s(args, "projectId");
  const auto project = store_of(app).dir(id);
  if (!project) return fail(project.error());
  const auto media = copy_background(app, *project, s(args, "name"));
  if (!media) return fail(media.error());
  // The page adds it itself, as a part of its own step.
  const auto added = flag(args, "add") ? add_to_project(app, id, {*media}) : Result<void>();
  if (!added) return fail(added.error());
  return Json{{"media", *media}};
}

std::optional<Served> library_route(App&, std::string_view rest) {
  const auto file = library::served_file(rest);
  if (!file) return std::nullopt;
  return Served{.body = *file, .cache = "public, max-age=3600"};
}

std::optional<Served> sfx_route(App& app, std::string_view rest) {
  if (!rest.ends_with(".mp3") || !safe_name(rest)) return std::nullopt;
  const auto file = library::sfx_path(app.tools(), rest);
  if (!file) return std::nullopt;
  return Served{.body = *file};
}

}  // namespace ovr
