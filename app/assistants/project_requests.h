#pragma once
#include "app/app.h"

// Projects as assistants read and change them.
namespace ovr {

Result<Json> agent_project_get(App& app, const Json& args);
Result<Json> agent_project_update(App& app, const Json& args);

}  // namespace ovr
