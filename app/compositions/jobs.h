#pragma once
#include "app/app.h"

// What the renderer does with HTML compositions. Each request starts a job.
namespace ovr {

Result<Json> hf_run(App& app, const Json& args);       // a command of its own
Result<Json> hf_snapshot(App& app, const Json& args);  // pictures of some moments
Result<Json> hf_render(App& app, const Json& args);    // the film

// A copy of a project as a new composition.
Result<Json> project_to_composition(App& app, const Json& args);

}  // namespace ovr
