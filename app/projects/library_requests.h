#pragma once
#include <optional>
#include <string_view>

#include "app/app.h"
#include "app/server/served.h"

// The built-in library: its lists, its files, and its backgrounds in projects.
namespace ovr {

Result<Json> sfx_list(App& app, const Json& args);
Result<Json> library_backgrounds(App& app, const Json& args);
Result<Json> library_add_background(App& app, const Json& args);

std::optional<Served> library_route(App& app, std::string_view rest);
std::optional<Served> sfx_route(App& app, std::string_view rest);

}  // namespace ovr
