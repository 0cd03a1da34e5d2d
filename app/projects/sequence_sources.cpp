#include <algorithm>
#include <optional>

#include "app/projects/requests.h"
#include "app/projects/sequence_facts.h"
#include "app/projects/sequence_import.h"
#include "app/projects/update.h"
#include "ovr-core/files.h"
#include "ovr-core/json.h"
#include "ovr-core/log.h"
#include "ovr-core/names.h"
#include "ovr-core/numbers.h"
#include "ovr-core/parallel.h"
#include "ovr-core/result.h"
#include "ovr-core/text.h"

namespace ovr {
namespace fs = std::filesystem;
using namespace sequences;
namespace {

std::string name_or(const Json& value, const char* otherwise) {
  const std::string name = s(value, "name");
  return name.empty() ? otherwise : name;
}

Json sequence_entry(const std::string& id, const std::string& name, const Json& sequence,
                    double duration, const Frame& frame) {
  return {{"id", id},
          {"name", name},
          {"duration", jnum(rounded(duration, 3))},
          {"width", jnum(frame.width)},
          {"height", jnum(frame.height)},
          {"fps", jnum(frame.fps)},
          {"items", item_count(sequence)},
          {"main", id == "main"}};
}

double length_of(const Json& sequence) {
  const Json* own = member(sequence, "duration");
  const double stored = own && own->is_number() ? own->get<double>() : -1;
  return std::isfinite(stored) && stored >= 0 ? stored : duration_of(sequence);
}

Json project_entry(const ProjectDir& dir, const Json& project) {
  const Frame frame = canvas_of(member(project, "canvas"), {1080, 1920, 30});
  std::vector<Json> nested;
  for (const auto& [key, nest] : object_in(project, "nests").items()) {
    if (key.empty() || !nest.is_object()) continue;
    nested.push_back(sequence_entry(key, name_or(nest, "Sequence"), nest, length_of(nest),
                                    canvas_of(member(nest, "canvas"), frame)));
  }
  std::ranges::stable_sort(nested, std::less{},
                           [](const Json& entry) { return lower_text(s(entry, "name")); });
  Json entry = sequence_entry("main", "Main", project, duration_of(project), frame);
  Json all = Json::array({entry});
  for (auto& one : nested) all.push_back(std::move(one));
  const Json* modified = member(project, "modified");
  Json summary = {{"id", dir.id()},
                  {"name", name_or(project, "Untitled")},
                  {"modified", modified && modified->is_string() ? *modified : Json("")},
                  {"duration", entry["duration"]},
                  {"width", entry["width"]},
                  {"height", entry["height"]},
                  {"fps", entry["fps"]},
                  {"thumb", thumb_of(dir, project)},
                  {"sequences", std::move(all)}};
  if (const int turn = thumb_turn(project)) summary["turn"] = turn;
  return summary;
}

Json entry_of(const ProjectDir& dir) {
  const auto project = read_json(dir.project_file());
  if (project && project->is_object()) return project_entry(dir, *project);
  log("sequence.sources: left out " + dir.id() + ": its project file could not be read");
  return nullptr;
}

}  // namespace

Result<Json> sequence_sources(App& app, const Json& args) {
  const std::string open = s(args, "projectId");
  std::vector<ProjectDir> dirs;
  for (const auto& path : entries(app.tools().projects_dir)) {
    const ProjectDir dir(path);
    if (safe_name(dir.id()) && dir.id() != open && is_file(dir.project_file())) dirs.push_back(dir);
  }
  std::vector<Json> projects(dirs.size());
  in_parallel(dirs.size(), [&](std::size_t i) { projects[i] = entry_of(dirs[i]); });
  std::erase_if(projects, [](const Json& entry) { return entry.is_null(); });
  std::ranges::stable_sort(projects, std::greater{},
                           [](const Json& entry) { return s(entry, "modified"); });

  Json compositions = Json::array();
  if (const auto list = app.dispatch("hf.list", Json::object()); list && list->is_array()) {
    for (const auto& one : *list) {
      Json entry = Json::object();
      for (const char* key : {"id", "name", "modified", "duration", "missing"}) {
        const Json* value = member(one, key);
        entry[key] = value ? *value : Json();
      }
      compositions.push_back(std::move(entry));
    }
  }
  return Json{{"projects", projects}, {"compositions", compositions}};
}

Result<Json> sequence_add(App& app, const Json& args) { return sequence_add(app, args, {}); }

Result<Json> sequence_add(App& app, const Json& args, const Patience& patience) {
  const Json* payload = member(args, "payload");
  if (!payload || !payload->is_object()) {
    return fail("Give \"payload\": the answer of sequence.import.");
  }
  const Json op = {{"op", "add-imported-sequence"}, {"args", {{"payload", *payload}}}};
  const auto updated =
      project_update_with(app, {{"projectId", s(args, "projectId")}, {"ops", Json::array({op})}},
                          By::Program, patience);
  if (!updated) return fail(updated.error());
  const Json& ops = list_in(*updated, "ops");
  const Json& result = ops.empty() ? ops : object_in(ops.front(), "result");
  Json answer = Json::object();
  for (const char* key : {"id", "name", "notes"}) {
    const Json* value = member(result, key);
    answer[key] = value ? *value : Json();
  }
  const Json* modified = member(*updated, "modified");
  answer["modified"] = modified ? *modified : Json();
  return answer;
}

}  // namespace ovr
