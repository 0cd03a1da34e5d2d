#include <algorithm>
#include <set>

#include "app/components/library.h"
#include "app/components/new_files.h"
#include "app/components/requests.h"
#include "app/projects/requests.h"
#include "app/projects/update.h"
#include "ovr-core/files.h"
#include "ovr-core/json.h"
#include "ovr-core/log.h"
#include "ovr-core/names.h"
#include "ovr-core/result.h"

namespace ovr {
namespace fs = std::filesystem;
using namespace components;
namespace {

constexpr const char* kWhichProject = "Say which project (\"projectId\").";
constexpr const char* kGiveComponent =
    "Give \"component\": {json, html, css, motion} (json and motion as objects or JSON text).";
constexpr std::size_t kMostFiles = 28;  // 24 pictures and 4 fonts

std::string check_failed(const Json& check) {
  const Json& errors = list_in(check, "errors");
  const std::size_t count = std::min<std::size_t>(errors.size(), 12);
  std::string text = count == 1 ? "Problem:" : "Problems:";
  for (std::size_t i = 0; i < count; ++i) {
    const std::string where = s(errors[i], "where");
    text += "\n" + (where.empty() ? "" : where + ": ") + s(errors[i], "message");
  }
  return "The component was not saved. " + text;
}

// One entry of "files", read whole. Its path is not among `earlier`.
Result<NewFile> read_new_file(const Json& entry, const std::string& where,
                              const std::vector<NewFile>& earlier) {
  const std::string path = s(entry, "path"), source = s(entry, "source");
  const Json* content = member(entry, "content");
  const Kind kind = file_kind(path);
  if (kind == Kind::None) {
    return fail(where +
                ".path: give \"assets/<name>\" for a picture (png, jpg, webp or svg) or "
                "\"fonts/<name>\" for a font (woff2, ttf or otf), with letters, digits, \".\", "
                "\"_\" and \"-\" only.");
  }
  if (std::ranges::find(earlier, path, &NewFile::path) != earlier.end()) {
    return fail(where + ".path: \"" + path + "\" is listed twice.");
  }
  if (content && content->is_string()) {
    if (!source.empty()) return fail(where + ": give \"source\" or \"content\", not both.");
    if (extension_of(path) != "svg") {
      return fail(where +
                  ": \"content\" is only for SVG pictures; give \"source\" for other files.");
    }
    return NewFile{path, content->get<std::string>()};
  }
  if (source.empty()) {
    return fail(
        where +
        ": give \"source\" (the full path of a file on this computer), or \"content\" (the text "
        "of an SVG).");
  }
  if (!fs::path(source).is_absolute()) {
    return fail(where + ".source must be a full path to a file on this computer.");
  }
  auto file = read_file(source, most_bytes(kind));
  if (file.text) return NewFile{path, std::move(*file.text)};
  if (file.missing) return fail(where + ".source: that file was not found.");
  if (file.no_file) return fail(where + ".source is not a file.");
  if (file.too_large) return fail(path + ": " + too_large(kind));
  return fail(path + ": " + plain("Could not read that file.", file.error));
}

Result<std::vector<NewFile>> read_new_files(const Json& args) {
  std::vector<NewFile> files;
  const Json* given = member(args, "files");
  if (!given || given->is_null()) return files;
  if (!given->is_array()) {
    return fail("\"files\" is a list of {path, source} or {path, content}.");
  }
  if (given->size() > kMostFiles) return fail("Too many files for one component.");
  for (const auto& entry : *given) {
    auto file = read_new_file(entry, "files[" + std::to_string(files.size()) + "]", files);
    if (!file) return fail(file.error());
    files.push_back(std::move(*file));
  }
  return files;
}

// Checks a definition with the files as they will be; answers the paths of those that it lists.
Result<std::set<std::string>> check_with(const App& app, const ProjectDir& project,
                                         const std::string& key, const Json& component,
                                         const std::vector<FileRecord>& there,
                                         const std::vector<NewFile>& files) {
  Json planned = Json::array(), added = Json::array();
  for (const auto& file : there) {
    if (std::ranges::find(files, file.path, &NewFile::path) == files.end()) planned.push_back(file);
  }
  for (const auto& file : files) {
    planned.push_back({{"path", file.path}, {"bytes", file.bytes.size()}});
    added.push_back(file.path);
  }
  const auto answer =
      run_op(app, project.project_file(), "check-component",
             {{"component", component}, {"key", key}, {"files", planned}, {"added", added}});
  if (!answer) return fail(answer.error());
  const Json& check = object_in(*answer, "check");
  if (!flag(check, "ok")) return fail(check_failed(check));
  std::set<std::string> listed;
  for (const auto& path : list_in(*answer, "files")) listed.insert(path.get<std::string>());
  return listed;
}

}  // namespace

Result<Json> component_list(App& app, const Json& args) {
  if (s(args, "projectId").empty()) return fail(kWhichProject);
  const auto project = store_of(app).dir(s(args, "projectId"));
  if (!project) return fail(project.error());
  const auto answer = run_op(app, project->project_file(), "list-components");
  if (!answer) return fail(answer.error());
  Json components = list_in(*answer, "components");
  complib::mark_newer(components);
  return Json{{"components", std::move(components)}};
}

Result<Json> component_check(App& app, const Json& args) {
  const Json& component = object_in(args, "component");
  if (!member(args, "component") || !member(args, "component")->is_object()) {
    return fail(kGiveComponent);
  }
  Json asked = {{"component", component}};
  if (const Json* files = member(args, "files"); files && !files->is_null())
    asked["files"] = *files;
  const auto answer = run_op_alone(app, "check-component", asked, "Could not check the component.");
  if (!answer) return fail(answer.error());
  return object_in(*answer, "check");
}

Result<Json> component_write(App& app, const Json& args) {
  const std::string id = s(args, "projectId");
  if (id.empty()) return fail(kWhichProject);
  const Json& component = object_in(args, "component");
  if (!member(args, "component") || !member(args, "component")->is_object()) {
    return fail(kGiveComponent);
  }
  const Store store = store_of(app);
  const auto project = store.dir(id);
  if (!project) return fail(project.error());
  const auto stored = store.open(id);
  if (!stored) return fail(stored.error());
  std::string key = s(args, "key");
  if (!key.empty() && !valid_key(key)) return fail(kKeyRule);
  auto files = read_new_files(args);
  if (!files) return fail(files.error());

  Placement placement(*project, "Could not save the file.");
  if (key.empty()) {
    auto made = new_key(*project, *stored);
    if (!made) return fail(made.error());
    key = *made;
  }
  const std::string folder = folder_key(key, object_in(object_in(*stored, "compDefs"), key));
  if (folder != key && !files->empty()) {
    return fail("This component reads its files from \"" + folder +
                "\" (it was made separate from it). Write it without files, or give all its files "
                "to a new component.");
  }

  const auto listed = check_with(app, *project, key, component, listing(*project, folder), *files);
  if (!listed) return fail(listed.error());
  if (const auto refused = make_safe(app, *files)) {
    return fail(refused->path + ": " + refused->sentence);
  }
  for (const auto& file : *files) {
    if (is_shared(*project, *stored, key, file)) return fail(file.path + ": " + kShared);
  }
  if (auto put = placement.put(key, *files); !put) return fail(put.error());

  auto kept = listing(*project, folder);
  std::erase_if(kept, [&](const FileRecord& file) { return !listed->contains(file.path); });
  const Json definition = {{"key", key}, {"def", component}, {"files", kept}};
  const auto updated = project_update_with(
      app,
      {{"projectId", id}, {"ops", Json::array({{{"op", "put-component"}, {"args", definition}}})}});
  if (!updated) return fail(updated.error());
  placement.keep();

  const auto now = store.open(id);
  if (!now) return fail(now.error());
  const Json& ops = list_in(*updated, "ops");
  const Json& result = ops.empty() ? Json::object() : object_in(ops[0], "result");
  Json told = {{"key", key},
               {"hash", s(object_in(object_in(*now, "compDefs"), key), "hash")},
               {"files", listing(*project, folder)}};
  for (const char* name :
       {"rev", "created", "changed", "warnings", "controls", "dropped", "summary"}) {
    const Json* value = member(result, name);
    told[name] = value ? *value : Json();
  }
  return told;
}

}  // namespace ovr
