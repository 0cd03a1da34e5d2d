#include "app/compositions/jobs.h"
#include "app/projects/requests.h"
#include "ovr-core/files.h"
#include "ovr-core/json.h"
#include "ovr-core/log.h"
#include "ovr-core/result.h"
#include "ovr-core/text.h"
#include "ovr-hf/starter.h"
#include "ovr-hf/store.h"
#include "ovr-media/engine.h"
#include "ovr-media/film_page.h"

namespace ovr {
namespace fs = std::filesystem;
using namespace hf;
namespace {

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
  Result<Json> entry =
      page ? store::add(tools.data_dir, folder->string()) : Result<Json>(fail(page.error()));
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
