#pragma once
#include "app/app.h"

namespace ovr {

// Every id that an assistant may use in a project, by list. What cannot be had is left out.
Result<Json> agent_catalog(App& app, const Json& args);

}  // namespace ovr
