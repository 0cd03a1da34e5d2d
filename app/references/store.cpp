/*
 * Keeps each reference video in a folder of its own within the project, where its record, video,
 * pictures and sheet lie side by side. Callers get a Folder from ref_dir, which checks the id and
 * the place, or from existing, which also wants a record. The state is on disk and is read anew on
 * each call, so requests and jobs see each other's changes; update_info makes them take turns when
 * they change a record. The readers give nothing or an empty list for what is not there.
 */
#include "app/references/store.h"

#include <unistd.h>

#include <algorithm>
#include <cctype>
#include <set>

#include "app/projects/update.h"
#include "ovr-auto/style/analyse.h"
#include "ovr-core/files.h"
#include "ovr-core/json.h"
#include "ovr-core/names.h"
#include "ovr-core/random.h"
#include "ovr-core/result.h"
#include "ovr-core/text.h"
#include "ovr-core/turns.h"

namespace ovr::references {
namespace fs = std::filesystem;
namespace {

constexpr const char* kRecord = "ref.json";
constexpr const char* kMarker = ".analysing";

std::string own_process() { return std::to_string(::getpid()); }

bool is_picture_name(std::string_view name) { return safe_name(name) && name.ends_with(".jpg"); }

// The files in a folder, without links, which may lead to anything.
std::set<std::string> own_files(const fs::path& folder) {
  std::set<std::string> names;
  std::error_code error;
  // symlink_status looks at the entry itself, so a folder that is really a link gives no names,
  // just like a missing one.
  if (!fs::is_directory(fs::symlink_status(folder, error))) return names;
  // An error while reading ends the loop and leaves the names found so far.
  for (fs::directory_iterator it(folder, error), end; !error && it != end; it.increment(error)) {
    std::error_code ignored;
    if (!it->is_symlink(ignored) && it->is_regular_file(ignored)) {
      names.insert(it->path().filename().string());
    }
  }
  return names;
}

}  // namespace

bool id_ok(std::string_view id) {
  constexpr std::size_t longest = 40;
  return id.size() <= longest && id.starts_with("r-") && safe_name(id);
}

// Draws until the id is free, so the list has to hold folders on disk as well as listed videos, as
// that of known_ids does.
std::string new_id(const std::vector<std::string>& known) {
  for (;;) {
    std::string id = "r-" + random_hex(3);
    if (std::ranges::find(known, id) == known.end()) return id;
  }
}

fs::path Folder::video() const { return path / style::kVideo; }
fs::path Folder::part() const { return path / "ref.part.mp4"; }
fs::path Folder::thumb() const { return path / "thumb.jpg"; }
fs::path Folder::pictures() const { return path / style::kFramesFolder; }
fs::path Folder::downloads() const { return path / "dl"; }

std::optional<Json> Folder::record() const { return read_json(path / kRecord); }

Result<Json> Folder::update_info(const Json& patch) const {
  static Turns turns;  // a request and a job may change one record
  // The turns are shared by all Folder objects and kept by path. Reading, merging and writing must
  // stay within one turn: otherwise two patches could start from the same record and the later
  // write would undo the earlier.
  const auto turn = turns.take(path.string());
  // A missing record counts as an empty one, which is how the first record of a new video gets
  // written.
  Json all = record().value_or(Json::object());
  merge_patch(all, patch);
  const auto written = write_atomic(path / kRecord, to_text(all, 2), "Could not save the project.");
  if (!written) return fail(written.error());
  return all;
}

std::optional<Json> Folder::sheet() const {
  // A sheet without a version is treated as no sheet, so the video counts as not analysed.
  auto sheet = read_json(path / style::kSheet);
  return sheet && member(*sheet, "version") ? std::move(sheet) : std::nullopt;
}

std::vector<Json> Folder::frames() const {
  auto list = read_json(path / style::kFrames);
  if (!list || !list->is_array()) return {};
  // An entry is kept only while its picture is really in the folder, so callers are not told of
  // files that cannot be served.
  const auto files = own_files(pictures());
  std::vector<Json> frames;
  for (auto& frame : *list) {
    const std::string file = s(frame, "file");
    if (is_picture_name(file) && files.contains(file)) frames.push_back(std::move(frame));
  }
  return frames;
}

// The marker holds the number of the process that analyses. Another number means that this process
// ended before it could remove the marker; the own number means that the work is still going on,
// and no marker means that none is.
bool Folder::interrupted() const {
  const auto process = read_file(path / kMarker).text;
  return process && trim(*process) != own_process();
}

std::optional<fs::path> Folder::served(std::string_view name) const {
  fs::path file;
  // Two forms of name are accepted: the video or the thumbnail by its exact name, and a .jpg
  // directly in the frames folder. The name of the frames folder alone has no slash and is
  // refused. Anything else leaves the path empty and ends as no file.
  if (name == video().filename().string() || name == thumb().filename().string()) {
    file = path / name;
  } else if (const auto slash = name.find('/'); name.substr(0, slash) == style::kFramesFolder &&
                                                slash != std::string_view::npos &&
                                                is_picture_name(name.substr(slash + 1))) {
    file = pictures() / name.substr(slash + 1);
  }
  // A link could lead to any file of the person's.
  if (file.empty() || !own_files(file.parent_path()).contains(file.filename().string())) return {};
  return file;
}

// Lives as long as the analysis: the destructor takes the file away on errors too, so it stays
// behind only if the process is cut off. A marker that cannot be written is ignored, and such a
// break then goes unnoticed.
Marker::Marker(const Folder& folder) : file_(folder.path / kMarker) {
  (void)replace_file(file_, file_.string() + "-" + random_hex(3), own_process());
}

Marker::~Marker() {
  std::error_code ignored;
  fs::remove(file_, ignored);
}

Result<Folder> ref_dir(const ProjectDir& project, std::string_view id) {
  // Has to come before the id is joined to a path. Whether the folder exists is not asked, since
  // create needs the place first.
  if (!id_ok(id)) return fail("This reference id is not valid.");
  auto folder = project.own_place(project.references_dir() / id);
  if (!folder) return fail(folder.error());
  return Folder{std::move(*folder)};
}

Result<Folder> existing(const ProjectDir& project, std::string_view id) {
  auto folder = ref_dir(project, id);
  // The record is the sign of a video: a folder without ref.json counts as removed.
  if (folder && !is_file(folder->path / kRecord)) {
    return fail("This video is not in Za-Rerezav any more.");
  }
  return folder;
}

// Listed videos come first, in the project's order and even if their folder is gone; then come
// folders that have a record but are not listed.
std::vector<std::string> known_ids(const ProjectDir& project, const Json& json) {
  std::vector<std::string> ids;
  for (const auto& entry : list_in(json, "references")) {
    if (id_ok(s(entry, "id"))) ids.push_back(s(entry, "id"));
  }
  for (const auto& path : entries(project.references_dir())) {
    const std::string id = path.filename().string();
    if (existing(project, id) && std::ranges::find(ids, id) == ids.end()) ids.push_back(id);
  }
  return ids;
}

}  // namespace ovr::references
