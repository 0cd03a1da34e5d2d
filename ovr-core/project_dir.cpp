/*
 * Turns ids and stored paths into places below one project's folder. The functions that answer a
 * `Result` explain a refusal in a sentence, while `in_cache` and `in_luts` turn the same refusal
 * into a path that cannot exist, so readers simply find no file. `take_over` and `own` adapt a
 * copied project to its new folder.
 */
#include "ovr-core/project_dir.h"

#include <algorithm>
#include <system_error>

#include "ovr-core/files.h"
#include "ovr-core/given_folder.h"
#include "ovr-core/json.h"
#include "ovr-core/log.h"
#include "ovr-core/names.h"
#include "ovr-core/result.h"
#include "ovr-core/text.h"

namespace ovr {
namespace fs = std::filesystem;

static const fs::path kNowhere = "/dev/null/nowhere";  // nothing can lie below a device

bool look_id_ok(std::string_view id) {
  // Neither dots nor slashes pass, so an id cannot name another folder once `lut_path` joins it to
  // a path.
  return !id.empty() && id.size() <= 32 && std::ranges::all_of(id, [](char c) {
    return (c >= 'a' && c <= 'z') || (c >= '0' && c <= '9');
  });
}

Result<fs::path> ProjectDir::cache_dir(std::string_view media_id) const {
  if (!safe_name(media_id)) return fail("This media id is not valid.");
  return own_place(cache_root() / media_id);
}

fs::path ProjectDir::in_cache(std::string_view media_id, std::string_view file) const {
  const fs::path folder = cache_dir(media_id).value_or(kNowhere);
  return file.empty() ? folder : folder / file;
}

Result<fs::path> ProjectDir::lut_path(std::string_view look_id) const {
  if (!look_id_ok(look_id)) return fail("This look file id is not valid.");
  return own_place(luts_dir() / (std::string(look_id) + ".cube"));
}

fs::path ProjectDir::in_luts(std::string_view look_id) const {
  return lut_path(look_id).value_or(kNowhere);
}

Result<fs::path> ProjectDir::own_place(const fs::path& path) const {
  const auto link = given::link_on(folder_, path);
  if (!link) return path;
  return fail(
      "\"" + to_utf8(link->string()) +
      "\" in the project's folder is a link that leads elsewhere. Remove it and try again.");
}

fs::path ProjectDir::own(const fs::path& file) const {
  // In /p/new, the file /p/old/media/a.mp4 becomes old/media/a.mp4 here; its first part is swapped
  // for this folder, giving /p/new/media/a.mp4 if that file exists. Paths outside /p or already in
  // this folder stay as they are.
  const fs::path inside = file.lexically_normal().lexically_relative(folder_.parent_path());
  if (inside.empty() || *inside.begin() == ".." || *inside.begin() == folder_.filename()) {
    return file;
  }
  fs::path here = folder_;
  for (auto part = std::next(inside.begin()); part != inside.end(); ++part) here /= *part;
  return here != folder_ && is_file(here) ? here : file;
}

void ProjectDir::take_over(Json& project) const {
  // A matching id means that the project was not copied, and its paths are left alone.
  if (!project.is_object() || s(project, "id") == id()) return;
  project["id"] = id();
  if (list_in(project, "media").empty()) return;
  for (Json& media : project["media"]) {
    if (const std::string path = s(media, "path"); !path.empty()) {
      media["path"] = to_utf8(own(path).string());
    }
  }
}

Result<void> ProjectDir::make(const fs::path& below, const std::string& failed) const {
  const auto error = given::make(folder_, below);
  if (!error) return {};
  // A missing folder gets a sentence of its own; other errors give `failed`, with the path and the
  // system's message as details.
  if (error == std::errc::no_such_file_or_directory) {
    return fail("This project was not found. It may have been moved or deleted.");
  }
  return fail(plain(failed, to_utf8(below.string()) + ": " + error.message()));
}

}  // namespace ovr
