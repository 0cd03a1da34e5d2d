#include "app/components/copying.h"

#include <algorithm>
#include <map>
#include <set>

#include "app/components/library.h"
#include "app/components/new_files.h"
#include "app/components/requests.h"
#include "app/projects/requests.h"
#include "app/projects/update.h"
#include "ovr-core/files.h"
#include "ovr-core/json.h"
#include "ovr-core/result.h"
#include "ovr-core/text.h"

namespace ovr {
namespace fs = std::filesystem;
using namespace components;
namespace {

constexpr const char* kNotCopied = "Could not copy the files of the component.";
constexpr std::size_t kMostKeys = 64;

std::vector<std::string> paths_of(const Json& files) {
  std::vector<std::string> paths;
  for (const auto& file : files) paths.push_back(s(file, "path"));
  return paths;
}

// The files in the component folders of a project, by their keys.
Json folders_of(const ProjectDir& project) {
  Json folders = Json::object();
  for (const auto& path : entries(project.components_dir())) {
    const std::string key = to_utf8(path.filename().string());
    std::error_code error;
    if (valid_key(key) && fs::is_directory(path, error)) folders[key] = listing(project, key);
  }
  return folders;
}

// Files for several component folders.
struct Batch {
  std::vector<NewFile> files;
  std::vector<std::pair<std::string, std::size_t>> keys;  // and how many files each gets
  std::size_t bytes = 0;

  void add(const std::string& key, std::vector<NewFile> more) {
    keys.emplace_back(key, more.size());
    for (auto& file : more) {
      bytes += file.bytes.size();
      files.push_back(std::move(file));
    }
  }

  Result<void> put(const App& app, Placement& placement) {
    if (const auto refused = clean_svgs(app, files)) return fail(refused->sentence);
    std::span<const NewFile> rest = files;
    for (const auto& [key, count] : keys) {
      if (auto done = placement.put(key, rest.first(count)); !done) return done;
      rest = rest.subspan(count);
    }
    *this = {};
    return {};
  }
};

}  // namespace

Result<Placed> components::place(App& app, const std::string& project_id, const Json& entries,
                                 std::string_view mode, bool write,
                                 const std::function<fs::path(const std::string&)>& source) {
  constexpr std::size_t kAtOnce = 128 << 20;  // bytes in memory
  const auto project = store_of(app).dir(project_id);
  if (!project) return fail(project.error());
  Placement placement(*project, kNotCopied);
  const auto answer =
      run_op(app, project->project_file(), "plan-import",
             {{"entries", entries}, {"folders", folders_of(*project)}, {"mode", mode}});
  if (!answer) return fail(answer.error());

  Placed placed{list_in(*answer, "plan"), Json::object()};
  Batch batch;
  for (const auto& step : placed.plan) {
    if (s(step, "action") != "add") continue;
    const std::string key = s(step, "key");
    if (!valid_key(key)) return fail("Could not copy the component.");
    const Json& def = object_in(step, "def");
    // The plan takes a folder that is there only when it holds the same files.
    std::error_code error;
    if (!fs::exists(comp_dir(*project, key), error)) {
      auto files = read_files(source(s(step, "src")), paths_of(list_in(def, "files")));
      if (!files) return fail(files.error());
      batch.add(key, std::move(*files));
    }
    placed.defs[key] = def;
    if (batch.bytes < kAtOnce) continue;
    if (auto done = batch.put(app, placement); !done) return fail(done.error());
  }
  if (auto done = batch.put(app, placement); !done) return fail(done.error());
  if (write && !placed.defs.empty()) {
    const Json ops = {{{"op", "add-component-defs"}, {"args", {{"defs", placed.defs}}}}};
    const auto updated =
        project_update_with(app, {{"projectId", project_id}, {"ops", ops}}, By::Program);
    if (!updated) return fail(updated.error());
  }
  placement.keep();
  return placed;
}

Result<Json> component_import(App& app, const Json& args) {
  const std::string target = s(args, "projectId"), from = s(args, "from");
  if (target.empty()) return fail("Say which project to copy into (\"projectId\").");
  if (from.empty()) return fail("Say which project the components come from (\"from\").");
  const Json& keys = list_in(args, "keys");
  if (keys.empty()) return fail("Say which components to copy (\"keys\": their keys).");
  if (keys.size() > kMostKeys) return fail("A project can hold 64 components at most.");
  const Store store = store_of(app);
  const auto source = store.dir(from);
  if (!source) return fail(source.error());
  if (const auto project = store.dir(target); !project) return fail(project.error());
  const auto stored = store.open(from);
  if (!stored) return fail(stored.error());

  Json entries = Json::array();
  std::map<std::string, std::string> folders;
  for (const auto& one : keys) {
    const std::string key = one.is_string() ? one.get<std::string>() : "";
    if (!valid_key(key)) return fail(kKeyRule);
    const Json* def = member(object_in(args, "defs"), key);
    if (!def || !def->is_object()) def = member(object_in(*stored, "compDefs"), key);
    if (!def || !def->is_object()) {
      return fail("There is no component \"" + key + "\" in the project it is copied from.");
    }
    const std::string folder = folder_key(key, *def);
    const auto files = complib::only_listed(listing(*source, folder), *def);
    for (const auto& path : paths_of(list_in(*def, "files"))) {
      if (std::ranges::find(files, path, &FileRecord::path) != files.end()) continue;
      const std::string name = s(*def, "name");
      return fail("A file of the component \"" + (name.empty() ? key : name) +
                  "\" is missing: " + path + ". Add it to the component again, then copy it.");
    }
    folders[key] = folder;
    entries.push_back({{"src", key}, {"key", key}, {"def", *def}, {"files", files}});
  }
  const bool write = flag(args, "write", true);
  const auto placed = place(app, target, entries, "import", write, [&](const std::string& src) {
    return comp_dir(*source, folders[src]);
  });
  if (!placed) return fail(placed.error());

  Json answer = {{"keys", Json::object()},
                 {"added", Json::array()},
                 {"reused", Json::array()},
                 {"defs", placed->defs},
                 {"written", write && !placed->defs.empty()}};
  for (const auto& step : placed->plan) {
    const std::string key = s(step, "key");
    answer["keys"][s(step, "src")] = key;
    answer[s(step, "action") == "add" ? "added" : "reused"].push_back(key);
  }
  return answer;
}

namespace {

// The files of a component whose library holds a newer version.
struct Newer {
  std::vector<NewFile> bring;  // not in its folder yet
  std::vector<FileRecord> files;
  bool new_folder = false;
  Json renamed = Json::object();  // pictures that somebody chose, whose names the new version takes
};

std::string free_path(const std::string& path, const std::set<std::string>& taken) {
  const auto dot = path.rfind('.');
  for (int n = 2;; ++n) {
    std::string other = path.substr(0, dot) + "-" + std::to_string(n) + path.substr(dot);
    if (!taken.contains(lower_ascii(other))) return other;
  }
}

// What people put into the items of a component stays, whatever the new version brings along.
Result<Newer> plan_update(const App& app, const ProjectDir& project, const std::string& key,
                          const Json& def, const complib::Usable& there) {
  const std::string folder = folder_key(key, def);
  const auto answer = run_op(app, project.project_file(), "component-files", {{"key", key}});
  if (!answer) return fail(answer.error());
  const Json& chosen = list_in(*answer, "chosen");
  const auto current = listing(project, folder);
  const auto find = [](const auto& files, const std::string& path) {
    const auto found = std::ranges::find(files, path, &FileRecord::path);
    return found == files.end() ? nullptr : &*found;
  };

  Newer newer{.files = there.files};
  std::set<std::string> taken;
  for (const auto* files : {&current, &there.files}) {
    for (const auto& file : *files) taken.insert(lower_ascii(file.path));
  }
  std::vector<std::string> own;  // paths in the current folder
  for (const auto& file : current) {
    const auto* other = find(there.files, file.path);
    if (other && other->sha != file.sha) newer.new_folder = true;
    if (std::ranges::find(chosen, Json(file.path)) == chosen.end()) continue;
    if (other && other->sha == file.sha) continue;
    const bool designed = std::ranges::any_of(list_in(def, "controls"), [&](const Json& control) {
      return s(control, "default") == file.path;
    });
    if (other && designed) continue;  // the new look of the same picture
    FileRecord kept = file;
    if (other) {
      kept.path = free_path(file.path, taken);
      taken.insert(lower_ascii(kept.path));
      newer.renamed[file.path] = kept.path;
    }
    own.push_back(file.path);
    newer.files.push_back(std::move(kept));
  }

  std::vector<std::string> missing;
  for (const auto& file : there.files) {
    if (newer.new_folder || !find(current, file.path)) missing.push_back(file.path);
  }
  auto files = read_files(there.folder, missing);
  if (!files) return fail(files.error());
  newer.bring = std::move(*files);
  if (newer.new_folder) {
    auto kept = read_files(comp_dir(project, folder), own);
    if (!kept) return fail(kept.error());
    for (auto& file : *kept) {
      file.path = newer.renamed.value(file.path, file.path);
      newer.bring.push_back(std::move(file));
    }
  }
  if (const auto refused = clean_svgs(app, newer.bring)) return fail(refused->sentence);
  return newer;
}

std::int64_t rev_of(const Json& value) {
  const Json* rev = member(value, "rev");
  return rev && rev->is_number_integer() ? std::max<std::int64_t>(0, rev->get<std::int64_t>()) : 0;
}

}  // namespace

Result<Json> component_update(App& app, const Json& args) {
  const std::string key = s(args, "key"), id = s(args, "projectId");
  if (!valid_key(key)) return fail("Say which component to update (\"key\").");
  const Store store = store_of(app);
  const auto project = store.dir(id);
  if (!project) return fail(project.error());
  const auto stored = store.open(id);
  if (!stored) return fail(stored.error());
  const Json* def = member(object_in(*stored, "compDefs"), key);
  if (!def || !def->is_object()) {
    return fail("There is no component \"" + key + "\" in this project.");
  }
  const Json& from = object_in(*def, "from");
  const std::string name = s(from, "library");
  if (name.empty()) {
    return fail("This component did not come from My components, so there is no newer version.");
  }
  const fs::path library = complib::library_dir();
  if (!complib::lib_folder(library, name)) {
    return fail("\"" + name + "\" is no longer in My components.");
  }
  const auto there = complib::usable(app, library, name);
  if (!there) return fail(there.error());
  const std::int64_t rev = rev_of(there->def);
  if (rev <= rev_of(from)) {
    return fail("This component is already the newest version in My components (version " +
                std::to_string(rev_of(from)) + ").");
  }

  Placement placement(*project, kNotCopied);
  const auto newer = plan_update(app, *project, key, *def, *there);
  if (!newer) return fail(newer.error());
  std::string folder = folder_key(key, *def);
  Json update = {{"key", key},
                 {"def", there->def},
                 {"from", {{"library", name}, {"rev", rev}}},
                 {"files", newer->files}};
  if (newer->new_folder) {
    const auto made = new_key(*project, *stored);
    if (!made) return fail(made.error());
    update["fileKey"] = folder = *made;
  }
  if (!newer->renamed.empty()) update["renamed"] = newer->renamed;
  if (auto put = placement.put(folder, newer->bring); !put) return fail(put.error());

  const bool write = flag(args, "write", true);
  Json dropped = Json::array();
  if (write) {
    const Json ops = {{{"op", "update-component"}, {"args", update}}};
    const auto updated = project_update_with(app, {{"projectId", id}, {"ops", ops}}, By::Program);
    if (!updated) return fail(updated.error());
    const Json& done = list_in(*updated, "ops");
    if (!done.empty()) dropped = list_in(object_in(done[0], "result"), "dropped");
  }
  placement.keep();
  update["rev"] = rev;
  update["dropped"] = std::move(dropped);
  update["written"] = write;
  return update;
}

}  // namespace ovr
