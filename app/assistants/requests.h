#pragma once
#include "app/app.h"

// The requests of the assistants' side.
namespace ovr {

Result<Json> agent_invoke(App& app, const Json& args);  // everything an assistant asks for
Result<Json> agent_log(App& app, const Json& args);
Result<Json> agent_activity(App& app, const Json& args);

}  // namespace ovr
