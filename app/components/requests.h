#pragma once
#include "app/app.h"
#include "app/server/served.h"

namespace ovr {

// Pictures and fonts of a project's components.
Result<Json> component_files(App& app, const Json& args);
Result<Json> component_put_file(App& app, const Json& args);
Result<Json> component_remove_files(App& app, const Json& args);
std::optional<Served> comp_route(App& app, std::string_view rest);

// Definitions, as assistants read and write them.
Result<Json> component_list(App& app, const Json& args);
Result<Json> component_check(App& app, const Json& args);
Result<Json> component_write(App& app, const Json& args);

}  // namespace ovr
