#include "ovr-core/project_dir.h"

#include <sys/stat.h>

#include <algorithm>
#include <cerrno>
#include <cstring>

#include "ovr-core/files.h"
#include "ovr-core/json.h"
#include "ovr-core/log.h"
#include "ovr-core/names.h"
#include "ovr-core/result.h"
#include "ovr-core/text.h"

namespace ovr {
namespace fs = std::filesystem;

bool look_id_ok(std::string_view id) {
  return !id.empty() && id.size() <= 32 && std::ranges::all_of(id, [](char c) {
    return (c >= 'a' && c <= 'z') || (c >= '0' && c <= '9');
  });
}

Result<fs::path> ProjectDir::cache_dir(std::string_view media_id) const {
  if (!safe_name(media_id)) return fail("This media id is not valid.");
  return cache_root() / media_id;
}

fs::path ProjectDir::in_cache(std::string_view media_id, std::string_view file) const {
  const fs::path folder = cache_dir(media_id).value_or(cache_root() / ".none");
  return file.empty() ? folder : folder / file;
}

Result<fs::path> ProjectDir::lut_path(std::string_view look_id) const {
  if (!look_id_ok(look_id)) return fail("This look file id is not valid.");
  return luts_dir() / (std::string(look_id) + ".cube");
}

fs::path ProjectDir::own(const fs::path& file) const {
  const fs::path inside = file.lexically_normal().lexically_relative(folder_.parent_path());
  if (inside.empty() || *inside.begin() == ".." || *inside.begin() == folder_.filename()) {
    return file;
  }
  fs::path here = folder_;
  for (auto part = std::next(inside.begin()); part != inside.end(); ++part) here /= *part;
  return here != folder_ && is_file(here) ? here : file;
}

void ProjectDir::take_over(Json& project) const {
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
  const fs::path inner = below.is_absolute() ? below.lexically_relative(folder_) : below;
  fs::path at = folder_;
  for (const auto& part : inner) {
    if (part.empty() || part == ".") continue;
    if (part == ".." || part.is_absolute()) return fail("A file path is not valid.");
    at /= part;
    if (::mkdir(at.c_str(), 0777) == 0 || errno == EEXIST) continue;
    const int error = errno;
    if (error == ENOENT) {
      return fail("This project was not found. It may have been moved or deleted.");
    }
    return fail(plain(failed, std::strerror(error)));
  }
  return {};
}

Result<void> ProjectDir::make_unlinked(const fs::path& below, const std::string& failed) const {
  const fs::path inner = below.is_absolute() ? below.lexically_relative(folder_) : below;
  fs::path at;
  for (const auto& part : inner) {
    at /= part;
    if (auto made = make(at, failed); !made) return made;
    std::error_code error;
    if (!fs::is_directory(fs::symlink_status(folder_ / at, error))) {
      return fail(plain(failed, to_utf8((folder_ / at).string()) + " is no folder of its own"));
    }
  }
  return {};
}

}  // namespace ovr
