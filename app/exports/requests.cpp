#include "app/exports/requests.h"

#include "app/exports/footage.h"
#include "app/projects/requests.h"
#include "ovr-core/json.h"
#include "ovr-core/result.h"
#include "ovr-core/text.h"
#include "ovr-media/engine.h"
#include "ovr-media/export.h"

namespace ovr {

Result<Json> render_start(App& app, const Json& args) {
  const auto project = store_of(app).dir(s(args, "projectId"));
  if (!project) return fail(project.error());
  render::Options options;
  if (const Json* given = member(args, "options"); given && !given->is_null()) {
    const auto read = render::read_options(*given);
    if (!read) return fail("The export settings are not valid.");
    options = *read;
  }
  const std::string_view path = trim(options.out_path);
  if (!path.empty() && !std::filesystem::path(path).is_absolute()) {
    return fail("The export path is not valid.");
  }
  if (auto good = render::check(options); !good) return fail(good.error());
  if (!path.empty()) {
    const auto target = render::out_path_for(options, project->path(), "");
    if (auto may = render::may_replace(options, target); !may) return fail(may.error());
    if (auto may = spare_footage(app, target, project->path()); !may) return fail(may.error());
  }
  return app.jobs.start("render", project->id(),
                        [options, project = *project, tools = app.tools(),
                         stage_dir = app.stage_dir](const Ctx& ctx) -> Result<Json> {
                          return render::export_project(tools, project, stage_dir, options,
                                                        ctx.report(), ctx.cancel);
                        });
}

Result<Json> app_setup_engine(App& app, const Json&) {
  return app.jobs.start("engine", "", [tools = app.tools()](const Ctx& ctx) -> Result<Json> {
    const auto done = engine::install(tools, ctx.report(), ctx.cancel);
    if (!done) return fail(done.error());
    return Json(engine::status(discover()));
  });
}

std::optional<Served> gsap_route(App& app, std::string_view) {
  const auto path = engine::gsap_path(app.tools());
  if (!path) return std::nullopt;
  return Served{.body = *path};
}

}  // namespace ovr
