#pragma once
#include "app/app.h"

// Films, sounds and still pictures of projects.
namespace ovr {

Result<Json> render_start(App& app, const Json& args);
Result<Json> project_snapshot(App& app, const Json& args);
Result<Json> app_setup_engine(App& app, const Json& args);

}  // namespace ovr
