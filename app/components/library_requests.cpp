#include "app/components/copying.h"
#include "app/components/library.h"
#include "app/components/new_files.h"
#include "app/components/requests.h"
#include "app/projects/requests.h"
#include "app/projects/update.h"
#include "app/requests.h"
#include "ovr-core/files.h"
#include "ovr-core/json.h"
#include "ovr-core/log.h"
#include "ovr-core/result.h"
#include "ovr-core/text.h"
#include "ovr-media/make_file.h"

namespace ovr {
namespace fs = std::filesystem;
using namespace components;
using namespace complib;
namespace {

constexpr std::size_t kLongestName = 80;
constexpr const char* kNotSaved = "Could not save to My components.";
constexpr const char* kNotRenamed = "Could not rename the component.";

std::string in_quotes(std::string_view name) { return "\"" + std::string(name) + "\""; }

// The entry that a request names by its folder.
Result<fs::path> named(const std::string& name) {
  const auto folder = lib_folder(library_dir(), name);
  if (!folder) return fail("There is no component " + in_quotes(name) + " in My components.");
  return *folder;
}

// What `export-component` answers, as the files of a library folder.
std::vector<NewFile> text_files(const Json& folder, const std::string& name, std::int64_t rev) {
  Json json = object_in(folder, "json");
  json["name"] = name;
  json["rev"] = rev;
  return {{"component.json", to_text(json, 2) + "\n"},
          {"template.html", s(folder, "html") + "\n"},
          {"style.css", s(folder, "css") + "\n"},
          {"motion.json", to_text(object_in(folder, "motion"), 2) + "\n"}};
}

std::int64_t rev_of(const Json& json) {
  const Json* rev = member(json, "rev");
  return rev && rev->is_number_integer() ? rev->get<std::int64_t>() : 0;
}

}  // namespace

Result<Json> component_library(App& app, const Json&) {
  const fs::path library = library_dir();
  const auto all = checked(app, library);
  if (!all) return fail(all.error());
  Json components = Json::array();
  for (const auto& entry : *all) components.push_back(entry_answer(entry));
  return Json{{"folder", to_utf8(library.string())}, {"components", std::move(components)}};
}

Result<Json> component_use(App& app, const Json& args) {
  const std::string name = s(args, "name"), id = s(args, "projectId");
  if (name.empty()) {
    return fail(
        "Say which component of My components (\"name\": its folder name from component_library).");
  }
  const auto there = usable(app, library_dir(), name);
  if (!there) return fail(there.error());
  const std::string folder = to_utf8(there->folder.filename().string());
  const Json* rev = member(there->def, "rev");
  const Json from = {{"library", folder}, {"rev", rev ? *rev : Json()}};
  const Json entry = {
      {"src", folder}, {"def", there->def}, {"files", there->files}, {"from", from}};
  const bool write = flag(args, "write", true);
  const auto placed = place(app, id, Json::array({entry}), "use", write,
                            [&](const std::string&) { return there->folder; });
  if (!placed) return fail(placed.error());

  const Json step = placed->plan.empty() ? Json::object() : placed->plan[0];
  const std::string key = s(step, "key");
  const bool reused = s(step, "action") == "reuse";
  Json defs = placed->defs;
  if (reused) {
    const auto stored = store_of(app).open(id);
    if (!stored) return fail(stored.error());
    defs = object_in(*stored, "compDefs");
  }
  const Json* def = member(defs, key);
  return Json{{"key", key},
              {"name", s(step, "name")},
              {"rev", from["rev"]},
              {"reused", reused},
              {"def", def ? *def : Json()},
              {"from", from},
              {"written", write && !reused}};
}

Result<Json> component_save(App& app, const Json& args) {
  const std::string key = s(args, "key"), name = tidy_name(s(args, "name"));
  if (!valid_key(key)) return fail("Say which component to save (\"key\").");
  if (name.empty()) return fail("Give the component a name (\"name\").");
  if (characters(name).size() > kLongestName) {
    return fail("A name can be " + std::to_string(kLongestName) + " characters at most.");
  }
  auto folder = folder_name(name);
  if (!folder) return fail(folder.error());
  const auto project = store_of(app).dir(s(args, "projectId"));
  if (!project) return fail(project.error());
  Json wanted = {{"key", key}};
  if (const Json* values = member(args, "values"); values && !values->is_null()) {
    wanted["values"] = *values;
  }
  const auto made = run_op(app, project->project_file(), "export-component", wanted);
  if (!made) return fail(made.error());

  // "Card" and "card" are one component for the person, also where the disk tells them apart.
  const fs::path library = library_dir();
  const std::string there = taken_name(library, *folder);
  std::optional<fs::path> old;
  if (!there.empty()) {
    folder = there;
    if (!flag(args, "replace")) {
      return fail("There is already a component called " + in_quotes(there) +
                  " in My components. Give it another name, or replace it.");
    }
    old = lib_folder(library, there);
    if (!old) {
      return fail(in_quotes(there) +
                  " in My components is not a component folder. Give it another name.");
    }
  }
  const Json& texts = object_in(*made, "folder");
  std::int64_t rev = std::max<std::int64_t>(1, rev_of(object_in(texts, "json")));
  if (old) {
    const auto json = read_json(*old / "component.json");
    if (json) rev = std::max(rev, rev_of(*json) + 1);
  }

  std::vector<std::string> paths;
  for (const auto& path : list_in(*made, "files")) {
    if (path.is_string()) paths.push_back(path.get<std::string>());
  }
  auto files = read_files(comp_dir(*project, folder_key(key, *made)), paths);
  if (!files) return fail(files.error());
  if (const auto refused = clean_svgs(app, *files)) return fail(refused->sentence);
  remove_leftovers(library);
  const Unfinished saving{temporary_for(library / "saving")};
  auto written = write_files(saving.path, text_files(texts, name, rev), kNotSaved);
  if (written) written = write_files(saving.path, *files, kNotSaved);
  if (!written) return fail(written.error());
  std::error_code error;
  for (const char* part : {"assets", "fonts"}) fs::create_directory(saving.path / part, error);
  if (old && !move_to_trash(*old)) {
    return fail("Could not move the old " + in_quotes(there) +
                " to the Trash, so it was not replaced.");
  }
  const fs::path place = library / *folder;
  // A folder that somebody made meanwhile is theirs, even an empty one.
  if (fs::exists(fs::symlink_status(place, error))) return fail(kNotSaved);
  fs::rename(saving.path, place, error);
  if (error) return fail(plain(kNotSaved, error));

  Json answer = {{"name", name},
                 {"folder", *folder},
                 {"rev", rev},
                 {"path", to_utf8(place.string())},
                 {"replaced", !!old},
                 {"used", list_in(*made, "used")},
                 {"skipped", list_in(*made, "skipped")}};
  return answer;
}

Result<Json> component_library_rename(App&, const Json& args) {
  auto entry = named(s(args, "name"));
  if (!entry) return fail(entry.error());
  const std::string to = tidy_name(s(args, "to"));
  if (to.empty() || characters(to).size() > kLongestName) {
    return fail("Give the new name (\"to\"), " + std::to_string(kLongestName) +
                " characters at most.");
  }
  const auto folder = folder_name(to);
  if (!folder) return fail(folder.error());
  const std::string old = to_utf8(entry->filename().string());
  const bool moves = *folder != old;
  if (moves) {
    const std::string there = taken_name(entry->parent_path(), *folder);
    if (!there.empty() && there != old) {
      return fail("There is already a component called " + in_quotes(there) + " in My components.");
    }
    const fs::path place = entry->parent_path() / *folder;
    std::error_code error;
    fs::rename(*entry, place, error);
    if (error) return fail(plain(kNotRenamed, error));
    *entry = place;
  }
  const fs::path file = *entry / "component.json";
  auto json = read_json(file);
  bool written = json && json->is_object();
  if (written) {
    (*json)["name"] = to;
    written = write_atomic(file, to_text(*json, 2) + "\n", kNotRenamed).has_value();
  }
  // With a new folder name the person sees the change anyway.
  if (!written && !moves) return fail(kNotRenamed);
  return Json{{"name", to}, {"folder", *folder}};
}

Result<Json> component_library_remove(App&, const Json& args) {
  const std::string name = s(args, "name");
  const auto folder = named(name);
  if (!folder) return fail(folder.error());
  if (!move_to_trash(*folder)) return fail("Could not move " + in_quotes(name) + " to the Trash.");
  return Json{{"removed", name}};
}

Result<Json> component_library_reveal(App& app, const Json& args) {
  fs::path folder = library_dir();
  if (const std::string name = s(args, "name"); !name.empty()) {
    const auto entry = named(name);
    if (!entry) return fail(entry.error());
    folder = *entry;
  } else {
    std::error_code error;
    fs::create_directories(folder, error);
    if (error) return fail(plain("Could not make the My components folder.", error));
  }
  return app_reveal(app, Json{{"path", folder.string()}});
}

std::optional<Served> complib_route(App&, std::string_view rest) {
  const auto slash = rest.find('/');
  if (slash == std::string_view::npos) return std::nullopt;
  const auto folder = lib_folder(library_dir(), rest.substr(0, slash));
  const auto file = folder ? inside(*folder, rest.substr(slash + 1)) : std::nullopt;
  if (!file) return std::nullopt;
  return Served{.body = *file, .cache = "no-store"};
}

}  // namespace ovr
