#include "ovr-hf/store.h"

#include <algorithm>
#include <map>
#include <mutex>
#include <optional>
#include <utility>

#include "ovr-core/file_kinds.h"
#include "ovr-core/files.h"
#include "ovr-core/json.h"
#include "ovr-core/log.h"
#include "ovr-core/names.h"
#include "ovr-core/parallel.h"
#include "ovr-core/random.h"
#include "ovr-core/result.h"
#include "ovr-core/text.h"
#include "ovr-core/turns.h"
#include "ovr-hf/model.h"

namespace ovr::hf::store {
namespace {

constexpr const char* kNotSaved = "Could not save the list of videos.";

fs::path list_file(const fs::path& data) { return data / "compositions.json"; }

std::optional<Rec> read_rec(const Json& value) {
  Rec rec;
  for (const auto& [key, text] : {std::pair{"id", &rec.id},
                                  {"name", &rec.name},
                                  {"path", &rec.path},
                                  {"added", &rec.added}}) {
    const Json* found = member(value, key);
    if (!found || !found->is_string()) return std::nullopt;
    *text = found->get<std::string>();
  }
  if (const Json* links = member(value, "links"); links && links->is_object()) {
    rec.links.emplace();
    for (const auto& [link, file] : links->items()) {
      if (file.is_string()) (*rec.links)[link] = file.get<std::string>();
    }
  }
  rec.removed = flag(value, "removed");
  return rec;
}

struct Recs {
  std::vector<Rec> all;
  bool damaged = false;  // some of the file could not be understood
};

Recs read_recs(std::string_view text) {
  const auto value = parse_json(text);
  if (!value || !value->is_array()) return {.damaged = true};
  Recs recs;
  for (const auto& one : *value) {
    if (auto rec = read_rec(one)) {
      recs.all.push_back(std::move(*rec));
    } else {
      recs.damaged = true;
    }
  }
  return recs;
}

Result<void> save(const fs::path& data, const std::vector<Rec>& recs) {
  OrderedJson all = OrderedJson::array();
  for (const auto& rec : recs) {
    all.push_back({{"id", rec.id}, {"name", rec.name}, {"path", rec.path}, {"added", rec.added}});
    if (rec.removed) all.back()["removed"] = true;
    if (!rec.links) continue;
    auto& links = all.back()["links"] = OrderedJson::object();
    for (const auto& [link, file] : *rec.links) links[link.string()] = file.string();
  }
  return write_atomic(list_file(data), to_text(all, 2), kNotSaved);
}

// Changes the list under its lock. `change` tells whether there is anything to write. Only a
// missing file is an empty list: one that cannot be read at this moment would lose all that it
// holds.
template <class Change>
Result<void> update(const fs::path& data, const Change& change) {
  std::error_code error;
  fs::create_directories(data, error);
  if (error) return fail(plain(kNotSaved, error));
  const FolderLock lock(data);
  const auto read = read_file(list_file(data));
  if (!read.text && !read.missing) return fail(plain(kNotSaved, read.error));
  Recs recs = read.text ? read_recs(*read.text) : Recs();
  if (!change(recs.all)) return {};
  if (recs.damaged) {
    const fs::path kept = list_file(data).string() + ".bad";
    if (auto saved = write_atomic(kept, *read.text, kNotSaved); !saved) return saved;
  }
  return save(data, recs.all);
}

// What is learnt from a page.
struct Facts {
  double duration = 0;
  Json version;
};

// Remembered while the page does not change: an open workspace asks every two seconds.
Facts facts_of(const fs::path& page, const FileState& state, const FilesOf& files_of) {
  static std::mutex mutex;
  static std::map<fs::path, std::pair<FileState, Facts>> known;
  {
    const std::lock_guard lock(mutex);
    const auto found = known.find(page);
    if (found != known.end() && found->second.first == state) return found->second.second;
  }
  const auto text = read_file(page).text;
  if (!text) return {};
  const auto files = files_of ? files_of(page.parent_path()) : model::Files();
  const Facts facts{is_utf8(*text) ? model::build(*text, files).duration : 0,
                    model::version_of(*text)};
  const std::lock_guard lock(mutex);
  known[page] = {state, facts};
  return facts;
}

constexpr std::size_t kMostFiles = 5000;
constexpr int kDeepest = 8;  // folders in folders

bool is_left_out(std::string_view name) {
  return name.starts_with('.') || name == "node_modules" || name == "exports" || name == "renders";
}

bool is_written(std::string_view extension) {
  static constexpr std::string_view kinds[] = {"html", "htm", "css", "js", "mjs", "json"};
  return std::ranges::find(kinds, extension) != std::end(kinds);
}

bool is_shown(std::string_view extension) {
  static constexpr std::string_view kinds[] = {"svg", "ttf", "woff", "woff2", "otf"};
  return is_written(extension) || is_media_extension(extension) ||
         std::ranges::find(kinds, extension) != std::end(kinds);
}

// Names and times of files.
struct FileTimes {
  std::string all, texts;
};

// Adds the files below a folder.
void add_files(const fs::path& folder, int depth, std::size_t& left, FileTimes& times) {
  auto paths = entries(folder);
  std::ranges::sort(paths);
  for (const auto& path : paths) {
    const std::string name = path.filename().string();
    if (left == 0 || is_left_out(name)) continue;
    std::error_code error;
    if (fs::is_directory(fs::symlink_status(path, error))) {
      if (depth < kDeepest) add_files(path, depth + 1, left, times);
    } else if (is_shown(extension_of(path)) && (depth > 0 || name != "index.html")) {
      --left;
      const FileState state = state_of(path);
      const std::string line =
          name + "\n" + std::to_string(state.changed) + " " + std::to_string(state.size) + "\n";
      times.all += line;
      if (is_written(extension_of(path))) times.texts += line;
    }
  }
}

}  // namespace

std::vector<Rec> load(const fs::path& data) {
  const auto text = read_file(list_file(data)).text;
  auto recs = text ? read_recs(*text).all : std::vector<Rec>();
  std::erase_if(recs, &Rec::removed);
  return recs;
}

Json entry(const Rec& rec, const FilesOf& files_of) {
  constexpr std::int64_t second = 1'000'000'000;
  const fs::path page = fs::path(rec.path) / "index.html";
  const FileState state = state_of(page);
  const Facts facts = state.missing() ? Facts() : facts_of(page, state, files_of);
  Json modified;
  if (!state.missing() && state.changed >= 0) modified = iso_from_secs(state.changed / second);
  return {{"id", rec.id},
          {"name", rec.name},
          {"path", rec.path},
          {"modified", modified},
          {"duration", facts.duration},
          {"version", facts.version},
          {"missing", state.missing()}};
}

Json list(const fs::path& data, const FilesOf& files_of) {
  const std::vector<Rec> recs = load(data);
  std::vector<Json> all(recs.size());
  in_parallel(recs.size(), [&](std::size_t i) { all[i] = entry(recs[i], files_of); });
  std::ranges::stable_sort(all, std::greater{}, [](const Json& one) { return s(one, "modified"); });
  return all;
}

Json state_of_files(const fs::path& folder) {
  FileTimes times;
  std::size_t left = kMostFiles;
  add_files(folder, 0, left, times);
  return {{"files", model::version_of(times.all)}, {"texts", model::version_of(times.texts)}};
}

Result<Json> add(const fs::path& data, std::string_view path, const FilesOf& files_of,
                 const LinksOf& links_of) {
  fs::path folder(trim(path));
  if (!folder.is_absolute()) return fail("Choose a folder.");
  if (folder.filename() == "index.html" && is_file(folder)) folder = folder.parent_path();
  std::error_code error;
  if (!fs::is_directory(folder, error)) return fail("This folder was not found.");
  if (!is_file(folder / "index.html")) {
    return fail("This folder has no index.html, so it is not a video made with code.");
  }
  if (const auto real = fs::canonical(folder, error); !error) folder = real;
  const given::Links links = links_of ? links_of(folder) : given::Links();
  Rec listed;
  const auto updated = update(data, [&](std::vector<Rec>& recs) {
    const auto same = std::ranges::find_if(
        recs, [&](const Rec& rec) { return fs::path(rec.path) / "" == folder / ""; });
    if (same != recs.end()) {
      bool changed = std::exchange(same->removed, false);
      // The folder may have been deleted and made anew since.
      for (const auto& [link, file] : same->links ? links : given::Links()) {
        changed = std::exchange((*same->links)[link], file) != file || changed;
      }
      listed = *same;
      return changed;
    }
    const std::string name = to_utf8(folder.filename().string());
    listed = {.id = "c-" + random_hex(4),
              .name = name.empty() ? "Video" : name,
              .path = folder.string(),
              .added = now_iso(),
              .links = links};
    recs.push_back(listed);
    return true;
  });
  if (!updated) return fail(updated.error());
  return entry(listed, files_of);
}

Result<void> keep_links(const fs::path& data, std::string_view id, const given::Links& links) {
  return update(data, [&](std::vector<Rec>& recs) {
    const auto rec = std::ranges::find(recs, id, &Rec::id);
    if (rec == recs.end()) return false;
    rec->links = links;
    return true;
  });
}

Result<void> remove(const fs::path& data, std::string_view id) {
  bool found = false;
  const auto updated = update(data, [&](std::vector<Rec>& recs) {
    const auto rec = std::ranges::find(recs, id, &Rec::id);
    found = rec != recs.end() && !rec->removed;
    if (!found) return false;
    rec->removed = true;
    if (rec->links && rec->links->empty()) recs.erase(rec);
    return true;
  });
  if (updated && !found) return fail("This video is not in the list.");
  return updated;
}

Result<Rec> get(const fs::path& data, std::string_view id) {
  const auto recs = load(data);
  const auto found = std::ranges::find(recs, id, &Rec::id);
  if (found == recs.end()) return fail("This video is not in the list. It may have been removed.");
  return *found;
}

Result<fs::path> dir_of(const fs::path& data, std::string_view id) {
  const auto rec = get(data, id);
  if (!rec) return fail(rec.error());
  if (is_file(fs::path(rec->path) / "index.html")) return rec->path;
  return fail("The folder of “" + rec->name + "” was moved or deleted.");
}

}  // namespace ovr::hf::store
