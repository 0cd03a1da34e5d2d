#include "app/compositions/jobs.h"
#include "app/projects/requests.h"
#include "ovr-core/files.h"
#include "ovr-core/given_folder.h"
#include "ovr-core/json.h"
#include "ovr-core/log.h"
#include "ovr-core/result.h"
#include "ovr-core/text.h"
#include "ovr-hf/html.h"
#include "ovr-hf/session.h"
#include "ovr-hf/starter.h"
#include "ovr-hf/store.h"
#include "ovr-media/engine.h"
#include "ovr-media/film_page.h"

namespace ovr {
namespace fs = std::filesystem;
using namespace hf;
namespace {

// Files in the page's folder have names that every system takes, and components have none: here
// they get those that the person knows.
Result<void> name_things(const fs::path& folder, const render::Composed& page,
                         const Json& components) {
  constexpr const char* not_named = "Could not make the video.";
  const auto text = session::read_index(folder);
  if (!text) return fail(text.error());
  const auto doc = html::Doc::parse(*text);
  std::vector<html::Patch> patches;
  for (const auto& node : doc.nodes) {
    const std::string *source = node.attr("src"), *key = node.attr("data-ckey");
    const auto file = source ? page.names.find(*source) : page.names.end();
    std::string name;
    if (file != page.names.end()) name = fs::path(file->second).stem().string();
    if (const Json* component = key ? member(components, *key) : nullptr)
      name = s(*component, "name");
    if (node.tag == "svg" && node.parent && doc.nodes[*node.parent].has_class("ovr-shp")) {
      name = "Shape";
    }
    if (name.empty() || node.has("data-timeline-label")) continue;
    if (auto label = html::set_attr(doc.src, node, "data-timeline-label", name)) {
      patches.push_back(std::move(*label));
    }
  }
  const auto named = html::apply(*text, std::move(patches));
  if (!named) return fail(plain(not_named, named.error()));
  return write_atomic(folder / "index.html", *named, not_named);
}

Result<Json> make_copy(const Tools& tools, const fs::path& stage_dir, const ProjectDir& project,
                       std::string name, const Ctx& job) {
  const auto snapshot = render::Snapshot::take(project);
  if (!snapshot) return fail(snapshot.error());
  if (name.empty()) {
    const Json* own = member(snapshot->project(), "name");
    name = own && own->is_string() ? own->get<std::string>() : "Video";
  }
  const fs::path parent = compositions_dir(tools.projects_dir);
  std::error_code error;
  fs::create_directories(parent, error);
  if (error) return fail(plain("Could not make the folder for new videos.", error));
  const auto folder = starter::unique_dir(parent, name);
  if (!folder) return fail(folder.error());

  const auto page = render::film_page(tools, project, *snapshot,
                                      {.stage_dir = stage_dir,
                                       .out_dir = *folder,
                                       .whole_video = true,
                                       .keep = true,
                                       .failed = "Could not make the video."},
                                      job.report(), job.cancel);
  const auto named = page ? name_things(*folder, *page, object_in(snapshot->project(), "compDefs"))
                          : Result<void>(fail(page.error()));
  Result<Json> entry = named ? store::add(tools.data_dir, folder->string(), {}, given::links_out)
                             : Result<Json>(fail(named.error()));
  if (!entry) fs::remove_all(*folder, error);
  return entry;
}

}  // namespace

Result<Json> project_to_composition(App& app, const Json& args) {
  const auto project = store_of(app).dir(s(args, "projectId"));
  if (!project) return fail(project.error());
  const Tools tools = app.tools();
  if (!tools.node || !engine::status(tools).installed) {
    return fail("The render engine is missing. Go to Home and press Download.");
  }
  return app.jobs.start("composition", project->id(),
                        [tools, stage_dir = app.stage_dir, project = *project,
                         name = std::string(trim(s(args, "name")))](const Ctx& job) {
                          return make_copy(tools, stage_dir, project, name, job);
                        });
}

}  // namespace ovr
