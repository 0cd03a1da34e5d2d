#pragma once
#include <optional>
#include <string_view>

#include "app/app.h"
#include "app/server/served.h"

// Films, sounds and still pictures of projects.
namespace ovr {

Result<Json> render_start(App& app, const Json& args);
Result<Json> project_snapshot(App& app, const Json& args);
Result<Json> app_setup_engine(App& app, const Json& args);

std::optional<Served> gsap_route(App& app, std::string_view rest);  // the animation library

}  // namespace ovr
