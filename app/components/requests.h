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

// "My components", the person's library.
Result<Json> component_library(App& app, const Json& args);
Result<Json> component_use(App& app, const Json& args);
Result<Json> component_save(App& app, const Json& args);
Result<Json> component_library_rename(App& app, const Json& args);
Result<Json> component_library_remove(App& app, const Json& args);
Result<Json> component_library_reveal(App& app, const Json& args);
std::optional<Served> complib_route(App& app, std::string_view rest);

// Components from another project, and newer versions from the library.
Result<Json> component_import(App& app, const Json& args);
Result<Json> component_update(App& app, const Json& args);

}  // namespace ovr
