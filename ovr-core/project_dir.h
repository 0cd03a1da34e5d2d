#pragma once
#include <filesystem>
#include <string>
#include <string_view>

#include "ovr-core/json.h"
#include "ovr-core/result.h"

namespace ovr {

// The folder of one project, and the only place that joins paths below it. Ids come from project
// files, which somebody else may have written: one that leads outside is refused.
class ProjectDir {
 public:
  // `folder` must be a project's folder; see Store::dir.
  explicit ProjectDir(std::filesystem::path folder) : folder_(std::move(folder)) {}

  const std::filesystem::path& path() const { return folder_; }
  std::string id() const { return folder_.filename().string(); }
  std::filesystem::path project_file() const { return folder_ / "project.json"; }

  // cache/<id>; refused where a link leads elsewhere.
  Result<std::filesystem::path> cache_dir(std::string_view media_id) const;
  // The same, or a file there, for a record that was read; an id or a link that leads outside gives
  // a place that never exists.
  std::filesystem::path in_cache(std::string_view media_id, std::string_view file = {}) const;
  Result<std::filesystem::path> lut_path(std::string_view look_id) const;  // luts/<id>.cube
  // The same for an id that was read; a place that never exists where `lut_path` refuses.
  std::filesystem::path in_luts(std::string_view look_id) const;
  std::filesystem::path clean_dir() const { return folder_ / "media/.clean"; }
  std::filesystem::path build_dir() const { return folder_ / "build"; }  // an export's page
  std::filesystem::path cache_root() const { return folder_ / "cache"; }
  std::filesystem::path luts_dir() const { return folder_ / "luts"; }
  std::filesystem::path stills_dir() const { return folder_ / "stills"; }  // frozen moments
  std::filesystem::path downloads_dir() const { return folder_ / "downloads"; }
  std::filesystem::path components_dir() const { return folder_ / "components"; }
  std::filesystem::path library_dir() const { return folder_ / "library"; }  // built-in backgrounds
  std::filesystem::path references_dir() const { return folder_ / "references"; }

  // A folder that was copied still names the original and files in there, which may be gone: the
  // same places in this one, where it has such a file itself, and a project that speaks of this
  // one.
  std::filesystem::path own(const std::filesystem::path& file) const;
  void take_over(Json& project) const;

  // Makes a folder below the project with all folders between, but never the project's own: a
  // deleted project must not come back as an empty shell. Refuses paths that lead outside, also by
  // a link.
  Result<void> make(const std::filesystem::path& below,
                    const std::string& failed = "Could not make the preview folder.") const;

  // A path below the project; a sentence where a link on it leads elsewhere.
  Result<std::filesystem::path> own_place(const std::filesystem::path& path) const;

 private:
  std::filesystem::path folder_;
};

// A look file's id: 1 to 32 characters of a to z and 0 to 9.
bool look_id_ok(std::string_view id);

}  // namespace ovr
