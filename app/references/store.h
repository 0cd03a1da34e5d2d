#pragma once
#include <cstddef>
#include <filesystem>
#include <optional>
#include <string>
#include <string_view>
#include <vector>

#include "ovr-core/json.h"
#include "ovr-core/project_dir.h"
#include "ovr-core/result.h"

// Reference videos, from which a project learns how they are edited. Each has a folder below the
// project's own; nobody but this file knows what lies there under which name.
namespace ovr::references {

inline constexpr std::size_t kMost = 8;  // of one project

inline constexpr const char* kNotReady =
    "This video is not ready yet. Wait for it to be added, or add it again.";
inline constexpr const char* kNotAVideo = "This file is not a video we can read.";

// "r-" and up to 38 letters, digits, dots, underscores and hyphens.
bool id_ok(std::string_view id);
// An id that is not among the known ones.
std::string new_id(const std::vector<std::string>& known);

// The folder of one reference video.
struct Folder {
  std::filesystem::path path;

  std::string id() const { return path.filename().string(); }
  std::filesystem::path video() const;      // the copy that is analysed
  std::filesystem::path part() const;       // the same while it is made
  std::filesystem::path thumb() const;      // the picture of its card
  std::filesystem::path pictures() const;   // key frames, contact sheets, frames asked for
  std::filesystem::path downloads() const;  // scratch place of a download

  // ref.json: where the video comes from, what its copy is like, and why its last work failed.
  std::optional<Json> record() const;
  // Merges a patch into the record, in which null removes a key, and answers the whole.
  Result<Json> update_info(const Json& patch) const;

  std::optional<Json> sheet() const;  // what an analysis measured
  // The pictures of the analysis as {file, t, why, …}. They may come from a stranger's project:
  // only those that lie in this folder are told.
  std::vector<Json> frames() const;
  // Whether an analysis stands half done because the program ended.
  bool interrupted() const;
  // The file that the page may see under a name such as "frames/shot-01.jpg".
  std::optional<std::filesystem::path> served(std::string_view name) const;
};

// Tells of an analysis that is at work in a folder, until it ends with this program or by itself.
class Marker {
 public:
  explicit Marker(const Folder& folder);
  Marker(const Marker&) = delete;
  Marker& operator=(const Marker&) = delete;
  ~Marker();

 private:
  std::filesystem::path file_;
};

Result<Folder> ref_dir(const ProjectDir& project, std::string_view id);
// The same for a video that is there.
Result<Folder> existing(const ProjectDir& project, std::string_view id);
// Those that the project lists, then those that only have a folder.
std::vector<std::string> known_ids(const ProjectDir& project, const Json& json);

}  // namespace ovr::references
